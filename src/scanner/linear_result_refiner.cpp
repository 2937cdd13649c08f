#include "scanner/linear_result_refiner.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <tuple>

#include "common/numbers.h"
#include "scanner/context/read_types.h"
#include "scanner/context/result_places.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/linear/judgement.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/patch_code_reader.h"
#include "scanner/linear/surroundings.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// Widens `x` along its bars as far as `y` reaches.
void UniteCorners(DecodeResult& x, const DecodeResult& y) {
  const Point down{x.points[3].x - x.points[0].x, x.points[3].y - x.points[0].y};
  const auto way = [&](Point p) { return int64_t{p.x} * down.x + int64_t{p.y} * down.y; };
  for (const int i : {0, 1}) {
    if (way(y.points[i]) < way(x.points[i])) x.points[i] = y.points[i];
  }
  for (const int i : {2, 3}) {
    if (way(y.points[i]) > way(x.points[i])) x.points[i] = y.points[i];
  }
}

// Whether the bars of one do not go on where those of the other end: both its sides lie aside.
bool StandAside(const DecodeResult& a, const DecodeResult& b) {
  constexpr double kLeast = 4, kLeastOfBar = 1.5;  // in pixels and in narrow bars
  const auto asideOf = [&](int upper, int lower) {
    const Point down = a.points[lower] - a.points[upper];
    const Point way{(b.points[upper].x + b.points[lower].x) / 2 - a.points[upper].x,
                    (b.points[upper].y + b.points[lower].y) / 2 - a.points[upper].y};
    return Cross(ToDouble(down), ToDouble(way)) / std::max(Length(ToDouble(down)), 1.0);
  };
  const double first = asideOf(0, 3), last = asideOf(1, 2);
  return first * last > 0 && std::min(std::abs(first), std::abs(last)) >
                                 std::max<double>(kLeast, kLeastOfBar * a.module);
}

// Whether two symbols end where they face each other, with paper between: labels may say the same.
// A scratch runs askew, and the rows of dots that needles print are closer than any labels.
bool EndApart(const GrayImage& image, const DecodeResult& a, const DecodeResult& b) {
  const double gap = Length(MiddleOf(b) - MiddleOf(a)) - (HeightOf(a) + HeightOf(b)) / 2;
  if (gap < std::min(a.module, b.module)) return false;
  const auto endsAt = [&](const DecodeResult& symbol, PointD other) {
    const Point down = symbol.points[3] - symbol.points[0];
    const PointD way = other - MiddleOf(symbol);
    const bool isBelow = down.x * way.x + down.y * way.y > 0;
    // The other end may lie at the border of the image, and a camera may slant both.
    const Point end =
        isBelow ? symbol.points[2] - symbol.points[3] : symbol.points[1] - symbol.points[0];
    const double askew = std::min(
        std::abs(Dot(Unit(ToDouble(down)), ToDouble(end))),
        std::abs(Geometry::Distance(symbol.points[1], symbol.points[2]) - HeightOf(symbol)));
    constexpr double kGuards = 0.035;  // of the width at each end, hardly more than two bars
    const bool hasGuards = ReaderRegistry::TraitsOf(symbol.readType).hasAddOns;
    const double guards = hasGuards ? kGuards * WidthOf(symbol) : 0;
    return askew <= 2 && Surroundings(image, symbol).EndAtPaper(isBelow ? 1 : 0, gap, guards);
  };
  return endsAt(a, MiddleOf(b)) && endsAt(b, MiddleOf(a));
}

// A scratch or a tape across the bars makes two symbols of one.
void MergeNearbyEqualReadings(const GrayImage& image, DecodeResultList& results) {
  const auto widestGap = [](const DecodeResult& result) {
    // In narrow bars: needles print rows of dots, and some may not be read.
    constexpr double kRowsBetween = 10;
    return HasArea(result) ? std::max({3.0, 0.2 * HeightOf(result), kRowsBetween * result.module})
                           : 0;
  };
  const auto settle = [&](DecodeResult& a, DecodeResult& b) {
    if (a.readType != b.readType || a.Text() != b.Text()) return Stays::Both;
    if (!ReadTypeMask::IsOneDimensional(a.readType)) return Stays::Both;
    if (!HasArea(a) || !HasArea(b)) return Stays::Both;
    const double gap = std::max(widestGap(a), widestGap(b));
    const auto goOn = [&](int from, int to) {
      return Geometry::SegmentDistance({a.points[from], a.points[to]},
                                       {b.points[from], b.points[to]}) <= gap;
    };
    if (!goOn(0, 3) || !goOn(1, 2)) return Stays::Both;
    if ((StandAside(a, b) && StandAside(b, a)) || EndApart(image, a, b)) return Stays::Both;
    UniteCorners(a, b);
    return Stays::First;
  };
  // What was united may reach the next piece.
  for (size_t count = results.size() + 1; results.size() < count;) {
    count = results.size();
    double widest = 0;
    for (const DecodeResult& result : results) widest = std::max(widest, widestGap(result));
    SettlePairs(results, ToInt(widest), settle);
  }
}

