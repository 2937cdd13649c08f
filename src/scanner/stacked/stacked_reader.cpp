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

// What look(line, chains) sees on all lines.
template <typename Look>
std::vector<std::vector<Sighting>> LookAtAllLines(const ImageView& view, int aslantStep,
                                                  const std::function<bool()>& stop, Look look) {
  SightingChains chains;
  for (int direction = 0; direction < EdgeLines::kDirections && !stop(); ++direction) {
    const int step = direction < EdgeLines::kStraight ? kStraightStep : aslantStep;
    EdgeLines lines(view.Threshold(), direction, step);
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
  const auto chains =
      LookAtAllLines(view, kAslantStep, stop, [&](const EdgeLine& line, SightingChains& seen) {
        if (pdf417) GuardFinder::Look(line, image, seen);
        // Rows are so low that other lines cross several of them beside one address.
        const bool isStraight = line.way.x == 0 || line.way.y == 0;
        if (micro && isStraight) AddressFinder::Look(line, image, seen);
      });
  auto symbols = Pdf417Reader::ReadAll(image, GuardFinder::Measure(image, chains), stop);
  auto others = MicroPdf417Reader::ReadAll(image, AddressFinder::Measure(chains), stop);
  std::ranges::move(others, std::back_inserter(symbols));
  return symbols;
}

std::vector<StackedSymbol> ReadWornMicro(const ImageView& view, const std::function<bool()>& stop) {
  const auto chains = LookAtAllLines(view, kDenseAslantStep, stop, SegmentFinder::Look);
  return MicroPdf417Reader::ReadAll(view.Image(), SegmentFinder::Measure(chains), stop);
}

}  // namespace korvo::scanner::StackedReader
