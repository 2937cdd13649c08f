#include "scanner/matrix/square_pattern.h"

#include <algorithm>
#include <cmath>

namespace korvo::scanner {

float SquarePattern::Correlation(const GrayImage& image, PointF centre, PointF u, PointF v) const {
  float light = 0, all = 0, squares = 0;
  for (int dy = -radius; dy <= radius; ++dy) {
    for (int dx = -radius; dx <= radius; ++dx) {
      const float value = image.GetPixel(ToInt(std::floor(centre.x + dx * u.x + dy * v.x)),
                                         ToInt(std::floor(centre.y + dx * u.y + dy * v.y)));
      if (std::max(std::abs(dx), std::abs(dy)) == lightRing) light += value;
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
  const int steps = ToInt(2 * reach);
  std::optional<PointF> found;
  for (int j = -steps; j <= steps; ++j) {
    for (int i = -steps; i <= steps; ++i) {
      const PointF offset{i / 2.0f, j / 2.0f};
      const PointF centre{origin.x + offset.x * u.x + offset.y * v.x,
                          origin.y + offset.x * u.y + offset.y * v.y};
      // Of equal ones the nearest.
      const float score = Correlation(image, centre, u, v) - 0.01f * std::hypot(offset.x, offset.y);
      if (score <= least) continue;
      least = score;
      found = offset;
    }
  }
  return found;
}

}  // namespace korvo::scanner
