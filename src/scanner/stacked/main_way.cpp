#include "scanner/stacked/main_way.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "common/vectorized.h"
#include "scanner/imaging/gradient.h"

namespace korvo::scanner {
namespace {

// Adds four times the angle of each gradient, as a vector: quarter turns make no difference. Steep
// ones count for more. A few pixels at the end of the row may be left out.
struct Sum {
  static constexpr int kLanes = 16;
  std::array<float, kLanes> x{}, y{}, lengths{};
};

KORVO_VECTORIZED void AddGradients(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                   const uint8_t* __restrict below, int count, Sum& sum) {
  std::array<float, Sum::kLanes> sumX = sum.x, sumY = sum.y, lengths = sum.lengths;
  for (int first = 1; first + Sum::kLanes < count; first += Sum::kLanes) {
    for (int lane = 0; lane < Sum::kLanes; ++lane) {
      const int i = first + lane;
      const auto [across, down] = GradientAt(above + i, row + i, below + i);
      const float x = static_cast<float>(across) / 4096, y = static_cast<float>(down) / 4096;
      const float twiceX = x * x - y * y, twiceY = 2 * x * y, length = x * x + y * y;
      sumX[lane] += twiceX * twiceX - twiceY * twiceY;
      sumY[lane] += 2 * twiceX * twiceY;
      lengths[lane] += length * length;
    }
  }
  sum = {sumX, sumY, lengths};
}

}  // namespace

MainWay FindMainWay(const GrayImage& image, const Rectangle& place) {
  constexpr int kMostRows = 100;
  const int step = place.height / kMostRows + 1;
  Sum sum;
  for (int y = place.y + 1; y + 1 < place.Bottom(); y += step) {
    const auto row = [&](int i) { return image.Row(i) + place.x; };
    AddGradients(row(y - 1), row(y), row(y + 1), place.width, sum);
  }
  const auto total = [](const auto& lanes) {
    return std::accumulate(lanes.begin(), lanes.end(), 0.0);
  };
  const double x = total(sum.x), y = total(sum.y);
  const double angle = std::atan2(y, x) / 4;
  return {{std::cos(angle), std::sin(angle)}, std::hypot(x, y) / (total(sum.lengths) + 1e-9)};
}

}  // namespace korvo::scanner
