/*
 * Turns scattered, weighted shifts into a smooth grid of corrections and reads it back by linear
 * interpolation. Each call to Add builds on the grid left by those before, so it must get the
 * shifts that remain after applying it. A Line blends two grid rows once, which leaves only the
 * step along x for each query.
 */
#include "scanner/matrix/shift_field.h"

#include <vector>

namespace korvo::scanner {

void ShiftField::Add(Size modules, std::span<const Shift> shifts) {
  // Where little is known nothing moves far.
  constexpr float kRestraint = 2;
  const int width = static_cast<int>(modules.width / kStep) + 2;
  const int height = static_cast<int>(modules.height / kStep) + 2;
  // Only the first call sets the grid's size; later ones must bring the same number of modules, as
  // the loops below run over their own width and height.
  if (places_.IsEmpty()) places_ = FloatImage(width, height);
  FloatImage sums(width + 2, height + 2), weights(width + 2, height + 2);
  for (const auto& [x, y, value, weight] : shifts) {
    // One cell for the border and a half for rounding: x = 4 gives 2.83, so column 2, which is
    // place 1 at 3 modules.
    const int column = static_cast<int>(x / kStep + 1.5f), row = static_cast<int>(y / kStep + 1.5f);
    sums.Row(row)[column] += weight * value;
    weights.Row(row)[column] += weight;
  }
  // The place itself counts twice along both axes.
  std::vector<float> sum(width + 2), weight(width + 2);
  const auto addRows = [&](const FloatImage& cells, int y, std::vector<float>& total) {
    const float *above = cells.Row(y), *row = cells.Row(y + 1), *below = cells.Row(y + 2);
    for (int x = 0; x < width + 2; ++x) total[x] = above[x] + 2 * row[x] + below[x];
  };
  for (int y = 0; y < height; ++y) {
    addRows(sums, y, sum);
    addRows(weights, y, weight);
    float* places = places_.Row(y);
    for (int x = 0; x < width; ++x) {
      // A lone shift of 1 with weight 1 moves its own place by 4 / (2 + 4) = 0.67, and a place
      // with no shifts around it by 0.
      places[x] += (sum[x] + 2 * sum[x + 1] + sum[x + 2]) /
                   (kRestraint + weight[x] + 2 * weight[x + 1] + weight[x + 2]);
    }
  }
}

// Needs a field that is not empty. Clamp stays just short of the last place, so the row below
// exists.
ShiftField::Line::Line(const ShiftField& field, float y)
    : last_(static_cast<float>(field.places_.Width() - 1)) {
  const float place = Clamp(y, static_cast<float>(field.places_.Height() - 1));
  const int row = static_cast<int>(place);
  const float *above = field.places_.Row(row), *below = field.places_.Row(row + 1);
  for (int i = 0; i <= last_; ++i) values_[i] = above[i] + (place - row) * (below[i] - above[i]);
}

}  // namespace korvo::scanner
