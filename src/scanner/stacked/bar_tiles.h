#pragma once

#include <cstdint>
#include <span>

#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// Tells where an image may hold bars before anybody looks at them one by one: across bars colours
// change more often than along them, while leaves, cloth and noise change alike in all directions.
class BarTiles {
 public:
  // For lines that run these ways. The image must outlive it.
  BarTiles(const BitImage& dark, std::span<const PointD> ways);

  // The image without what cannot be bars that lines along `way` cross: colours change less than
  // `leastRatio` times as often that way as square to it.
  BitImage Crossing(PointD way, double leastRatio) const;

 private:
  // In pairs that are square to each other.
  enum Way { kRight, kDown, kRightDown, kLeftDown, kWays };
  static Way WayNear(PointD way);
  // Where such bars begin, or may: 1 for the top left one of some tiles that show them.
  Raster<uint8_t> FindBars(Way across, double leastRatio) const;

  const BitImage& dark_;
  // How often the colour changes in each tile, and how often where gaps in bars don't count. Four
  // tiles are a word, and a row has them for one way after the other.
  Raster<uint64_t> all_, even_;
};

}  // namespace korvo::scanner
