/*
 * Draws a scene with one scale for both axes, so that its proportions hold, and reports the scale
 * in force on the canvas.
 */
#include "extras/scene/render_fit.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::scene {

float RenderFit(SceneRenderer& renderer, SceneNode& scene, raster::Canvas& canvas, SizeF size,
                const RectangleF& target) {
  // Written as a negation so that NaN is turned away too.
  if (!(target.width > 0 && target.height > 0)) {
    throw ArgumentException("A scene cannot be drawn into a target of " +
                            std::to_string(target.width) + " x " + std::to_string(target.height) +
                            ".");
  }
  const float scale = std::min(target.width / size.width, target.height / size.height);
  canvas.Save();
  canvas.Concat({scale, 0, 0, scale, target.x, target.y});
  // Has to be read before Restore() takes the scale off.
  const AffineMatrix matrix = canvas.Matrix();
  renderer.Render(scene, canvas);
  canvas.Restore();
  return std::min(matrix.m11, matrix.m22);
}

}  // namespace korvo::scene
