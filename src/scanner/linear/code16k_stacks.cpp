#include "scanner/linear/code16k_stacks.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>

#include "common/numbers.h"
#include "scanner/context/result_places.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/code16k_reader.h"

namespace korvo::scanner {
namespace {

// Whether it is another reading of the same row, or the next row of the same stack.
bool FollowsRow(const DecodeResult& next, const DecodeResult& row) {
  if (next.rowNumber == row.rowNumber) return AreInOnePlace(next, row);
  if (next.rowNumber != row.rowNumber + 1) return false;
  std::array<Point, 4> below;
  for (const auto& [upper, lower] : {std::pair{0, 3}, {1, 2}}) {
    const Point from = row.points[upper], to = row.points[lower];
    // Rows that look alike seem to have their middles in one place.
    below[upper] = {(3 * from.x + to.x) / 4, (3 * from.y + to.y) / 4};
    below[lower] = {3 * to.x - 2 * from.x, 3 * to.y - 2 * from.y};
  }
  const PointD middle = MiddleOf(next);
  return PolygonMath::PointInPolygon({ToInt(middle.x), ToInt(middle.y)}, below);
}

// From the row to the nearest one of a stack that it belongs to; infinite where it belongs to none.
double DistanceTo(const DecodeResultList& stack, const DecodeResult& row) {
  double least = std::numeric_limits<double>::infinity();
  for (const DecodeResult& known : stack) {
    if (FollowsRow(row, known)) least = std::min(least, Length(MiddleOf(row) - MiddleOf(known)));
  }
  return least;
}

// The rows of each symbol. Others may stand closely above and below it.
std::vector<DecodeResultList> ToStacks(DecodeResultList rows) {
  std::ranges::stable_sort(rows, {}, &DecodeResult::rowNumber);
  std::vector<DecodeResultList> stacks;
  for (DecodeResult& row : rows) {
    const auto distance = [&](const DecodeResultList& stack) { return DistanceTo(stack, row); };
    const auto nearest = std::ranges::min_element(stacks, {}, distance);
    const bool isFirst = nearest == stacks.end() || std::isinf(distance(*nearest));
    (isFirst ? stacks.emplace_back() : *nearest).push_back(std::move(row));
  }
  return stacks;
}

// From the top of the first row to the foot of the last one. A line may have met only a part of a
// row: of several readings the highest counts.
std::vector<Point> CornersOf(const DecodeResultList& rows, int count) {
  const auto highest = [&](int number) -> const DecodeResult& {
    const auto height = [&](const DecodeResult& row) {
      return row.rowNumber == number ? HeightOf(row) : -1;
    };
    return *std::ranges::max_element(rows, {}, height);
  };
  const DecodeResult &first = highest(1), &last = highest(count);
  return {first.points[0], first.points[1], last.points[2], last.points[3]};
}

// Rows whose symbol is not whole tell nothing but what their bars are. A text of narrow and wide
// bars that nothing proves is none of theirs, unless it is wider than the row: some of its bars
// look like one by chance.
void DropMisreadRows(const DecodeResultList& rows, DecodeResultList& results) {
  constexpr double kWider = 1.1;  // times the row, whose corners may be a little off
  std::erase_if(results, [&](const DecodeResult& result) {
    if (ReaderRegistry::TraitsOf(result.readType).isProved || !result.checkText.empty())
      return false;
    return std::ranges::any_of(rows, [&](const DecodeResult& row) {
      return WidthOf(result) < kWider * WidthOf(row) && AreInOnePlace(result, row);
    });
  });
}

}  // namespace

void AssembleCode16K(DecodeResultList& results) {
  const auto first = std::stable_partition(
      results.begin(), results.end(),
      [](const DecodeResult& result) { return result.readType != BarCodeReadType::Code16K; });
  DecodeResultList rows(std::make_move_iterator(first), std::make_move_iterator(results.end()));
  results.erase(first, results.end());
  DropMisreadRows(rows, results);
  for (const DecodeResultList& stack : ToStacks(std::move(rows))) {
    auto symbol = Code16KReader::DecodeCandidate(stack);
    if (!symbol) continue;
    DecodeResult result = stack.front();
    result.points = CornersOf(stack, symbol->rows);
    result.storedText = std::move(symbol->text);
    result.checkText = std::move(symbol->checkText);
    results.push_back(std::move(result));
  }
}

}  // namespace korvo::scanner
