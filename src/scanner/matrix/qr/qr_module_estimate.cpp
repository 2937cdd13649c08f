#include "scanner/matrix/qr/qr_module_estimate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/four_places.h"
#include "scanner/matrix/qr/finder_frame.h"
#include "scanner/matrix/qr/qr_corner_geometry.h"
#include "scanner/matrix/qr/qr_version_estimator.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::QrVersionTable;

constexpr float kPlain = 1.4f;  // timing patterns, both together; by photographs

// Bit 0 to 17 of the version information beside a finder pattern, `u` and `v` being the ways to the
// next module away from the corner pattern and across: three modules wide, six long.
int ReadVersionInfo(const GrayImage& image, PointF centre, PointF u, PointF v) {
  std::array<float, 18> values;
  for (int bit = 0; bit < 18; ++bit) {
    const int along = bit % 3 - 7, across = bit / 3 - 3;
    values[bit] = image.GetPixel(
        PointF{centre.x + along * u.x + across * v.x, centre.y + along * u.y + across * v.y});
  }
  const auto [darkest, lightest] = std::ranges::minmax(values);
  int info = 0;
  for (int bit = 0; bit < 18; ++bit) info |= (values[bit] < (darkest + lightest) / 2) << bit;
  return info;
}

// The size that the symbol itself tells, if it is large enough to do so; 0 if not.
int ToldSize(const QrDetectorState& state, const GrayImage& image) {
  const PointF a = state.a.centre;
  int best = 0, fewestErrors = 4;
  const auto look = [&](const FinderCandidate& finder, const FinderCandidate& other) {
    // Away from the corner pattern, and the way from there to the other pattern.
    const PointF back = QrCornerGeometry::OrientCrossings(finder, a).first, u{-back.x, -back.y};
    const PointF far{finder.centre.x + other.centre.x - a.x,
                     finder.centre.y + other.centre.y - a.y};
    const PointF v = QrCornerGeometry::OrientCrossings(finder, far).first;
    const int info = ReadVersionInfo(image, finder.centre, u, v);
    const auto [index, errors] = QrVersionEstimator::MatchWord(info, QrTables::VersionWords());
    if (errors >= fewestErrors) return;
    fewestErrors = errors;
    best = QrVersionTable::Size(index + 7);
  };
  look(state.b, state.c);
  look(state.c, state.b);
  return best;
}

// The modules between two finder patterns and their separators, by their place in the row or
// column. `place` tells where module 7, 8 and so on lie in the image, four at once.
using TimingModules = std::array<uint8_t, 177>;

template <typename Place>
TimingModules TimingProbe(const GrayImage& image, int size, Place place) {
  TimingModules modules;
  for (int i = 7; i <= size - 8; i += 4) {
    const FourPlaces four = place(kFirstFour + static_cast<float>(i));
    for (int k = 0; k < 4; ++k) modules[i + k] = image.GetPixel(PointF{four.x[k], four.y[k]});
  }
  return modules;
}

// How much they are dark and light in turn: 1 when they are, about 0 when they are something else.
float LooksLikeTiming(const TimingModules& modules, int size) {
  int regular = 0, total = 0;
  for (int i = 8; i <= size - 8; ++i) {
    const int step = modules[i] - modules[i - 1];
    regular += i % 2 == 0 ? -step : step;
    total += std::abs(step);
  }
  return total > 0 ? static_cast<float>(regular) / total : 0;
}

QrModuleEstimate TrySize(const QrDetectorState& state, const GrayImage& image, int size,
                         float depthB, float depthC) {
  QrModuleEstimate best{size, depthB, depthC};
  // The row between A and B is the column between A and C when these two are exchanged.
  QrDetectorState exchanged = state;
  std::swap(exchanged.b, exchanged.c);
  const auto look = [&](const QrDetectorState& from, float depth, float otherDepth) {
    const ModuleGrid grid = QrCornerGeometry::ThroughFinders(from, size, depth, otherDepth);
    const ModuleGrid::Line row(grid, 6.5f);
    return LooksLikeTiming(TimingProbe(image, size, [&](FourFloats i) { return row.At(i + 0.5f); }),
                           size);
  };
  // A wrong depth shifts the middle of a side by a quarter of the error.
  const float step = 1.0f / size;
  const int steps = std::max(1, ToInt(0.04f / step));
  for (int i = -steps; i <= steps; ++i) {
    const float b = depthB * (1 + i * step), c = depthC * (1 + i * step);
    const float row = look(state, b, depthC), column = look(exchanged, c, depthB);
    if (row > best.timingB) best.timingB = row, best.depthB = b;
    if (column > best.timingC) best.timingC = column, best.depthC = c;
  }
  return best;
}

// For a program that knew no greys and moved edges to the next pixel: finder patterns may seem to
// lie half a pixel aside, and so do the timing patterns then. `half` is that in modules.
QrModuleEstimate TryRoundedSize(const QrDetectorState& state, const GrayImage& image, int size,
                                float half) {
  WorkLimit::Count(20 * size);
  QrModuleEstimate estimate{size};
  const ModuleGrid grid = QrCornerGeometry::ThroughFinders(state, size, 1, 1);
  // `place` leads so far along and aside of the middle of a module.
  const auto best = [&](auto place) {
    float most = 0;
    for (const float along : {0.0f, -half, half}) {
      for (const float aside : {0.0f, -half, half}) {
        const auto modules = TimingProbe(image, size, [&](FourFloats i) {
          return place(i + 0.5f + along, FourFloats{} + (6.5f + aside));
        });
        most = std::max(most, LooksLikeTiming(modules, size));
      }
    }
    return most;
  };
  estimate.timingB =
      best([&](FourFloats along, FourFloats aside) { return grid.At(along, aside); });
  // Both together have to be plain.
  if (estimate.timingB + 1 <= kPlain) return estimate;
  estimate.timingC =
      best([&](FourFloats along, FourFloats aside) { return grid.At(aside, along); });
  return estimate;
}

