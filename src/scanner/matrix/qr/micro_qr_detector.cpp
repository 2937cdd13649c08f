#include "scanner/matrix/qr/micro_qr_detector.h"

#include <algorithm>
#include <cmath>

#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::MicroQrDetector {
namespace {

constexpr int kSizes[] = {11, 13, 15, 17};  // modules a side

ModuleGrid Resize(const ModuleGrid& grid, int size) {
  const float s = static_cast<float>(size);
  return ModuleGrid({size, size}, {grid.At(0, 0), grid.At(s, 0), grid.At(s, s), grid.At(0, s)});
}

// How well the modules along one edge, from the separator of the finder pattern to `end`, are light
// and dark as they must be: the correlation, 1 at best. Behind the symbol paper is light.
float EdgeScore(const ModuleGrid& grid, const GrayImage& image, bool row, int end) {
  const int size = grid.Modules().width;
  float sum = 0, squares = 0, darkSum = 0;
  int dark = 0, count = 0;
  for (int i = 7; i < end; ++i, ++count) {
    const float along = i + 0.5f;
    const PointF p = row ? grid.At(along, 0.5f) : grid.At(0.5f, along);
    const float value = image.Bilinear(p.x, p.y);
    sum += value;
    squares += value * value;
    if (i % 2 != 0 || i >= size) continue;
    darkSum += value;
    ++dark;
  }
  const float share = static_cast<float>(dark) / count, mean = sum / count;
  const float variance = squares / count - mean * mean;
  if (variance < 25) return 0;
  return (share * mean - darkSum / count) / std::sqrt(variance * share * (1 - share));
}

// Of both edges with a timing pattern, up to `end`.
float EdgeScore(const ModuleGrid& grid, const GrayImage& image, int end) {
  return EdgeScore(grid, image, true, end) + EdgeScore(grid, image, false, end);
}

// Follows the timing patterns outwards, two modules at a time, from a finder pattern that `grid`
// has at its upper left.
void TryCorner(ModuleGrid grid, const GrayImage& image, std::vector<MicroQrCandidate>& candidates) {
  // A stain on one edge may be made up for by the other.
  constexpr float kLeast = 1.1f;
  for (const int size : kSizes) {
    grid = Resize(grid, size);
    if (EdgeScore(grid, image, size) < kLeast) return;
    grid.Fit(image, FixedModules(size));
    const float whole = EdgeScore(grid, image, size + 2);
    if (whole > kLeast) candidates.push_back({grid, whole});
  }
}

// Calls visit(grid) for the grid turned by each quarter.
template <typename Visit>
void ForEachTurn(const ModuleGrid& grid, Visit visit) {
  PointQuad corners = grid.Corners();
  for (int turn = 0; turn < 4; ++turn) {
    visit(ModuleGrid(grid.Modules(), corners));
    std::rotate(corners.begin(), corners.begin() + 1, corners.end());
  }
}

}  // namespace

ModuleGrid GridOn(const FinderCandidate& finder) {
  const auto side = [](const FinderRun& run) { return run.last - run.first; };
  const PointF u = side(finder.crossingAlong);
  PointF v = side(finder.crossingAcross);
  if (Cross(u, v) < 0) v = {-v.x, -v.y};
  const auto at = [&](float x, float y) { return finder.centre + u * x + v * y; };
  return {{kFinderSize, kFinderSize},
          {at(-0.5f, -0.5f), at(0.5f, -0.5f), at(0.5f, 0.5f), at(-0.5f, 0.5f)}};
}

GrayImage FixedModules(int size) {
  GrayImage modules(size, size, ModuleGrid::kUnknown);
  const int pattern = std::min(size, kFinderSize + 1);  // with its separator
  for (int y = 0; y < pattern; ++y) {
    for (int x = 0; x < pattern; ++x) {
      const bool isLight = SquarePattern::kFinder.IsLight(x - 3, y - 3);
      modules.Row(y)[x] = isLight ? ModuleGrid::kLight : ModuleGrid::kDark;
    }
  }
  for (int i = 8; i < size; ++i) {
    modules.Row(0)[i] = modules.Row(i)[0] = i % 2 == 0 ? ModuleGrid::kDark : ModuleGrid::kLight;
  }
  return modules;
}

std::vector<MicroQrCandidate> Detect(const FinderCandidate& finder, const GrayImage& image) {
  // The pattern shows most of a tilt.
  ModuleGrid grid = GridOn(finder);
  const GrayImage modules = FixedModules(kFinderSize);
  for (int round = 0; round < 2; ++round) grid.Fit(image, modules);
  std::vector<MicroQrCandidate> candidates;
  ForEachTurn(grid, [&](const ModuleGrid& turned) { TryCorner(turned, image, candidates); });
  std::ranges::stable_sort(candidates, std::greater{}, &MicroQrCandidate::score);
  return candidates;
}

std::vector<MicroQrCandidate> GuessAll(const ModuleGrid& finder, const GrayImage& image) {
  std::vector<MicroQrCandidate> guesses;
  ForEachTurn(finder, [&](const ModuleGrid& turned) {
    for (const int size : kSizes) {
      const ModuleGrid grid = Resize(turned, size);
      guesses.push_back({grid, EdgeScore(grid, image, size + 2)});
    }
  });
  std::ranges::stable_sort(guesses, std::greater{}, &MicroQrCandidate::score);
  return guesses;
}

}  // namespace korvo::scanner::MicroQrDetector
