#pragma once

#include "common/geometry.h"
#include "raster/canvas.h"
#include "scene/metafile_door.h"
#include "scene/nodes.h"

namespace korvo::scene {

// Draws scenes on a canvas. One unit of a scene is one pixel.
class SceneRenderer : public SceneVisitor {
 public:
  explicit SceneRenderer(const MetafileRenderOptions& options = {}) : options_(options) {}

  // Edges are smoothed unless this is taken back.
  void SetAntiAlias(bool antiAlias) { antiAlias_ = antiAlias; }

  void Render(SceneNode& scene, raster::Canvas& canvas);

  void EnterContainer(ContainerNode& container) override;
  void LeaveContainer(ContainerNode& container) override;
  void VisitText(TextNode& text) override;
  void VisitShape(ShapeNode& shape) override;
  void VisitImage(ImageNode& image) override;

 private:
  void Enter(const TransformAndClip& node);

  MetafileRenderOptions options_;
  raster::Canvas* canvas_ = nullptr;  // of the current render
  bool antiAlias_ = true;
};

}  // namespace korvo::scene
