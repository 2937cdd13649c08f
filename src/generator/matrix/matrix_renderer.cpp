#include "generator/matrix/matrix_renderer.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "generator/units.h"

namespace korvo::generator {

// Whole pixels along the side that has fewer of them decide for both.
void MatrixRenderer::ComputeModuleWidthPixels() {
  SymbologyRenderer::ComputeModuleWidthPixels();
  const float rowsPerColumn = ToVertical(1);
  if (rowsPerColumn >= 1) return;
  const int height = std::max(WholePixels(VerticalPixels(settings_.x)), 1);
  metrics_.moduleWidth = ToInt(std::round(height / rowsPerColumn));
}

void MatrixRenderer::ComputeBarHeightPixels() {
  metrics_.barHeight = ToInt(std::round(ToVertical(metrics_.moduleWidth)));
}

}  // namespace korvo::generator
