/*
 * Turns the grey values of module centres into modules. Blur is undone first if wanted, as learnt
 * from the finder patterns, then GridSampler sets the threshold, and at last modules amid one
 * colour are made doubtful.
 */
#include "scanner/matrix/qr/qr_grid_sampler.h"

#include "scanner/imaging/window_sums.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/square_pattern.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrGridSampler {
namespace {

// Masks keep data from forming areas of one colour: something else lies there.
void DoubtPlainAreas(GrayImage& modules) {
  // The sums need a copy of zeros and ones, which also keeps the changes below out of the windows
  // of later modules.
  GrayImage light = modules;
  for (uint8_t& module : light.Data()) module = module >= ModuleGrid::kUnknown;
  WindowSums lights(light, 2);
  for (int y = 0; y < modules.Height(); ++y) {
    lights.MoveToNextRow();
    const float *sums = lights.Sums(), *areas = lights.Areas();
    uint8_t* row = modules.Row(y);
    for (int x = 0; x < modules.Width(); ++x) {
      // Both values lie right at the threshold: the module keeps its colour but says it with the
      // least certainty.
      if (sums[x] == 0) row[x] = ModuleGrid::kUnknown - 1;
      if (sums[x] == areas[x]) row[x] = ModuleGrid::kUnknown;
    }
  }
}

// What finder patterns should look like is known.
ModuleBlur MeasureBlur(const GrayImage& centres) {
  ModuleBlur blur;
  const auto look = [&](int left, int top) {
    for (int y = 0; y < 7; ++y) {
      for (int x = 0; x < 7; ++x) {
        unsigned light = 0;
        for (int i = 0; i < 9; ++i) {
          // Bit i is the neighbour in column i % 3 and row i / 3, so bit 4 is the module itself: x
          // + 1 - 4 = x - 3 from the pattern's centre.
          light |= SquarePattern::kFinder.IsLight(x + i % 3 - 4, y + i / 3 - 4) << i;
        }
        blur.Learn(light, centres.Row(top + y)[left + x]);
      }
    }
  };
  look(0, 0);
  if (centres.Width() >= symbology::QrVersionTable::Size(1)) {
    look(centres.Width() - 7, 0);
    look(0, centres.Height() - 7);
  }
  return blur;
}

}  // namespace

GrayImage Threshold(const GrayImage& centres, bool isBlurred) {
  GrayImage modules =
      GridSampler::Threshold(isBlurred ? MeasureBlur(centres).Undo(centres) : centres);
  DoubtPlainAreas(modules);
  return modules;
}

}  // namespace korvo::scanner::QrGridSampler
