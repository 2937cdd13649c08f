#include "scanner/matrix/square_pattern.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace korvo::scanner {

float SquarePattern::Correlation(const uint8_t* middle, int rowLength) const {
  int light = 0, all = 0, squares = 0;
  for (int y = -radius; y <= radius; ++y) {
    for (int x = -radius; x <= radius; ++x) {
      const int value = middle[2 * (y * rowLength + x)];
      if (std::max(std::abs(x), std::abs(y)) == lightRing) light += value;
      all += value;
      squares += value * value;
    }
  }
  const int side = 2 * radius + 1;
  const float count = static_cast<float>(side * side), share = 8 * lightRing / count;
  const float mean = all / count, variance = squares / count - mean * mean;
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
      values[i] = image.GetPixel(ToInt(std::floor(origin.x + (k * u.x + j * v.x) / 2)),
                                 ToInt(std::floor(origin.y + (k * u.y + j * v.y) / 2)));
    }
  }
  std::optional<PointF> found;
  for (int j = -steps; j <= steps; ++j) {
    for (int i = -steps; i <= steps; ++i) {
      const PointF offset{i / 2.0f, j / 2.0f};
      const uint8_t* middle = &values[(j + edge) * side + i + edge];
      // Of equal ones the nearest.
      const float score = Correlation(middle, side) - 0.01f * std::hypot(offset.x, offset.y);
      if (score <= least) continue;
      least = score;
      found = offset;
    }
  }
  return found;
}

}  // namespace korvo::scanner
