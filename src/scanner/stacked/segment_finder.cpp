#include "scanner/stacked/segment_finder.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <span>

#include "symbology/pdf417_tables.h"

namespace korvo::scanner::SegmentFinder {
namespace {

constexpr size_t kLeastBars = 7, kMostBars = 32;  // blur joins some, noise adds some

// MicroPDF417 symbols by the number of columns.
struct MicroShape {
  int modules, bars;
  double leastHeight;  // of the width, where lines do not run quite along the rows
};
constexpr auto& kWidths = symbology::MicroPdf417Tables::kWidths;
constexpr MicroShape kMicroShapes[] = {{kWidths[0], 11, 0.35},
                                       {kWidths[1], 15, 0.16},
                                       {kWidths[2], 22, 0.08},
                                       {kWidths[3], 26, 0.045}};

}  // namespace

void Look(const EdgeLine& line, SightingChains& chains) {
  const std::span<const int> edges = line.edges;
  const size_t bars = edges.size() / 2;
  if (bars < kLeastBars) return;
  // The space before a bar. There is nothing but paper outside the image.
  const auto space = [&](size_t bar) {
    return bar == 0 || bar == bars ? std::numeric_limits<int>::max()
                                   : edges[2 * bar] - edges[2 * bar - 1];
  };
  // Spaces that are still wider than all behind them. One that a wider one follows was the widest
  // of its group.
  std::vector<size_t> open{0};
  for (size_t bar = 1; bar <= bars; ++bar) {
    while (open.size() > 1 && space(open.back()) <= space(bar)) {
      const int widest = space(open.back());
      open.pop_back();
      const size_t first = open.back(), count = bar - first;
      if (count < kLeastBars || count > kMostBars) continue;
      const int from = edges[2 * first], to = edges[2 * bar - 1];
      if (7 * widest > 2 * (to - from)) continue;  // no symbol has so wide a space
      const double module = (to - from) / Sighting::kSegmentModules;
      chains.Add(line.number, {Sighting::kSegment, line.At(from), line.way * module, 0,
                               static_cast<int>(count)});
    }
    open.push_back(bar);
  }
}

std::vector<SymbolFrame> Measure(const std::vector<SightingChain>& chains) {
  constexpr size_t kLeast = 3;            // lines
  constexpr size_t kMostSegments = 1000;  // by worst_pictures
  std::vector<std::span<const Sighting>> segments;
  for (const auto& chain : chains) {
    if (chain[0].kind == Sighting::kSegment && chain.size() >= kLeast) segments.push_back(chain);
  }
  // Textures are full of low ones.
  std::ranges::stable_sort(segments, std::greater(), [](const auto& segment) {
    return Length(segment.back().place - segment.front().place);
  });
  if (segments.size() > kMostSegments) segments.resize(kMostSegments);
  std::vector<SymbolFrame> frames;
  for (const auto& chain : segments) {
    const SymbolFrame frame = FrameBetween(chain, 0, chain, Sighting::kSegmentModules);
    const double width = Length(frame.right.top - frame.left.top);
    double bars = 0;
    for (const Sighting& s : chain) bars += s.bars / static_cast<double>(chain.size());
    for (const MicroShape& shape : kMicroShapes) {
      const bool isPossible = frame.Height() > shape.leastHeight * width &&
                              bars < 1.15 * shape.bars + 1 && bars > 0.4 * shape.bars;
      if (!isPossible) continue;
      SymbolFrame narrow = frame;
      narrow.modules = shape.modules;
      narrow.left.module = narrow.right.module = width / shape.modules;
      frames.push_back(narrow);
      frames.push_back(narrow.Turned());
    }
  }
  std::ranges::stable_sort(frames, std::greater(), &SymbolFrame::Height);
  return frames;
}

}  // namespace korvo::scanner::SegmentFinder
