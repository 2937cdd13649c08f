#include "scanner/stacked/stacked_reader.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

#include "scanner/stacked/address_finder.h"
#include "scanner/stacked/bar_tiles.h"
#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/main_way.h"
#include "scanner/stacked/micro_pdf417_reader.h"
#include "scanner/stacked/segment_finder.h"
#include "scanner/stacked/sightings.h"

namespace korvo::scanner::StackedReader {
namespace {

// How an image is looked at.
struct Effort {
  int step, aslantStep;  // pixels between two lines
  double leastRatio;     // see BarTiles: blur leaves less of the bars. By camera and sharp
};
constexpr Effort kQuick{3, 7, 2.2}, kHard{3, 3, 1.5}, kFine{2, 3, 1.5};

bool IsStraight(PointD way) { return way.x == 0 || way.y == 0; }

// What look(line, chains) sees on the lines that run these ways. The dark pixels are those from
// `corner` of the image on.
template <typename Look>
std::vector<SightingChain> LookAtLines(const BitImage& dark, Point corner,
                                       std::span<const PointD> ways, const Effort& effort,
                                       const ScanContext& context, Look look) {
  SightingChains chains;
  const BarTiles tiles(dark);
  for (const PointD way : ways) {
    if (context.IsTimedOut()) break;
    EdgeLines lines(tiles.Crossing(way, effort.leastRatio), corner, way,
                    IsStraight(way) ? effort.step : effort.aslantStep);
    while (const EdgeLine* line = lines.Next()) {
      look(*line, chains);
      chains.EndLine(line->number);
    }
    chains.EndAll();
  }
  return chains.Take();
}

}  // namespace

std::vector<StackedSymbol> ReadAll(const ScanContext& context, bool pdf417, bool micro) {
  const ImageView& view = context.Plain();
  const GrayImage& image = view.Image();
  // Every 45 degrees, which is enough for symbols of more than a few rows.
  constexpr PointD kWays[] = {{1, 0}, {0, 1}, {1, 1}, {1, -1}};
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    if (pdf417) GuardFinder::Look(line, image, seen);
    // Rows are so low that other lines cross several of them beside one address.
    if (micro && IsStraight(line.way)) AddressFinder::Look(line, image, seen);
  };
  const auto chains = LookAtLines(view.Dark(), {}, kWays, kQuick, context, look);
  auto symbols = Pdf417Reader::ReadAll(context, GuardFinder::Measure(image, chains));
  auto others = MicroPdf417Reader::ReadAll(context, AddressFinder::Measure(image, chains));
  std::ranges::move(others, std::back_inserter(symbols));
  return symbols;
}

std::vector<StackedSymbol> ReadHard(const Rectangle& place, ScanContext& context, bool pdf417,
                                    bool micro) {
  const ImageView& view = context.Plain();
  const GrayImage& image = view.Image();
  constexpr double kLeastShare = 0.3;  // by camera
  const auto way = FindMainWay(image, place, kLeastShare);
  // Too little to move a symbol's end by a row: the same segments again, and the same guards unless
  // something beside them was read and is covered by now.
  const bool isUpright = !way || std::abs(way->y) < 0.01;
  // Those along the symbol show best where it is.
  std::vector<PointD> ways;
  if (way && (!isUpright || !context.Results().empty())) ways = {*way, Across(*way)};
  ways.insert(ways.end(), {{1, 0}, {0, 1}});
  // Rows of the smallest symbols are as low as two pixels, and no such symbol takes more room.
  const bool maySymbolBeFine = int64_t{place.width} * place.height < 40'000;
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    const bool isStraight = IsStraight(line.way);
    // Straight lines have shown all guards before, but for those beside rows as low as a module,
    // which look like no bars. Others are worth another look where symbols stand close together:
    // those already read are covered by now.
    if (pdf417 && (!isStraight || maySymbolBeFine)) GuardFinder::Look(line, image, seen);
    if (micro && isStraight == isUpright) AddressFinder::Look(line, image, seen);
    if (micro && (isStraight || !isUpright)) SegmentFinder::Look(line, seen);
  };
  const Effort& effort = maySymbolBeFine ? kFine : kHard;
  const auto chains =
      LookAtLines(view.Dark().Crop(place), place.Location(), ways, effort, context, look);
  auto symbols = Pdf417Reader::ReadAll(context, GuardFinder::Measure(image, chains));
  if (!symbols.empty()) return symbols;
  symbols = MicroPdf417Reader::ReadAll(context, AddressFinder::Measure(image, chains));
  if (!symbols.empty()) return symbols;
  return MicroPdf417Reader::ReadAll(context, SegmentFinder::Measure(chains));
}

}  // namespace korvo::scanner::StackedReader
