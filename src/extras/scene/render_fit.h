#pragma once

#include "scene/scene_renderer.h"

namespace korvo::scene {

// Draws a scene of this size as large as it fits into the target, from the target's upper left
// corner on. Returns the lesser scale, in pixels.
float RenderFit(SceneRenderer& renderer, SceneNode& scene, raster::Canvas& canvas, SizeF size,
                const RectangleF& target);

}  // namespace korvo::scene
