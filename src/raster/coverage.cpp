#include "raster/coverage.h"

#include <algorithm>

namespace korvo::raster {

Rectangle MovedBy(const Rectangle& area, Point offset) {
  return {area.x + offset.x, area.y + offset.y, area.width, area.height};
}

void Coverage::Add(const Coverage& ink, Point offset) {
  const Rectangle shared = Intersection(MovedBy(ink.area_, offset), area_);
  for (int y = shared.y; y < shared.Bottom(); ++y) {
    const uint8_t* from = ink.Row(y - offset.y) + (shared.x - offset.x - ink.area_.x);
    uint8_t* to = Row(y) + (shared.x - area_.x);
    for (int x = 0; x < shared.width; ++x) {
      to[x] = static_cast<uint8_t>(std::min(to[x] + from[x], 255));
    }
  }
}

}  // namespace korvo::raster
