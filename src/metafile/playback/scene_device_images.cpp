#include "drawing/image.h"
#include "metafile/playback/scene_device.h"
#include "scene/embedded_image.h"

namespace korvo::metafile {
namespace {

bool IsEmpty(const RectangleF& r) { return r.width == 0 || r.height == 0; }

}  // namespace

void SceneDevice::DrawImage(scene::SharedBytes image, const RectangleF& source,
                            const RectangleF& target) {
  DrawImageTransformed({}, std::move(image), source, target);
}

void SceneDevice::DrawImageTransformed(const AffineMatrix& transform, scene::SharedBytes image,
                                       const RectangleF& source, const RectangleF& target) {
  if (IsEmpty(source) || IsEmpty(target) || !IsInvertible(transform)) return;
  const auto outer = std::make_shared<scene::ContainerNode>();
  outer->clip = std::make_shared<VectorPath>(VectorPath::FromRectangle(source));
  outer->transform = AffineMatrix::RectToRect(source, target);
  const auto inner = outer->Add<scene::ContainerNode>();
  inner->transform = transform.Invert();
  inner->children.push_back(scene::MakeImageNode(std::move(image)));
  AddNode(outer);
}

void SceneDevice::DrawImageRop(scene::SharedBytes image, RasterOperation operation,
                               const RectangleF& source, const RectangleF& target) {
  if (IsEmpty(source) || IsEmpty(target)) return;
  // Where both are mirrored, neither is.
  RectangleF area = target;
  if (source.width < 0) area = {area.Right(), area.y, -area.width, area.height};
  if (source.height < 0) area = {area.x, area.Bottom(), area.width, -area.height};
  const drawing::Bitmap bitmap = scene::DecodeEmbeddedImage(*image);
  if (const auto node = context.EnsureRasterLayer().Combine(bitmap.Pixels(), operation,
                                                            Normalized(source), area)) {
    context.AddTransformedNode(node);
  }
}

}  // namespace korvo::metafile
