#include "scanner/linear/linear_recognizer.h"

#include <algorithm>
#include <iterator>
#include <numbers>

#include "common/numbers.h"
#include "scanner/context/read_types.h"
#include "scanner/context/result_places.h"
#include "scanner/linear/code16k_stacks.h"
#include "scanner/linear/judgement.h"
#include "scanner/linear/locating/linear_region_locator.h"
#include "scanner/linear/locating/lone_bars.h"
#include "scanner/linear/read_type_result_groups.h"
#include "scanner/linear/reader_registry.h"
#include "scanner/linear/strip_scanner.h"

namespace korvo::scanner {
namespace {

// A place and the corners of a symbol may be off by a part of its size, but a low barcode may stand
// right above or below a high symbol.
constexpr double kMargin = 0.2;  // by sharp
constexpr int kMostMargin = 12;  // pixels; by sharp

// Matrix symbols are full of bars. Whether a place holds nothing beside those of one that was read.
bool LiesInside(const BarPlace& place, const DecodeResult& symbol) {
  const PointD middle = MiddleOf(symbol);
  std::vector<Point> outline;
  for (const Point corner : symbol.points) {
    const PointD way{corner.x - middle.x, corner.y - middle.y};
    const auto moved = [&](double from, double off) {
      return ToInt(from + off + std::clamp<double>(kMargin * off, -kMostMargin, kMostMargin));
    };
    outline.push_back({moved(middle.x, way.x), moved(middle.y, way.y)});
  }
  return std::ranges::all_of(
      place.Corners(), [&](Point corner) { return PolygonMath::PointInPolygon(corner, outline); });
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
  const ResultMap known(context.Results());
  const auto isRead = [&](const BarPlace& place) {
    constexpr int kReach = kMostMargin + 1;
    const Point corner = place.Corners()[0];
    return std::ranges::any_of(
        known.Near({corner.x - kReach, corner.y - kReach, 2 * kReach, 2 * kReach}),
        [&](size_t i) { return LiesInside(place, context.Results()[i]); });
  };
  int number = 0;
  bool found = false, foundHere = false;
  // For each bar that a symbol has: two where it is sharp, hardly half of them where it is blurred.
  constexpr double kLeastChanges = 0.8;  // by camera
  const int fewestChanges =
      std::max(LinearRegionLocator::kFewestChanges,
               ToInt(kLeastChanges * ReaderRegistry::FewestBars(context.ReadTypeMask())));
  for (const BarPlace& place : LinearRegionLocator::Locate(context.Plain(), fewestChanges)) {
    if (isRead(place)) continue;
    if (place.slant == 0 || !foundHere) foundHere = strips.Scan(place, ++number);
    found |= foundHere;
  }
  found |= strips.ScanRest();
  if (Contains(context.ReadTypeMask(), BarCodeReadType::Pharmacode | BarCodeReadType::PatchCode)) {
    for (const BarPlace& place : FindLoneBars(context.Plain())) {
      if (!isRead(place) && !groups.IsProvedAt(place.Middle())) strips.Scan(place, ++number);
    }
  }
  // Lines through a small picture meet what is too small, too long or too damaged for a region.
  constexpr int64_t kSmallPicture = 150'000;  // pixels; by false_readings
  const bool isSmall = int64_t{context.Width()} * context.Height() <= kSmallPicture;
  if (isSmall && !found && context.Results().empty()) {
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
