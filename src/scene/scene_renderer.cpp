#include "scene/scene_renderer.h"

#include "drawing/paints.h"
#include "scene/embedded_image.h"

namespace korvo::scene {

void SceneRenderer::Render(SceneNode& scene, raster::Canvas& canvas) {
  canvas_ = &canvas;
  canvas.Save();
  scene.Accept(*this);
  canvas.Restore();
}

void SceneRenderer::Enter(const TransformAndClip& node) {
  canvas_->Save();
  canvas_->Concat(node.transform);
  if (node.clip && !node.clip->figures.empty()) canvas_->Clip(*node.clip);
}

void SceneRenderer::EnterContainer(ContainerNode& container) { Enter(container); }

void SceneRenderer::LeaveContainer(ContainerNode&) { canvas_->Restore(); }

void SceneRenderer::VisitShape(ShapeNode& shape) {
  Enter(shape);
  if (shape.brush) {
    canvas_->FillPath(shape.path, drawing::BrushPaintFactory::CreatePaint(*shape.brush));
  }
  if (shape.pen) {
    const drawing::PenPaint pen = drawing::PenPaintFactory::CreatePaint(*shape.pen);
    canvas_->StrokePath(shape.path, pen.paint, pen.stroke);
  }
  canvas_->Restore();
}

void SceneRenderer::VisitText(TextNode&) {}

void SceneRenderer::VisitImage(ImageNode& image) {
  const drawing::Bitmap picture = DecodeEmbeddedImage(*image.image);
  const RectangleF whole = {0, 0, static_cast<float>(picture.Width()),
                            static_cast<float>(picture.Height())};
  canvas_->DrawPixels(picture.Pixels(), whole,
                      {image.location.x, image.location.y, image.size.width, image.size.height},
                      antiAlias_);
}

}  // namespace korvo::scene
