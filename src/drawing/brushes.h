#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"
#include "drawing/colors.h"

namespace korvo::drawing {

// How to fill and how to stroke, apart from how that is drawn; see paints.h for that. All are
// plain values, whose copies are independent.

struct SolidBrushData {
  ArgbColor color;
};

struct HatchBrushData {
  int hatchStyle = 0;  // 0 to 52; any other draws the picture of a broken image
  ArgbColor backColor, foreColor;
};

// What a brush does beyond the edge of its picture or gradient.
enum class WrapMode { kTile = 0, kTileFlipX = 1, kTileFlipY = 2, kTileFlipXY = 3, kClamp = 4 };

struct TransformedBrushData {
  WrapMode wrapMode = WrapMode::kTile;
  AffineMatrix transform;
};

struct TextureBrushData : TransformedBrushData {
  // A whole image file, of any kind that Bitmap::FromStream() reads.
  std::shared_ptr<const std::vector<uint8_t>> image;
  RectangleF sourceRectangle;  // the part of it that is laid, in pixels; all of it where empty
  std::vector<ColorRemap> remapTable;
  float opacity = 1;
};

struct ColorStop {
  ArgbColor color;
  float position = 0;
};

// The colours between the two ends: interpolationColors where there are any, else a mixture of the
// end colours by blendFactors at blendPositions.
struct GradientBrushData : TransformedBrushData {
  std::vector<float> blendFactors, blendPositions;
  std::vector<ColorStop> interpolationColors;
};

// Runs from the left edge of the rectangle to the right one; the transform turns it.
struct LinearGradientBrushData : GradientBrushData {
  ArgbColor startColor, endColor;
  RectangleF rectangle;

  // Throws ArgumentException for a rectangle without width or height.
  LinearGradientBrushData(ArgbColor start, ArgbColor end, const RectangleF& bounds);
};

// Runs from a centre to the boundary. interpolationColors begin at the boundary.
struct PathGradientBrushData : GradientBrushData {
  VectorPath boundaryPath;
  std::vector<ArgbColor> surroundColors;  // of the boundary's points in turn
  std::optional<ArgbColor> centerColor;
  PointF centerPoint;

  // False where the boundary encloses nothing that could be filled.
  bool HasArea() const;
};

using Brush = std::variant<SolidBrushData, HatchBrushData, TextureBrushData,
                           LinearGradientBrushData, PathGradientBrushData>;

// Colours at positions that run from 0 to 1. The first and the last colour fill what was left out
// at the ends.
struct ColorBlend {
  std::vector<float> positions;
  std::vector<ArgbColor> colors;

  // Throws ArgumentException unless there are as many positions as colours, at least two, and all
  // positions lie between 0 and 1.
  ColorBlend(std::span<const float> at, std::span<const ArgbColor> of);
};

enum class PenLineCap {
  kFlat = 0,
  kSquare = 1,
  kRound = 2,
  kTriangle = 3,
  kNoAnchor = 16,
  kSquareAnchor = 17,
  kRoundAnchor = 18,
  kDiamondAnchor = 19,
  kArrowAnchor = 20,
  kAnchorMask = 240,
  kCustom = 255
};
enum class DashCap { kFlat = 0, kRound = 2, kTriangle = 3 };
enum class DashStyle {
  kSolid = 0,
  kDash = 1,
  kDot = 2,
  kDashDot = 3,
  kDashDotDot = 4,
  kCustom = 5
};
enum class PenLineJoin { kMiter = 0, kBevel = 1, kRound = 2, kMiterClipped = 3 };

enum class LineCapKind { kNone, kTriangle, kStealth, kDiamond, kOval, kArrow, kCustom };
enum class LineCapSize { kSmall, kMedium, kLarge };

// A shape of the caller's own at the end of a line, drawn as if the line came from above and ended
// at (0, 0), under a pen that is 1 wide.
struct CustomLineCap {
  VectorPath path;
  float widthScale = 1;
  float baseInset = 0;    // how much shorter the line is, in widths
  bool isFilled = false;  // else stroked
};

struct LineCapDescriptor {
  LineCapKind kind = LineCapKind::kNone;
  LineCapSize width = LineCapSize::kSmall, length = LineCapSize::kSmall;
  std::shared_ptr<const CustomLineCap> customCap;
};

// Ends of lines that are shapes of their own.
struct LineCapSet {
  LineCapDescriptor startCap, endCap;
  float capWidth = 0.75f;  // of the pen, by which the shapes are measured
};

// Dash and gap lengths are in pen widths.
struct Pen {
  std::optional<Brush> brush;
  std::vector<float> compoundArray;  // kept, not drawn
  LineCapSet caps;
  int alignment = 0;  // kept, not drawn
  DashCap dashCap = DashCap::kFlat;
  float dashOffset = 0;
  PenLineCap startCap = PenLineCap::kFlat, endCap = PenLineCap::kFlat;
  PenLineJoin lineJoin = PenLineJoin::kMiter;
  float miterLimit = 10;
  float width = 1;

  Pen() = default;
  Pen(Brush fill, float penWidth) : brush(std::move(fill)), width(penWidth) {}

  DashStyle GetDashStyle() const { return dashStyle_; }
  const std::vector<float>& GetDashPattern() const { return dashPattern_; }
  // kCustom keeps the pattern that stands.
  void SetDashStyle(DashStyle style);
  void SetDashPattern(std::vector<float> pattern);

 private:
  DashStyle dashStyle_ = DashStyle::kSolid;
  std::vector<float> dashPattern_;
};

}  // namespace korvo::drawing
