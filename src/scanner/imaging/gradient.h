#pragma once

#include <cstdint>

namespace korvo::scanner {

// How much the grey changes at a pixel, to the right and downwards.
struct Gradient {
  int across, down;
};

// Of the pixel `here`, the one above it and the one below; they have neighbours. Scharr's weights:
// an edge comes out as strong at all angles, 16 times as strong as its pixels differ.
inline Gradient GradientAt(const uint8_t* above, const uint8_t* here, const uint8_t* below) {
  const int falling = below[1] - above[-1], rising = above[1] - below[-1];
  return {3 * (falling + rising) + 10 * (here[1] - here[-1]),
          3 * (falling - rising) + 10 * (below[0] - above[0])};
}

}  // namespace korvo::scanner
