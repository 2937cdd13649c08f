#include "scanner/linear/judgement.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "common/numbers.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/surroundings.h"

namespace korvo::scanner {
namespace {

// How much a text without a check character must look like a symbol, of 100, and a short one.
constexpr float kLeastConfidence = 77, kLeastOfShort = 90;
// The ink of a stroke that may hide a bar or a space. Dust has a third. In narrow elements, like
// all that follow.
constexpr double kLeastStroke = 0.4;
// What beside the bars must be as light as the spaces between them.
constexpr double kPaper = 5;
// What the picture must show beside bars that may be part of a symbol, and how far from them its
// other parts may be when something hides the middle.
constexpr double kLeastShown = 3.5, kWidestGap = 40;
constexpr int kFewestBars = 2;
// Lines that read another text count from this part of those that read this one.
constexpr int kMajority = 4;

// Whether other lines read another text of these bars, and not much fewer of them. Dirt that covers
// some of the height changes what the lines below it read.
bool IsContested(const DecodeResult& result, const DecodeResult& other) {
  return other.readType == result.readType && other.Text() != result.Text() &&
         other.VoteCount() > 1 && kMajority * other.VoteCount() > result.VoteCount() &&
         AreInOnePlace(result, other) && !ReadsPartOf(other, result);
}

// A few bars anywhere make such a symbol: true ones are seen by all lines across them, and nothing
// stands around them. Who asks for nothing else may cut the picture close to the quiet zones.
bool StandsAlone(const ScanContext& context, const DecodeResult& result,
                 const Clearance& clearance) {
  constexpr int kFewestVotes = 3;
  const double width = WidthOf(result), ratio = HeightOf(result) / width;
  if (result.VoteCount() < kFewestVotes) return false;
  if (ratio < clearance.leastHeight || ratio > clearance.mostHeight) return false;
  const Surroundings around(context.Gray(), result);
  const int bars = (result.endRun - result.startRun) / 2 + 1;
  const double quietZone = clearance.quietZone * result.module;
  if (!around.HasBarsEverywhere(bars) || !around.HasEnds()) return false;
  const bool hasManyBars = bars >= clearance.manyBars;
  if (!hasManyBars && HeightOf(result) < clearance.leastOfFew * result.module) return false;
  if (context.ReadTypeMask() == result.readType) return around.IsLightBeside(quietZone);
  const int page = std::max(context.Gray().Width(), context.Gray().Height());
  if (clearance.leastOfPage * page > HeightOf(result) || !around.Shows(quietZone)) return false;
  if (hasManyBars) return around.IsLightBeside(quietZone);
  return around.IsLightBeyond() &&
         around.IsLightBeside(std::max(
             {quietZone, clearance.ofWidth * width, clearance.ofHeight * HeightOf(result)}));
}

// Whether some reader finds a symbol beside the bars, whatever the scan asks for.
bool HasSymbolBeside(ScanContext& context, const Surroundings& around, bool isBefore) {
  constexpr double kHeight = 0.2, kFarthest = 20;  // in heights and widths of the bars
  static const ReaderSet readers =
      ReaderRegistry::CreateReaderSet(BarCodeReadType::AllSupportedTypes);
  RegionScanLine line(context, around.StripBeside(isBefore, kHeight, kFarthest));
  if (!readers.DecodeLine(line).empty()) return true;
  line.Turn();
  return !readers.DecodeLine(line).empty();
}

// Whether other bars beside these may belong to the same symbol, whose middle is hidden.
bool MayBePart(ScanContext& context, const DecodeResult& result, const Surroundings& around) {
  const size_t longest = ReaderRegistry::TraitsOf(result.readType).textOfPart;
  if (longest > 0 && !around.Shows(kLeastShown * result.module)) return true;
  if (result.Text().size() > longest) return false;
  const auto [before, behind] = around.CountBarsBeside(kWidestGap * result.module);
  return (before >= kFewestBars && !HasSymbolBeside(context, around, true)) ||
         (behind >= kFewestBars && !HasSymbolBeside(context, around, false));
}

// Whether the picture shows a whole symbol, nothing of which is hidden.
bool IsWhole(ScanContext& context, const DecodeResult& result) {
  const Surroundings around(context.Gray(), result);
  return around.WidestStroke() < kLeastStroke * result.module &&
         around.IsPaperBeside(kPaper * result.module) && !MayBePart(context, result, around);
}

}  // namespace

bool IsClearlyRead(const DecodeResult& result) {
  constexpr float kClear = 95;
  const int votes = result.VoteCount();
  if (result.Text().size() > ReaderRegistry::TraitsOf(result.readType).shortText) return votes > 1;
  return votes > 4 || (votes > 2 && result.confidence >= kClear);
}

void DropDoubtful(ScanContext& context, DecodeResultList& results) {
  const ResultMap map(results);
  // The same bars often read as several types of a family, about which the picture says the same.
  std::vector<std::optional<bool>> areWhole(results.size());
  const auto isWhole = [&](size_t i, const std::vector<size_t>& near) {
    for (const size_t k : near) {
      if (areWhole[k] && results[k].points == results[i].points &&
          ReaderRegistry::AreRelated(results[k].readType, results[i].readType)) {
        return *areWhole[k];
      }
    }
    areWhole[i] = IsWhole(context, results[i]);
    return *areWhole[i];
  };
  DropWithReason(context, results, [&](const DecodeResult& result) -> const char* {
    const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
    if (!HasArea(result)) return nullptr;
    if (traits.clearance) {
      const bool standsAlone = StandsAlone(context, result, *traits.clearance);
      return standsAlone ? nullptr : "its few bars may be part of what stands around them";
    }
    if (traits.isProved) return nullptr;
    const bool isShort = result.Text().size() <= traits.shortText;
    if (!IsClearlyRead(result)) return "too few lines read it";
    if (result.confidence < (isShort ? kLeastOfShort : kLeastConfidence)) {
      return "its bars look too little like the symbology's";
    }
    const std::vector<size_t> near = map.Near(result, 0);
    const auto isContested = [&](size_t i) { return IsContested(result, results[i]); };
    if (std::ranges::any_of(near, isContested)) return "other lines read otherwise";
    return isWhole(&result - results.data(), near) ? nullptr
                                                   : "it may be part of a symbol that is hidden";
  });
}

}  // namespace korvo::scanner
