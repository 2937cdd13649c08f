/*
 * Gathers what the lines of a scan read into one entry per symbol. Add() matches a reading to a
 * known symbol by type, row, text and place, and either stores it with the corners of its bars or
 * counts it as a vote. The queries judge symbols by votes, traits and place. They share results_
 * and map_, where a symbol goes by the same number. Take() empties results_ and so comes last.
 */
#include "scanner/linear/read_type_result_groups.h"

#include <algorithm>
#include <iterator>

#include "scanner/imaging/geometry.h"
#include "scanner/linear/judgement.h"
#include "scanner/linear/locating/bar_tracer.h"
#include "scanner/linear/reader_registry.h"

namespace korvo::scanner {
namespace {

// Whether a strip across some bars lies on a symbol, if only in part.
bool LiesOn(const std::vector<Point>& strip, const std::vector<Point>& symbol) {
  // Corners 0 and 1 bound one end of the strip, 2 and 3 the other. The middle of either end within
  // the symbol is enough, so a strip may stick out on one side.
  const Point first{(strip[0].x + strip[1].x) / 2, (strip[0].y + strip[1].y) / 2};
  const Point last{(strip[2].x + strip[3].x) / 2, (strip[2].y + strip[3].y) / 2};
  return PolygonMath::PointInPolygon(first, symbol) || PolygonMath::PointInPolygon(last, symbol);
}

}  // namespace

void ReadTypeResultGroups::Add(DecodeResult result, Symbols& read) {
  // end() stands for a symbol that isn't known yet. The same text elsewhere in the picture is
  // another symbol.
  const auto find = [&](auto liesThere) {
    for (const size_t i : map_.Near(result, 0)) {
      const DecodeResult& known = results_[i];
      if (known.readType == result.readType && known.rowNumber == result.rowNumber &&
          known.Text() == result.Text() && liesThere(known)) {
        return results_.begin() + i;
      }
    }
    return results_.end();
  };
  auto known = find([&](const DecodeResult& r) { return LiesOn(result.points, r.points); });
  if (known == results_.end()) {
    // A line often reads the same bars as several types.
    if (result.points != tracedStrip_) {
      // Only the last strip and its corners are kept, so that a second type read from the same
      // bars costs no second trace.
      tracedStrip_ = result.points;
      std::array<PointD, 4> strip;
      std::ranges::transform(tracedStrip_, strip.begin(), ToDouble<int>);
      tracedCorners_ = BarTracer::ExtendEdges(image_, strip);
    }
    // Across leaning bars all is wider than it is.
    const double seen = WidthOf(result);
    result.points.assign(tracedCorners_.begin(), tracedCorners_.end());
    // The module follows the width: if the strip is 200 wide and the traced symbol 180, a module
    // of 4 becomes 3.6. A strip of no width leaves it alone.
    if (seen > 0) result.module *= static_cast<float>(WidthOf(result) / seen);
    // Dirt may have kept an earlier reading of these bars from getting here.
    known = find([&](const DecodeResult& r) { return LiesOn(r.points, result.points); });
    if (known != results_.end()) {
      // The known symbol takes over the traced corners, and the map must find it by them from now
      // on.
      known->points = result.points;
      map_.Add(*known, known - results_.begin());
    }
  }
  // For a new symbol this number is results_.size(), the place that push_back() gives it below. A
  // symbol that this line has voted for already gets no second vote.
  if (!read.insert(known - results_.begin()).second) return;
  if (known == results_.end()) {
    map_.Add(result, results_.size());
    results_.push_back(std::move(result));
    return;
  }
  MergeInto(*known, result);
}

void ReadTypeResultGroups::MergeInto(DecodeResult& symbol, const DecodeResult& result) {
  symbol.AddVote(result.Text());
  symbol.confidence = std::max(symbol.confidence, result.confidence);
}

bool ReadTypeResultGroups::IsClear(size_t symbol) const {
  const SymbolTraits& traits = ReaderRegistry::TraitsOf(results_[symbol].readType);
  return traits.isProved || IsClearlyRead(results_[symbol]);
}

bool ReadTypeResultGroups::IsProved(const Symbols& symbols) const {
  return std::ranges::any_of(symbols, [this](size_t i) { return IsSure(results_[i]); });
}

bool ReadTypeResultGroups::AreOfFewBars(const Symbols& symbols) const {
  // True for an empty set, too, unlike IsProved().
  return std::ranges::all_of(symbols, [this](size_t i) {
    return ReaderRegistry::TraitsOf(results_[i].readType).isOfFewBars;
  });
}

bool ReadTypeResultGroups::IsProvedAt(Point point) const {
  return std::ranges::any_of(map_.Near({point.x, point.y, 1, 1}), [&](size_t i) {
    const DecodeResult& symbol = results_[i];
    // Two widths make symbols of many things: one reading of them is none.
    const bool isRead = ReaderRegistry::TraitsOf(symbol.readType).bars != Bars::NarrowAndWide ||
                        IsClearlyRead(symbol);
    // The next row of a stack is another one.
    const bool isRow = symbol.rowNumber >= 0;
    return isRead && !isRow && IsSure(symbol) && PolygonMath::PointInPolygon(point, symbol.points);
  });
}

bool ReadTypeResultGroups::IsAddOnAt(Point point) const {
  return std::ranges::any_of(map_.Near({point.x, point.y, 1, 1}), [&](size_t i) {
    const DecodeResult& addOn = results_[i];
    const SymbolTraits& traits = ReaderRegistry::TraitsOf(addOn.readType);
    // All others of few bars must stand alone.
    if (!traits.isOfFewBars || traits.clearance || addOn.VoteCount() < 2 ||
        !PolygonMath::PointInPolygon(point, addOn.points)) {
      return false;
    }
    // The add-on's own width is how far off its symbol is sought.
    const int farthest = ToInt(WidthOf(addOn));
    return std::ranges::any_of(map_.Near(addOn, farthest), [&](size_t k) {
      return ReaderRegistry::TraitsOf(results_[k].readType).hasAddOns && IsSure(results_[k]);
    });
  });
}

bool ReadTypeResultGroups::MayBeProvedIn(const Rectangle& box) const {
  return std::ranges::any_of(map_.Near(box), [&](size_t i) {
    return results_[i].VoteCount() >= 2 || IsSure(results_[i]);
  });
}

DecodeResultList ReadTypeResultGroups::Take() {
  DecodeResultList all;
  // Each round moves the type at the front to `all`, its symbols in their old order: A B A becomes
  // A A B. Numbers in Symbols mean nothing afterwards.
  while (!results_.empty()) {
    const BarCodeReadType type = results_.front().readType;
    const auto others =
        std::stable_partition(results_.begin(), results_.end(),
                              [&](const DecodeResult& result) { return result.readType == type; });
    all.insert(all.end(), std::make_move_iterator(results_.begin()),
               std::make_move_iterator(others));
    results_.erase(results_.begin(), others);
  }
  return all;
}

}  // namespace korvo::scanner
