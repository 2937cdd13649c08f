#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "raster/coverage.h"
#include "raster/pixels.h"

namespace korvo::raster {

// A picture of at most 256 colours: their list, and one index a pixel for each row that differs
// from the one above it. Most rows of a barcode do not.
class IndexedPicture {
 public:
  // Colours are pixels as they lie in memory.
  IndexedPicture(int width, std::vector<uint32_t> colors);
  // Nothing where the pixels have more colours.
  static std::optional<IndexedPicture> FromPixels(const Pixels& pixels);
  Pixels ToPixels() const;

  int Width() const { return width_; }
  int Height() const { return static_cast<int>(rowOf_.size()); }
  const std::vector<uint32_t>& Colors() const { return colors_; }

  // Rows are filled up to a multiple of eight indices, whatever these are.
  int Stride() const { return (width_ + 7) / 8 * 8; }
  const uint8_t* Row(int y) const { return indices_.data() + rowOf_[static_cast<size_t>(y)]; }
  bool IsRepeated(int y) const { return y > 0 && Row(y) == Row(y - 1); }
  // Saves time where their number is known.
  void ReserveRows(int all, int different);
  // At the bottom, `count` times the same.
  void AddRows(const uint8_t* indices, int count);

  void Fill(const Rectangle& area, uint8_t index);
  // Puts a colour on what glyphs cover together, in four steps: they are as smooth to the eye as
  // 256, and a PNG packs four pixels of a black text into a byte. A colour that finds no place in
  // the list is left out.
  void Paint(std::span<const PlacedInk> glyphs, uint32_t argb);

 private:
  void SplitAt(int y);
  uint8_t IndexOf(uint32_t color, uint8_t otherwise);

  int width_;
  std::vector<uint32_t> colors_;
  std::vector<uint8_t> indices_;
  std::vector<uint32_t> rowOf_;  // where the indices of each row of the picture begin
};

}  // namespace korvo::raster
