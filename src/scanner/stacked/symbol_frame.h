#pragma once

#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>

#include "common/geometry.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// From 0 to 1, line after line: however many there are, they come from everywhere. Equal steps
// might miss each third row.
inline double ScatteredPlace(size_t line) {
  return std::fmod((static_cast<double>(line) + 0.5) * std::numbers::phi, 1);
}

// The same for a few lines that shall meet rows of all three kinds. No step recurs: whichever does
// is nearly a multiple of three rows in some symbols.
inline double RestlessPlace(size_t line) {
  const auto i = static_cast<double>(line);
  return std::fmod(i * (std::numbers::phi + 0.002 * i), 1);
}

// A straight line that all rows of a symbol begin or end at.
struct SymbolEdge {
  PointD top, bottom;
  double module;  // its length along the rows here

  PointD At(double place) const { return Between(top, bottom, place); }
  void Move(PointD way) {
    top = top + way;
    bottom = bottom + way;
  }
};

// From one edge to the other, as a row runs, seen in perspective.
struct FrameLine {
  PointD from, to;
  double modules, bend;

  PointD At(double module) const {
    return Between(from, to, bend * module / (modules + (bend - 1) * module));
  }
};

// What lies between two such edges.
struct SymbolFrame {
  SymbolEdge left, right;
  double modules;  // from edge to edge
  // Damaged and truncated symbols may show only one edge. The other is a guess then.
  bool hasLeft = true, hasRight = true;
  // Whether several rows have shown on both edges that a symbol is there.
  bool isSeen = false;

  // Places on the edges are 0 at their top and 1 at their bottom.
  FrameLine LineAt(double leftPlace, double rightPlace) const {
    return {left.At(leftPlace), right.At(rightPlace), modules,
            std::sqrt(left.module / right.module)};
  }
  double Width() const { return Length(right.At(0.5) - left.At(0.5)); }
  double Height() const { return Length(left.bottom - left.top); }
  std::array<PointD, 4> Corners() const { return {left.top, right.top, right.bottom, left.bottom}; }
  // The same upside down.
  SymbolFrame Turned() const {
    return {{right.bottom, right.top, right.module}, {left.bottom, left.top, left.module}, modules};
  }
};

// Leaves what change(step) or change(-step) makes of a frame, whichever makes its patterns plainer,
// if either does: measure() gives more than `leastGain` times the clarity that they had before.
template <typename Change, typename Measure>
void TryBothWays(SymbolFrame& frame, float& clarity, float leastGain, double step, Change change,
                 Measure measure) {
  const SymbolFrame before = frame;
  SymbolFrame best = frame;
  float most = leastGain * clarity;
  for (const double way : {step, -step}) {
    change(way);
    const float now = measure();
    if (now > most) most = clarity = now, best = frame;
    frame = before;
  }
  frame = best;
}

// A row that was recognized on a line across the symbol.
struct SeenRow {
  double place;  // of the line on the edge
  int row;
};

// Where the middles of rows lie on an edge.
struct RowPlaces {
  std::array<double, 3> factors{};

  double At(double row) const { return factors[0] + row * (factors[1] + row * factors[2]); }
  // None where less than two rows are known, or half of them are wrong.
  static std::optional<RowPlaces> Fit(std::span<const SeenRow> seen, int rows);
};

// Degrees, from the corners of a symbol, its top left one first: how far its left edge leans, to
// whatever side. An upright symbol has 0, or 90 where it is higher than wide.
float SymbolAngle(std::span<const Point> corners);

}  // namespace korvo::scanner
