#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#include "scanner/imaging/bit_image.h"

namespace korvo::scanner {

// Where the rows of a black and white image turn from paper to dark or back: little memory to go up
// and down in, and some places at once. The image must outlive this.
class EdgeRows {
 public:
  static constexpr int kMostPlaces = 24;  // what 32 bits hold from any bit of a byte on

  explicit EdgeRows(const BitImage& dark)
      : rows_(reinterpret_cast<const uint8_t*>(dark.Row(0))),
        stride_(static_cast<ptrdiff_t>(dark.Words() * sizeof(uint64_t))),
        count_(dark.Height()),
        last_(64 * dark.Words() - kBits) {}

  int Count() const { return count_; }

  // Whether paper turns dark (or dark turns paper) before `place`. Outside the image is paper.
  bool IsEdge(int row, int place, bool darkAfter) const {
    return EdgesFrom(row, place, 1, darkAfter) != 0;
  }
  // The same for up to kMostPlaces from `first` on, one bit each.
  unsigned EdgesFrom(int row, int first, int count, bool darkAfter) const {
    return EdgesIn(DarkFrom(row, first - 1), count, darkAfter);
  }
  // The same in what DarkFrom() tells from the place before on.
  static unsigned EdgesIn(unsigned dark, int count, bool darkAfter) {
    const unsigned before = dark ^ (darkAfter ? 0 : ~0u);
    return before >> 1 & ~before & ((1u << count) - 1);
  }
  // One bit for each pixel from `first` on, kMostPlaces + 1 at least, set where it is dark.
  unsigned DarkFrom(int row, int first) const {
    const uint8_t* pixels = rows_ + row * stride_;
    if (static_cast<unsigned>(first) <= static_cast<unsigned>(last_)) {
      return Load(pixels + first / 8) >> first % 8;
    }
    if (first < 0) return first > -kBits ? Load(pixels) << -first : 0;
    return first < last_ + kBits ? Load(pixels + last_ / 8) >> (first - last_) : 0;
  }

 private:
  static constexpr int kBits = 32;
  static uint32_t Load(const uint8_t* from) {
    uint32_t pixels;
    std::memcpy(&pixels, from, sizeof(pixels));
    return pixels;
  }

  const uint8_t* rows_;
  ptrdiff_t stride_;  // bytes from one to the next
  int count_, last_;  // last_: where the last bits of a row begin
};

}  // namespace korvo::scanner
