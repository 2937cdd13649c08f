/*
 * Tells which module of a square region holds which bit of the stream, and undoes the inversion of
 * these bits. GetMap() walks slanted lines in a scattered order, and the modules of each line in
 * another, so that neighbours in the stream lie apart in the symbol. Unplace() reads a region
 * through that map; its result is still inverted where Derandomize() has a 1.
 */
#include "scanner/matrix/data_matrix/ecc000140_placement.h"

#include <bit>
#include <string>
#include <string_view>
#include <utility>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

// Four in each digit: they invert bits of the data, so that no large area has one colour.
constexpr std::string_view kRandomBits =
    "05ffc73188a8839c64879f64b3e04d9c80293a90b38b9e9045bff5684b08cf44b8d44c5ba0ab72521ce4d274"
    "a4da8a08faa7c7dd0030a9e664abd58bed9c79f808d18bc622640b3343d080d444952e6f5e138d476206eb80"
    "82c941d5738a302324e37fb2a80bed38424cd7b0ce98bde1d5e4c31d154acfd11f39261893fc19b22dabf26e"
    "a19fafd08a2ba056b0416d43a463f3aa7daf3557c2944a650b41deb8e23012279b662b345bb899e82871d095"
    "6b074d3c7ab3e529b3ba8ccc2de0c9c022ec4cdef85807fc19f264e2c3e2d8b9fd67a0bcf52ec94975628227"
    "10f4196f49f7b38414eaebe12a31ab477d0829acbb72fafa62b8c8d3868995fddfcc9cadf1d46c6423242a56"
    "1f36ebb7d6ffda57f450790800";

int ReverseBits(int value, int count) {
  int reversed = 0;
  for (int i = 0; i < count; ++i) reversed |= (value >> i & 1) << (count - 1 - i);
  return reversed;
}

// The numbers below `count`, counted with their bits in reverse.
std::vector<int> ReversedCounting(int count) {
  const int bits = std::bit_width(static_cast<unsigned>(count - 1));
  std::vector<int> numbers;
  // Numbers that are too large are left out: 9 needs four bits and gives 0, 8, 4, 2, 6, 1, 5, 3,
  // 7.
  for (int i = 0; i < 1 << bits; ++i) {
    if (ReverseBits(i, bits) < count) numbers.push_back(ReverseBits(i, bits));
  }
  return numbers;
}

// The order of the slanted lines that fill a region: far apart, whatever the size.
std::vector<int> LineOrder(int side) {
  if (side == 1) return {0};
  // For 9, side + 1 = 10 is 2 * 5: one bit to reverse, and the order for 5 within.
  const int bits = std::countr_zero(static_cast<unsigned>(side + 1)), odd = (side + 1) >> bits;
  const std::vector<int> within = LineOrder(odd);
  std::vector<int> order;
  for (int i = 0; i <= side; ++i) {
    order.push_back(odd * ReverseBits(i % (1 << bits), bits) + within[i >> bits]);
  }
  // That was one line too many. The last one goes, and those above it move down to close the gap:
  // for 9 it is 6, and 7, 8 and 9 become 6, 7 and 8.
  const int surplus = order.back();
  order.pop_back();
  for (int& line : order) line -= line > surplus;
  return order;
}

}  // namespace

IntImage Ecc000140Placement::GetMap(int side) {
  if (side < 7 || side > 47 || side % 2 == 0) {
    throw ArgumentOutOfRangeException("No Data Matrix has " + std::to_string(side) +
                                      " data modules a side.");
  }
  const int last = side - 1;
  std::vector<Point> places;
  const std::vector<int> rows = ReversedCounting(side);
  for (const int line : LineOrder(side)) {
    for (const int fromBelow : rows) {
      // Each row up lies two modules further right, round the edge if need be. In any row the
      // lines start at different columns, so every module is met once.
      places.push_back({(line + 2 * fromBelow) % side, last - fromBelow});
    }
  }
  // The first four bits lie in the corners.
  const Point corners[] = {{0, last}, {last, 0}, {0, 0}, {last, last}};
  // The walk begins at the first corner already. Swapping keeps each module in the list once.
  for (int i = 1; i < 4; ++i) std::swap(places[i], *std::ranges::find(places, corners[i]));
  IntImage map(side, side);
  for (int i = 0; i < side * side; ++i) map.Row(places[i].y)[places[i].x] = i;
  return map;
}

std::vector<uint8_t> Ecc000140Placement::Unplace(const GrayImage& region) {
  // The region must be square, as its width alone picks the map.
  const IntImage map = GetMap(region.Width());
  std::vector<uint8_t> bits(map.Data().size());
  for (size_t i = 0; i < bits.size(); ++i) bits[map.Data()[i]] = region.Data()[i] < 128;
  return bits;
}

void Ecc000140Randomizer::Derandomize(std::vector<uint8_t>& bits) {
  for (size_t i = 0; i < bits.size(); ++i) {
    const char digit = At(kRandomBits, i / 4);
    const int value = digit <= '9' ? digit - '0' : digit - 'a' + 10;
    // The highest bit of a digit comes first. Doing this twice restores the bits.
    bits[i] ^= value >> (3 - i % 4) & 1;
  }
}

}  // namespace korvo::scanner
