#include "scanner/stacked/address_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <utility>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/stacked/symbol_frame.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner::AddressFinder {
namespace {

using symbology::MicroPdf417Tables;

constexpr int kAddress = MicroPdf417Tables::kAddressModules;
constexpr int kCodeword = symbology::kPdf417CodewordModules;
constexpr int kAddressElements = 6, kCodewordElements = 8;
constexpr int kElements = kAddressElements + kCodewordElements;

// By their widths, 1 to 4 modules, the last left out: two bits for each.
int KeyOf(const std::array<int, kAddressElements>& widths) {
  int key = 0;
  for (int i = 0; i + 1 < kAddressElements; ++i) key = 4 * key + widths[i] - 1;
  return key;
}

const std::array<uint8_t, 1024>& Addresses() {
  static const auto addresses = [] {
    std::array<uint8_t, 1024> table{};
    for (int i = 0; i < MicroPdf417Tables::kAddresses; ++i) {
      std::array<int, kAddressElements> widths;
      for (int e = 0; e < kAddressElements; ++e) {
        widths[e] = symbology::ElementWidth(MicroPdf417Tables::kOuterAddresses[i], e);
      }
      table[KeyOf(widths)] = static_cast<uint8_t>(i + 1);
    }
    return table;
  }();
  return addresses;
}

// The pixels before and behind each edge of a line, where grey(i) tells its pixels.
template <typename Grey>
std::vector<uint8_t> GreysOf(std::span<const int> edges, Grey grey) {
  std::vector<uint8_t> greys(2 * edges.size());
  for (size_t i = 0; i < edges.size(); ++i) {
    greys[2 * i] = grey(edges[i] - 1);
    greys[2 * i + 1] = grey(edges[i]);
  }
  return greys;
}

std::vector<uint8_t> GreysOf(const EdgeLine& line, const GrayImage& image) {
  const bool isRow = line.way.y == 0;
  if (!isRow && line.way.x != 0) {
    return GreysOf(line.edges, [&](int i) -> uint8_t {
      const PointD middle = line.At(i + 0.5);
      const Point p{static_cast<int>(middle.x), static_cast<int>(middle.y)};
      return middle.x >= 0 && middle.y >= 0 && image.Contains(p) ? image.Row(p.y)[p.x] : 255;
    });
  }
  // These go right or down, from pixel to pixel.
  const PointD middle = line.At(0.5);
  const Point first{static_cast<int>(middle.x), static_cast<int>(middle.y)};
  const uint8_t* pixels = image.Row(first.y) + first.x;
  const int step = isRow ? 1 : image.Width();
  const int before = isRow ? first.x : first.y;
  const int end = (isRow ? image.Width() : image.Height()) - before;
  return GreysOf(line.edges, [&](int i) -> uint8_t {
    return i >= -before && i < end ? pixels[ptrdiff_t{i} * step] : 255;
  });
}

constexpr int kModules = kAddress + kCodeword;

// What lies between some edges of a line, measured in grey: where the image is sharp, an edge lies
// as far into a pixel as the pixel is dark.
struct Elements {
  std::array<float, kElements + 1> edges;
  std::array<int, kElements> modules;  // of each element
  float module;                        // one's width, where these are an address and a codeword

