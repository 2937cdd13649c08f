#include "scanner/linear/linear_recognizer.h"

#include <algorithm>
#include <iterator>
#include <numbers>

#include "scanner/context/read_types.h"
#include "scanner/linear/judgement.h"
#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/linear/read_type_result_groups.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/code16k_reader.h"
#include "scanner/linear/strip_scanner.h"

namespace korvo::scanner {
namespace {

// Matrix symbols are full of bars. Whether a place holds nothing beside those of one that was read.
bool LiesInside(const BarPlace& place, const DecodeResult& symbol) {
  constexpr double kMargin = 1.2;
  const PointD middle = MiddleOf(symbol);
  std::vector<Point> outline;
  for (const Point corner : symbol.points) {
    outline.push_back({ToInt(middle.x + kMargin * (corner.x - middle.x)),
                       ToInt(middle.y + kMargin * (corner.y - middle.y))});
  }
  return std::ranges::all_of(
      place.Corners(), [&](Point corner) { return PolygonMath::PointInPolygon(corner, outline); });
}

// Whether it is another reading of the same row, or the next row of the same stack.
bool FollowsRow(const DecodeResult& next, DecodeResult row) {
  if (next.rowNumber == row.rowNumber) return AreInOnePlace(next, row);
  if (next.rowNumber != row.rowNumber + 1) return false;
  for (const auto& [upper, lower] : {std::pair{0, 3}, {1, 2}}) {
    const Point from = row.points[upper], to = row.points[lower];
    // Rows that look alike seem to have their middles in one place.
    row.points[upper] = {(3 * from.x + to.x) / 4, (3 * from.y + to.y) / 4};
    row.points[lower] = {3 * to.x - 2 * from.x, 3 * to.y - 2 * from.y};
  }
  const PointD middle = MiddleOf(next);
  return PolygonMath::PointInPolygon({ToInt(middle.x), ToInt(middle.y)}, row.points);
}

// Puts Code 16K symbols in the place of their rows, which stand below each other. Rows without a
// symbol disappear.
void AssembleCode16K(DecodeResultList& results) {
  const auto first = std::stable_partition(
      results.begin(), results.end(),
      [](const DecodeResult& result) { return result.readType != BarCodeReadType::Code16K; });
  DecodeResultList rows(std::make_move_iterator(first), std::make_move_iterator(results.end()));
  results.erase(first, results.end());
  std::ranges::stable_sort(rows, {}, &DecodeResult::rowNumber);
  std::vector<DecodeResultList> stacks;
  for (DecodeResult& row : rows) {
    const auto belongs = [&](const DecodeResultList& stack) {
      return std::ranges::any_of(stack, [&](const DecodeResult& r) { return FollowsRow(row, r); });
    };
    const auto stack = std::ranges::find_if(stacks, belongs);
    (stack == stacks.end() ? stacks.emplace_back() : *stack).push_back(std::move(row));
  }
  for (const DecodeResultList& stack : stacks) {
    auto symbol = Code16KReader::DecodeCandidate(stack);
    if (!symbol) continue;
    DecodeResult result = stack.front();
    std::copy_n(stack.back().points.begin() + 2, 2, result.points.begin() + 2);
    result.votes = {};
    result.storedText = std::move(symbol->text);
    result.checkText = std::move(symbol->checkText);
    results.push_back(std::move(result));
  }
}

}  // namespace

void LinearRecognizer::Process(ScanContext& context) {
  std::ranges::move(Recognize(context), std::back_inserter(context.Results()));
}

DecodeResultList LinearRecognizer::Recognize(ScanContext& context) {
  const ReaderSet readers = ReaderRegistry::CreateReaderSet(context.ReadTypeMask());
  ReadTypeResultGroups groups(context.Gray());
  if (readers.IsEmpty()) return {};
  StripScanner strips(context, readers, groups);
  const auto isRead = [&](const BarPlace& place) {
    return std::ranges::any_of(
        context.Results(), [&](const DecodeResult& symbol) { return LiesInside(place, symbol); });
  };
  int number = 0;
  bool found = false, foundHere = false;
  for (const BarPlace& place : LinearRegionLocator::Locate(context.Plain())) {
    if (isRead(place)) continue;
    if (place.slant == 0 || !foundHere) foundHere = strips.Scan(place, ++number);
    found |= foundHere;
  }
  found |= strips.ScanRest();
  if (!found && context.Results().empty()) {
    // Perhaps too small or too long for a region. Nothing tells that there are bars at all.
    constexpr double kUpright = std::numbers::pi / 2, kShare = 0;
    const double right = context.Width() - 1, bottom = context.Height() - 1;
    strips.Scan({{kUpright, 0, bottom, -right, 0}, kShare}, -1);
    strips.Scan({{0, 0, right, 0, bottom}, kShare}, -1);
  }
  DecodeResultList results = groups.Take();
  AssembleCode16K(results);
  DropDoubtful(context, results);
  return results;
}

}  // namespace korvo::scanner
