/*
 * Adds the ink of several glyphs into one coverage map, whose area is the smallest box around
 * those parts of the glyphs that lie inside the clip.
 */
#include "raster/coverage.h"

#include <algorithm>

namespace korvo::raster {

Rectangle MovedBy(const Rectangle& area, Point offset) {
  return {area.x + offset.x, area.y + offset.y, area.width, area.height};
}

Coverage Join(std::span<const PlacedInk> glyphs, const Rectangle& clip) {
  Rectangle bounds;
  for (const PlacedInk& glyph : glyphs) {
    const Rectangle area = Intersection(glyph.Area(), clip);
    if (area.width > 0 && area.height > 0) bounds = bounds.width > 0 ? Union(bounds, area) : area;
  }
  Coverage all(bounds);
  for (const PlacedInk& glyph : glyphs) {
    const Rectangle area = Intersection(glyph.Area(), bounds);
    for (int y = area.y; y < area.Bottom(); ++y) {
      const uint8_t* from = glyph.At(area.x, y);
      uint8_t* to = all.Row(y) + (area.x - bounds.x);
      for (int x = 0; x < area.width; ++x) {
        // Where glyphs overlap their ink adds up but stops at 255: 200 and 100 give 255, not the
        // 44 a byte would wrap to.
        to[x] = static_cast<uint8_t>(std::min(to[x] + from[x], 255));
      }
    }
  }
  return all;
}

}  // namespace korvo::raster
