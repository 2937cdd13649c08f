/*
 * Keeps a copy of the picture in pixels, so that a node can be combined with what lies below it.
 * Added nodes wait in pending_ until Combine needs the backdrop. Flush then draws them into
 * pixels_, and the new node is rendered into a buffer of its own and joined with them pixel by
 * pixel. What changes is written to pixels_, where later combinations see it, and to combined_,
 * from which TakeCombined makes an image for the scene.
 */
#include "metafile/playback/raster_layer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "common/limits.h"
#include "common/numbers.h"
#include "raster/image_file.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

// The layer is paid from the budget of the picture itself, twice, and again for what it combines.
Size Halved(Size size) {
  constexpr int64_t kMostPixels = limits::kMaxScenePixels / 10;
  // The product is taken in 64 bits, so it cannot overflow. No side falls below 1, and odd sizes
  // round down: one pass makes 2000 x 1500 of 4001 x 3000.
  while (int64_t{size.width} * size.height > kMostPixels) {
    size = {std::max(size.width / 2, 1), std::max(size.height / 2, 1)};
  }
  return size;
}

raster::Pixels MakePixels(Size size) {
  // Charged before the memory is taken.
  scene::Budget::Spend(scene::Cost::kPixels, int64_t{size.width} * size.height);
  return {size.width, size.height};
}

RectangleF Area(const raster::Pixels& pixels) {
  return {0, 0, static_cast<float>(pixels.Width()), static_cast<float>(pixels.Height())};
}

// All pixels that a transformed rectangle touches, with one around them for lines without a width.
Rectangle Touched(const AffineMatrix& matrix, const RectangleF& r, const raster::Pixels& pixels) {
  const PointF corners[] = {
      matrix.TransformPoint({r.x, r.y}), matrix.TransformPoint({r.Right(), r.y}),
      matrix.TransformPoint({r.Right(), r.Bottom()}), matrix.TransformPoint({r.x, r.Bottom()})};
  const RectangleF box = GeometryMath::GetBounds(corners);
  // Edges at 2.3 and 5.6 become 1 and 7. Cutting the box to the layer is what lets Combine address
  // rows and columns without checks of its own.
  return Intersection(
      FromEdges(ToInt(std::floor(box.x - 1)), ToInt(std::floor(box.y - 1)),
                ToInt(std::ceil(box.Right() + 1)), ToInt(std::ceil(box.Bottom() + 1))),
      Rectangle{0, 0, pixels.Width(), pixels.Height()});
}

// As it looks on white paper.
uint32_t OnPaper(const uint8_t* pixel) {
  // The channels are premultiplied, so white adds what the alpha leaves: black with an alpha of
  // 128 gives 127, and opaque pixels keep their colour.
  const auto channel = [&](int c) { return static_cast<uint32_t>(pixel[c] + 255 - pixel[3]); };
  return 0xFF000000 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

}  // namespace

// Members are set in the order of the header: pixels_ must come before combined_ and transform_,
// which both go by its size after the halving.
RasterLayer::RasterLayer(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds,
                         Size pixels)
    : clip_(clip),
      mapping_(mapping),
      pixels_(MakePixels(Halved(pixels))),
      combined_(MakePixels(pixels_.Size())),
      transform_(AffineMatrix::RectToRect(bounds, Area(pixels_))),
      pending_(clip, mapping, bounds) {
  renderer_.SetImageAntiAlias(false);
  // What is combined twice must change the same pixels, or its edges stay.
  sourceRenderer_.SetImageAntiAlias(false);
  sourceRenderer_.SetShapeAntiAlias(false);
  sourceRenderer_.SetFallbackOnImageError(false);
}

void RasterLayer::Reset() {
  pending_.Reset();
  pixels_ = MakePixels(pixels_.Size());
  // Called only to clear combined_ and its area; the image is dropped.
  TakeCombined();
}

void RasterLayer::DrawScene(std::shared_ptr<scene::SceneNode> scene) {
  raster::Canvas canvas(pixels_);
  canvas.SetMatrix(transform_);
  renderer_.Render(*scene, canvas);
}

