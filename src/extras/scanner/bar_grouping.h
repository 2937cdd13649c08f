#pragma once

#include <vector>

#include "scanner/shapes/component.h"

namespace korvo::scanner {

// Bars side by side, of similar length and direction: perhaps a linear symbol.
struct BarGroup {
  std::vector<const Component*> members;
  OrientedBox box;
  int gapRuns = 1;  // of all members, about the number of bars
  double meanDensity = 0, meanDominance = 0;

  // Lays the box along the bars and fits it round them.
  void FitBox();
  // Works out the means; false for what does not look like a linear symbol.
  bool Evaluate();
};

namespace BarGrouping {

// The groups found among the components of `image`; they point into `components`.
std::vector<BarGroup> Run(const std::vector<Component>& components, const GrayImage& image);

}  // namespace BarGrouping

namespace BarTexture {

// Whether the edges in an upright binary crop run down it, as bars do, rather than every way.
bool IsBarTexture(const GrayImage& crop);

}  // namespace BarTexture
}  // namespace korvo::scanner
