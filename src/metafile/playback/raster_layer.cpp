#include "metafile/playback/raster_layer.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

// One pixel for each device unit, or for 2, 4 and so on.
Size PixelSize(const RectangleF& bounds) {
  constexpr int64_t kMostPixels = 20'971'520;
  int width = std::max(ToInt(std::nearbyint(bounds.width)), 1);
  int height = std::max(ToInt(std::nearbyint(bounds.height)), 1);
  while (int64_t{width} * height > kMostPixels) {
    width = std::max(width / 2, 1);
    height = std::max(height / 2, 1);
  }
  return {width, height};
}

raster::Pixels MakePixels(Size size) {
  scene::Budget::Spend(scene::Cost::kPixels, int64_t{size.width} * size.height);
  return {size.width, size.height};
}

RectangleF Area(const raster::Pixels& pixels) {
  return {0, 0, static_cast<float>(pixels.Width()), static_cast<float>(pixels.Height())};
}

}  // namespace

RasterLayer::RasterLayer(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds)
    : mapping_(mapping),
      pixels_(MakePixels(PixelSize(bounds))),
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

raster::Pixels RasterLayer::CaptureRegion(Size size, const RectangleF& region) {
  Flush();
  raster::Pixels captured = MakePixels(size);
  AffineMatrix toLayer = mapping_.GetTransform();
  toLayer.Multiply(transform_, MatrixOrder::kAppend);
  if (!IsInvertible(toLayer)) return captured;
  AffineMatrix toCaptured = toLayer.Invert();
  toCaptured.Multiply(AffineMatrix::RectToRect(region, Area(captured)), MatrixOrder::kAppend);
  raster::Canvas canvas(captured);
  canvas.SetMatrix(toCaptured);
  canvas.DrawPixels(pixels_, Area(pixels_), Area(pixels_), false);
  return captured;
}

uint32_t CombineColors(RasterOperation operation, uint32_t b, uint32_t c) {
  constexpr uint32_t kAlpha = 0xFF000000, kColor = 0x00FFFFFF;
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  if ((c & kAlpha) == 0) c = kColor;
  const uint32_t alpha = (b | c) & kAlpha;
  switch (operation) {
    case RasterOperation::kSrcErase:
      return alpha | (b & ~c & kColor);
    case RasterOperation::kSrcInvert:
      if (b == kBlack) return c;
      if (c == kBlack) return b;
      return ((c & kAlpha) == 0 ? kAlpha : alpha) | ((b ^ c) & kColor);
    case RasterOperation::kSrcAnd:
      if (b == kBlack) return b;
      if (c == kBlack || b == kWhite) return c;
      if (c == kWhite) return b;
      return alpha | (b & c & kColor);
    case RasterOperation::kMergePaint:
      return ((b & kColor) == kColor ? c & kAlpha : alpha) | (~(b & ~c) & kColor);
    case RasterOperation::kSrcPaint:
      return b == kBlack && c <= kColor ? c : b | c;
    default:
      return c;
  }
}

}  // namespace korvo::metafile
