// What the lines of a scan read becomes one result for each symbol.

#include <algorithm>
#include <map>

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
  if (a.VoteCount() != b.VoteCount()) return a.VoteCount() < b.VoteCount();
  if (a.confidence != b.confidence) return a.confidence < b.confidence;
  return a.Text().size() < b.Text().size();
}

}  // namespace

void LinearRecognizer::AssembleCode16K(DecodeResultList& results) {
  const auto rows = std::ranges::stable_partition(
      results, [](const DecodeResult& result) { return result.readType != Code16K; });
  std::map<int, DecodeResultList> places;
  for (DecodeResult& row : rows) places[row.lineNumber].push_back(std::move(row));
  results.erase(rows.begin(), rows.end());
  for (const auto& [place, stack] : places) {
    auto symbol = Code16KReader::DecodeCandidate(stack);
    if (!symbol) continue;
    const auto [top, bottom] = std::ranges::minmax_element(stack, {}, &DecodeResult::rowNumber);
    DecodeResult result = *top;
    std::copy_n(bottom->points.begin() + 2, 2, result.points.begin() + 2);
    result.votes = {};
    result.storedText = std::move(symbol->text);
    result.checkText = std::move(symbol->checkText);
    results.push_back(std::move(result));
  }
}

void LinearRecognizer::DropNoisyCode128(DecodeResultList& results) {
  if (results.size() < 2) return;
  std::erase_if(results, [](const DecodeResult& result) {
    return result.readType == Code128 && result.confidence < 85 &&
           std::ranges::count_if(result.Text(), [](char16_t c) { return c < ' '; }) > 2;
  });
}

void LinearRecognizer::ResolveHalfLengthDuplicates(DecodeResultList& results) {
  SettlePairs(results, [](const DecodeResult& a, const DecodeResult& b) {
    if (a.readType != b.readType || !AreInOnePlace(a, b)) return Stays::Both;
    if (ReadsPartOf(a, b) && IsConfirmed(b)) return Stays::Second;
    if (ReadsPartOf(b, a) && IsConfirmed(a)) return Stays::First;
    return Stays::Both;
  });
}

void LinearRecognizer::SelectPerLine(DecodeResultList& results) {
  constexpr float kLeastConfidence = 65;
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
    if (a.readType == Supplement) return Stays::Second;
    if (b.readType == Supplement) return Stays::First;
    if (ReadsPartOf(a, b)) return Stays::Second;
    if (ReadsPartOf(b, a)) return Stays::First;
    return IsBetterReading(a, b) ? Stays::Second : Stays::First;
  });
}

}  // namespace korvo::scanner
