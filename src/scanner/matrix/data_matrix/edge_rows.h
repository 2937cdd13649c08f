#pragma once

#include <cstdint>
#include <cstring>

#include "common/large_memory.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Where the rows of a black and white image turn from paper to dark or back. Pixels are bits here:
// little memory to go up and down in, and some places at once.
class EdgeRows {
 public:
  static constexpr int kMostPlaces = 24;

  explicit EdgeRows(const GrayImage& binary);
  // The same of its columns.
  EdgeRows Transposed() const;

  int Count() const { return count_; }

  // Whether paper turns dark (or dark turns paper) before `place`. Outside the image is paper.
  bool IsEdge(int row, int place, bool darkAfter) const {
    return EdgesFrom(row, place, 1, darkAfter) != 0;
  }
  // The same for up to kMostPlaces from `first` on, one bit each.
  unsigned EdgesFrom(int row, int first, int count, bool darkAfter) const {
    const unsigned before = DarkFrom(row, first - 1), after = before >> 1;
    return (darkAfter ? after & ~before : before & ~after) & ((1u << count) - 1);
  }

 private:
  EdgeRows(int count, int length);

  uint8_t* Row(int row) { return bits_.data() + row * stride_ + kMargin / 8; }
  const uint8_t* Row(int row) const { return bits_.data() + row * stride_ + kMargin / 8; }
  // One bit for each pixel from `first` on, kMostPlaces + 1 at least.
  unsigned DarkFrom(int row, int first) const {
    if (first < -kMargin || first >= length_) return 0;
    uint32_t pixels;
    std::memcpy(&pixels, Row(row) + (first >> 3), sizeof(pixels));
    return pixels >> (first & 7);
  }

  static constexpr int kMargin = 32;  // pixels of paper before each row

  int count_, length_;
  ptrdiff_t stride_;
  LargeVector<uint8_t> bits_;
};

}  // namespace korvo::scanner
