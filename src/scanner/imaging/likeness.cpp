#include "scanner/imaging/likeness.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kLanes = 8;

struct Sums {
  float a = 0, b = 0, aa = 0, bb = 0, ab = 0;
};

KORVO_VECTORIZED Sums Add(const float* __restrict a, const float* __restrict b, int count) {
  // Next to the first values, so that little is lost where the contrast is low.
  const float firstA = a[0], firstB = b[0];
  float sums[5][kLanes] = {};
  const auto add = [&](int i, int lane) {
    const float x = a[i] - firstA, y = b[i] - firstB;
    sums[0][lane] += x;
    sums[1][lane] += y;
    sums[2][lane] += x * x;
    sums[3][lane] += y * y;
    sums[4][lane] += x * y;
  };
  int i = 0;
  for (; i + kLanes <= count; i += kLanes) {
    for (int lane = 0; lane < kLanes; ++lane) add(i + lane, lane);
  }
  for (; i < count; ++i) add(i, 0);
  const auto total = [&](int k) { return std::accumulate(sums[k], sums[k] + kLanes, 0.f); };
  return {total(0), total(1), total(2), total(3), total(4)};
}

}  // namespace

float Likeness(std::span<const float> a, std::span<const float> b, float noise) {
  const int count = static_cast<int>(std::min(a.size(), b.size()));
  if (count == 0) return 0;
  const Sums sums = Add(a.data(), b.data(), count);
  const auto n = static_cast<float>(count);
  const float least = noise * noise * n;
  const float spreadA = std::max(sums.aa - sums.a * sums.a / n, least);
  const float spreadB = std::max(sums.bb - sums.b * sums.b / n, least);
  return (sums.ab - sums.a * sums.b / n) / std::sqrt(spreadA * spreadB);
}

}  // namespace korvo::scanner
