#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "common/geometry.h"
#include "common/large_memory.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// Where lines through an image can meet bars that stand across them: there it changes along the
// line much more than at right angles, and about equally to both sides of it. Letters, leaves and
// the grain of most things change in more ways.
class StripedCells {
 public:
  static constexpr int kSide = 8;  // pixels

  // Marks them for lines of one direction.
  class Marks {
   public:
    // Holds all marks; empty where there are none.
    const Rectangle& Area() const { return area_; }
    // Calls visit(first, last) for each stretch of a line with a few marks in a row, or nearly so:
    // it lies between so many pixels behind `start`.
    template <typename Visit>
    void ForEachStretch(PointD start, int length, Visit visit) const {
      constexpr int kFewest = 4, kMostMissing = 1;  // marks
      constexpr int kShift = 16;                    // bits behind the point
      const auto toFixed = [](double value) { return static_cast<int64_t>(value * (1 << kShift)); };
      int64_t x = toFixed(start.x / kSide), y = toFixed(start.y / kSide);
      const int64_t stepX = toFixed(direction_.x), stepY = toFixed(direction_.y);
      const uint8_t* marks = isStriped_.data();
      const int64_t columns = columns_;
      const auto visitAround = [&visit, length](int first, int last) {
        visit(std::max(first - kSide, 0), std::min(last + 2 * kSide, length));
      };
      int first = 0, last = 0, count = 0;
      for (int place = 0; place < length; place += kSide, x += stepX, y += stepY) {
        if (!marks[(y >> kShift) * columns + (x >> kShift)]) continue;
        if (place - last > (1 + kMostMissing) * kSide) {
          if (count >= kFewest) visitAround(first, last);
          count = 0;
        }
        if (count++ == 0) first = place;
        last = place;
      }
      if (count >= kFewest) visitAround(first, last);
    }

   private:
    friend class StripedCells;
    PointD direction_;
    int columns_;
    std::vector<uint8_t> isStriped_;
    Rectangle area_;
  };

  explicit StripedCells(const GrayImage& image);
  Marks Along(PointD direction) const;

 private:
  int width_, height_, columns_, rows_;
  // Of each cell, how much its pixels differ from the next ones: to the right, to the right and
  // down, down, and to the left and down. None where the image is too small to be measured.
  std::array<LargeVector<int32_t>, 4> changes_, around_;  // the latter with the eight next ones
};

}  // namespace korvo::scanner
