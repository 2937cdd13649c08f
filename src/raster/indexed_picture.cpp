#include "raster/indexed_picture.h"

#include <array>
#include <cstring>

namespace korvo::raster {
namespace {

uint32_t Load(const uint8_t* pixel) {
  uint32_t value;
  std::memcpy(&value, pixel, sizeof value);
  return value;
}

class ColorList {
 public:
  std::vector<uint32_t> colors;

  // -1 for the 257th colour.
  int IndexOf(uint32_t color) {
    size_t slot = color * 0x9E3779B1u >> 22;
    while (slots_[slot] != 0) {
      if (colors[slots_[slot] - 1] == color) return slots_[slot] - 1;
      slot = (slot + 1) % slots_.size();
    }
    if (colors.size() == 256) return -1;
    colors.push_back(color);
    slots_[slot] = static_cast<uint16_t>(colors.size());
    return slots_[slot] - 1;
  }

 private:
  std::array<uint16_t, 1024> slots_{};  // index + 1 into colors, found by hash; 0: free
};

// False where there are too many colours.
bool ToIndices(const uint8_t* pixel, int width, ColorList& list, uint8_t* indices) {
  uint32_t last = ~Load(pixel);
  int index = 0;
  for (int x = 0; x < width; ++x, pixel += 4) {
    const uint32_t value = Load(pixel);
    if (value != last) {
      index = list.IndexOf(value);
      if (index < 0) return false;
      last = value;
    }
    indices[x] = static_cast<uint8_t>(index);
  }
  return true;
}

}  // namespace

IndexedPicture::IndexedPicture(int width, std::vector<uint32_t> colors)
    : width_(width), colors_(std::move(colors)) {}

std::optional<IndexedPicture> IndexedPicture::FromPixels(const Pixels& pixels) {
  IndexedPicture picture(pixels.Width(), {});
  ColorList list;
  std::vector<uint8_t> indices(picture.Stride());
  for (int top = 0, bottom; top < pixels.Height(); top = bottom) {
    const uint8_t* row = pixels.Row(top);
    bottom = top + 1;
    while (bottom < pixels.Height() && std::memcmp(pixels.Row(bottom), row, pixels.Stride()) == 0) {
      ++bottom;
    }
    if (!ToIndices(row, pixels.Width(), list, indices.data())) return std::nullopt;
    picture.AddRows(indices.data(), bottom - top);
  }
  picture.colors_ = std::move(list.colors);
  return picture;
}

Pixels IndexedPicture::ToPixels() const {
  Pixels pixels(width_, Height());
  for (int y = 0; y < Height(); ++y) {
    if (IsRepeated(y)) {
      std::memcpy(pixels.Row(y), pixels.Row(y - 1), pixels.Stride());
      continue;
    }
    auto* target = reinterpret_cast<uint32_t*>(pixels.Row(y));
    const uint8_t* row = Row(y);
    for (int x = 0; x < width_; ++x) target[x] = colors_[row[x]];
  }
  return pixels;
}

void IndexedPicture::AddRows(const uint8_t* indices, int count) {
  rowOf_.insert(rowOf_.end(), count, indices_.size());
  indices_.insert(indices_.end(), indices, indices + Stride());
}

}  // namespace korvo::raster
