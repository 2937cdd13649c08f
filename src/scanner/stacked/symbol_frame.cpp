/*
 * Turns row numbers read on single lines, some of them wrong, into a curve that gives the place of
 * any row on an edge, and measures how far a symbol leans. The fit begins with medians, which a
 * few wrong lines hardly move, then repeats least squares on the lines near it while the tolerance
 * narrows.
 */
#include "scanner/stacked/symbol_frame.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <numbers>
#include <vector>

#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

// Reorders the vector, which must not be empty. Of four values it takes the third smallest.
double Middle(std::vector<double>& values) {
  const auto middle = values.begin() + static_cast<ptrdiff_t>(values.size() / 2);
  std::ranges::nth_element(values, middle);
  return *middle;
}

}  // namespace

std::optional<RowPlaces> RowPlaces::Fit(std::span<const SeenRow> seen, int rows) {
  // The middle one of all slopes is right even where a quarter of the lines is not.
  std::vector<double> slopes, starts;
  for (const SeenRow& a : seen) {
    for (const SeenRow& b : seen) {
      // Two lines of the same row give no slope, and would divide by zero.
      if (b.row > a.row) slopes.push_back((b.place - a.place) / (b.row - a.row));
    }
  }
  if (slopes.empty()) return std::nullopt;
  const double slope = Middle(slopes);
  if (slope <= 0) return std::nullopt;
  for (const SeenRow& a : seen) starts.push_back(a.place - slope * a.row);
  RowPlaces fit{{Middle(starts), slope, 0}};
  for (const double most : {2.0, 1.0, 0.7}) {
    LeastSquares<3> curve;
    LeastSquares<2> line;
    int count = 0, first = rows, last = 0;
    for (const SeenRow& a : seen) {
      if (std::abs(a.place - fit.At(a.row)) > most * slope) continue;
      // A fraction of the symbol, so that the squares stay small; the factors are divided by
      // `rows` again below. With 30 rows, a step of 0.9 becomes 0.03 a row.
      const double part = static_cast<double>(a.row) / rows;
      curve.Add({1, part, part * part}, a.place);
      line.Add({1, part}, a.place);
      ++count;
      first = std::min(first, a.row);
      last = std::max(last, a.row);
    }
    constexpr int kLeast = 4, kLeastForCurve = 8;  // lines, and rows between them
    // Too few lines are left to improve on the former pass, so its fit stays.
    if (count < kLeast || last == first) break;
    if (last - first < kLeastForCurve) {
      const auto [start, step] = line.Solve();
      fit = {{start, step / rows, 0}};
    } else {
      const auto [start, step, bend] = curve.Solve();
      fit = {{start, step / rows, bend / rows / rows}};
    }
  }
  // Chance makes rows, too, but not in order.
  const auto right = std::ranges::count_if(
      seen, [&](const SeenRow& a) { return std::abs(a.place - fit.At(a.row)) < slope; });
  // More than half must agree: 4 of 8 lines are not enough.
  return 2 * right > std::ssize(seen) ? std::optional(fit) : std::nullopt;
}

float SymbolAngle(std::span<const Point> corners) {
  const Point topLeft = corners[0], topRight = corners[1], bottomRight = corners[2],
              bottomLeft = corners[3];
  const int down = std::abs(topLeft.y - bottomLeft.y), aside = std::abs(topLeft.x - bottomLeft.x);
  const bool isUpright = topLeft.y == topRight.y && bottomLeft.y == bottomRight.y && aside == 0 &&
                         topRight.x == bottomRight.x;
  if (isUpright) return down < std::abs(topLeft.x - topRight.x) ? 0 : 90;
  return static_cast<float>(std::atan2(aside, down) * 180 / std::numbers::pi);
}

}  // namespace korvo::scanner