// The corner module of the pattern's dark ring between the ways `ahead` and `aside`.
PointF RingCornerToward(const FinderCandidate& finder, PointF ahead, PointF aside) {
  return {finder.centre.x + 3 * (ahead.x + aside.x), finder.centre.y + 3 * (ahead.y + aside.y)};
}

// On paper that is not flat: leaves one pattern along its own side, in steps of its own modules,
// and arrives at the other one likewise. `aside` leads to the rest of the symbol.
float LooksLikeBentTiming(const GrayImage& image, int size, const FinderCandidate& from,
                          const FinderCandidate& to, PointF aside) {
  const auto side = [](const FinderCandidate& finder, PointF way) {
    const PointF target{finder.centre.x + way.x, finder.centre.y + way.y};
    return QrCornerGeometry::OrientCrossings(finder, target).first;
  };
  const PointF way{to.centre.x - from.centre.x, to.centre.y - from.centre.y};
  const PointF leave = side(from, way), back = side(to, {-way.x, -way.y});
  const PointF first = RingCornerToward(from, leave, side(from, aside));
  const PointF last = RingCornerToward(to, back, side(to, aside));
  const float modules = static_cast<float>(size - 13);
  const auto place = [&](FourFloats i) {
    // Hermite's cubic.
    const FourFloats t = (i - 6) / modules, s = 1 - t;
    const FourFloats p = s * s * (1 + 2 * t), q = t * t * (1 + 2 * s);
    const FourFloats u = t * s * s * modules, v = s * t * t * modules;
    return FourPlaces{p * first.x + q * last.x + u * leave.x + v * back.x,
                      p * first.y + q * last.y + u * leave.y + v * back.y};
  };
  return LooksLikeTiming(TimingProbe(image, size, place), size);
}

QrModuleEstimate TryBentSize(const QrDetectorState& state, const GrayImage& image, int size) {
  const PointF a = state.a.centre, b = state.b.centre, c = state.c.centre;
  QrModuleEstimate estimate{size};
  estimate.timingB = LooksLikeBentTiming(image, size, state.a, state.b, {c.x - a.x, c.y - a.y});
  estimate.timingC = LooksLikeBentTiming(image, size, state.a, state.c, {b.x - a.x, b.y - a.y});
  return estimate;
}

// The best of the sizes from `fewest` to `most` modules.
template <typename Try>
QrModuleEstimate BestSize(float fewest, float most, Try trySize) {
  QrModuleEstimate best;
  for (int version = 1; version <= QrVersionTable::kVersions; ++version) {
    const int size = QrVersionTable::Size(version);
    if (size < fewest || size > most) continue;
    const QrModuleEstimate estimate = trySize(size);
    if (estimate.TimingVotes() > best.TimingVotes()) best = estimate;
  }
  return best;
}

}  // namespace

float QrModuleEstimate::OfFinder(const FinderCandidate& finder) {
  return (finder.crossingAlong.Length() + finder.crossingAcross.Length()) / 14;
}

std::optional<QrModuleEstimate> QrModuleEstimate::ForTriple(const QrDetectorState& state,
                                                            const GrayImage& image) {
  WorkLimit::Count(4000);
  const auto sideB = CountModules(state.a, state.b), sideC = CountModules(state.a, state.c);
  if (!sideB || !sideC) return std::nullopt;
  const float fewest = std::min(sideB->modules, sideC->modules) + 7,
              most = std::max(sideB->modules, sideC->modules) + 7, mean = (fewest + most) / 2;
  constexpr float kLeast = 0.5f;  // by photographs
  constexpr float kSmall = 3;     // pixels a module
  // Data of a symbol too small to tell its size may look like that.
  std::optional<QrModuleEstimate> told;
  const int toldSize = mean > 40 ? ToldSize(state, image) : 0;
  if (toldSize > fewest - 0.1f * mean && toldSize < most + 0.1f * mean) {
    told = TrySize(state, image, toldSize, sideB->depth, sideC->depth);
    if (told->TimingVotes() > kPlain) return told;
  }
  const float doubt = 2.2f + 0.03f * mean;
  QrModuleEstimate best = BestSize(mean - doubt, mean + doubt, [&](int size) {
    return TrySize(state, image, size, sideB->depth, sideC->depth);
  });
  const float module = OfFinder(state.a);
  if (best.TimingVotes() < kPlain && module < kSmall) {
    // A pixel more or less makes much of a finder pattern that is so small.
    const float more = doubt + mean / (7 * module);
    const QrModuleEstimate rounded = BestSize(mean - more, mean + more, [&](int size) {
      return TryRoundedSize(state, image, size, 0.5f / module);
    });
    if (rounded.TimingVotes() > kPlain) return rounded;
  }
  if (best.TimingVotes() < kPlain && !state.a.round) {
    // Round a bottle, modules are narrow at both ends, and seem to be more than they are.
    const QrModuleEstimate bent = BestSize(
        fewest - doubt, most + doubt, [&](int size) { return TryBentSize(state, image, size); });
    if (bent.TimingVotes() > best.TimingVotes()) best = bent;
  }
  // Where damage hides the timing patterns, the words with check bits are worth more.
  if (told && best.TimingVotes() < kPlain) return told;
  return best.TimingVotes() < kLeast ? std::nullopt : std::optional(best);
}

}  // namespace korvo::scanner