void RasterLayer::Flush() {
  if (pending_.Root()->children.empty()) return;
  DrawScene(pending_.Root());
  // Without this, the next call would draw the same nodes again.
  pending_.Reset();
}

void RasterLayer::Combine(scene::SceneNode& node, const RectangleF& area,
                          RasterOperation operation) {
  const AffineMatrix toDevice = mapping_.GetTransform();
  AffineMatrix toPixels = toDevice;
  toPixels.Multiply(transform_, MatrixOrder::kAppend);
  if (!IsInvertible(toPixels) || clip_.IsEmpty()) return;
  const Rectangle box = Touched(toPixels, area, pixels_);
  if (box.width <= 0 || box.height <= 0) return;

  // The backdrop must hold all earlier nodes before it is read below.
  Flush();
  raster::Pixels source(box.width, box.height);
  raster::Canvas canvas(source);
  canvas.SetMatrix({1, 0, 0, 1, static_cast<float>(-box.x), static_cast<float>(-box.y)});
  canvas.Concat(transform_);
  // The clip is in device units, so it has to be set before the matrix of the records joins.
  if (const scene::SharedPath clip = clip_.GetClipShape()) canvas.Clip(*clip);
  canvas.Concat(toDevice);
  sourceRenderer_.Render(node, canvas);
  for (int y = 0; y < box.height; ++y) {
    const uint8_t* from = source.Row(y);
    uint8_t* below = pixels_.Row(box.y + y) + 4 * box.x;
    uint8_t* combined = combined_.Row(box.y + y) + 4 * box.x;
    for (int x = 0; x < box.width; ++x, from += 4, below += 4, combined += 4) {
      if (from[3] == 0) continue;
      const uint32_t argb = CombineColors(operation, OnPaper(from), OnPaper(below));
      // Here combined_ is left alone too, so the image does not cover a backdrop that stays.
      if (argb == 0) continue;
      raster::SetArgb(below, argb);
      raster::SetArgb(combined, argb);
    }
  }
  // A width of 0 means that nothing was combined yet, so the first box is taken as it is.
  combinedArea_ = combinedArea_.width == 0 ? box : Union(combinedArea_, box);
}

std::shared_ptr<scene::ImageNode> RasterLayer::TakeCombined() {
  const Rectangle area = std::exchange(combinedArea_, {});
  if (area.width == 0) return nullptr;
  raster::Pixels changed = MakePixels(area.Size());
  for (int y = 0; y < area.height; ++y) {
    uint8_t* row = combined_.Row(area.y + y) + 4 * area.x;
    std::memcpy(changed.Row(y), row, changed.Stride());
    // Leaves combined_ blank for the next round; outside the area nothing was written.
    std::memset(row, 0, changed.Stride());
  }
  // The matrix only scales and shifts, so two corners are enough. Where a pixel is 2 device units
  // wide, columns 10 to 20 come to lie at 20 to 40.
  const AffineMatrix toDevice = transform_.Invert();
  const PointF from =
      toDevice.TransformPoint({static_cast<float>(area.x), static_cast<float>(area.y)});
  const PointF to = toDevice.TransformPoint(
      {static_cast<float>(area.Right()), static_cast<float>(area.Bottom())});
  return std::make_shared<scene::ImageNode>(
      std::make_shared<std::vector<uint8_t>>(raster::EncodePng(changed)), from,
      SizeF{to.x - from.x, to.y - from.y});
}

uint32_t CombineColors(RasterOperation operation, uint32_t source, uint32_t backdrop) {
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
  switch (operation) {
    case RasterOperation::kSrcErase:
      // The inverted backdrop has an alpha of 0, which black puts back. No source leaves every
      // backdrop as it is, so there is no case for 0.
      return kBlack | (source & ~backdrop);
    case RasterOperation::kSrcInvert:
      // Twice the same source restores the picture: red on white gives 0xFF00FFFF, and red on that
      // gives white again.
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
