#include "scanner/linear/matching/weighed_runs.h"

#include <algorithm>
#include <vector>

#include "common/numbers.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {
namespace {

constexpr float kUnit = ScanLine::kPartsOfPixel;

// What a line is like around one of its bars.
struct Light {
  int paper = 0, ink = 255;
};

// In pixels.
struct Bar {
  float middle, width;

  float Begin() const { return middle - width / 2; }
  float End() const { return middle + width / 2; }
};

// The lightest grey of each light run and the darkest of each dark one.
std::vector<int> ExtremesOf(std::span<const uint8_t> samples, const RunLengthList& runs) {
  const int last = static_cast<int>(samples.size()) - 1;
  std::vector<int> extremes;
  int edge = 0;
  for (const int run : runs) {
    const int first = std::min(edge / ScanLine::kPartsOfPixel, last);
    edge += run;
    const int end = std::clamp(edge / ScanLine::kPartsOfPixel, first, last) + 1;
    const auto [darkest, lightest] = std::ranges::minmax(samples.subspan(first, end - first));
    extremes.push_back(extremes.size() % 2 == 0 ? lightest : darkest);
  }
  return extremes;
}

// Some narrow elements hardly reach the grey of paper or ink: their neighbours tell it.
Light LightAround(std::span<const int> extremes, int bar) {
  constexpr int kNear = 13;  // an odd number of runs; by photographs
  Light light;
  const int last = static_cast<int>(extremes.size()) - 1;
  for (int i = std::max(bar - kNear, 0); i <= std::min(bar + kNear, last); i += 2) {
    light.paper = std::max(light.paper, extremes[i]);
  }
  for (int i = std::max(bar - kNear + 1, 1); i < std::min(bar + kNear, last); i += 2) {
    light.ink = std::min(light.ink, extremes[i]);
  }
  return light;
}

// By all ink between these places.
Bar Weigh(std::span<const uint8_t> samples, float begin, float end, const Light& light) {
  float ink = 0, moment = 0;
  const int last = static_cast<int>(samples.size()) - 1;
  for (int i = ToInt(begin); i <= std::min(ToInt(end), last); ++i) {
    const float from = std::max<float>(i, begin), to = std::min<float>(i + 1, end);
    const float here = (to - from) * static_cast<float>(light.paper - samples[i]);
    ink += here;
    moment += here * (from + to) / 2;
  }
  if (ink <= 0) return {(begin + end) / 2, 0};
  return {moment / ink, ink / static_cast<float>(std::max(light.paper - light.ink, 1))};
}

std::vector<Bar> WeighAll(std::span<const uint8_t> samples, const RunLengthList& runs) {
  constexpr float kReach = 3;  // pixels beside a bar that may have some of its ink; by photographs
  const std::vector<int> extremes = ExtremesOf(samples, runs);
  std::vector<Bar> bars;
  int edge = runs[0];
  for (int i = 1; i + 1 < std::ssize(runs); i += 2) {
    const auto beside = [&](int space) { return std::min(runs[space] / kUnit / 2, kReach); };
    const int end = edge + runs[i];
    bars.push_back(Weigh(samples, edge / kUnit - beside(i - 1), end / kUnit + beside(i + 1),
                         LightAround(extremes, i)));
    edge = end + runs[i + 1];
  }
  return bars;
}

// The width of narrow elements, of which there are more than these.
float NarrowOf(std::vector<float> widths) {
  constexpr double kShare = 0.3;  // by photographs
  const auto narrow = widths.begin() + ToInt(kShare * static_cast<double>(widths.size()));
  std::ranges::nth_element(widths, narrow);
  return *narrow;
}

// How much wider bars must be to be like the paper between them.
float ThinnessOf(std::span<const Bar> bars) {
  if (bars.size() < 2) return 0;
  std::vector<float> widths, spaces;
  for (const Bar& bar : bars) widths.push_back(bar.width);
  for (size_t i = 1; i < bars.size(); ++i) spaces.push_back(bars[i].Begin() - bars[i - 1].End());
  return (NarrowOf(std::move(spaces)) - NarrowOf(std::move(widths))) / 2;
}

}  // namespace

RunLengthList WeighRuns(std::span<const uint8_t> samples, const RunLengthList& runs) {
  if (runs.size() < 3) return runs;
  const std::vector<Bar> bars = WeighAll(samples, runs);
  const float wider = ThinnessOf(bars) / 2;
  const auto end = static_cast<float>(samples.size());
  std::vector<float> edges;
  for (const Bar& bar : bars) {
    edges.push_back(bar.Begin() - wider);
    edges.push_back(bar.End() + wider);
  }
  edges.push_back(end);
  // Bars that the line's ends cut stay there.
  if (runs.front() == 0) edges.front() = 0;
  if (runs.back() == 0) edges.end()[-2] = end;
  RunLengthList weighed;
  int last = 0;
  for (size_t i = 0; i < edges.size(); ++i) {
    const int least = i == 0 || i + 1 == edges.size() ? 0 : 1;
    const int edge = std::max(last + least, ToInt(edges[i] * kUnit));
    weighed.push_back(edge - last);
    last = edge;
  }
  return weighed;
}

}  // namespace korvo::scanner
