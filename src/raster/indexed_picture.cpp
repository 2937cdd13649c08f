/*
 * Holds a picture as one-byte indices into at most 256 colours, and converts, fills and paints it
 * in that form. Equal neighbouring rows share one stored row: rowOf_ has the offset into indices_
 * for each row of the picture. Whatever changes pixels must therefore call SplitAt first, or rows
 * outside its area would change too. Colours are compared and mixed as the four bytes of a pixel
 * lie in memory.
 */
#include "raster/indexed_picture.h"

#include <algorithm>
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
    // The product's top 10 bits choose one of the 1024 slots. At most 256 are ever taken, so the
    // search below always meets the colour or a free slot.
    size_t slot = color * 0x9E3779B1u >> 22;
    while (slots_[slot] != 0) {
      if (colors[slots_[slot] - 1] == color) return slots_[slot] - 1;
      slot = (slot + 1) % slots_.size();
    }
    // Tested only after the search, so that colours already listed are still found when the list
    // is full.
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
  // Differs from the first pixel in every bit, so that this one is looked up; later pixels of the
  // same colour reuse the index.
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

// `ink` over another colour, both as they lie in memory.
uint32_t Mix(uint32_t under, uint32_t ink, unsigned covered) {
  const auto part = [](unsigned value, unsigned of255) { return (value * of255 + 127) / 255; };
  // The ink hides what is under it by its alpha times its coverage: opaque ink at 85 leaves 170 of
  // 255, so black over white gives 170.
  const unsigned rest = 255 - part(ink >> 24, covered);
  uint32_t mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const unsigned value = part(ink >> shift & 255, covered) + part(under >> shift & 255, rest);
    mixed |= std::min(value, 255u) << shift;
  }
  return mixed;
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
    // Equal rows are counted first and converted once, which also saves looking up their colours.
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

void IndexedPicture::ReserveRows(int all, int different) {
  rowOf_.reserve(all);
  indices_.reserve(static_cast<size_t>(different) * Stride());
}

void IndexedPicture::AddRows(const uint8_t* indices, int count) {
  // The offset is taken before the row is appended. All `count` rows get the same one, and
  // Stride() bytes are stored once.
  rowOf_.insert(rowOf_.end(), count, static_cast<uint32_t>(indices_.size()));
  indices_.insert(indices_.end(), indices, indices + Stride());
}

// Lets the rows from y on share no indices with those above, which get new ones: who draws
// downwards leaves few there.
void IndexedPicture::SplitAt(int y) {
  if (y <= 0 || y >= Height() || !IsRepeated(y)) return;
  // Offsets are kept rather than pointers, since resizing can move the indices. If rows 0 to 9
  // share and y is 4, rows 0 to 3 get the copy and 4 to 9 keep the original.
  const size_t shared = rowOf_[y], copy = indices_.size();
  indices_.resize(copy + Stride());
  std::copy_n(indices_.begin() + shared, Stride(), indices_.begin() + copy);
  while (--y >= 0 && rowOf_[y] == shared) rowOf_[y] = copy;
}

void IndexedPicture::Fill(const Rectangle& area, uint8_t index) {
  const int left = std::clamp(area.x, 0, width_), right = std::clamp(area.Right(), left, width_);
  const int top = std::max(area.y, 0), bottom = std::min(area.Bottom(), Height());
  // Splitting at both edges parts the area from the rows above and below. It has to come before a
  // row pointer is taken, as it can move the indices.
  SplitAt(top);
  SplitAt(bottom);
  for (int y = top; y < bottom; ++y) {
    // Rows that share indices with the one above are filled already.
    if (y > top && IsRepeated(y)) continue;
    uint8_t* row = indices_.data() + rowOf_[y];
    std::fill(row + left, row + right, index);
  }
}

uint8_t IndexedPicture::IndexOf(uint32_t color, uint8_t otherwise) {
  const auto found = std::ranges::find(colors_, color);
  if (found == colors_.end() && colors_.size() == 256) return otherwise;
  // For a colour not found this is the size of the list, the index it is about to get. It is
  // worked out before push_back, which can make `found` invalid.
  const auto index = static_cast<uint8_t>(found - colors_.begin());
  if (found == colors_.end()) colors_.push_back(color);
  return index;
}

void IndexedPicture::Paint(std::span<const PlacedInk> glyphs, uint32_t argb) {
  // Coverage is rounded to three steps of 85, so that text adds few colours. kLeast is 43, the
  // smallest coverage that reaches step 1: 43 * 3 + 127 is 256, while 42 gives 253 and so step 0.
  constexpr int kSteps = 3, kLeast = 128 / kSteps + 1, kUnknown = -1;
  uint32_t color;
  SetArgb(reinterpret_cast<uint8_t*>(&color), argb);
  // Where glyphs touch, their steps add up on what was there before.
  struct Origin {
    uint8_t index, steps;
  };
  std::array<Origin, 256> origins;
  for (int i = 0; i < 256; ++i) origins[i] = {static_cast<uint8_t>(i), 0};
  std::array<std::array<int16_t, kSteps + 1>, 256> painted;
  for (auto& steps : painted) steps.fill(kUnknown);

  const auto paint = [&](uint8_t index, int steps) {
    int16_t& known = painted[index][steps];
    if (known == kUnknown) {
      const Origin origin = origins[index];
      // Two touching glyphs of one step each are mixed as two steps, 170, over the first colour,
      // not as one step over an already mixed one. The sum stops at full ink.
      steps = std::min(steps + origin.steps, kSteps);
      // With 256 colours in use and no match, the pixel keeps its index.
      known = IndexOf(Mix(colors_[origin.index], color, 255 / kSteps * steps), index);
      origins[known] = {origin.index, static_cast<uint8_t>(steps)};
    }
    return static_cast<uint8_t>(known);
  };

  const Rectangle all{0, 0, width_, Height()};
  int top = Height(), bottom = 0;
  for (const PlacedInk& glyph : glyphs) {
    const Rectangle area = Intersection(glyph.Area(), all);
    if (area.width == 0) continue;
    top = std::min(top, area.y);
    bottom = std::max(bottom, area.Bottom());
  }
  // Gives each row that glyphs touch indices of its own. The row at `bottom` is included, to part
  // the last painted row from those below.
  for (int y = top; y <= bottom; ++y) SplitAt(y);
  for (const PlacedInk& glyph : glyphs) {
    const Rectangle area = Intersection(glyph.Area(), all);
    for (int y = area.y; y < area.Bottom(); ++y) {
      const uint8_t* covered = glyph.At(area.x, y);
      uint8_t* row = indices_.data() + rowOf_[y] + area.x;
      for (int x = 0; x < area.width; ++x) {
        if (covered[x] < kLeast) continue;
        row[x] = paint(row[x], (covered[x] * kSteps + 127) / 255);
      }
    }
  }
}

}  // namespace korvo::raster
