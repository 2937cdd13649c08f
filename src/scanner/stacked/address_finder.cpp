#include "scanner/stacked/address_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <utility>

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

// Elements from one edge of a line on, measured in grey: where the image is sharp, an edge lies as
// far into a pixel as the pixel is dark.
class Elements {
 public:
  Elements(const EdgeLine& line, const GrayImage& image, size_t first, int sign) {
    std::array<std::pair<int, int>, kElements + 1> greys;
    int darkest = 255, lightest = 0;
    for (int i = 0; i <= kElements; ++i) {
      const int edge = line.edges[first + sign * i];
      greys[i] = {line.PixelBefore(image, edge), line.PixelBefore(image, edge + 1)};
      darkest = std::min({darkest, greys[i].first, greys[i].second});
      lightest = std::max({lightest, greys[i].first, greys[i].second});
    }
    const double middle = (darkest + lightest) / 2.0;
    for (int i = 0; i <= kElements; ++i) {
      const auto [before, behind] = greys[i];
      const double part = before == behind ? 0.5 : (middle - before) / (behind - before);
      places_[i] = line.edges[first + sign * i] - 0.5 + std::clamp(part, 0.0, 1.0);
    }
    if (sign < 0) std::ranges::transform(places_, places_.begin(), std::negate());
  }

  double Place(int i) const { return places_[i]; }
  double Width(int from, int to) const { return places_[to] - places_[from]; }

 private:
  std::array<double, kElements + 1> places_;
};

// 0 where the elements from this one on are no address.
int AddressAt(const Elements& elements, int first, double module) {
  std::array<int, kAddressElements> widths;
  int all = 0;
  for (int i = 0; i < kAddressElements; ++i) {
    const double width = elements.Width(first + i, first + i + 1) / module;
    widths[i] = std::max(1, static_cast<int>(width + 0.5));
    if (widths[i] > 4) return 0;
    all += widths[i];
  }
  return all == kAddress ? Addresses()[KeyOf(widths)] : 0;
}

// The table of codewords that the elements belong to, by ways from edge to like edge, which do not
// change where ink spreads; -1 where there is none.
int TableAt(const Elements& elements, int first, double module) {
  const auto pair = [&](int i) {
    return static_cast<int>(elements.Width(first + i, first + i + 2) / module + 0.5);
  };
  const int cluster = (pair(0) - pair(1) + pair(4) - pair(5) + 18) % 9;
  return cluster % 3 == 0 ? cluster / 3 : -1;
}

void LookFrom(const EdgeLine& line, const GrayImage& image, size_t first, int sign,
              SightingChains& chains) {
  const int* edges = &line.edges[first];
  const auto edge = [&](int n) { return (edges[sign * n] - edges[0]) * sign; };
  constexpr int kModules = kAddress + kCodeword;
  const int all = edge(kElements);
  // Less than a pixel a module cannot be told apart. Places may be off by half a module and one
  // more pixel.
  const auto isAt = [&](int element, int module) {
    return 2 * std::abs(kModules * edge(element) - module * all) < all + 2 * kModules;
  };
  if (all < kModules) return;
  // None of an address is wider than four modules.
  const auto isNarrow = [&](int element) {
    int widest = 0;
    for (int i = element; i < element + kAddressElements; ++i) {
      widest = std::max(widest, edge(i + 1) - edge(i));
    }
    return 2 * kModules * (widest - 1) < 9 * all;
  };
  const bool isLeft = isAt(kAddressElements, kAddress) && isNarrow(0);
  const bool isRight = isAt(kCodewordElements, kCodeword) && isNarrow(kCodewordElements);
  if (!isLeft && !isRight) return;
  const Elements elements(line, image, first, sign);
  const double module = elements.Width(0, kElements) / kModules;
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
  if (isRight && TableAt(elements, 0, module) >= 0) {
    const int address = AddressAt(elements, kCodewordElements, module);
    if (address) add(Sighting::kRightAddress, kCodewordElements, address);
  }
}

// Addresses match by chance everywhere, but hardly three different ones in a row.
bool IsColumn(const std::vector<Sighting>& chain) {
  std::array<bool, MicroPdf417Tables::kAddresses + 1> isThere{};
  for (const Sighting& sighting : chain) isThere[sighting.address] = true;
  return std::ranges::count(isThere, true) > 2;
}

}  // namespace

void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains) {
  const size_t count = line.edges.size();
  for (size_t i = 0; i + kElements < count; i += 2) LookFrom(line, image, i, 1, chains);
  for (size_t i = kElements + 1; i < count; i += 2) LookFrom(line, image, i, -1, chains);
}

std::vector<SymbolFrame> Measure(const std::vector<std::vector<Sighting>>& chains) {
  constexpr int kWidths[] = {38, 55, 82, 99};  // in modules, by columns
  std::vector<SymbolFrame> frames;
  for (const auto& left : chains) {
    if (left[0].kind != Sighting::kLeftAddress || !IsColumn(left)) continue;
    for (const auto& right : chains) {
      if (right[0].kind != Sighting::kRightAddress || !IsColumn(right)) continue;
      const PointD between = right[0].place - left[0].place, module = left[0].module;
      if (Dot(Unit(module), Unit(right[0].module)) < 0.8 || Dot(between, module) < 0) continue;
      const double ratio = Length(module) / Length(right[0].module);
      if (ratio < 0.6 || ratio > 1.6) continue;
      const SymbolFrame frame = FrameBetween(left, 0, right, kAddress + 1);
      for (const int width : kWidths) {
        if (std::abs(frame.modules / width - 1) > 0.25) continue;
        frames.push_back(frame);
        frames.back().modules = width;
      }
    }
  }
  return frames;
}

}  // namespace korvo::scanner::AddressFinder
