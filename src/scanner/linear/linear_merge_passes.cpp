// What the lines of a scan read becomes one result for each symbol.

#include <algorithm>
#include <iterator>

#include "common/numbers.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/code16k_reader.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// What several lines read, or a check character proves, is there.
bool IsConfirmed(const DecodeResult& result) {
  return result.VoteCount() > 1 || !result.checkText.empty();
}

// Whether `b` is the better one of two readings of the same bars.
bool IsBetterReading(const DecodeResult& a, const DecodeResult& b) {
  // Votes outweigh confidence, and confidence outweighs length: three votes at 60 beat two at 90.
  // A full tie gives false, so callers then keep `a`.
  if (a.VoteCount() != b.VoteCount()) return a.VoteCount() < b.VoteCount();
  if (a.confidence != b.confidence) return a.confidence < b.confidence;
  return a.Text().size() < b.Text().size();
}

// Whether it is another reading of the same row, or the next row of the same stack.
bool FollowsRow(const DecodeResult& next, DecodeResult row) {
  if (next.rowNumber == row.rowNumber) return AreInOnePlace(next, row);
  if (next.rowNumber != row.rowNumber + 1) return false;
  // `row` is a copy, so its corners can be moved to span the search area: from halfway down the
  // row to two row heights below its lower edge. With edges at y 100 and 110 that is 105 to 130.
  for (const auto& [upper, lower] : {std::pair{0, 3}, {1, 2}}) {
    const Point from = row.points[upper], to = row.points[lower];
    row.points[upper] = {(from.x + to.x) / 2, (from.y + to.y) / 2};
    row.points[lower] = {3 * to.x - 2 * from.x, 3 * to.y - 2 * from.y};
  }
  const PointD middle = MiddleOf(next);
  return PolygonMath::PointInPolygon({ToInt(middle.x), ToInt(middle.y)}, row.points);
}

}  // namespace

void LinearRecognizer::AssembleCode16K(DecodeResultList& results) {
  // The single rows leave `results` here for good; only what a whole stack decodes to is put back.
  const auto first = std::ranges::stable_partition(
      results, [](const DecodeResult& result) { return result.readType != Code16K; });
  DecodeResultList rows(std::move_iterator(first.begin()), std::move_iterator(first.end()));
  results.erase(first.begin(), first.end());
  // FollowsRow accepts only the same row number or the next one, so upper rows must be in a stack
  // before lower ones are tried. Where rows 0, 1 and 3 were read, row 3 starts a stack of its own.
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
    // The rows were sorted, so the front gives the upper corners and the back the lower ones;
    // together they enclose the whole stack.
    std::copy_n(stack.back().points.begin() + 2, 2, result.points.begin() + 2);
    // The copied votes belong to the top row alone, not to the joined text.
    result.votes = {};
    result.storedText = std::move(symbol->text);
    result.checkText = std::move(symbol->checkText);
    results.push_back(std::move(result));
  }
}

void LinearRecognizer::DropNoisyCode128(DecodeResultList& results) {
  if (results.size() < 2) return;
  // Both signs must meet: three control characters at confidence 84 drop a result, while two, or a
  // confidence of 85, keep it.
  std::erase_if(results, [](const DecodeResult& result) {
    return result.readType == Code128 && result.confidence < 85 &&
           std::ranges::count_if(result.Text(), [](char16_t c) { return c < ' '; }) > 2;
  });
}

void LinearRecognizer::ResolveHalfLengthDuplicates(DecodeResultList& results) {
  SettlePairs(results, [](const DecodeResult& a, const DecodeResult& b) {
    if (a.readType != b.readType || !AreInOnePlace(a, b)) return Stays::Both;
    // The partial reading yields only to a confirmed fuller one, however many votes it has itself.
    // If the fuller one is unconfirmed, both stay.
    if (ReadsPartOf(a, b) && IsConfirmed(b)) return Stays::Second;
    if (ReadsPartOf(b, a) && IsConfirmed(a)) return Stays::First;
    return Stays::Both;
  });
}

void LinearRecognizer::SelectPerLine(DecodeResultList& results) {
  constexpr float kLeastConfidence = 65;
  // Taken before anything is erased, so two single-vote results at 60 both go, whereas one at 60
  // on its own stays unless its type is of few bars.
  const bool alone = results.size() < 2;
  std::erase_if(results, [&](const DecodeResult& result) {
    if (result.VoteCount() > 1) return false;
    return ReaderRegistry::TraitsOf(result.readType).isOfFewBars ||
           (!alone && result.confidence < kLeastConfidence);
  });
}

Stays LinearRecognizer::BestOfReadType(const DecodeResult& a, const DecodeResult& b) {
  if (a.readType != b.readType || !AreInOnePlace(a, b)) return Stays::Both;
  return IsBetterReading(a, b) ? Stays::Second : Stays::First;
}

void LinearRecognizer::DropPharmacodeAmongOthers(DecodeResultList& results) {
  const auto isPharmacode = [](const DecodeResult& r) { return r.readType == Pharmacode; };
  // Place plays no part: one result of another type anywhere removes them all. An empty list
  // returns here too.
  if (std::ranges::all_of(results, isPharmacode)) return;
  std::erase_if(results, isPharmacode);
}

void LinearRecognizer::ResolveStripOverlaps(DecodeResultList& results) {
  SettlePairs(results, BestOfReadType);
}

void LinearRecognizer::ResolveOverlaps(DecodeResultList& results) {
  SettlePairs(results, [](const DecodeResult& a, const DecodeResult& b) {
    if (ReaderRegistry::AreRelated(a.readType, b.readType)) return Stays::Both;
    if (!AreInOnePlace(a, b)) return Stays::Both;
    // This comes before the text and vote tests, so a supplement loses even to a weaker reading in
    // its place.
    if (a.readType == Supplement) return Stays::Second;
    if (b.readType == Supplement) return Stays::First;
    // Containment goes before votes, and here the fuller text needs no confirmation.
    if (ReadsPartOf(a, b)) return Stays::Second;
    if (ReadsPartOf(b, a)) return Stays::First;
    return IsBetterReading(a, b) ? Stays::Second : Stays::First;
  });
}

}  // namespace korvo::scanner
