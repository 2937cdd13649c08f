/*
 * Places images by wrapping them in two containers, one for the target and one for the image's own
 * pixels. Plain images are added to the scene, while those with a raster operation are combined
 * with the picture at once.
 */
#include "metafile/playback/scene_device.h"
#include "scene/embedded_image.h"

namespace korvo::metafile {
namespace {

bool IsEmpty(const RectangleF& r) { return r.width == 0 || r.height == 0; }

std::shared_ptr<scene::ContainerNode> MakeNode(const AffineMatrix& transform,
                                               scene::SharedBytes image, const RectangleF& source,
                                               const RectangleF& target) {
  const auto outer = std::make_shared<scene::ContainerNode>();
  outer->clip = std::make_shared<VectorPath>(VectorPath::FromRectangle(source));
  // The clip is in the coordinates of the source. With a source of 10 x 10 at 0, 0 and a target of
  // 20 x 20 at 100, 0, the point 5, 5 goes to 110, 10.
  outer->transform = AffineMatrix::RectToRect(source, target);
  const auto inner = outer->Add<scene::ContainerNode>();
  // Inverted, as the image's pixels have to come back to the source.
  inner->transform = transform.Invert();
  inner->children.push_back(scene::MakeImageNode(std::move(image)));
  return outer;
}

}  // namespace

void SceneDevice::DrawImage(scene::SharedBytes image, const RectangleF& source,
                            const RectangleF& target) {
  DrawImageTransformed({}, std::move(image), source, target);
}

void SceneDevice::DrawImageTransformed(const AffineMatrix& transform, scene::SharedBytes image,
                                       const RectangleF& source, const RectangleF& target) {
  if (IsEmpty(source) || IsEmpty(target) || !IsInvertible(transform)) return;
  AddNode(MakeNode(transform, std::move(image), source, target));
}

void SceneDevice::DrawImageRop(scene::SharedBytes image, RasterOperation operation,
                               const RectangleF& source, const RectangleF& target) {
  if (IsEmpty(source) || IsEmpty(target)) return;
  // The clip to the source keeps the node inside the target, as Combine demands.
  context.Combine(*MakeNode({}, std::move(image), source, target), target, operation);
}

}  // namespace korvo::metafile
