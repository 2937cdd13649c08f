#include "scanner/matrix/micro_qr_detector.h"

#include <algorithm>
#include <cmath>

namespace korvo::scanner::MicroQrDetector {
namespace {

constexpr int kSizes[] = {11, 13, 15, 17};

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

GrayImage FixedModules(int size) {
  GrayImage modules(size, size, ModuleGrid::kUnknown);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) {
      const int ring = std::max(std::abs(x - 3), std::abs(y - 3));
      modules.Row(y)[x] = ring == 2 || ring == 4 ? ModuleGrid::kLight : ModuleGrid::kDark;
    }
  }
  for (int i = 8; i < size; ++i) {
    modules.Row(0)[i] = modules.Row(i)[0] = i % 2 == 0 ? ModuleGrid::kDark : ModuleGrid::kLight;
  }
  return modules;
}

// The share of modules along one edge that are as they must be: separator, timing pattern, and
// light paper behind it. The finder pattern tells what is dark.
float EdgeScore(const ModuleGrid& grid, const GrayImage& image, bool row, float threshold) {
  const int size = grid.Modules().width;
  int right = 0;
  for (int i = 7; i < size + 2; ++i) {
    const float along = i + 0.5f;
    const PointF p = row ? grid.At(along, 0.5f) : grid.At(0.5f, along);
    const bool dark = image.GetPixel(ToInt(std::floor(p.x)), ToInt(std::floor(p.y))) < threshold;
    right += dark == (i % 2 == 0 && i < size);
  }
  return static_cast<float>(right) / (size - 5);
}

}  // namespace

std::vector<ModuleGrid> Detect(const FinderCandidate& finder, const GrayImage& image) {
  const auto side = [](const FinderRun& run) {
    return PointF{run.last.x - run.first.x, run.last.y - run.first.y};
  };
  PointF u = side(finder.crossingAlong), v = side(finder.crossingAcross);
  if (u.x * v.y - u.y * v.x < 0) v = {-v.x, -v.y};
  const PointF stone = finder.centre, ring{stone.x + 2 * u.x / 7, stone.y + 2 * u.y / 7};
  const auto gray = [&](PointF p) {
    return image.GetPixel(ToInt(std::floor(p.x)), ToInt(std::floor(p.y)));
  };
  const float threshold = (gray(stone) + gray(ring)) / 2.0f;

  struct Guess {
    float score;
    ModuleGrid grid;
  };
  std::vector<Guess> guesses;
  for (int turn = 0; turn < 4; ++turn) {
    for (const int size : kSizes) {
      const ModuleGrid grid = GridAt(finder, u, v, size);
      const float row = EdgeScore(grid, image, true, threshold);
      const float column = EdgeScore(grid, image, false, threshold);
      if (std::min(row, column) > 0.7f) guesses.push_back({row + column, grid});
    }
    u = {-u.x, -u.y};
    std::swap(u, v);
  }
  std::ranges::stable_sort(guesses, std::greater{}, &Guess::score);
  std::vector<ModuleGrid> grids;
  for (Guess& guess : guesses) {
    const GrayImage fixed = FixedModules(guess.grid.Modules().width);
    for (int round = 0; round < 2; ++round) guess.grid.Fit(image, fixed);
    grids.push_back(std::move(guess.grid));
  }
  return grids;
}

}  // namespace korvo::scanner::MicroQrDetector
