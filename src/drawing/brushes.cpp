/*
 * Checks and completes the values that describe brushes and pens. Constructors refuse gradients
 * and blends that could not be drawn, and a blend is extended to cover 0 to 1. The dash setters of
 * a pen keep its style and its pattern in step.
 */
#include "drawing/brushes.h"

#include <cmath>

#include "common/errors.h"

namespace korvo::drawing {

LinearGradientBrushData::LinearGradientBrushData(ArgbColor start, ArgbColor end,
                                                 const RectangleF& bounds)
    : startColor(start), endColor(end), rectangle(bounds) {
  if (bounds.width == 0 || bounds.height == 0) {
    throw ArgumentException("A gradient needs width and height, not " +
                            std::to_string(bounds.width) + " x " + std::to_string(bounds.height) +
                            ".");
  }
}

bool PathGradientBrushData::HasArea() const {
  // Without figures there is no boundary to judge, which counts as having area.
  if (boundaryPath.figures.empty()) return true;
  const RectangleF bounds = PathBoundsVisitor::Measure(boundaryPath);
  return bounds.width != 0 && bounds.height != 0;
}

ColorBlend::ColorBlend(std::span<const float> at, std::span<const ArgbColor> of)
    : positions(at.begin(), at.end()), colors(of.begin(), of.end()) {
  if (positions.size() != colors.size() || positions.size() < 2) {
    throw ArgumentException("A blend needs at least 2 colours and as many positions, not " +
                            std::to_string(colors.size()) + " and " +
                            std::to_string(positions.size()) + ".");
  }
  for (const float position : positions) {
    // Negated so that NaN, for which both comparisons are false, is refused too.
    if (!(position >= 0 && position <= 1)) {
      throw ArgumentException("Positions of a blend lie between 0 and 1, not at " +
                              std::to_string(position) + ".");
    }
  }
  // Positions 0.25 and 0.75 become 0, 0.25, 0.75 and 1, with the first and last colours doubled.
  if (positions.front() != 0) {
    positions.insert(positions.begin(), 0);
    colors.insert(colors.begin(), colors.front());
  }
  if (positions.back() != 1) {
    positions.push_back(1);
    colors.push_back(colors.back());
  }
}

void Pen::SetDashStyle(DashStyle style) {
  dashStyle_ = style;
  // Patterns alternate dash and gap, beginning with a dash: {3, 1, 1, 1} is a dash of three
  // widths, a gap, a dot and a gap.
  switch (style) {
    case DashStyle::kSolid:
      return dashPattern_.clear();
    case DashStyle::kDash:
      dashPattern_ = {3, 1};
      return;
    case DashStyle::kDot:
      dashPattern_ = {1, 1};
      return;
    case DashStyle::kDashDot:
      dashPattern_ = {3, 1, 1, 1};
      return;
    case DashStyle::kDashDotDot:
      dashPattern_ = {3, 1, 1, 1, 1, 1};
      return;
    case DashStyle::kCustom:
      return;
  }
  throw ArgumentException("There is no dash style " + std::to_string(static_cast<int>(style)) +
                          ".");
}

// The style becomes kCustom even where the pattern equals that of a named style.
void Pen::SetDashPattern(std::vector<float> pattern) {
  dashPattern_ = std::move(pattern);
  dashStyle_ = DashStyle::kCustom;
}

}  // namespace korvo::drawing
