#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "drawing/image.h"
#include "metafile/playback/scene_device.h"
#include "raster/image_file.h"
#include "scene/embedded_image.h"

namespace korvo::metafile {
namespace {

// The pixels in which an image is combined with the picture.
Size WorkSize(const RectangleF& target) {
  constexpr int kMost = 1000, kSmall = 50;
  Size size = {std::max(ToInt(std::nearbyint(target.width)), 1),
               std::max(ToInt(std::nearbyint(target.height)), 1)};
  while (size.width > kMost || size.height > kMost) {
    if (size.width > kSmall) size.width /= 2;
    if (size.height > kSmall) size.height /= 2;
  }
  return size;
}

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
  const RectangleF area = Normalized(target);
  const Size size = WorkSize(area);
  drawing::Bitmap work(size.width, size.height);
  scene::DecodeEmbeddedImage(*image).DrawOnto(
      work, (source.width < 0) != (target.width < 0), (source.height < 0) != (target.height < 0),
      Normalized(source), {0, 0, static_cast<float>(size.width), static_cast<float>(size.height)});

  raster::Pixels combined = context.EnsureRasterLayer().CaptureRegion(size, area);
  for (int y = 0; y < size.height; ++y) {
    const uint8_t* from = work.Pixels().Row(y);
    uint8_t* to = combined.Row(y);
    for (int x = 0; x < size.width; ++x, from += 4, to += 4) {
      raster::SetArgb(to, CombineColors(operation, raster::ToArgb(from), raster::ToArgb(to)));
    }
  }
  AddNode(std::make_shared<scene::ImageNode>(
      std::make_shared<std::vector<uint8_t>>(raster::EncodePng(combined)), area.Location(),
      area.Size()));
}

}  // namespace korvo::metafile
