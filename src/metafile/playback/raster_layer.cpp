#include "metafile/playback/raster_layer.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "raster/image_file.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

Size Halved(Size size) {
  constexpr int64_t kMostPixels = 20'971'520;
  while (int64_t{size.width} * size.height > kMostPixels) {
    size = {std::max(size.width / 2, 1), std::max(size.height / 2, 1)};
  }
  return size;
}

raster::Pixels MakePixels(Size size) {
  scene::Budget::Spend(scene::Cost::kPixels, int64_t{size.width} * size.height);
  return {size.width, size.height};
}

RectangleF Area(const raster::Pixels& pixels) {
  return {0, 0, static_cast<float>(pixels.Width()), static_cast<float>(pixels.Height())};
}

// All pixels that a transformed rectangle touches.
Rectangle Touched(const AffineMatrix& matrix, const RectangleF& r, const raster::Pixels& pixels) {
  const PointF corners[] = {
      matrix.TransformPoint({r.x, r.y}), matrix.TransformPoint({r.Right(), r.y}),
      matrix.TransformPoint({r.Right(), r.Bottom()}), matrix.TransformPoint({r.x, r.Bottom()})};
  const RectangleF box = Intersection(GeometryMath::GetBounds(corners), Area(pixels));
  if (!(box.width > 0 && box.height > 0)) return {};
  return FromEdges(ToInt(std::floor(box.x)), ToInt(std::floor(box.y)),
                   ToInt(std::ceil(box.Right())), ToInt(std::ceil(box.Bottom())));
}

// As it looks on white paper.
uint32_t OnPaper(const uint8_t* pixel) {
  const auto channel = [&](int c) { return static_cast<uint32_t>(pixel[c] + 255 - pixel[3]); };
  return 0xFF000000 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

}  // namespace

RasterLayer::RasterLayer(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds,
                         Size pixels)
    : mapping_(mapping),
      pixels_(MakePixels(Halved(pixels))),
      transform_(AffineMatrix::RectToRect(bounds, Area(pixels_))),
      pending_(clip, mapping, bounds) {
  renderer_.SetImageAntiAlias(false);
}

void RasterLayer::Reset() {
  pending_.Reset();
  pixels_ = MakePixels(pixels_.Size());
}

void RasterLayer::DrawScene(std::shared_ptr<scene::SceneNode> scene) {
  raster::Canvas canvas(pixels_);
  canvas.SetMatrix(transform_);
  renderer_.Render(*scene, canvas);
}

void RasterLayer::Flush() {
  DrawScene(pending_.Root());
  pending_.Reset();
}

std::shared_ptr<scene::ImageNode> RasterLayer::Combine(const raster::Pixels& image,
                                                       RasterOperation operation,
                                                       const RectangleF& source,
                                                       const RectangleF& target) {
  AffineMatrix toPixels = mapping_.GetTransform();
  toPixels.Multiply(transform_, MatrixOrder::kAppend);
  if (!IsInvertible(toPixels)) return nullptr;
  const Rectangle box = Touched(toPixels, target, pixels_);
  if (box.width <= 0 || box.height <= 0) return nullptr;

  Flush();
  raster::Pixels combined = MakePixels(box.Size());
  raster::Canvas canvas(combined);
  toPixels.Translate(static_cast<float>(-box.x), static_cast<float>(-box.y), MatrixOrder::kAppend);
  canvas.SetMatrix(toPixels);
  canvas.DrawPixels(image, source, target, false);
  for (int y = 0; y < box.height; ++y) {
    uint8_t* pixel = combined.Row(y);
    const uint8_t* below = pixels_.Row(box.y + y) + 4 * box.x;
    for (int x = 0; x < box.width; ++x, pixel += 4, below += 4) {
      if (pixel[3] == 0) continue;
      raster::SetArgb(pixel, CombineColors(operation, OnPaper(pixel), OnPaper(below)));
    }
  }

  const AffineMatrix toDevice = transform_.Invert();
  const PointF from =
      toDevice.TransformPoint({static_cast<float>(box.x), static_cast<float>(box.y)});
  const PointF to =
      toDevice.TransformPoint({static_cast<float>(box.Right()), static_cast<float>(box.Bottom())});
  return std::make_shared<scene::ImageNode>(
      std::make_shared<std::vector<uint8_t>>(raster::EncodePng(combined)), from,
      SizeF{to.x - from.x, to.y - from.y});
}

uint32_t CombineColors(RasterOperation operation, uint32_t source, uint32_t backdrop) {
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  switch (operation) {
    case RasterOperation::kSrcErase:
      return kBlack | (source & ~backdrop);
    case RasterOperation::kSrcInvert:
      return source == kBlack ? 0 : kBlack | (source ^ backdrop);
    case RasterOperation::kSrcAnd:
      return source == kWhite ? 0 : source & backdrop;
    case RasterOperation::kMergePaint:
      return source == kWhite ? 0 : ~source | backdrop;
    case RasterOperation::kSrcPaint:
      return source == kBlack ? 0 : source | backdrop;
    default:
      return 0;
  }
}

}  // namespace korvo::metafile
