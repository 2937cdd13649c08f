/*
 * Draws the finder patterns of an upright symbol into a grid that is otherwise unknown, and tells
 * whether a sampled grid shows all three of a QR Code. Both go through ForEach, so that drawing
 * and checking agree on where the patterns lie.
 */
#include "scanner/matrix/qr/qr_finder_modules.h"

#include "common/geometry.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrFinderModules {
namespace {

constexpr int kLargestMicro = 17;  // modules a side

// Calls visit(place, isLight) for those of each pattern that are so near its corner of the symbol.
template <typename Visit>
void ForEach(int size, int near, Visit visit) {
  const int last = size - 1;
  for (int y = 0; y < near; ++y) {
    for (int x = 0; x < near; ++x) {
      // The pattern's centre is module 3, 3. The same answer serves the mirrored places below, as
      // the pattern looks alike from each side.
      const bool isLight = SquarePattern::kFinder.IsLight(x - 3, y - 3);
      visit(Point{x, y}, isLight);
      if (size <= kLargestMicro) continue;
      visit(Point{last - x, y}, isLight);
      visit(Point{x, last - y}, isLight);
    }
  }
}

}  // namespace

GrayImage Draw(int size) {
  GrayImage modules(size, size, ModuleGrid::kUnknown);
  ForEach(size, 8, [&](Point place, bool isLight) {
    modules.Row(place.y)[place.x] = isLight ? ModuleGrid::kLight : ModuleGrid::kDark;
  });
  return modules;
}

bool AreInPlain(const GrayImage& modules) {
  if (modules.Width() <= kLargestMicro) return false;
  int wrong = 0;
  ForEach(modules.Width(), 7, [&](Point place, bool isLight) {
    wrong += (modules.Row(place.y)[place.x] >= ModuleGrid::kUnknown) != isLight;
  });
  // Up to three of the 3 * 49 = 147 modules compared may be wrong.
  return wrong < 4 && GridSampler::ArePlain(modules.Data());
}

}  // namespace korvo::scanner::QrFinderModules
