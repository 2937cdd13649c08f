/*
 * Finds the parts of a picture with contrast in whole groups of blocks, and returns them as
 * rectangles of pixels. FindPatternedBlocks turns the darkest and lightest values into a mask
 * where 0 means something is there, CutAlongGaps splits that mask at its empty stripes, and
 * FindPatternedAreas widens the parts and scales them to pixels. The cutting works on any mask
 * with the same meaning of 0.
 */
#include "scanner/shapes/patterned_areas.h"

#include <algorithm>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kBlock = GrayFilters::BlockContrast::kBlock;

KORVO_VECTORIZED void MarkContrast(const uint8_t* __restrict darkest,
                                   const uint8_t* __restrict lightest, uint8_t* __restrict marks,
                                   int count) {
  constexpr int kLeastContrast = 24;  // grey levels; by camera
  for (int i = 0; i < count; ++i) {
    marks[i] = lightest[i] - darkest[i] >= kLeastContrast ? 255 : 0;
  }
}

// Of each mark and the next ones, `step` apart.
KORVO_VECTORIZED void WhereAll(const uint8_t* __restrict marks, int step,
                               uint8_t* __restrict result, int count) {
  // Reads up to 2 * step marks past `count`, so the caller must provide room there.
  for (int i = 0; i < count; ++i) result[i] = marks[i] & marks[i + step] & marks[i + 2 * step];
}
KORVO_VECTORIZED void WhereAny(const uint8_t* __restrict marks, int step,
                               uint8_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) result[i] = marks[i] | marks[i + step] | marks[i + 2 * step];
}

// Cuts an image of blocks along its widest gaps, again and again.
class Cutter {
 public:
  explicit Cutter(const GrayImage& blocks) : blocks_(blocks) {}

  // Splits at the wider of the two gaps and looks at each part afresh, as a gap may cross only
  // that part. With columns 0 to 3 and 7 to 9 in use, the gap is {4, 3}: the first part is 4 wide,
  // the second starts at 7. A gap at the border leaves one part without size, which is dropped, so
  // this also trims.
  void Cut(Rectangle area, std::vector<Rectangle>& parts) const {
    const std::vector<bool> columns = Used(area, true), rows = Used(area, false);
    const Gap across = WidestGap(columns), down = WidestGap(rows);
    if (across.isAll) return;
    // Each part takes a block of the gap with it.
    if (std::max(across.length, down.length) < 2) {
      parts.push_back(area);
      return;
    }
    Rectangle first = area, second = area;
    if (across.length >= down.length) {
      first.width = across.first;
      second.x += across.first + across.length;
      second.width = area.Right() - second.x;
    } else {
      first.height = down.first;
      second.y += down.first + down.length;
      second.height = area.Bottom() - second.y;
    }
    for (const Rectangle& part : {first, second}) {
      if (part.width > 0 && part.height > 0) Cut(part, parts);
    }
  }

 private:
  struct Gap {
    int first = 0, length = 0;
    bool isAll = false;
  };

  // Which columns or rows of an area have anything.
  std::vector<bool> Used(const Rectangle& area, bool areColumns) const {
    std::vector<bool> used(areColumns ? area.width : area.height);
    for (int y = area.y; y < area.Bottom(); ++y) {
      const uint8_t* row = blocks_.Row(y);
      for (int x = area.x; x < area.Right(); ++x) {
        if (row[x] == 0) used[areColumns ? x - area.x : y - area.y] = true;
      }
    }
    return used;
  }

  static Gap WidestGap(const std::vector<bool>& used) {
    Gap widest;
    const int count = static_cast<int>(used.size());
    for (int first = 0, i = 0; i < count; ++i) {
      if (used[i]) first = i + 1;
      if (i + 1 - first > widest.length) widest = {first, i + 1 - first};
    }
    // Also true for no columns or rows at all, so an empty image gives no parts.
    widest.isAll = widest.length == count;
    return widest;
  }

  const GrayImage& blocks_;
};

}  // namespace

GrayImage FindPatternedBlocks(const GrayFilters::BlockContrast::Range& blocks) {
  const int width = blocks.darkest.Width(), height = blocks.darkest.Height();
  GrayImage calm(width, height, 255);
  if (std::min(width, height) < 3) return calm;
  // All rows one after the other, with nothing before and after them.
  const int count = width * height, room = 2 * width;
  std::vector<uint8_t> first(count + 2 * room), second(count + 2 * room);
  uint8_t *marks = first.data() + room, *spare = second.data() + room;
  // Reads the whole image from row 0 on, which needs rows stored without padding between them.
  MarkContrast(blocks.darkest.Row(0), blocks.lightest.Row(0), marks, count);
  // The upper left blocks of whole areas: none begins at a row's end and goes on in the next.
  WhereAll(marks, 1, spare, count);
  // In a row of 10 blocks, those at 8 and 9 would have taken their neighbours from the next row.
  for (int y = 1; y <= height; ++y) std::fill_n(spare + y * width - 2, 2, uint8_t{0});
  // The last two rows need no such clearing: they reach into the zeros behind the image.
  WhereAll(spare, width, marks, count);
  // Spreads each upper left block over its three columns, then over its three rows. The cleared
  // row ends keep this from running into the next row.
  WhereAny(marks - 2, 1, spare, count);
  WhereAny(spare - room, width, marks, count);
  for (int i = 0; i < count; ++i) calm.Data()[i] = 255 - marks[i];
  return calm;
}

std::vector<Rectangle> CutAlongGaps(const GrayImage& blocks) {
  std::vector<Rectangle> areas;
  Cutter(blocks).Cut({0, 0, blocks.Width(), blocks.Height()}, areas);
  return areas;
}

std::vector<Rectangle> FindPatternedAreas(const GrayFilters::BlockContrast& contrast, Size image) {
  std::vector<Rectangle> areas = CutAlongGaps(FindPatternedBlocks(contrast.Blocks()));
  for (Rectangle& area : areas) {
    const Rectangle wide{(area.x - 1) * kBlock, (area.y - 1) * kBlock, (area.width + 2) * kBlock,
                         (area.height + 2) * kBlock};
    // Blocks 0 to 3 widen to -1 to 4 and are clipped to 0 to 4: the size comes from the clipped
    // start, or the right edge would move.
    const int x = std::max(wide.x, 0), y = std::max(wide.y, 0);
    area = {x, y, std::min(wide.Right(), image.width) - x,
            std::min(wide.Bottom(), image.height) - y};
  }
  return areas;
}

}  // namespace korvo::scanner
