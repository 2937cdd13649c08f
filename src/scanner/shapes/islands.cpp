#include "scanner/shapes/islands.h"

#include <algorithm>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/shapes/component.h"

namespace korvo::scanner {

std::vector<Rectangle> FindIslands(const GrayFilters::BlockContrast& page) {
  constexpr int kMostNoise = 32;  // between the darkest and the lightest pixel of even paper
  constexpr int kBlock = GrayFilters::BlockContrast::kBlock;
  const auto& [darkest, lightest] = page.Blocks();
  GrayImage blocks(darkest.Width(), darkest.Height(), kUnwritten);
  std::ranges::transform(
      lightest.Data(), darkest.Data(), blocks.Data().begin(),
      [](int light, int dark) -> uint8_t { return light - dark > kMostNoise ? 0 : 255; });
  std::vector<Rectangle> islands;
  // With their neighbours: a symbol's quiet zone and its text are part of the same island.
  for (const Component& component : FindComponents(GrayImageOps::DarkNeighbourCounts(blocks, 0))) {
    const auto [left, right] = std::ranges::minmax(component.extremes, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(component.extremes, {}, &Point::y);
    islands.push_back({left.x * kBlock, top.y * kBlock, (right.x - left.x + 1) * kBlock,
                       (bottom.y - top.y + 1) * kBlock});
  }
  return islands;
}

}  // namespace korvo::scanner
