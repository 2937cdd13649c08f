#include "scanner/matrix/qr/micro_qr_detector.h"

#include <algorithm>
#include <cmath>

#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::MicroQrDetector {
namespace {

constexpr int kSizes[] = {11, 13, 15, 17};
constexpr int kFinderSize = 8;  // with its separator

// The grid of a symbol with the finder pattern at its upper left, whose sides run along `u` and
// `v`: from one edge of the pattern to the other.
ModuleGrid GridAt(const FinderCandidate& finder, PointF u, PointF v, int size) {
  const PointF corner{finder.centre.x - (u.x + v.x) / 2, finder.centre.y - (u.y + v.y) / 2};
  const auto at = [&](float x, float y) {
    return PointF{corner.x + x * u.x + y * v.x, corner.y + x * u.y + y * v.y};
  };
  const float whole = size / 7.0f;
  return ModuleGrid({size, size}, {at(0, 0), at(whole, 0), at(whole, whole), at(0, whole)});
}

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

// Follows the timing patterns outwards, two modules at a time, from a finder pattern that `grid`
// has at its upper left.
void TryCorner(ModuleGrid grid, const GrayImage& image, std::vector<MicroQrCandidate>& candidates) {
  // A stain on one edge may be made up for by the other.
  constexpr float kLeast = 1.1f;
  const auto score = [&](int end) {
    return EdgeScore(grid, image, true, end) + EdgeScore(grid, image, false, end);
  };
  // The pattern alone shows most of a tilt.
  grid = Resize(grid, kFinderSize);
  for (int round = 0; round < 2; ++round) grid.Fit(image, FixedModules(kFinderSize));
  for (const int size : kSizes) {
    grid = Resize(grid, size);
    if (score(size) < kLeast) return;
    grid.Fit(image, FixedModules(size));
    const float whole = score(size + 2);
    if (whole > kLeast) candidates.push_back({grid, whole});
  }
}

}  // namespace

GrayImage FixedModules(int size) {
  GrayImage modules(size, size, ModuleGrid::kUnknown);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) {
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
  const auto side = [](const FinderRun& run) {
    return PointF{run.last.x - run.first.x, run.last.y - run.first.y};
  };
  PointF u = side(finder.crossingAlong), v = side(finder.crossingAcross);
  if (u.x * v.y - u.y * v.x < 0) v = {-v.x, -v.y};
  std::vector<MicroQrCandidate> candidates;
  for (int turn = 0; turn < 4; ++turn) {
    TryCorner(GridAt(finder, u, v, kSizes[0]), image, candidates);
    u = {-u.x, -u.y};
    std::swap(u, v);
  }
  std::ranges::stable_sort(candidates, std::greater{}, &MicroQrCandidate::score);
  return candidates;
}

}  // namespace korvo::scanner::MicroQrDetector