  // Of elements from one on, counted against the line where `sign` is -1.
  float Place(int i, int sign) const { return sign > 0 ? edges[i] : edges[kElements - i]; }
  int Modules(int i, int sign) const { return modules[sign > 0 ? i : kElements - 1 - i]; }
};

// The compiler works on many at once where there are eight: some are worked out twice.
KORVO_VECTORIZED void Measure(const int* __restrict edges, const uint8_t* __restrict greys,
                              Elements& __restrict elements) {
  constexpr int kHalf = 8, kOtherEdges = kElements + 1 - kHalf;
  uint8_t darkest = 255, lightest = 0;
  for (int i = 0; i < 2 * kHalf; ++i) {
    darkest = std::min(darkest, std::min(greys[i], greys[i + 2 * kOtherEdges]));
    lightest = std::max(lightest, std::max(greys[i], greys[i + 2 * kOtherEdges]));
  }
  const float middle = static_cast<float>(darkest + lightest) / 2;
  for (const int first : {0, kOtherEdges}) {
    for (int i = first; i < first + kHalf; ++i) {
      const int before = greys[2 * i], contrast = greys[2 * i + 1] - before;
      const float part =
          (middle - static_cast<float>(before)) / static_cast<float>(contrast + (contrast == 0));
      const float inside = contrast == 0 ? 0.5f : std::clamp(part, 0.0f, 1.0f);
      elements.edges[i] = static_cast<float>(edges[i]) - 0.5f + inside;
    }
  }
  const float module = (elements.edges[kElements] - elements.edges[0]) / kModules;
  for (const int first : {0, kElements - kHalf}) {
    for (int i = first; i < first + kHalf; ++i) {
      const float width = elements.edges[i + 1] - elements.edges[i];
      elements.modules[i] = std::max(1, static_cast<int>(width / module + 0.5f));
    }
  }
  elements.module = module;
}

// 0 where the elements from this one on are no address.
int AddressAt(const Elements& elements, int sign, int first) {
  std::array<int, kAddressElements> widths;
  int all = 0, widest = 0;
  for (int i = 0; i < kAddressElements; ++i) {
    widths[i] = elements.Modules(first + i, sign);
    all += widths[i];
    widest = std::max(widest, widths[i]);
  }
  return all == kAddress && widest <= 4 ? Addresses()[KeyOf(widths)] : 0;
}

// The table of codewords that the elements belong to, by ways from edge to like edge, which do not
// change where ink spreads; -1 where there is none.
int TableAt(const Elements& elements, int sign, int first) {
  const auto pair = [&](int i) {
    const float width = elements.Place(first + i + 2, sign) - elements.Place(first + i, sign);
    return static_cast<int>(std::abs(width) / elements.module + 0.5f);
  };
  const int cluster = (pair(0) - pair(1) + pair(4) - pair(5) + 18) % 9;
  return cluster % 3 == 0 ? cluster / 3 : -1;
}

// Where the first of so many elements from each edge on, or the last ones, may be an address beside
// a codeword: few are, and no others need a closer look.
enum Fit : uint8_t { kNone, kAtBegin, kAtEnd, kBoth };
KORVO_VECTORIZED void FindFits(const int* __restrict edges, uint8_t* __restrict fits, int count) {
  for (int i = 0; i < count; ++i) {
    const int all = edges[i + kElements] - edges[i];
    const auto mayBeAddress = [&](const int* from) {
      int widest = 0;
      for (int e = 0; e < kAddressElements; ++e) widest = std::max(widest, from[e + 1] - from[e]);
      const int off = 2 * kModules * (from[kAddressElements] - from[0]) - 2 * kAddress * all;
      // Places may be off by half a module and one more pixel; no element has over four modules.
      return (std::abs(off) < all + 2 * kModules) & (2 * kModules * (widest - 1) < 9 * all);
    };
    // Less than a pixel a module cannot be told apart.
    const bool isWide = all >= kModules;
    fits[i] = static_cast<uint8_t>((isWide & mayBeAddress(edges + i)) * kAtBegin |
                                   (isWide & mayBeAddress(edges + i + kCodewordElements)) * kAtEnd);
  }
}

// Looks along the line from an edge on, or back to it where `sign` is -1.
void LookFrom(const EdgeLine& line, const std::vector<uint8_t>& greys, size_t first, int sign,
              int fit, SightingChains& chains) {
  WorkLimit::Count(50);
  Elements elements;
  Measure(&line.edges[first], &greys[2 * first], elements);
  const auto add = [&](Sighting::Kind kind, int element, int address) {
    chains.Add(line.number, {kind, line.At(elements.Place(element, sign)),
                             line.way * (sign * elements.module), address});
  };
  if (fit & (sign > 0 ? kAtBegin : kAtEnd)) {
    const int address = AddressAt(elements, sign, 0);
    if (address && TableAt(elements, sign, kAddressElements) == (address - 1) % 3) {
      add(Sighting::kLeftAddress, 0, address);
    }
  }
  if (fit & (sign > 0 ? kAtEnd : kAtBegin)) {
    const int address = AddressAt(elements, sign, kCodewordElements);
    if (address && TableAt(elements, sign, 0) >= 0)
      add(Sighting::kRightAddress, kCodewordElements, address);
  }
}

// Addresses match by chance everywhere, but hardly three different ones in a row.
bool IsColumn(const SightingChain& chain) {
  std::array<bool, MicroPdf417Tables::kAddresses + 1> isThere{};
  for (const Sighting& sighting : chain) isThere[sighting.address] = true;
  return std::ranges::count(isThere, true) > 2;
}

// Whether nothing but paper lies between two lines that show addresses, at some height.
bool HasGap(const GrayImage& image, const Sighting& one, const Sighting& next) {
  const auto greys = [&](PointD from) {
    float darkest = 255, lightest = 0;
    for (int i = 0; i < kAddress; ++i) {
      const float grey = image.Bilinear(from + one.module * (i + 0.5));
      darkest = std::min(darkest, grey);
      lightest = std::max(lightest, grey);
    }
    return std::pair(darkest, lightest);
  };
  const auto [dark, light] = greys(one.place);
  const float middle = (dark + light) / 2;
  return IsPaperBetween(one.place, next.place, Length(one.module),
                        [&](PointD place) { return greys(place).first > middle; });
}

// What shows a column of addresses of one symbol each.
std::vector<SightingChain> ColumnsOf(const GrayImage& image, Sighting::Kind kind,
                                     const std::vector<SightingChain>& chains) {
  const auto hasGap = [&](const Sighting& one, const Sighting& next) {
    return HasGap(image, one, next);
  };
  std::vector<SightingChain> columns;
  for (const SightingChain& chain : chains) {
    if (chain[0].kind != kind || !IsColumn(chain)) continue;
    for (SightingChain& part : SplitAtGaps(chain, hasGap)) {
      if (IsColumn(part)) columns.push_back(std::move(part));
    }
  }
  return columns;
}

// From the first line that shows both columns to the last one. Seen from aside, rows don't run
// square to both sides.
SymbolFrame FrameBetweenEnds(const SightingChain& left, const SightingChain& right) {
  const bool isDown = Dot(left.back().place - left.front().place, Across(left[0].module)) > 0;
  const auto edge = [&](const SightingChain& column, double modules) {
    const auto end = [&](const Sighting& seen) { return seen.place + seen.module * modules; };
    const PointD first = end(column.front()), last = end(column.back());
    return SymbolEdge{isDown ? first : last, isDown ? last : first, Length(column[0].module)};
  };
  const SymbolEdge from = edge(left, 0), to = edge(right, kAddress + 1);
  return {from, to, Length(to.top - from.top) / from.module};
}

// Whether some rows of both may be the same ones, be they a little aslant.
bool AreBeside(const SightingChain& left, const SightingChain& right) {
  constexpr double kMostSlope = 0.2;  // of the rows
  const PointD way = Unit(left[0].module);
  const PointD between = Between(right.front().place, right.back().place, 0.5) -
                         Between(left.front().place, left.back().place, 0.5);
  const double heights = Length(left.back().place - left.front().place) +
                         Length(right.back().place - right.front().place);
  return std::abs(Cross(way, between)) < heights / 2 + kMostSlope * std::abs(Dot(way, between));
}

}  // namespace

