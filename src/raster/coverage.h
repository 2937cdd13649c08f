#pragma once

#include <cstdint>
#include <vector>

#include "common/geometry.h"

namespace korvo::raster {

// How much of each pixel of an area is covered by ink, from 0 to 255.
class Coverage {
 public:
  Coverage() = default;
  explicit Coverage(const Rectangle& area, uint8_t covered = 0)
      : area_(area), bytes_(static_cast<size_t>(Stride()) * area.height, covered) {}

  const Rectangle& Area() const { return area_; }
  size_t Bytes() const { return bytes_.size(); }
  int Stride() const { return (area_.width + 3) / 4 * 4; }  // as cairo wants it
  uint8_t* Row(int y) { return &bytes_[static_cast<size_t>(y - area_.y) * Stride()]; }
  const uint8_t* Row(int y) const { return const_cast<Coverage*>(this)->Row(y); }

  // Adds what is covered of the area by the ink of another one, moved by an offset.
  void Add(const Coverage& ink, Point offset);

 private:
  Rectangle area_;
  std::vector<uint8_t> bytes_;
};

Rectangle MovedBy(const Rectangle& area, Point offset);

}  // namespace korvo::raster
