/*
 * Turns brushes and pens into the paints and strokes a canvas draws with. BrushPaintFactory picks
 * the CreatePaintOf overload for the kind of brush: a plain colour, a tile made from a hatch or a
 * picture, a linear gradient given as stops, or a path gradient made in path_gradient.cpp.
 * PenPaintFactory adds to its brush's paint a stroke with width, joins, caps and dashes.
 */
#include "drawing/paints.h"

#include <algorithm>
#include <cmath>

#include "common/errors.h"
#include "common/numbers.h"
#include "drawing/image.h"
#include "drawing/image_attributes.h"
#include "drawing/path_gradient.h"

namespace korvo::drawing {

namespace {

using raster::Paint;
using raster::Pixels;

Paint CreatePaintOf(const SolidBrushData& brush) {
  Paint paint;
  paint.argb = brush.color.argb;
  return paint;
}

Paint CreatePaintOf(const HatchBrushData& brush) {
  Paint paint;
  paint.tile = HatchBitmapCache::GetHatchImage(brush);
  paint.isInPixels = true;
  return paint;
}

// A canvas mirrors tiles in both directions or none: for one of them the picture is followed by its
// mirror image.
Pixels AppendMirrored(const Pixels& picture, bool flipX) {
  const int width = picture.Width(), height = picture.Height();
  // The tile doubles only in the direction that flips, so repeating it gives picture, mirror
  // image, picture and so on.
  Pixels both(flipX ? 2 * width : width, flipX ? height : 2 * height);
  raster::Canvas canvas(both);
  const float w = static_cast<float>(width), h = static_cast<float>(height);
  canvas.DrawPixels(picture, {0, 0, w, h}, {0, 0, w, h}, false);
  // A negative width or height draws backwards from the far edge. With a picture 10 wide the
  // target starts at 20 and runs to 10, so column 0 lands in column 19.
  canvas.DrawPixels(picture, {0, 0, w, h},
                    flipX ? RectangleF{2 * w, 0, -w, h} : RectangleF{0, 2 * h, w, -h}, false);
  return both;
}

Pixels Crop(const Pixels& picture, const RectangleF& part) {
  // Halves go to the even neighbour in the usual rounding mode: 2.5 becomes 2 and 3.5 becomes 4.
  // Position and size are rounded separately.
  const auto round = [](float value) { return ToInt(std::nearbyint(value)); };
  const Rectangle source{round(part.x), round(part.y), round(part.width), round(part.height)};
  Pixels cropped(source.width, source.height);
  BitmapOps::DrawScaled(picture, source, cropped, {0, 0, source.width, source.height});
  return cropped;
}

Pixels CreateTile(const TextureBrushData& brush) {
  if (!brush.image) throw ArgumentNullException("A texture brush needs a picture.");
  const std::vector<uint8_t>& file = *brush.image;
  // Pattern brushes of old metafiles may hold something else.
  const bool isImage = ImageFormatSniffer::StartsWithDibHeader(file) ||
                       ImageFormatSniffer::IsLoadableFormat(ImageFormatSniffer::DetectFormat(file));
  if (!isImage) return BitmapOps::FallbackBitmap();
  Pixels picture = std::move(Bitmap::FromBytes(file).Pixels());
  // A default rectangle stands for the whole picture. Cropping comes first, so the steps below
  // work only on pixels that are kept, and the remap table is applied before opacity changes them.
  if (brush.sourceRectangle != RectangleF()) picture = Crop(picture, brush.sourceRectangle);
  ImageAttributesApplier::ApplyRemapTable(picture, brush.remapTable);
  ImageAttributesApplier::ApplyOpacity(picture, brush.opacity);
  return picture;
}

Paint CreatePaintOf(const TextureBrushData& brush) {
  Pixels picture = CreateTile(brush);
  const bool flipX = brush.wrapMode == WrapMode::kTileFlipX;
  // Flipping in one direction is already drawn into the tile here, so below it falls under
  // kRepeat; only kTileFlipXY uses the canvas's own mirroring.
  if (flipX || brush.wrapMode == WrapMode::kTileFlipY) picture = AppendMirrored(picture, flipX);

  Paint paint;
  paint.tile = std::make_shared<const Pixels>(std::move(picture));
  paint.tileMode = brush.wrapMode == WrapMode::kClamp        ? raster::TileMode::kClamp
                   : brush.wrapMode == WrapMode::kTileFlipXY ? raster::TileMode::kMirror
                                                             : raster::TileMode::kRepeat;
  paint.matrix = brush.transform;
  return paint;
}

// Factor 0 gives the start colour and 1 the end colour; 0.25 between 0 and 200 gives 50. The
// result is opaque whatever alpha the two colours have, unlike that of Mix in path_gradient.cpp.
ArgbColor Mix(ArgbColor start, ArgbColor end, float factor) {
  const auto channel = [&](int a, int b) {
    return ToInt(factor * static_cast<float>(b) + (1 - factor) * static_cast<float>(a));
  };
  return {255, channel(start.Red(), end.Red()), channel(start.Green(), end.Green()),
          channel(start.Blue(), end.Blue())};
}

// Explicit colours win over blend factors, and these over the plain run from start to end colour.
// Stops keep the order in which the brush lists them.
std::vector<raster::GradientStop> MakeStops(const LinearGradientBrushData& brush) {
  std::vector<raster::GradientStop> stops;
  if (!brush.interpolationColors.empty()) {
    for (const ColorStop& stop : brush.interpolationColors) {
      stops.push_back({stop.position, stop.color.argb});
    }
  } else if (!brush.blendPositions.empty()) {
    const std::vector<float> factors =
        brush.blendFactors.empty() ? std::vector<float>{0, 1} : brush.blendFactors;
    for (size_t i = 0; i < brush.blendPositions.size(); ++i) {
      stops.push_back(
          {brush.blendPositions[i], Mix(brush.startColor, brush.endColor, At(factors, i)).argb});
    }
  } else {
    return {{0, brush.startColor.argb}, {1, brush.endColor.argb}};
  }
  // The gradient has to cover 0 to 1, so the outer colours are extended: stops at 0.2 and 0.8
  // become 0, 0.2, 0.8 and 1. Both branches that get here have added at least one stop, so front
  // and back exist.
  if (stops.front().position != 0) stops.insert(stops.begin(), {0, stops.front().argb});
  if (stops.back().position != 1) stops.push_back({1, stops.back().argb});
  return stops;
}

Paint CreatePaintOf(const LinearGradientBrushData& brush) {
  const RectangleF& r = brush.rectangle;
  Paint paint;
  paint.gradient = MakeStops(brush);
  // The gradient runs along the top edge from left to right; any other direction comes from the
  // brush's transform.
  paint.gradientStart = {r.x, r.y};
  paint.gradientEnd = {r.Right(), r.y};
  // It changes along x alone.
  const bool isMirrored =
      brush.wrapMode == WrapMode::kTileFlipX || brush.wrapMode == WrapMode::kTileFlipXY;
  paint.tileMode = isMirrored ? raster::TileMode::kMirror : raster::TileMode::kRepeat;
  paint.matrix = brush.transform;
  return paint;
}

Paint CreatePaintOf(const PathGradientBrushData& brush) { return CreatePathGradientPaint(brush); }

// Anchor caps are drawn as their plain counterparts, and caps not named here end flat.
raster::LineCap ToCap(PenLineCap cap) {
  switch (cap) {
    case PenLineCap::kSquare:
    case PenLineCap::kSquareAnchor:
      return raster::LineCap::kSquare;
    case PenLineCap::kRound:
    case PenLineCap::kRoundAnchor:
      return raster::LineCap::kRound;
    default:
      return raster::LineCap::kFlat;
  }
}

// Round caps make a dash longer by a pen width, which its length makes up for.
void SetDashes(const Pen& pen, raster::Stroke& stroke) {
  constexpr double kShortest = 0.01;
  const std::vector<float>& pattern = pen.GetDashPattern();
  // With fewer than two lengths the line stays solid and keeps the cap of its start.
  if (pattern.size() < 2) return;
  const bool isRound = pen.dashCap == DashCap::kRound;
  const double longer = isRound ? 1 : 0;
  stroke.cap = isRound ? raster::LineCap::kRound : raster::LineCap::kFlat;
  stroke.dashOffset = pen.dashOffset;
  // An odd pattern goes on with dashes where it had gaps.
  const size_t count = pattern.size() % 2 == 0 ? pattern.size() : 2 * pattern.size();
  // Lengths count in pen widths, so a round cap's share is 1. With round caps {3, 1} becomes {2,
  // 2}. The odd {3, 1, 2} is run through twice and becomes {2, 2, 1, 4, 0.01, 3}, where kShortest
  // keeps the dash of length 0 alive.
  for (size_t i = 0; i < count; ++i) {
    const double length = pattern[i % pattern.size()] + (i % 2 == 0 ? -longer : longer);
    stroke.dashes.push_back(std::max(length, kShortest));
  }
}

}  // namespace

// A new kind of brush needs its own CreatePaintOf overload, or this does not compile.
Paint BrushPaintFactory::CreatePaint(const Brush& brush) {
  return std::visit([](const auto& data) { return CreatePaintOf(data); }, brush);
}

// A pen without a brush gets a default Paint.
PenPaint PenPaintFactory::CreatePaint(const Pen& pen) {
  return {pen.brush ? BrushPaintFactory::CreatePaint(*pen.brush) : Paint(), CreateStroke(pen)};
}

raster::Stroke PenPaintFactory::CreateStroke(const Pen& pen) {
  raster::Stroke stroke;
  stroke.width = pen.width;
  stroke.join = pen.lineJoin == PenLineJoin::kMiter   ? raster::LineJoin::kMiter
                : pen.lineJoin == PenLineJoin::kBevel ? raster::LineJoin::kBevel
                                                      : raster::LineJoin::kRound;
  stroke.miterLimit = pen.miterLimit;
  stroke.cap = ToCap(pen.startCap);
  // Has to come after the cap is set, since a dashed line replaces it with the dash cap.
  SetDashes(pen, stroke);
  return stroke;
}

}  // namespace korvo::drawing
