#include "scanner/stacked/stacked_recognizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <vector>

#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/vectors.h"
#include "scanner/stacked/address_finder.h"
#include "scanner/stacked/bar_tiles.h"
#include "scanner/stacked/code16k_stacks.h"
#include "scanner/stacked/dense_places.h"
#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/main_way.h"
#include "scanner/stacked/micro_pdf417_reader.h"
#include "scanner/stacked/pdf417_reader.h"
#include "scanner/stacked/segment_finder.h"
#include "scanner/stacked/sightings.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {
namespace {

struct Sought {
  explicit Sought(const ScanContext& context)
      : pdf417(ReadTypeMask::IsStacked(context.ReadTypeMask())),
        micro(Contains(context.ReadTypeMask(), BarCodeReadType::MicroPdf417)),
        code16K(Contains(context.ReadTypeMask(), BarCodeReadType::Code16K)) {}

  bool pdf417, micro, code16K;
};

DecodeResult ToResult(const StackedSymbol& symbol) {
  DecodeResult result(symbol.text.text.GetText(),
                      symbol.isMicro ? BarCodeReadType::MicroPdf417 : BarCodeReadType::Pdf417);
  const std::array<Point, 4> corners = symbol.RoundCorners();
  result.points.assign(corners.begin(), corners.end());
  result.module = static_cast<float>(symbol.module);
  result.angle = SymbolAngle(result.points);
  const std::vector<uint8_t> bytes = symbol.text.text.GetBytes();
  result.rawData.assign(bytes.begin(), bytes.end());
  result.macroFields = symbol.text.macroFields;
  return result;
}

// Whether there are any.
bool Report(ScanContext& context, const std::vector<StackedSymbol>& symbols) {
  std::ranges::transform(symbols, std::back_inserter(context.Results()), ToResult);
  return !symbols.empty();
}

void ReadCode16K(ScanContext& context, const std::vector<SightingChain>& chains) {
  auto symbols = Code16KStacks::ReadAll(context, chains, context.Results());
  std::ranges::move(symbols, std::back_inserter(context.Results()));
}

// How an image is looked at.
struct Effort {
  int step, aslantStep;  // pixels between two lines
  double leastRatio;     // see BarTiles: blur leaves less of the bars. By camera and sharp
};
constexpr Effort kQuick{3, 7, 2.2}, kHard{3, 3, 1.5}, kFine{2, 3, 1.5}, kLow{1, 3, 0};

bool IsStraight(PointD way) { return way.x == 0 || way.y == 0; }

// What look(line, chains) sees on the lines that run these ways. The dark pixels are those from
// `corner` of the image on.
template <typename Look>
std::vector<SightingChain> LookAtLines(const BitImage& dark, Point corner,
                                       std::span<const PointD> ways, const Effort& effort,
                                       const ScanContext& context, Look look) {
  SightingChains chains;
  const BarTiles tiles(dark, ways);
  for (const PointD way : ways) {
    EdgeLines lines(tiles.Crossing(way, effort.leastRatio), corner, way,
                    IsStraight(way) ? effort.step : effort.aslantStep);
    while (const EdgeLine* line = lines.Next()) {
      if (context.IsTimedOut()) break;
      WorkLimit::Count(20 * static_cast<int64_t>(line->edges.size()));
      look(*line, chains);
      chains.EndLine(line->number);
    }
    chains.EndAll();
  }
  return chains.Take();
}

// Edges of larger symbols agree: so much of them at least.
constexpr double kLeastShare = 0.3;  // by camera

// Rows of the smallest symbols are as low as two pixels, and no such symbol takes more room.
bool MayBeFine(const Rectangle& place) { return int64_t{place.width} * place.height < 40'000; }

// What lines that run this way have to cross to meet all rows from end to end: on a page of text
// the words above and below lie close by.
Rectangle AcrossRows(const DensePlace& place, PointD way) {
  const auto& [box, around] = place;
  if (way.y == 0) return {around.x, box.y, around.width, box.height};
  if (way.x == 0) return {box.x, around.y, box.width, around.height};
  return around;
}

void ReadAlong(const MainWay& main, const DensePlace& dense, ScanContext& context,
               const Sought& sought) {
  const Rectangle& place = dense.around;
  const ImageView& view = context.Plain();
  const GrayImage& image = view.Image();
  constexpr double kLeastSharp = 0.65;  // by camera
  const auto [way, share] = main;
  const bool maySymbolBeFine = MayBeFine(place);
  // Too little to move a symbol's end by a row: the same segments again, and the same guards unless
  // something beside them was read and is covered by now.
  const bool isUpright = share <= kLeastShare || std::abs(way.y) < 0.01;
  // Those along the symbol show best where it is.
  std::vector<PointD> ways;
  if (share > kLeastShare && (!isUpright || !context.Results().empty())) {
    std::ranges::copy(FindBothWays(image, place, way), std::back_inserter(ways));
  }
  ways.insert(ways.end(), {{1, 0}, {0, 1}});
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    const bool isStraight = IsStraight(line.way);
    // Straight lines have shown all guards before, but for those beside rows as low as a module,
    // which look like no bars. Others are worth another look where symbols stand close together:
    // those already read are covered by now.
    if (sought.pdf417 && (!isStraight || maySymbolBeFine)) GuardFinder::Look(line, image, seen);
    if (sought.micro && isStraight == isUpright) AddressFinder::Look(line, image, seen);
    if (sought.micro && (isStraight || !isUpright)) SegmentFinder::Look(line, seen);
    // Sharp ones, which the linear readers lose most of all.
    if (sought.code16K && !isStraight && share > kLeastSharp)
      Code16KStacks::Look(line, image, seen);
  };
  // Few rows that are as low as a pixel don't look like bars.
  const bool isLow = std::min(place.width, place.height) < 24;
  const Effort& effort = isLow ? kLow : maySymbolBeFine ? kFine : kHard;
  std::vector<SightingChain> chains;
  for (const PointD& each : ways) {
    const Rectangle part = AcrossRows(dense, each);
    std::ranges::move(
        LookAtLines(view.Dark().Crop(part), part.Location(), {&each, 1}, effort, context, look),
        std::back_inserter(chains));
  }
  const auto guards = GuardFinder::Measure(context, chains);
  if (Report(context, Pdf417Reader::ReadAll(context, guards)) ||
      Report(context, MicroPdf417Reader::ReadAll(context, AddressFinder::Measure(image, chains))) ||
      Report(context, MicroPdf417Reader::ReadAll(context, SegmentFinder::Measure(chains)))) {
    return;
  }
  ReadCode16K(context, chains);
}

void ReadHard(const DensePlace& dense, ScanContext& context, const Sought& sought) {
  const Rectangle& place = dense.around;
  const MainWay main = FindMainWay(context.Gray(), place);
  if (main.share > kLeastShare) return ReadAlong(main, dense, context, sought);
  // Leaves and letters, but a symbol may stand among them.
  for (const Rectangle& part : FindEvenParts(context.Gray(), place)) {
    if (context.IsTimedOut()) return;
    const MainWay there = FindMainWay(context.Gray(), part);
    if (there.share <= kLeastShare) continue;
    const size_t known = context.Results().size();
    ReadAlong(there, {part, part}, context, sought);
    context.CoverResults(known);
  }
  if (MayBeFine(place)) ReadAlong(main, dense, context, sought);
}

}  // namespace

