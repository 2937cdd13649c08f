#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr_edge_refiner.h"
#include "scanner/matrix/qr_finder_pattern_finder.h"
#include "scanner/matrix/square_pattern.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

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
    const PointF back = finder.SideToward(a), u{-back.x, -back.y};
    const PointF far{finder.centre.x + other.centre.x - a.x,
                     finder.centre.y + other.centre.y - a.y};
    const int info = ReadVersionInfo(image, finder.centre, u, finder.SideToward(far));
    for (int version = 7; version <= symbology::QrVersionTable::kVersions; ++version) {
      const int distance = GrayImageOps::BitDistance(info, symbology::QrVersionInfo(version));
      if (distance >= bestDistance) continue;
      bestDistance = distance;
      best = symbology::QrVersionTable::Size(version);
    }
  };
  look(state.b, state.c);
  look(state.c, state.b);
  return best;
}

// The centres of the finder patterns, and the fourth one that a symbol does not have.
ModuleGrid ThroughFinders(const QrDetectorState& state, int size, float depthB, float depthC) {
  const PointF a = state.a.centre, b = state.b.centre, c = state.c.centre;
  const float w = depthB + depthC - 1;
  const PointF d{(depthB * b.x + depthC * c.x - a.x) / w, (depthB * b.y + depthC * c.y - a.y) / w};
  const float near = 3.5f, far = size - 3.5f;
  return ModuleGrid({size, size}, {PointF{near, near}, {far, near}, {far, far}, {near, far}},
                    {a, b, d, c});
}

// How much a row or column of modules looks like dark and light ones in turn: 1 when it does, about
// 0 when it is something else.
float TimingScore(const ModuleGrid& grid, const GrayImage& image, bool row) {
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

struct Estimate {
  int size = 0;
  float depthB = 1, depthC = 1;
  float row = 0, column = 0;  // scores
  float Score() const { return row + column; }
};

Estimate TrySize(const QrDetectorState& state, const GrayImage& image, int size, float depthB,
                 float depthC) {
  Estimate best{size, depthB, depthC};
  // A wrong depth shifts the middle of a side by a quarter of the error.
  const float step = 1.0f / size;
  const int steps = std::max(1, ToInt(0.04f / step));
  for (int i = -steps; i <= steps; ++i) {
    const float b = depthB * (1 + i * step), c = depthC * (1 + i * step);
    const float row = TimingScore(ThroughFinders(state, size, b, depthC), image, true);
    if (row > best.row) best.row = row, best.depthB = b;
    const float column = TimingScore(ThroughFinders(state, size, depthB, c), image, false);
    if (column > best.column) best.column = column, best.depthC = c;
  }
  return best;
}

// Damaged patterns may still be seen by those who know where to look.
void Seek(FinderCandidate& finder, const GrayImage& image) {
  const PointF u = finder.crossingAlong.Module(), v = finder.crossingAcross.Module();
  const auto offset = SquarePattern::kFinder.Find(image, finder.centre, u, v, 4, 0.5f);
  if (!offset) return;
  finder.MoveTo({finder.centre.x + offset->x * u.x + offset->y * v.x,
                 finder.centre.y + offset->x * u.y + offset->y * v.y});
}

// Not more than the size of the image away from it; never for what is not a number.
bool IsNear(PointF p, const GrayImage& image) {
  const float width = static_cast<float>(image.Width()),
              height = static_cast<float>(image.Height());
  return p.x >= -width && p.x <= 2 * width && p.y >= -height && p.y <= 2 * height;
}

void SetCorners(QrDetectorState& state, const ModuleGrid& grid) {
  state.size = grid.Modules().width;
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
}

}  // namespace

bool EstimateCorners(QrDetectorState& state, const GrayImage& image) {
  for (FinderCandidate* finder : {&state.a, &state.b, &state.c}) {
    if (finder->imagined) Seek(*finder, image);
  }
  const auto sideB = FinderSide::Between(state.a, state.b);
  const auto sideC = FinderSide::Between(state.a, state.c);
  if (!sideB || !sideC) return false;
  const float modules = (sideB->modules + sideC->modules) / 2 + 7;
  // Sizes are 21, 25, ... 177.
  const float doubt = 2.2f + 0.03f * modules;
  const int told = modules > 40 ? ToldSize(state, image) : 0;
  Estimate best;
  if (std::abs(told - modules) < 0.1f * modules) {
    best = TrySize(state, image, told, sideB->depth, sideC->depth);
  } else {
    for (int size = 21; size <= 177; size += 4) {
      if (std::abs(size - modules) > doubt) continue;
      const Estimate estimate = TrySize(state, image, size, sideB->depth, sideC->depth);
      if (estimate.Score() > best.Score()) best = estimate;
    }
    if (best.Score() < 0.5f) return false;
  }
  ModuleGrid grid = ThroughFinders(state, best.size, best.depthB, best.depthC);
  if (best.size > 21) {
    const float near = 3.5f, far = best.size - 3.5f, centre = best.size - 6.5f;
    const auto offset =
        QrEdgeRefiner::FindAlignmentPattern(grid, image, {centre, centre}, 3 + best.size / 16.0f);
    if (offset) {
      const PointF alignment = grid.At(centre + offset->x, centre + offset->y);
      grid = ModuleGrid({best.size, best.size},
                        {PointF{near, near}, {far, near}, {centre, centre}, {near, far}},
                        {state.a.centre, state.b.centre, alignment, state.c.centre});
    }
  }
  SetCorners(state, grid);
  return std::ranges::all_of(state.Corners(), [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
