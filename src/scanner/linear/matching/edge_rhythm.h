#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace korvo::scanner {

// The edges of bars lie a whole number of modules apart. On a tilted or curved label the modules
// grow from one end to the other: how much, the growth tells that brings the edges into step.
class EdgeRhythm {
 public:
  // Grey values across the bars.
  explicit EdgeRhythm(std::span<const uint8_t> samples);

  // For a symbol of so many modules between these pixels: half of what the last module is larger
  // than the first, in mean modules.
  float FindGrowth(double begin, double end, double modules) const;

 private:
  struct Edge {
    float place, weight;
  };
  std::vector<Edge> edges_;
};

}  // namespace korvo::scanner
