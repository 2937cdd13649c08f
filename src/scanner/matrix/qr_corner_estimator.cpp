#include <algorithm>
#include <optional>

#include "scanner/matrix/qr_corner_geometry.h"
#include "scanner/matrix/qr_finder_pattern_finder.h"
#include "scanner/matrix/qr_module_estimate.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

// Damaged patterns may still be seen by those who know where to look.
void Seek(FinderCandidate& finder, const GrayImage& image) {
  const PointF u = finder.crossingAlong.Module(), v = finder.crossingAcross.Module();
  const auto offset = SquarePattern::kFinder.Find(image, finder.centre, u, v, 4, 0.5f);
  if (!offset) return;
  finder.MoveTo({finder.centre.x + offset->x * u.x + offset->y * v.x,
                 finder.centre.y + offset->x * u.y + offset->y * v.y});
}

// The corner without a finder pattern has an alignment pattern, but for the smallest size.
ModuleGrid AlignFourthCorner(const ModuleGrid& grid, const QrDetectorState& state,
                             const GrayImage& image) {
  const int size = grid.Modules().width;
  if (size == 21) return grid;
  const float near = 3.5f, far = size - 3.5f, centre = size - 6.5f;
  const auto offset =
      QrCornerGeometry::FindAlignmentPattern(grid, image, {centre, centre}, 3 + size / 16.0f);
  if (!offset) return grid;
  return ModuleGrid({size, size}, {PointF{near, near}, {far, near}, {centre, centre}, {near, far}},
                    {state.a.centre, state.b.centre,
                     grid.At(centre + offset->x, centre + offset->y), state.c.centre});
}

// Not more than the size of the image away from it; never for what is not a number.
bool IsNear(PointF p, const GrayImage& image) {
  const float width = static_cast<float>(image.Width()),
              height = static_cast<float>(image.Height());
  return p.x >= -width && p.x <= 2 * width && p.y >= -height && p.y <= 2 * height;
}

}  // namespace

bool EstimateCorners(QrDetectorState& state, const GrayImage& image) {
  for (FinderCandidate* finder : {&state.a, &state.b, &state.c}) {
    if (finder->imagined) Seek(*finder, image);
  }
  const auto estimate = QrModuleEstimate::ForTriple(state, image);
  if (!estimate) return false;
  const auto [size, depthB, depthC, timingB, timingC] = *estimate;
  const ModuleGrid grid = AlignFourthCorner(
      QrCornerGeometry::ThroughFinders(state, size, depthB, depthC), state, image);
  state.size = size;
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
  return std::ranges::all_of(corners, [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
