/*
 * Measures how much the modules of a blurred symbol widen or narrow along a line. The constructor
 * finds edges between the samples once; FindGrowth then tries growths and keeps the one for which
 * the edges fall most nearly at the same phase of the module grid.
 */
#include "scanner/linear/edge_rhythm.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace korvo::scanner {
namespace {

constexpr float kMostGrowth = 0.25f;
constexpr int kPhases = 64;

const std::array<float, kPhases>& Cosines() {
  static const auto cosines = [] {
    std::array<float, kPhases> values;
    for (int i = 0; i < kPhases; ++i) {
      values[i] = static_cast<float>(std::cos(2 * std::numbers::pi * i / kPhases));
    }
    return values;
  }();
  return cosines;
}

}  // namespace

EdgeRhythm::EdgeRhythm(std::span<const uint8_t> samples) {
  const auto slope = [&](size_t i) { return std::abs(samples[i + 1] - samples[i]); };
  for (size_t i = 1; i + 2 < samples.size(); ++i) {
    const int before = slope(i - 1), here = slope(i), after = slope(i + 1);
    // Strict on one side only, so two equal slopes make one edge. This also keeps the bend above
    // zero for the division.
    if (here <= before || here < after) continue;
    // The top of the parabola through the three.
    const float bend = static_cast<float>(2 * here - before - after);
    // Slopes of 10, 30 and 20 around i = 5 give 6 + 10 / 60, about 6.17.
    const float place = static_cast<float>(i) + 1 + static_cast<float>(after - before) / (2 * bend);
    edges_.push_back({place, static_cast<float>(here)});
  }
}

float EdgeRhythm::FindGrowth(double begin, double end, double modules) const {
  // Each edge by its part of the way, and what a growth of 1 moves it by in modules.
  std::vector<std::array<float, 3>> places;
  for (const Edge& edge : edges_) {
    const float part = static_cast<float>((edge.place - begin) / (end - begin));
    if (part < 0 || part > 1) continue;
    places.push_back({part, part * (1 - part), edge.weight});
  }
  float best = 0, bestSum = 0;
  // One step moves an edge in the middle by a quarter of a module, the most that any edge moves.
  // `modules` must be positive.
  const float count = static_cast<float>(modules), step = 1 / count;
  for (float growth = -kMostGrowth; growth <= kMostGrowth; growth += step) {
    float sum = 0, aside = 0;
    for (const auto& [part, bend, weight] : places) {
      // Solves place = part * (1 - growth + growth * part) for the part, nearly.
      const float module = count * (part + growth * bend * (1 + growth * (1 - 2 * part)));
      const int phase = static_cast<int>(module * kPhases + 0.5f);
      sum += weight * Cosines()[phase % kPhases];
      // A quarter turn on, the cosine is a sine but for its sign, which squaring removes. The sum
      // of squares thus rewards agreement at any common phase.
      aside += weight * Cosines()[(phase + kPhases / 4) % kPhases];
    }
    const float inStep = sum * sum + aside * aside;
    if (inStep <= bestSum) continue;
    bestSum = inStep;
    best = growth;
  }
  return best;
}

}  // namespace korvo::scanner
