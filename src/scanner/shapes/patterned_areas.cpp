#include "scanner/shapes/patterned_areas.h"

#include <algorithm>

namespace korvo::scanner {
namespace {

constexpr int kBlock = GrayFilters::BlockContrast::kBlock;

// Cuts an image of blocks along its widest gaps, again and again.
class Cutter {
 public:
  explicit Cutter(const GrayImage& blocks) : blocks_(blocks) {}

  void Cut(Rectangle area, std::vector<Rectangle>& parts) const {
    const std::vector<bool> columns = Used(area, true), rows = Used(area, false);
    const Gap across = WidestGap(columns), down = WidestGap(rows);
    if (across.isAll) return;
    // Each part takes a block of the gap with it.
    constexpr int kLeastGap = 2;
    if (std::max(across.length, down.length) < kLeastGap) {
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
    widest.isAll = widest.length == count;
    return widest;
  }

  const GrayImage& blocks_;
};

}  // namespace

GrayImage FindPatternedBlocks(const GrayFilters::BlockContrast& contrast) {
  constexpr int kSide = 3, kLeastContrast = 24;
  const auto& [darkest, lightest] = contrast.Blocks();
  const int width = darkest.Width(), height = darkest.Height();
  GrayImage patterned(width, height, 255);
  for (int y = 0; y + kSide <= height; ++y) {
    int length = 0;  // of the columns of kSide blocks with contrast, one after the other
    for (int x = 0; x < width; ++x) {
      const auto hasContrast = [&](int row) {
        return lightest.Row(row)[x] - darkest.Row(row)[x] >= kLeastContrast;
      };
      length = hasContrast(y) && hasContrast(y + 1) && hasContrast(y + 2) ? length + 1 : 0;
      if (length < kSide) continue;
      for (int row = y; row < y + kSide; ++row) {
        std::fill_n(patterned.Row(row) + x + 1 - kSide, kSide, uint8_t{0});
      }
    }
  }
  return patterned;
}

std::vector<Rectangle> FindPatternedAreas(const GrayFilters::BlockContrast& contrast, Size image) {
  const GrayImage blocks = FindPatternedBlocks(contrast);
  std::vector<Rectangle> areas;
  Cutter(blocks).Cut({0, 0, blocks.Width(), blocks.Height()}, areas);
  for (Rectangle& area : areas) {
    const Rectangle wide{(area.x - 1) * kBlock, (area.y - 1) * kBlock, (area.width + 2) * kBlock,
                         (area.height + 2) * kBlock};
    const int x = std::max(wide.x, 0), y = std::max(wide.y, 0);
    area = {x, y, std::min(wide.Right(), image.width) - x,
            std::min(wide.Bottom(), image.height) - y};
  }
  return areas;
}

}  // namespace korvo::scanner
