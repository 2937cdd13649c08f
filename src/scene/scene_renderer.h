#pragma once

#include <memory>
#include <unordered_map>

#include "common/geometry.h"
#include "drawing/image.h"
#include "raster/canvas.h"
#include "scene/image_node_cache.h"
#include "scene/joined_fill.h"
#include "scene/metafile_door.h"
#include "scene/nodes.h"

namespace korvo::scene {

// Draws scenes on a canvas. One unit of a scene is one pixel.
class SceneRenderer : public SceneVisitor {
 public:
  explicit SceneRenderer(const MetafileRenderOptions& options = {})
      : options_(options), imageNodeCache_(options) {}

  // Whether the edges of pictures and those of shapes are smoothed, at first true. Those of texts
  // always are.
  void SetImageAntiAlias(bool antiAlias) { imageAntiAlias_ = antiAlias; }
  void SetShapeAntiAlias(bool antiAlias) { shapeAntiAlias_ = antiAlias; }
  // Whether the picture of a broken image stands in for one that cannot be drawn, at first true.
  void SetFallbackOnImageError(bool fallback) { fallbackOnImageError_ = fallback; }

  void Render(SceneNode& scene, raster::Canvas& canvas);

  void EnterContainer(ContainerNode& container) override;
  void LeaveContainer(ContainerNode& container) override;
  void VisitText(TextNode& text) override;
  void VisitShape(ShapeNode& shape) override;
  void VisitImage(ImageNode& image) override;

 private:
  void FillWaiting();
  void Enter(const TransformAndClip& node);
  void Leave(const TransformAndClip& node);
  raster::Paint PaintOf(const std::shared_ptr<const void>& owner, const drawing::Brush& brush);
  void StrokeGlyphs(const TextNode& text, const text::PlacedLine& line);
  void DrawImage(const ImageNode& image);
  void DrawBitmap(const drawing::Bitmap& bitmap, const ImageNode& image);

  MetafileRenderOptions options_;
  ImageNodeCache imageNodeCache_;
  bool imageAntiAlias_ = true, shapeAntiAlias_ = true, fallbackOnImageError_ = true;
  raster::Canvas* canvas_ = nullptr;  // of the current render
  JoinedFill joinedFill_;

  // Decoded textures and computed gradients, by the brush or pen that they belong to.
  std::unordered_map<std::shared_ptr<const void>, raster::Paint> paints_;
  int64_t paintPixels_ = 0;
};

}  // namespace korvo::scene
