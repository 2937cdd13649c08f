#include "scanner/linear/linear_result_refiner.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <tuple>

#include "common/numbers.h"
#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/readers/patch_code_reader.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

bool IsOneDimensional(const DecodeResult& result) {
  return ReadTypeMask::IsLinear(result.readType) || ReadTypeMask::IsPostal(result.readType);
}

// Whether an add-on begins where such a symbol ends, across a quiet zone.
bool IsBehind(const DecodeResult& addOn, const DecodeResult& symbol) {
  constexpr double kWidestGap = 0.4;  // as a part of the symbol
  if (!HasArea(addOn) || !HasArea(symbol)) return false;
  const auto side = [](Point a, Point b) { return PointD{(a.x + b.x) / 2.0, (a.y + b.y) / 2.0}; };
  const PointD begin = side(symbol.points[0], symbol.points[3]);
  const PointD end = side(symbol.points[1], symbol.points[2]);
  const PointD next = side(addOn.points[0], addOn.points[3]);
  const PointD along{end.x - begin.x, end.y - begin.y}, gap{next.x - end.x, next.y - end.y};
  const double square = along.x * along.x + along.y * along.y;
  const double way = along.x * gap.x + along.y * gap.y;
  const double aside = std::abs(along.x * gap.y - along.y * gap.x);
  return way > 0 && way < kWidestGap * square && aside < HeightOf(symbol) * std::sqrt(square);
}

// A few bars anywhere look like an add-on. True ones stand behind the symbol that they add to, and
// are told after it.
void SettleSupplements(ScanContext& context) {
  if (context.ReadTypeMask() == Supplement) return;
  DecodeResultList& results = context.Results();
  DropWithReason(context, results, [&](DecodeResult& addOn) -> const char* {
    if (addOn.readType != Supplement) return nullptr;
    const auto symbol = std::ranges::find_if(results, [&](const DecodeResult& other) {
      return ReaderRegistry::TraitsOf(other.readType).hasAddOns && IsBehind(addOn, other);
    });
    if (symbol == results.end()) return "no symbol stands before it that it may add to";
    addOn.lineNumber = symbol->lineNumber;
    return nullptr;
  });
}

// Any few bars make a Pharmacode: beside other symbols, or several on a page of anything, they are
// bars of something else. Many are none by chance, unless another symbol has them.
void DropPharmacode(ScanContext& context) {
  DecodeResultList& results = context.Results();
  const auto isPharmacode = [](const DecodeResult& r) { return r.readType == Pharmacode; };
  const bool mayBeMany = context.ReadTypeMask() != AllSupportedTypes || results.size() < 2;
  if (mayBeMany && std::ranges::all_of(results, isPharmacode)) return;
  const int manyBars = ReaderRegistry::TraitsOf(Pharmacode).clearance->manyBars;
  DropWithReason(context, results, [&](const DecodeResult& result) {
    const auto explains = [&](const DecodeResult& other) {
      return !isPharmacode(other) && AreInOnePlace(result, other);
    };
    const bool hasManyBars = (result.endRun - result.startRun) / 2 + 1 >= manyBars;
    const bool mayBePart =
        isPharmacode(result) && (!hasManyBars || std::ranges::any_of(results, explains));
    return mayBePart ? "its few bars may be part of what else was read" : nullptr;
  });
}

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

// A scratch or a tape across the bars makes two symbols of one.
void MergeNearbyEqualReadings(DecodeResultList& results) {
  const auto widestGap = [](const DecodeResult& result) {
    return HasArea(result) ? std::max(3.0, 0.2 * HeightOf(result)) : 0;
  };
  const auto settle = [&](DecodeResult& a, DecodeResult& b) {
    if (a.readType != b.readType || a.Text() != b.Text()) return Stays::Both;
    if (!IsOneDimensional(a) || !HasArea(a) || !HasArea(b)) return Stays::Both;
    const double gap = std::max(widestGap(a), widestGap(b));
    const auto goOn = [&](int from, int to) {
      return Geometry::SegmentDistance({a.points[from], a.points[to]},
                                       {b.points[from], b.points[to]}) <= gap;
    };
    if (!goOn(0, 3) || !goOn(1, 2)) return Stays::Both;
    UniteCorners(a, b);
    return Stays::First;
  };
  double widest = 0;
  for (const DecodeResult& result : results) widest = std::max(widest, widestGap(result));
  SettlePairs(results, ToInt(widest), settle);
}

