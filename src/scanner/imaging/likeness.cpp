#include "scanner/imaging/likeness.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

// Eight numbers that are worked on at once. Of loops over arrays of them the compiler makes
// something four times as slow here.
constexpr int kLanes = 8;
using Lanes = float __attribute__((vector_size(kLanes * sizeof(float))));

struct Sums {
  float a = 0, b = 0, aa = 0, bb = 0, ab = 0;
};

KORVO_VECTORIZED Sums Add(const float* a, const float* b, int count) {
  // Next to the first values, so that little is lost where the contrast is low.
  const float firstA = a[0], firstB = b[0];
  Lanes sumsA{}, sumsB{}, squaresA{}, squaresB{}, products{};
  int i = 0;
  for (; i + kLanes <= count; i += kLanes) {
    Lanes x, y;
    std::memcpy(&x, a + i, sizeof x);
    std::memcpy(&y, b + i, sizeof y);
    x -= firstA;
    y -= firstB;
    sumsA += x;
    sumsB += y;
    squaresA += x * x;
    squaresB += y * y;
    products += x * y;
  }
  Sums sums;
  for (int lane = 0; lane < kLanes; ++lane) {
    sums.a += sumsA[lane];
    sums.b += sumsB[lane];
    sums.aa += squaresA[lane];
    sums.bb += squaresB[lane];
    sums.ab += products[lane];
  }
  for (; i < count; ++i) {
    const float x = a[i] - firstA, y = b[i] - firstB;
    sums.a += x;
    sums.b += y;
    sums.aa += x * x;
    sums.bb += y * y;
    sums.ab += x * y;
  }
  return sums;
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
