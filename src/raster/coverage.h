#pragma once

#include <cstdint>
#include <memory>
#include <span>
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
  bool IsEmpty() const { return bytes_.empty(); }
  uint8_t* Row(int y) { return bytes_.data() + static_cast<size_t>(y - area_.y) * Stride(); }
  const uint8_t* Row(int y) const { return const_cast<Coverage*>(this)->Row(y); }

 private:
  Rectangle area_;
  std::vector<uint8_t> bytes_;
};

Rectangle MovedBy(const Rectangle& area, Point offset);

// The ink of a glyph, which many texts share, and where its pen stands.
struct PlacedInk {
  std::shared_ptr<const Coverage> ink;  // seen from the pen
  Point pen;

  Rectangle Area() const { return MovedBy(ink->Area(), pen); }
  // For a pixel of the area.
  const uint8_t* At(int x, int y) const {
    return ink->Row(y - pen.y) + (x - pen.x - ink->Area().x);
  }
};

// What several glyphs cover together within a clip.
Coverage Join(std::span<const PlacedInk> glyphs, const Rectangle& clip);

}  // namespace korvo::raster
