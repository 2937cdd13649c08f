#include "scanner/matrix/qr_module_estimate.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/qr_corner_geometry.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::QrVersionTable;

// One finder pattern seen from another.
struct Sight {
  float modules;    // between them, if modules were as large everywhere as here
  float deviation;  // from the nearer side of the pattern, as a tangent
};

Sight Look(const FinderCandidate& from, const FinderCandidate& to) {
  const auto [x, y] = from.InModules(to.centre);
  const float along = std::abs(x), across = std::abs(y);
  if (from.round) return {std::hypot(along, across), 0};
  return {std::max(along, across), std::min(along, across) / std::max(along, across)};
}

// Bit 0 to 17 of the version information beside a finder pattern, `u` and `v` being the ways to the
// next module away from the corner pattern and across: three modules wide, six long.
int ReadVersionInfo(const GrayImage& image, PointF centre, PointF u, PointF v) {
  std::array<float, 18> values;
  for (int bit = 0; bit < 18; ++bit) {
    const int along = bit % 3 - 7, across = bit / 3 - 3;
    values[bit] = image.GetPixel(ToInt(std::floor(centre.x + along * u.x + across * v.x)),
                                 ToInt(std::floor(centre.y + along * u.y + across * v.y)));
  }
  const auto [darkest, lightest] = std::ranges::minmax(values);
  int info = 0;
  for (int bit = 0; bit < 18; ++bit) info |= (values[bit] < (darkest + lightest) / 2) << bit;
  return info;
}

// The size that the symbol itself tells, if it is large enough to do so; 0 if not.
int ToldSize(const QrDetectorState& state, const GrayImage& image) {
  const PointF a = state.a.centre;
  int best = 0, bestDistance = 4;
  const auto look = [&](const FinderCandidate& finder, const FinderCandidate& other) {
    // Away from the corner pattern, and the way from there to the other pattern.
    const PointF back = QrCornerGeometry::OrientCrossings(finder, a).first, u{-back.x, -back.y};
    const PointF far{finder.centre.x + other.centre.x - a.x,
                     finder.centre.y + other.centre.y - a.y};
    const PointF v = QrCornerGeometry::OrientCrossings(finder, far).first;
    const int info = ReadVersionInfo(image, finder.centre, u, v);
    for (int version = 7; version <= QrVersionTable::kVersions; ++version) {
      const int distance = GrayImageOps::BitDistance(info, symbology::QrVersionInfo(version));
      if (distance >= bestDistance) continue;
      bestDistance = distance;
      best = QrVersionTable::Size(version);
    }
  };
  look(state.b, state.c);
  look(state.c, state.b);
  return best;
}

// How much a row or column of modules looks like dark and light ones in turn: 1 when it does, about
// 0 when it is something else.
float LooksLikeTiming(const ModuleGrid& grid, const GrayImage& image, bool row) {
  const int size = grid.Modules().width;
  float last = 0, regular = 0, total = 0;
  for (int i = 7; i <= size - 8; ++i) {
    const float along = i + 0.5f;
    const PointF p = row ? grid.At(along, 6.5f) : grid.At(6.5f, along);
    const float value = image.GetPixel(ToInt(std::floor(p.x)), ToInt(std::floor(p.y)));
    if (i > 7) {
      const float step = value - last;
      regular += i % 2 == 0 ? -step : step;
      total += std::abs(step);
    }
    last = value;
  }
  return total > 0 ? regular / total : 0;
}

QrModuleEstimate TrySize(const QrDetectorState& state, const GrayImage& image, int size,
                         float depthB, float depthC) {
  QrModuleEstimate best{size, depthB, depthC};
  // A wrong depth shifts the middle of a side by a quarter of the error.
  const float step = 1.0f / size;
  const int steps = std::max(1, ToInt(0.04f / step));
  for (int i = -steps; i <= steps; ++i) {
    const float b = depthB * (1 + i * step), c = depthC * (1 + i * step);
    const float row =
        LooksLikeTiming(QrCornerGeometry::ThroughFinders(state, size, b, depthC), image, true);
    if (row > best.timingB) best.timingB = row, best.depthB = b;
    const float column =
        LooksLikeTiming(QrCornerGeometry::ThroughFinders(state, size, depthB, c), image, false);
    if (column > best.timingC) best.timingC = column, best.depthC = c;
  }
  return best;
}

}  // namespace

float QrModuleEstimate::OfFinder(const FinderCandidate& finder) {
  return (finder.crossingAlong.Length() + finder.crossingAcross.Length()) / 14;
}

std::optional<ModuleCount> QrModuleEstimate::CountBetween(const FinderCandidate& a,
                                                          const FinderCandidate& b) {
  constexpr float kMostDeviation = 0.36f, kMostDepth = 1.8f;
  if (a.lightOnDark != b.lightOnDark) return std::nullopt;
  const Sight there = Look(a, b), back = Look(b, a);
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

std::optional<QrModuleEstimate> QrModuleEstimate::ForTriple(const QrDetectorState& state,
                                                            const GrayImage& image) {
  const auto sideB = CountBetween(state.a, state.b), sideC = CountBetween(state.a, state.c);
  if (!sideB || !sideC) return std::nullopt;
  const float modules = (sideB->modules + sideC->modules) / 2 + 7;
  const int told = modules > 40 ? ToldSize(state, image) : 0;
  if (std::abs(told - modules) < 0.1f * modules) {
    return TrySize(state, image, told, sideB->depth, sideC->depth);
  }
  const float doubt = 2.2f + 0.03f * modules;
  QrModuleEstimate best;
  for (int version = 1; version <= QrVersionTable::kVersions; ++version) {
    const int size = QrVersionTable::Size(version);
    if (std::abs(size - modules) > doubt) continue;
    const QrModuleEstimate estimate = TrySize(state, image, size, sideB->depth, sideC->depth);
    if (estimate.TimingVotes() > best.TimingVotes()) best = estimate;
  }
  return best.TimingVotes() < 0.5f ? std::nullopt : std::optional(best);
}

}  // namespace korvo::scanner
