#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/finder_records.h"

// How finder patterns see each other. In a picture full of them that is asked for a million pairs.
namespace korvo::scanner {

// What a finder pattern needs to tell where others lie, worked out once for all of them.
struct FinderFrame {
  PointF centre, u, v;  // the sides of a module
  float area;           // of one
  bool lightOnDark, round;

  FinderFrame(const FinderCandidate& finder)
      : centre(finder.centre),
        u(finder.crossingAlong.Module()),
        v(finder.crossingAcross.Module()),
        area(Cross(u, v)),
        lightOnDark(finder.lightOnDark),
        round(finder.round) {}

  // The way to a point, in modules along and across the pattern's sides.
  PointF InModules(PointF target) const {
    const PointF way = target - centre;
    return {Cross(way, v) / area, Cross(u, way) / area};
  }

  struct Sight {
    float modules;    // to a point, if modules were as large everywhere as here
    float deviation;  // from the nearer side of the pattern, as a tangent
  };
  Sight Look(PointF target) const {
    const auto [x, y] = InModules(target);
    const float along = std::abs(x), across = std::abs(y);
    if (round) return {std::hypot(along, across), 0};
    return {std::max(along, across), std::min(along, across) / std::max(along, across)};
  }
};

// The way from one finder pattern to another, as a side of a symbol.
struct ModuleCount {
  float modules;    // between the centres, in true perspective
  float depth;      // how much farther away the other end is, as a factor
  float deviation;  // from the patterns' own sides, as a tangent
};

// None where the two cannot belong to one side.
inline std::optional<ModuleCount> CountModules(const FinderFrame& a, const FinderFrame& b) {
  constexpr float kMostDeviation = 0.36f, kMostDepth = 1.8f;  // by photographs
  if (a.lightOnDark != b.lightOnDark) return std::nullopt;
  const auto there = a.Look(b.centre);
  if (there.deviation >= kMostDeviation) return std::nullopt;  // most end here
  const auto back = b.Look(a.centre);
  // Widths shrink with the square of the distance, so that their geometric mean counts modules.
  const ModuleCount count{std::sqrt(there.modules * back.modules),
                          std::sqrt(back.modules / there.modules),
                          std::max(there.deviation, back.deviation)};
  // From one side's 14 modules to 170, and a little more. Nothing is true of what is no number.
  const bool isSide = count.modules > 10 && count.modules < 190 &&
                      count.deviation < kMostDeviation && count.depth < kMostDepth &&
                      count.depth > 1 / kMostDepth;
  return isSide ? std::optional(count) : std::nullopt;
}

}  // namespace korvo::scanner
