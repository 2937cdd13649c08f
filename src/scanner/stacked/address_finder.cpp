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

// The pixels on both sides of an edge.
struct Greys {
  uint8_t before, behind;
};

// Of all edges of a line, where grey(i) tells its pixels.
template <typename Grey>
std::vector<Greys> GreysOf(std::span<const int> edges, Grey grey) {
  std::vector<Greys> greys(edges.size());
  for (size_t i = 0; i < edges.size(); ++i) greys[i] = {grey(edges[i] - 1), grey(edges[i])};
  return greys;
}

std::vector<Greys> GreysOf(const EdgeLine& line, const GrayImage& image) {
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

// Elements from one edge of a line on, measured in grey: where the image is sharp, an edge lies as
// far into a pixel as the pixel is dark.
class Elements {
 public:
  Elements(const EdgeLine& line, const std::vector<Greys>& greys, size_t first, int sign)
      : edges_(&line.edges[first]), greys_(&greys[first]), sign_(sign) {
    const Greys* leftmost = sign > 0 ? greys_ : greys_ - kElements;
    uint8_t darkest = 255, lightest = 0;
    for (int i = 0; i <= kElements; ++i) {
      const auto [before, behind] = leftmost[i];
      darkest = std::min(darkest, std::min(before, behind));
      lightest = std::max(lightest, std::max(before, behind));
    }
    middle_ = static_cast<float>(darkest + lightest) / 2;
  }

  float Place(int i) const {
    const auto [before, behind] = greys_[sign_ * i];
    const float part =
        before == behind ? 0.5f : (middle_ - before) / static_cast<float>(behind - before);
    return static_cast<float>(sign_) *
           (static_cast<float>(edges_[sign_ * i]) - 0.5f + std::clamp(part, 0.0f, 1.0f));
  }
  float Width(int from, int to) const { return Place(to) - Place(from); }

 private:
  const int* edges_;
  const Greys* greys_;
  int sign_;
  float middle_;
};

// 0 where the elements from this one on are no address.
int AddressAt(const Elements& elements, int first, float module) {
  std::array<int, kAddressElements> widths;
  int all = 0;
  float place = elements.Place(first);
  for (int i = 0; i < kAddressElements; ++i) {
    const float begin = std::exchange(place, elements.Place(first + i + 1));
    widths[i] = std::max(1, static_cast<int>((place - begin) / module + 0.5f));
    if (widths[i] > 4) return 0;
    all += widths[i];
  }
  return all == kAddress ? Addresses()[KeyOf(widths)] : 0;
}

// The table of codewords that the elements belong to, by ways from edge to like edge, which do not
// change where ink spreads; -1 where there is none.
int TableAt(const Elements& elements, int first, float module) {
  const auto pair = [&](int i) {
    return static_cast<int>(elements.Width(first + i, first + i + 2) / module + 0.5f);
  };
  const int cluster = (pair(0) - pair(1) + pair(4) - pair(5) + 18) % 9;
  return cluster % 3 == 0 ? cluster / 3 : -1;
}

constexpr int kModules = kAddress + kCodeword;

// Where the first of so many elements from each edge on, or the last ones, are as wide together as
// an address beside a codeword: few are, and no others need a closer look.
enum Fit : uint8_t { kNone, kAtBegin, kAtEnd, kBoth };
KORVO_VECTORIZED void FindFits(const int* __restrict edges, uint8_t* __restrict fits, int count) {
  for (int i = 0; i < count; ++i) {
    const int all = edges[i + kElements] - edges[i];
    // Places may be off by half a module and one more pixel.
    const int begin = 2 * kModules * (edges[i + kAddressElements] - edges[i]) - 2 * kAddress * all;
    const int end = 2 * kModules * (edges[i + kCodewordElements] - edges[i]) - 2 * kCodeword * all;
    const int most = all + 2 * kModules;
    // Less than a pixel a module cannot be told apart.
    const bool isWide = all >= kModules;
    fits[i] = static_cast<uint8_t>((isWide & (std::abs(begin) < most)) * kAtBegin |
                                   (isWide & (std::abs(end) < most)) * kAtEnd);
  }
}

// Looks along the line, or back where `sign` is -1.
void LookFrom(const EdgeLine& line, const std::vector<Greys>& greys, size_t first, int sign,
              int fit, SightingChains& chains) {
  const int* edges = &line.edges[sign > 0 ? first : first - kElements];
  // None of an address is wider than four modules.
  const auto isNarrow = [edges](int element) {
    int widest = 0;
    for (int i = 0; i < kAddressElements; ++i) {
      widest = std::max(widest, edges[element + i + 1] - edges[element + i]);
    }
    return 2 * kModules * (widest - 1) < 9 * (edges[kElements] - edges[0]);
  };
  const bool isAtBegin = (fit & kAtBegin) && isNarrow(0);
  const bool isAtEnd = (fit & kAtEnd) && isNarrow(kCodewordElements);
  const bool isLeft = sign > 0 ? isAtBegin : isAtEnd, isRight = sign > 0 ? isAtEnd : isAtBegin;
  if (!isLeft && !isRight) return;
  WorkLimit::Count(50);
  const Elements elements(line, greys, first, sign);
  const float module = elements.Width(0, kElements) / kModules;
  const auto add = [&](Sighting::Kind kind, int element, int address) {
    chains.Add(line.number, {kind, line.At(sign * elements.Place(element)),
                             line.way * (sign * module), address});
  };
  if (isLeft) {
    const int address = AddressAt(elements, 0, module);
    if (address && TableAt(elements, kAddressElements, module) == (address - 1) % 3) {
      add(Sighting::kLeftAddress, 0, address);
    }
  }
  if (isRight) {
    const int address = AddressAt(elements, kCodewordElements, module);
    if (address && TableAt(elements, 0, module) >= 0)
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
  const std::vector<Greys> greys = GreysOf(line, image);
  // A bar begins at each second edge. Seen from behind, it does at the others.
  for (size_t i = 0; i < fits.size(); ++i) {
    if (fits[i] == kNone) continue;
    const bool isBack = i % 2 == 1;
    LookFrom(line, greys, isBack ? i + kElements : i, isBack ? -1 : 1, fits[i], chains);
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
