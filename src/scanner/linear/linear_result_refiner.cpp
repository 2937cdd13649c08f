#include "scanner/linear/linear_result_refiner.h"

#include <algorithm>
#include <cmath>

#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/locating/result_places.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr double kLeastHeight = 4;  // of bars, in pixels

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

// A few bars anywhere look like an add-on. True ones stand behind the symbol that they add to.
void DropOrphanSupplements(DecodeResultList& results, BarCodeReadType asked) {
  if (asked == Supplement) return;
  const DecodeResultList all = results;
  std::erase_if(results, [&](const DecodeResult& r) {
    return r.readType == Supplement && std::ranges::none_of(all, [&](const DecodeResult& symbol) {
             return ReaderRegistry::TraitsOf(symbol.readType).hasAddOns && IsBehind(r, symbol);
           });
  });
}

// Several of them on a page of anything are bars of something else.
void DropPharmacode(DecodeResultList& results, BarCodeReadType asked) {
  if (asked == AllSupportedTypes && results.size() > 1) {
    std::erase_if(results, [](const DecodeResult& r) { return r.readType == Pharmacode; });
  } else {
    LinearRecognizer::DropPharmacodeAmongOthers(results);
  }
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
  constexpr double kWidestGap = 0.2;  // of the lower part
  SettlePairs(results, [](DecodeResult& a, DecodeResult& b) {
    if (a.readType != b.readType || a.Text() != b.Text()) return Stays::Both;
    if (!IsOneDimensional(a) || !HasArea(a) || !HasArea(b)) return Stays::Both;
    const double gap = std::max(3.0, kWidestGap * std::min(HeightOf(a), HeightOf(b)));
    const auto goOn = [&](int from, int to) {
      return Geometry::SegmentDistance({a.points[from], a.points[to]},
                                       {b.points[from], b.points[to]}) <= gap;
    };
    if (!goOn(0, 3) || !goOn(1, 2)) return Stays::Both;
    UniteCorners(a, b);
    return Stays::First;
  });
}

// A matrix symbol may be found twice.
void NullSameBoxDuplicates(DecodeResultList& results) {
  SettlePairs(results, [](const DecodeResult& a, const DecodeResult& b) {
    if (a.readType != b.readType || IsOneDimensional(a)) return Stays::Both;
    if (a.points.empty() || a.BoundingBox() != b.BoundingBox()) return Stays::Both;
    return a.confidence < b.confidence ? Stays::Second : Stays::First;
  });
}

Stays StaysOfRelated(const DecodeResult& a, const DecodeResult& b) {
  if (ReadsPartOf(a, b)) return Stays::Second;
  if (ReadsPartOf(b, a)) return Stays::First;
  if (RefinerTypeRules::PreferSecond(a, b)) return Stays::Second;
  if (RefinerTypeRules::PreferSecond(b, a)) return Stays::First;
  return a.Text().size() < b.Text().size() ? Stays::Second : Stays::First;
}

void MergeIntersecting(DecodeResultList& results) {
  SettlePairs(results, [](const DecodeResult& a, const DecodeResult& b) {
    if (!AreInOnePlace(a, b)) return Stays::Both;
    if (IsOneDimensional(a) && IsOneDimensional(b)) {
      return a.readType == b.readType ? LinearRecognizer::BestOfReadType(a, b)
                                      : StaysOfRelated(a, b);
    }
    // The modules of a matrix or stacked symbol look like bars.
    if (IsOneDimensional(a)) return Stays::Second;
    return IsOneDimensional(b) ? Stays::First : Stays::Both;
  });
}

void DropImplausible(DecodeResultList& results) {
  const bool alone = results.size() < 2;
  std::erase_if(results, [&](const DecodeResult& r) {
    if (!IsOneDimensional(r)) return false;
    const Text& text = r.Text();
    if (text.empty()) return true;
    if (HasArea(r) && ReadTypeMask::IsLinear(r.readType) && HeightOf(r) < kLeastHeight) return true;
    if (r.readType == Code11 && !alone && HasArea(r) && WidthOf(r) < 7.0 * text.size()) return true;
    if (r.readType == MSI && r.checkText.empty() && r.confidence < 80) return true;
    if (text.size() > 2) return false;
    const bool isWeak = r.readType == RM4SCC || ReaderRegistry::TraitsOf(r.readType).isEverywhere;
    return alone ? isWeak && r.confidence < 90 : isWeak || r.confidence < 75;
  });
}

}  // namespace

bool RefinerTypeRules::PreferSecond(const DecodeResult& a, const DecodeResult& b) {
  const bool isPostal = ReadTypeMask::IsPostal(a.readType);
  if (isPostal && ReadTypeMask::IsPostal(b.readType)) return a.Text().size() < b.Text().size();
  if (isPostal) return true;
  // UPC-A is an EAN-13 that begins with 0.
  if (a.readType == EAN13 && b.readType == UPCA) return a.Text() == u"0" + b.Text();
  return Contains(ReaderRegistry::PluginOf(b.readType).preferredOver, a.readType);
}

void LinearResultRefiner::Process(ScanContext& context) {
  DecodeResultList& results = context.Results();
  DropOrphanSupplements(results, context.ReadTypeMask());
  DropPharmacode(results, context.ReadTypeMask());
  MergeNearbyEqualReadings(results);
  NullSameBoxDuplicates(results);
  MergeIntersecting(results);
  DropImplausible(results);
}

}  // namespace korvo::scanner
