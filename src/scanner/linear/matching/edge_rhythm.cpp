#include "scanner/linear/matching/edge_rhythm.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr float kMostGrowth = 0.25f;  // by photographs

// The edges of one symbol.
struct Edges {
  // As parts of the way, how far a growth of 1 moves them, and how much that changes with it.
  std::vector<float> parts, bends, twists;
  std::vector<float> weights;
};

// Close to a cosine, of whole turns, and quick.
inline float Wave(float turns) {
  const float off = turns - static_cast<float>(static_cast<int>(turns + 0.5f));
  return 1 - 4 * std::abs(off);
}

// How well the edges keep in step.
KORVO_VECTORIZED float Step(const Edges& edges, float modules, float growth) {
  const size_t count = edges.parts.size();
  const float *part = edges.parts.data(), *bend = edges.bends.data();
  const float *twist = edges.twists.data(), *weight = edges.weights.data();
  float sums[2][8] = {};
  for (size_t first = 0; first < count; first += 8) {
    for (size_t lane = 0; lane < 8; ++lane) {
      const size_t i = first + lane;
      const float module = modules * (part[i] + growth * (bend[i] + growth * twist[i]));
      sums[0][lane] += weight[i] * Wave(module);
      sums[1][lane] += weight[i] * Wave(module + 0.25f);
    }
  }
  float square = 0;
  for (const auto& lanes : sums) {
    const float sum = std::accumulate(lanes, lanes + 8, 0.f);
    square += sum * sum;
  }
  return square;
}

}  // namespace

EdgeRhythm::EdgeRhythm(std::span<const uint8_t> samples) {
  const auto slope = [&](size_t i) { return std::abs(samples[i + 1] - samples[i]); };
  for (size_t i = 1; i + 2 < samples.size(); ++i) {
    const int before = slope(i - 1), here = slope(i), after = slope(i + 1);
    if (here <= before || here < after) continue;
    // The top of the parabola through the three.
    const float bend = static_cast<float>(2 * here - before - after);
    const float place = static_cast<float>(i) + 1 + static_cast<float>(after - before) / (2 * bend);
    edges_.push_back({place, static_cast<float>(here)});
  }
}

float EdgeRhythm::FindGrowth(double begin, double end, double modules) const {
  Edges edges;
  for (const Edge& edge : edges_) {
    const float part = static_cast<float>((edge.place - begin) / (end - begin));
    if (part < 0 || part > 1) continue;
    // Solves place = part * (1 - growth + growth * part) for the part, nearly.
    const float bend = part * (1 - part);
    edges.parts.push_back(part);
    edges.bends.push_back(bend);
    edges.twists.push_back(bend * (1 - 2 * part));
    edges.weights.push_back(edge.weight);
  }
  const size_t padded = (edges.parts.size() + 7) / 8 * 8;
  for (auto* values : {&edges.parts, &edges.bends, &edges.twists, &edges.weights}) {
    values->resize(padded);
  }
  float best = 0, most = 0;
  // Each step moves the middle by three eighths of a module.
  const float count = static_cast<float>(modules), step = 1.5f / count;
  for (float growth = -kMostGrowth; growth <= kMostGrowth; growth += step) {
    const float inStep = Step(edges, count, growth);
    if (inStep <= most) continue;
    most = inStep;
    best = growth;
  }
  return best;
}

}  // namespace korvo::scanner
