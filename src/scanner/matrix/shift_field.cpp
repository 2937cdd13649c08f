#include "scanner/matrix/shift_field.h"

namespace korvo::scanner {

void ShiftField::Add(int modules, std::span<const Shift> shifts) {
  // Where little is known nothing moves far.
  constexpr float kRestraint = 2;
  const int size = static_cast<int>(modules / kStep) + 2;
  if (places_.IsEmpty()) places_ = FloatImage(size, size);
  FloatImage sums(size + 2, size + 2), weights(size + 2, size + 2);
  for (const auto& [x, y, value, weight] : shifts) {
    const int column = static_cast<int>(x / kStep + 1.5f), row = static_cast<int>(y / kStep + 1.5f);
    sums.Row(row)[column] += weight * value;
    weights.Row(row)[column] += weight;
  }
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      float sum = 0, weight = kRestraint;
      for (int i = 0; i < 9; ++i) {
        const int row = i / 3, column = i % 3;
        const float share = (row == 1 ? 2 : 1) * (column == 1 ? 2 : 1);
        sum += share * sums.Row(y + row)[x + column];
        weight += share * weights.Row(y + row)[x + column];
      }
      places_.Row(y)[x] += sum / weight;
    }
  }
}

ShiftField::Line::Line(const ShiftField& field, float y)
    : last_(static_cast<float>(field.places_.Width() - 1)) {
  const float place = Clamp(y, last_);
  const int row = static_cast<int>(place);
  const float *above = field.places_.Row(row), *below = field.places_.Row(row + 1);
  for (int i = 0; i <= last_; ++i) values_[i] = above[i] + (place - row) * (below[i] - above[i]);
}

}  // namespace korvo::scanner