// Whether `b` tells more of the same bars, by what kind of symbol it is.
bool IsPreferred(const DecodeResult& a, const DecodeResult& b) {
  const bool isPostal = ReadTypeMask::IsPostal(a.readType);
  if (isPostal && ReadTypeMask::IsPostal(b.readType)) return a.Text().size() < b.Text().size();
  // Bars at equal distances that end at the heights of a code are one, whatever some lines read.
  if (isPostal) return ReaderRegistry::TraitsOf(b.readType).isProved;
  if (ReadTypeMask::IsPostal(b.readType)) return !ReaderRegistry::TraitsOf(a.readType).isProved;
  // Few bars are found in all other symbols; but their spaces are equal, which hardly a short one
  // has that two widths make of anything.
  const bool isOfFewBars = ReaderRegistry::TraitsOf(a.readType).isOfFewBars;
  if (isOfFewBars != ReaderRegistry::TraitsOf(b.readType).isOfFewBars) {
    return isOfFewBars ? !IsShort(b) : IsShort(a);
  }
  const ReaderPlugin& plugin = ReaderRegistry::PluginOf(b.readType);
  if (plugin.withoutZero == a.readType) return a.Text() == u"0" + b.Text();
  return Contains(plugin.preferredOver, a.readType);
}

// Whether `b` was read more clearly.
bool IsBetterReading(const DecodeResult& a, const DecodeResult& b) {
  const bool areRelated =
      a.readType != b.readType && ReaderRegistry::AreRelated(a.readType, b.readType);
  if (!areRelated && a.VoteCount() != b.VoteCount()) return a.VoteCount() < b.VoteCount();
  if (!areRelated && a.confidence != b.confidence) return a.confidence < b.confidence;
  return a.Text().size() < b.Text().size();
}

// Which of two results stays that may be one symbol.
Stays SettlePlace(const DecodeResult& a, const DecodeResult& b) {
  if (!AreInOnePlace(a, b)) return Stays::Both;
  const bool isOfBars = ReadTypeMask::IsOneDimensional(a.readType);
  const bool isOtherOfBars = ReadTypeMask::IsOneDimensional(b.readType);
  if (!isOfBars && !isOtherOfBars) {
    // A matrix symbol may be found twice.
    if (a.readType != b.readType || a.BoundingBox() != b.BoundingBox()) return Stays::Both;
    return a.confidence < b.confidence ? Stays::Second : Stays::First;
  }
  // The modules of a matrix or stacked symbol look like bars.
  if (!isOtherOfBars) return Stays::Second;
  if (!isOfBars) return Stays::First;
  // A line across a damaged symbol may take some of its bars for a whole one.
  if (ReadsPartOf(a, b) && IsConfirmed(b)) return Stays::Second;
  if (ReadsPartOf(b, a) && IsConfirmed(a)) return Stays::First;
  if (IsPreferred(a, b)) return Stays::Second;
  if (IsPreferred(b, a)) return Stays::First;
  return IsBetterReading(a, b) ? Stays::Second : Stays::First;
}

}  // namespace

void LinearResultRefiner::Process(ScanContext& context, const GrayImage& uncovered) {
  DecodeResultList& results = context.Results();
  DropUnlikely(context);
  MergeNearbyEqualReadings(uncovered, results);
  SettlePairs(results, 0, [&](const DecodeResult& a, const DecodeResult& b) {
    const Stays stays = SettlePlace(a, b);
    const auto& [kept, lost] = stays == Stays::First ? std::tie(a, b) : std::tie(b, a);
    if (stays != Stays::Both) {
      context.Note([&] {
        return ScanNote(lost.ToString(), "the same bars are " + kept.ToString(), lost.points);
      });
    }
    return stays;
  });
}

void LinearResultRefiner::Arrange(ScanContext& context) {
  using namespace ReadTypeMask;
  constexpr std::array kOfAll{kLinear, kDataMatrix, kPostal, kStacked, kQr, MicroPdf417, Aztec};
  constexpr std::array kOfSome{kLinear, kPostal, kDataMatrix, kQr, kStacked, MicroPdf417, Aztec};
  const auto& families = context.ReadTypeMask() == AllSupportedTypes ? kOfAll : kOfSome;
  const auto placeOf = [&](const DecodeResult& result) {
    const auto isOfFamily = [&](BarCodeReadType family) {
      return Contains(family, result.readType);
    };
    const auto family = std::ranges::find_if(families, isOfFamily) - families.begin();
    if (family > 0) return std::tuple{family, uint32_t{0}, 0};
    // What no place was found for comes last.
    return std::tuple{family, static_cast<uint32_t>(result.lineNumber),
                      std::countr_zero(static_cast<uint64_t>(result.readType))};
  };
  std::ranges::stable_sort(context.Results(), {}, placeOf);
}

void LinearResultRefiner::OrientPatchCodes(ScanContext& context) {
  for (DecodeResult& result : context.Results()) {
    if (result.readType == PatchCode) PatchCodeReader::Orient(result, context.Gray().Size());
  }
}

}  // namespace korvo::scanner
