#include "scanner/linear/other_types.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "common/numbers.h"
#include "scanner/linear/code16k_stacks.h"
#include "scanner/linear/judgement.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/read_type_result_groups.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/surroundings.h"

namespace korvo::scanner {
namespace {

// Whether bars of other symbols may read as such a text: no check character tells them apart, or
// not always.
bool IsDoubtful(const DecodeResult& result) {
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  return HasArea(result) && (!traits.isProved || traits.textOfPart > 0 || traits.lowest > 0);
}

bool HaveSameBars(const ReaderPlugin& a, const ReaderPlugin& b) {
  return a.type == b.type ||
         (ReaderRegistry::AreRelated(a.type, b.type) && a.traits.fewestBars == b.traits.fewestBars);
}

// Those with other bars than all that are asked for.
BarCodeReadType OtherTypes(BarCodeReadType asked) {
  const auto plugins = ReaderRegistry::Plugins();
  BarCodeReadType others{};
  for (const ReaderPlugin& other : plugins) {
    const bool isAsked = std::ranges::any_of(plugins, [&](const ReaderPlugin& plugin) {
      return Contains(asked, plugin.type) && HaveSameBars(plugin, other);
    });
    if (!isAsked) others = others | other.type;
  }
  return others;
}

// With its corners in the direction of the line that read it, where they are not: in a stack of
// rows they may have followed the bars of several.
DecodeResult AlongItsLine(DecodeResult result) {
  constexpr double kMostOff = 2;  // in pixels
  const double angle = result.angle * std::numbers::pi / 180;
  const std::vector<Point>& p = result.points;
  const PointD along = PointD{std::cos(angle), std::sin(angle)} * (WidthOf(result) / 2);
  const PointD middle = MiddleOf(result), down = ToDouble(p[3] - p[0] + p[2] - p[1]) * 0.25;
  const auto round = [](PointD c) { return Point{ToInt(std::round(c.x)), ToInt(std::round(c.y))}; };
  std::vector<Point> corners{round(middle - along - down), round(middle + along - down),
                             round(middle + along + down), round(middle - along + down)};
  const auto areNear = [](Point a, Point b) { return Length(ToDouble(a - b)) <= kMostOff; };
  if (!std::ranges::equal(corners, p, areNear)) result.points = std::move(corners);
  return result;
}

// Whether the middle of one lies between the ends of the other, on a line across both.
bool ShareBars(const DecodeResult& a, const DecodeResult& b) {
  const auto liesIn = [](const DecodeResult& inner, const DecodeResult& outer) {
    const PointD first = ToDouble(outer.points[0]), along = ToDouble(outer.points[1]) - first;
    const double way = Dot(MiddleOf(inner) - first, along);
    return way > 0 && way < Dot(along, along);
  };
  return liesIn(a, b) || liesIn(b, a);
}

// Whether the spaces of a Pharmacode are two modules wide, as they should be. Those of other types
// may be nearly equal, too, but as narrow as bars.
bool HasWideSpaces(const ScanLine& line, const DecodeResult& symbol) {
  // In modules: each may be rounded to whole pixels.
  constexpr float kMostOff = 0.6f, kMostOffOnAverage = 0.3f;  // by sharp
  float sum = 0, most = 0;
  for (int space = symbol.startRun + 1; space < symbol.endRun; space += 2) {
    const float off = line.WidthOf(space, space) / symbol.module - 2;
    sum += off;
    most = std::max(most, std::abs(off));
  }
  const auto count = static_cast<float>((symbol.endRun - symbol.startRun) / 2);
  return most <= kMostOff && std::abs(sum) <= kMostOffOnAverage * count;
}

// What lines across the bars and all that stands close beside them read; nothing where these bars
// are no part of it.
DecodeResultList ReadAcross(ScanContext& context, const DecodeResult& result,
                            const ReaderSet& readers) {
  // As parts of the height: none lies between two rows. What the first one doesn't read is not
  // there.
  constexpr std::array kLines = {0.45, 0.3, 0.2, 0.7, 0.8};
  constexpr double kHalfLine = 0.03;
  // How wide a gap is that parts two symbols, and how far another one may go on beside these bars:
  // in elements as wide as theirs on average. Few bars may all be wide, or all narrow.
  constexpr double kGap = 5.5, kGapOfFewBars = 8, kFarthest = 200;  // by sharp
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  const double element = WidthOf(result) / (result.endRun - result.startRun + 1);
  const double gap = element * (traits.isOfFewBars ? kGapOfFewBars : kGap);
  const Surroundings around(context.Gray(), result);
  // Where a check character was right, they can only be a part of more bars.
  if (traits.isProved && !traits.isOfFewBars && around.IsBlankBeside(gap)) return {};
  ReadTypeResultGroups groups(context.Gray());
  bool found = false;
  for (const double down : kLines) {
    RegionScanLine line(context, around.StripAcrossAll(down - kHalfLine, down + kHalfLine, gap,
                                                       kFarthest * element));
    line.lineNumber = 0;
    DecodeResultList others;
    for (int way = 0; way < 2; ++way, line.Turn()) {
      for (DecodeResult& other : readers.DecodeLine(line)) {
        if (other.readType == BarCodeReadType::Pharmacode && !HasWideSpaces(line, other)) continue;
        line.Locate(other);
        found = found || ShareBars(other, result);
        others.push_back(std::move(other));
      }
    }
    if (!found) return {};
    ReadTypeResultGroups::Symbols read;
    for (DecodeResult& other : others) groups.Add(std::move(other), read);
  }
  return groups.Take();
}

// Whether the text would lose its place to another one if the scan asked for that, too.
bool LosesItsPlace(ScanContext& context, const DecodeResult& result, const ReaderSet& readers) {
  DecodeResultList all = ReadAcross(context, result, readers);
  if (all.empty()) return false;
  all.push_back(result);
  AssembleCode16K(all);
  const auto own = std::ranges::find(all, result.readType, &DecodeResult::readType);
  if (own == all.end()) return true;
  all.erase(own);
  DropDoubtful(context, all);
  DropUnlikely(context, all);
  return std::ranges::any_of(
      all, [&](const DecodeResult& other) { return SettlePlace(result, other) == Stays::Second; });
}

}  // namespace

void DropOtherTypes(ScanContext& context, DecodeResultList& results) {
  if (std::ranges::none_of(results, IsDoubtful)) return;
  const ReaderSet readers = ReaderRegistry::CreateReaderSet(OtherTypes(context.ReadTypeMask()));
  if (readers.IsEmpty()) return;
  DropWithReason(context, results, [&](const DecodeResult& result) -> const char* {
    if (!IsDoubtful(result)) return nullptr;
    const DecodeResult straight = AlongItsLine(result);
    const bool isOther =
        LosesItsPlace(context, result, readers) ||
        (straight.points != result.points && LosesItsPlace(context, straight, readers));
    return isOther ? "its bars are a symbol of a type that nobody asked for" : nullptr;
  });
}

}  // namespace korvo::scanner