void StackedRecognizer::Process(ScanContext& context) {
  const Sought sought(context);
  const ImageView& view = context.Plain();
  const GrayImage& image = view.Image();
  // Every 45 degrees, which is enough for symbols of more than a few rows.
  constexpr PointD kWays[] = {{1, 0}, {0, 1}, {1, 1}, {1, -1}};
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    if (sought.pdf417) GuardFinder::Look(line, image, seen);
    // Rows are so low that other lines cross several of them beside one address.
    if (!IsStraight(line.way)) return;
    if (sought.micro) AddressFinder::Look(line, image, seen);
    // These are higher.
    if (sought.code16K && line.number % 2 == 1) Code16KStacks::Look(line, image, seen);
  };
  const std::span ways(kWays, sought.pdf417 ? 4 : 2);
  const auto chains = LookAtLines(view.Dark(), {}, ways, kQuick, context, look);
  Report(context, Pdf417Reader::ReadAll(context, GuardFinder::Measure(context, chains)));
  Report(context, MicroPdf417Reader::ReadAll(context, AddressFinder::Measure(image, chains)));
  ReadCode16K(context, chains);
}

void StackedRecognizer::ProcessHard(ScanContext& context) {
  const Sought sought(context);
  LookHarder(context, [&](const DensePlace& place) { ReadHard(place, context, sought); });
}

}  // namespace korvo::scanner
