#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

// Squares around a common centre, as symbols have them to be found by, in black and white.
namespace korvo::scanner {

// Writes down where the colour changes along a row, from 0 to the width; returns the last one's
// place in the list, which has room for all.
int* FindEdges(const uint8_t* row, int width, int* edge);

// A row or column of an image.
struct PixelLine {
  const uint8_t* first;
  ptrdiff_t stride;
  int length;

  // Where a run and those after it end, going from a pixel in steps of 1 or -1. False when one of
  // them is longer than `most`, or the image ends before the last.
  template <size_t N>
  bool FindRunEnds(int from, int step, int most, std::array<int, N>& ends) const {
    int i = from;
    for (int& end : ends) {
      if (i < 0 || i >= length) return false;
      const uint8_t colour = first[i * stride];
      const int last = i + step * most;
      while (i >= 0 && i < length && first[i * stride] == colour) {
        if (i == last) return false;
        i += step;
      }
      end = step > 0 ? i : i + 1;
    }
    return true;
  }
};

// Goes from `from` in steps of (dx, dy) and notes how many it takes to leave the first colour, the
// next, and those after it. None when one of them goes on for more than `limit` steps.
template <size_t N>
std::optional<std::array<float, N>> ScanLineRuns(const GrayImage& binary, PointF from, float dx,
                                                 float dy, float limit) {
  const int width = binary.Width(), height = binary.Height(), most = static_cast<int>(limit);
  const uint8_t* pixels = binary.Row(0);
  // Fixed point with 16 bits behind the point: no conversions in the loop.
  constexpr float kOne = 65536;
  // A quarter of a step ahead, as places between two pixels would belong to the left one.
  constexpr float kStart = 0.25f;
  int64_t x = static_cast<int64_t>((from.x + kStart * dx) * kOne);
  int64_t y = static_cast<int64_t>((from.y + kStart * dy) * kOne);
  const int64_t stepX = static_cast<int64_t>(dx * kOne), stepY = static_cast<int64_t>(dy * kOne);
  const auto at = [&] {
    const int64_t column = x >> 16, row = y >> 16;
    if (static_cast<uint64_t>(column) >= static_cast<uint64_t>(width) ||
        static_cast<uint64_t>(row) >= static_cast<uint64_t>(height)) {
      return -1;
    }
    return static_cast<int>(pixels[row * width + column]);
  };
  int colour = at();
  if (colour < 0) return std::nullopt;
  std::array<float, N> ends;
  int steps = 0, last = 0;
  for (float& end : ends) {
    int next;
    while ((next = at()) == colour) {
      if (++steps - last > most) return std::nullopt;
      x += stepX;
      y += stepY;
    }
    // The picture's edge ends the ring, but nothing before it.
    if (next < 0 && &end != &ends.back()) return std::nullopt;
    last = steps;
    end = steps + kStart - 0.5f;
    colour = next;
  }
  return ends;
}

// What rays from the centre of the squares to all sides meet.
struct RayOutline {
  static constexpr int kRays = 32;
  static const std::array<PointF, kRays>& Directions();

  std::array<float, kRays> module{};  // the width of a module in that direction; 0 where no rings
  std::array<float, kRays> edge{};    // how far the edges lie out, on average
  int seen = 0;                       // rays that cross the rings

  // Opposite rays look alike, so that one may stand for the other.
  float Module(int ray) const {
    return module[ray] > 0 ? module[ray] : module[(ray + kRays / 2) % kRays];
  }
  // How far the centre lies from where the rays began.
  PointF CentreOffset() const;
  // The two sides of a module, at right angles or nearly so.
  std::optional<std::array<PointF, 2>> FindSides() const;

  // How far the outline strays on average, as a share of a module: from the parallelogram with
  // these sides, and from the ellipse that some designers prefer.
  struct Stray {
    float square = 0, round = 0;
  };
  Stray StrayFrom(const std::array<PointF, 2>& sides) const;
  // An ellipse with the moments of a square is wider than its sides.
  static constexpr float kRoundWidth = 1.1547f;

  // Moves to where the rings are as far away on one side as on the other. `trace` makes the outline
  // around a place.
  template <typename Trace>
  static RayOutline RefineCentre(PointF& centre, int leastSeen, Trace trace) {
    RayOutline outline = trace(centre);
    for (int round = 0; round < 3 && outline.seen >= leastSeen; ++round) {
      const PointF offset = outline.CentreOffset();
      if (std::hypot(offset.x, offset.y) < 0.1f) break;
      centre = {centre.x + offset.x, centre.y + offset.y};
      outline = trace(centre);
    }
    return outline;
  }
};

}  // namespace korvo::scanner
