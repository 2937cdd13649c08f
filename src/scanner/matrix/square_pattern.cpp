/*
 * Searches around an expected centre for a pattern of light and dark square modules. The
 * surroundings are first sampled into a grid of half modules along u and v. Sums over the
 * pattern's modules are then gathered for a whole row of candidate places at once, and a
 * normalised correlation made from them scores each place.
 */
#include "scanner/matrix/square_pattern.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

// What is summed of the modules that a pattern would cover, for all its places in one row.
struct Sums {
  std::vector<int32_t> light, all, squares;
  explicit Sums(int places) : light(places), all(places), squares(places) {}
};

// Adds one module of each place. Places are half a module apart, as the values are.
KORVO_VECTORIZED void AddModule(const uint8_t* __restrict values, int32_t* __restrict light,
                                int32_t* __restrict all, int32_t* __restrict squares, int places,
                                int isLight) {
  for (int i = 0; i < places; ++i) {
    const int32_t value = values[i];
    light[i] += isLight * value;
    all[i] += value;
    squares[i] += value * value;
  }
}

}  // namespace

// Correlates the grey values with a pattern of ones and zeros. The share of ones is 8 * lightRing
// / count, for instance 8 / 25 = 0.32 with radius 2 and lightRing 1, and share * (1 - share) is
// the pattern's own variance.
float SquarePattern::Correlation(int light, int all, int squares) const {
  const int side = 2 * radius + 1;
  const float count = static_cast<float>(side * side), share = 8 * lightRing / count;
  const float mean = all / count, variance = squares / count - mean * mean;
  // Nearly even areas, with a deviation below 5 grey levels, would blow noise up into a score, or
  // divide by zero.
  if (variance < 25) return 0;
  return (light / count - share * mean) / std::sqrt(variance * share * (1 - share));
}

std::optional<PointF> SquarePattern::Find(const GrayImage& image, PointF origin, PointF u, PointF v,
                                          float reach, float least) const {
  // The picture around, by half modules.
  const int steps = ToInt(2 * reach), edge = steps + 2 * radius, side = 2 * edge + 1;
  std::vector<uint8_t> values(side * side);
  for (int j = -edge, i = 0; j <= edge; ++j) {
    for (int k = -edge; k <= edge; ++k, ++i) {
      values[i] = image.GetPixel(
          PointF{origin.x + (k * u.x + j * v.x) / 2, origin.y + (k * u.y + j * v.y) / 2});
    }
  }
  const int places = 2 * steps + 1;
  std::optional<PointF> found;
  for (int j = 0; j < places; ++j) {
    Sums sums(places);
    for (int y = 0; y <= 2 * radius; ++y) {
      for (int x = 0; x <= 2 * radius; ++x) {
        const bool isLight = IsLight(x - radius, y - radius);
        // Neighbouring modules lie two samples apart and neighbouring places one, so place i reads
        // the sample i further on.
        AddModule(&values[(j + 2 * y) * side + 2 * x], sums.light.data(), sums.all.data(),
                  sums.squares.data(), places, isLight);
      }
    }
    for (int i = 0; i < places; ++i) {
      const PointF offset{(i - steps) / 2.0f, (j - steps) / 2.0f};
      // Of equal ones the nearest.
      const float score = Correlation(sums.light[i], sums.all[i], sums.squares[i]) -
                          0.01f * std::hypot(offset.x, offset.y);
      // The penalty for distance counts against the caller's threshold too: a correlation of 0.80
      // three modules away scores 0.77. After a hit, later places must beat it.
      if (score <= least) continue;
      least = score;
      found = offset;
    }
  }
  // The offset is in modules along u and v from the origin, not in pixels; none if no place scored
  // above the threshold.
  return found;
}

}  // namespace korvo::scanner
