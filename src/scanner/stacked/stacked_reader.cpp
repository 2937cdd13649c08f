#include "scanner/stacked/stacked_reader.h"

#include <algorithm>
#include <iterator>

#include "scanner/stacked/address_finder.h"
#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/micro_pdf417_reader.h"
#include "scanner/stacked/segment_finder.h"
#include "scanner/stacked/sightings.h"

namespace korvo::scanner::StackedReader {
namespace {

// Pixels between two lines. Those aslant may be farther apart where time matters more.
constexpr int kStraightStep = 4, kAslantStep = 7, kDenseAslantStep = 5;
// Every 45 degrees, which is enough for symbols of more than a few rows.
constexpr int kFewDirections = 4;

// What look(line, chains) sees on the lines of the first directions. The dark pixels are those from
// `corner` of the image on.
template <typename Look>
std::vector<std::vector<Sighting>> LookAtLines(const BitImage& dark, Point corner, int directions,
                                               int aslantStep, const std::function<bool()>& stop,
                                               Look look) {
  SightingChains chains;
  for (int direction = 0; direction < directions && !stop(); ++direction) {
    const int step = direction < EdgeLines::kStraight ? kStraightStep : aslantStep;
    EdgeLines lines(dark, corner, direction, step);
    while (const EdgeLine* line = lines.Next()) {
      look(*line, chains);
      chains.EndLine(line->number);
    }
  }
  return chains.Take();
}

}  // namespace

std::vector<StackedSymbol> ReadAll(const ImageView& view, bool pdf417, bool micro,
                                   const std::function<bool()>& stop) {
  const GrayImage& image = view.Image();
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    if (pdf417) GuardFinder::Look(line, image, seen);
    // Rows are so low that other lines cross several of them beside one address.
    const bool isStraight = line.way.x == 0 || line.way.y == 0;
    if (micro && isStraight) AddressFinder::Look(line, image, seen);
  };
  const auto chains = LookAtLines(view.Dark(), {}, kFewDirections, kAslantStep, stop, look);
  auto symbols = Pdf417Reader::ReadAll(image, GuardFinder::Measure(image, chains), stop);
  auto others = MicroPdf417Reader::ReadAll(image, AddressFinder::Measure(chains), stop);
  std::ranges::move(others, std::back_inserter(symbols));
  return symbols;
}

std::vector<StackedSymbol> ReadHard(const Rectangle& place, const ImageView& view, bool pdf417,
                                    bool micro, const std::function<bool()>& stop) {
  const GrayImage& image = view.Image();
  const auto look = [&](const EdgeLine& line, SightingChains& seen) {
    if (pdf417) GuardFinder::Look(line, image, seen);
    if (micro) SegmentFinder::Look(line, seen);
  };
  const auto chains = LookAtLines(view.Dark().Crop(place), place.Location(), EdgeLines::kDirections,
                                  kDenseAslantStep, stop, look);
  auto symbols = Pdf417Reader::ReadAll(image, GuardFinder::Measure(image, chains), stop);
  if (!symbols.empty()) return symbols;
  return MicroPdf417Reader::ReadAll(image, SegmentFinder::Measure(chains), stop);
}

}  // namespace korvo::scanner::StackedReader
