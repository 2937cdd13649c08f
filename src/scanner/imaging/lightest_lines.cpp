/*
 * Finds the maximum of each row and each column in one pass, going through the pixels row by row.
 */
#include "scanner/imaging/lightest_lines.h"

#include <algorithm>

#include "common/vectorized.h"

namespace korvo::scanner {

KORVO_VECTORIZED LightestLines FindLightest(const GrayImage& image) {
  // All values start at 0, the darkest grey, so any pixel can only raise them.
  LightestLines lines{std::vector<uint8_t>(image.Height()), std::vector<uint8_t>(image.Width())};
  uint8_t* __restrict columns = lines.columns.data();
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* __restrict row = image.Row(y);
    uint8_t most = 0;
    for (int x = 0; x < image.Width(); ++x) {
      most = std::max(most, row[x]);
      columns[x] = std::max(columns[x], row[x]);
    }
    lines.rows[y] = most;
  }
  return lines;
}

}  // namespace korvo::scanner
