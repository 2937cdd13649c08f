#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Equal neighbours on a line of pixels.
struct PixelRun {
  int length = 0;
  int start = 0;
  uint8_t colour = 0;  // 0 or 255

  bool operator==(const PixelRun&) const = default;
};

// Runs that look like a pattern of modules.
struct RunMatch {
  float score = 0;         // 1 is perfect
  int start = 0, end = 0;  // first and last pixel
  uint8_t colour = 0;      // of the first run
};

// Strips of an image, and what the runs on them tell.
namespace RunTools {

// One row of the pixels at `points`; `fill` where they lie outside.
GrayImage SampleAt(const GrayImage& image, std::span<const Point> points, uint8_t fill);
// The columns `start` to `end`, cut to the image, of `row` and the `half` rows above and below it;
// rows outside the image are `fill`. Throws ArgumentException when `row` itself lies outside.
GrayImage Band(const GrayImage& image, int row, int start, int end, int half, uint8_t fill);
// The same for rows and columns exchanged: each row of the result runs down one column.
GrayImage Column(const GrayImage& image, int column, int start, int end, int half, uint8_t fill);

// Whatever is not 0 counts as 255.
std::vector<PixelRun> Runs(std::span<const uint8_t> values);
// Gives runs of `colour` up to `maxLength`, the first and last apart, to their neighbours, which
// become one run. The runs must alternate, and there must be one.
std::vector<PixelRun> MergeShortRuns(std::span<const PixelRun> runs, uint8_t colour, int maxLength);

// Compares the runs from `index` on with `pattern`, widths that add up to `patternModules`. None
// when one run is off by more than `maxDeviation` modules or the score is below `minScore`.
std::optional<RunMatch> MatchModules(std::span<const PixelRun> runs, int index,
                                     std::span<const uint8_t> pattern, float patternModules,
                                     float maxDeviation, float minScore);
// The first match that starts and ends within `tolerance` of `target`; -1 when none does.
int FindRunNear(std::span<const RunMatch> matches, const RunMatch& target, int tolerance);

}  // namespace RunTools
}  // namespace korvo::scanner
