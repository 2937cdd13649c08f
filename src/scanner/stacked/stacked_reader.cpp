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

// What look(line, chains) sees on all lines.
template <typename Look>
std::vector<std::vector<Sighting>> LookAtAllLines(const ImageView& view,
                                                  const std::function<bool()>& stop, Look look) {
  SightingChains chains;
  for (const LineDirection& direction : kLineDirections) {
    if (stop()) break;
    VisitEdgeLines(view.Threshold(), direction, [&](const EdgeLine& line) {
      look(line, chains);
      chains.EndLine(line.number);
    });
  }
  return chains.Take();
}

}  // namespace

std::vector<StackedSymbol> ReadAll(const ImageView& view, bool pdf417, bool micro,
                                   const std::function<bool()>& stop) {
  const GrayImage& image = view.Image();
  const auto chains = LookAtAllLines(view, stop, [&](const EdgeLine& line, SightingChains& seen) {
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
  const auto chains = LookAtAllLines(view, stop, SegmentFinder::Look);
  return MicroPdf417Reader::ReadAll(view.Image(), SegmentFinder::Measure(chains), stop);
}

}  // namespace korvo::scanner::StackedReader