void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains) {
  if (line.edges.size() <= kElements) return;
  std::vector<uint8_t> fits(line.edges.size() - kElements);
  FindFits(line.edges.data(), fits.data(), static_cast<int>(fits.size()));
  const std::vector<uint8_t> greys = GreysOf(line, image);
  // A bar begins at each second edge. Seen from behind, it does at the others.
  for (size_t i = 0; i < fits.size(); ++i) {
    if (fits[i] == kNone) continue;
    LookFrom(line, greys, i, i % 2 == 0 ? 1 : -1, fits[i], chains);
  }
}

std::vector<SymbolFrame> Measure(const GrayImage& image, const std::vector<SightingChain>& chains) {
  // Modules from one side's first address to one of the other side, as seen much from aside.
  constexpr double kFarthest = 3 * MicroPdf417Tables::kWidths.back();
  std::vector<SymbolFrame> frames, guesses;
  // Where one side alone was seen, because modules were rounded to whole pixels or the other is
  // worn, the other one is a guess for each number of columns.
  const auto guess = [&](const SightingChain& column, bool isLeft) {
    for (const int width : MicroPdf417Tables::kWidths) {
      const int first = isLeft ? 0 : kAddress + 1 - width;
      guesses.push_back(FrameBetween(column, first, column, first + width));
      guesses.back().modules = width;
    }
  };
  // As wide as each number of columns that it may have.
  const auto add = [](SymbolFrame frame, std::vector<SymbolFrame>& list) {
    const double modules = frame.modules;
    frame.isSeen = true;
    for (const int width : MicroPdf417Tables::kWidths) {
      if (std::abs(modules / width - 1) > 0.25) continue;
      frame.modules = width;
      list.push_back(frame);
    }
  };
  const auto rights = ColumnsOf(image, Sighting::kRightAddress, chains);
  std::vector<bool> isPaired(rights.size());
  for (const auto& left : ColumnsOf(image, Sighting::kLeftAddress, chains)) {
    const size_t before = frames.size();
    for (size_t i = 0; i < rights.size(); ++i) {
      const SightingChain& right = rights[i];
      const PointD between = right[0].place - left[0].place, module = left[0].module;
      if (Length(between) > kFarthest * Length(module) || !AreBeside(left, right)) continue;
      if (Dot(Unit(module), Unit(right[0].module)) < 0.8 || Dot(between, module) < 0) continue;
      const double ratio = Length(module) / Length(right[0].module);
      if (ratio < 0.6 || ratio > 1.6) continue;
      const size_t known = frames.size();
      add(FrameBetween(left, 0, right, kAddress + 1), frames);
      add(FrameBetweenEnds(left, right), guesses);
      isPaired[i] = isPaired[i] || frames.size() > known;
    }
    if (frames.size() == before) guess(left, true);
    // Columns of different symbols are farther apart, or reach farther up and down.
    std::ranges::stable_sort(
        frames.begin() + static_cast<ptrdiff_t>(before), frames.end(), {},
        [](const SymbolFrame& frame) { return frame.Width() + frame.Height(); });
  }
  for (size_t i = 0; i < rights.size(); ++i) {
    if (!isPaired[i]) guess(rights[i], false);
  }
  std::ranges::move(guesses, std::back_inserter(frames));
  return frames;
}

}  // namespace korvo::scanner::AddressFinder