// Whether `b` tells more of the same bars, by what kind of symbol it is.
bool IsPreferred(const DecodeResult& a, const DecodeResult& b) {
  const bool isPostal = ReadTypeMask::IsPostal(a.readType);
  if (isPostal && ReadTypeMask::IsPostal(b.readType)) return a.Text().size() < b.Text().size();
  if (isPostal || a.readType == Supplement) return true;
  // UPC-A is an EAN-13 that begins with 0.
  if (a.readType == EAN13 && b.readType == UPCA) return a.Text() == u"0" + b.Text();
  return Contains(ReaderRegistry::PluginOf(b.readType).preferredOver, a.readType);
}

// Whether `b` was read more clearly.
bool IsBetterReading(const DecodeResult& a, const DecodeResult& b) {
  const bool areRelated =
      a.readType != b.readType && ReaderRegistry::AreRelated(a.readType, b.readType);
  if (!areRelated && a.VoteCount() != b.VoteCount()) return a.VoteCount() < b.VoteCount();
  if (!areRelated && a.confidence != b.confidence) return a.confidence < b.confidence;
  return a.Text().size() < b.Text().size();
}

// What several lines read, or a check character proves, is there.
bool IsConfirmed(const DecodeResult& result) {
  return result.VoteCount() > 1 || !result.checkText.empty();
}

// Why such a text is not worth telling, wherever it stands; null where it is.
const char* DoubtAbout(const DecodeResult& result) {
  constexpr double kLeastHeight = 4;  // of bars, in pixels
  // How poor a reading may be that one line made, a text of two characters, and one that letters
  // look like.
  constexpr float kLeastOfLine = 65, kLeastOfShort = 75, kLeastOfLikely = 90;
  if (!IsOneDimensional(result)) return nullptr;
  const Text& text = result.Text();
  if (text.empty()) return "it says nothing";
  const bool isLinear = ReadTypeMask::IsLinear(result.readType);
  if (isLinear && HasArea(result) && HeightOf(result) < kLeastHeight) return "its bars are too low";
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(result.readType);
  if (isLinear && result.VoteCount() < 2) {
    // Noise now and then looks like Code 128 with several control characters.
    const bool isNoisy = std::ranges::count_if(text, [](char16_t c) { return c < ' '; }) > 2;
    if (traits.isOfFewBars || result.confidence < (isNoisy ? 85 : kLeastOfLine)) {
      return "only one line read it, and not clearly";
    }
  }
  if (result.readType == Code11 && HasArea(result) && WidthOf(result) < 7.0 * text.size()) {
    return "its bars are too narrow for so long a text";
  }
  if (text.size() > 2) return nullptr;
  const bool isLikely = result.readType == RM4SCC || traits.isEverywhere;
  const bool isClear = result.confidence >= (isLikely ? kLeastOfLikely : kLeastOfShort);
  return isClear ? nullptr : "it is short, and not clearly read";
}

// Two results of one place.
Stays SettleOverlap(const DecodeResult& a, const DecodeResult& b) {
  if (!AreInOnePlace(a, b)) return Stays::Both;
  if (!IsOneDimensional(a) && !IsOneDimensional(b)) {
    // A matrix symbol may be found twice.
    if (a.readType != b.readType || a.BoundingBox() != b.BoundingBox()) return Stays::Both;
    return a.confidence < b.confidence ? Stays::Second : Stays::First;
  }
  // The modules of a matrix or stacked symbol look like bars.
  if (!IsOneDimensional(b)) return Stays::Second;
  if (!IsOneDimensional(a)) return Stays::First;
  // A line across a damaged symbol may take some of its bars for a whole one.
  if (ReadsPartOf(a, b) && IsConfirmed(b)) return Stays::Second;
  if (ReadsPartOf(b, a) && IsConfirmed(a)) return Stays::First;
  if (IsPreferred(a, b)) return Stays::Second;
  if (IsPreferred(b, a)) return Stays::First;
  return IsBetterReading(a, b) ? Stays::Second : Stays::First;
}

}  // namespace

void LinearResultRefiner::Process(ScanContext& context) {
  DecodeResultList& results = context.Results();
  DropWithReason(context, results, DoubtAbout);
  SettleSupplements(context);
  DropPharmacode(context);
  MergeNearbyEqualReadings(results);
  SettlePairs(results, 0, [&](const DecodeResult& a, const DecodeResult& b) {
    const Stays stays = SettleOverlap(a, b);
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
