/*
 * Measures results by their corner points and tells whether two of them lie in the same place.
 * Points 0 and 1 are the ends of one long edge, and point 3 lies across from point 0.
 */
#include "scanner/linear/result_places.h"

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {
namespace {

Point Centre(const DecodeResult& result) {
  double x = 0, y = 0;
  for (const Point p : result.points) x += p.x, y += p.y;
  const double count = static_cast<double>(result.points.size());
  return {ToInt(x / count), ToInt(y / count)};
}

}  // namespace

double WidthOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[1]);
}

double HeightOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[3]);
}

// One centre within the other outline is enough, so a small result near the end of a long one
// still matches it.
bool AreInOnePlace(const DecodeResult& a, const DecodeResult& b) {
  return HasArea(a) && HasArea(b) &&
         (PolygonMath::PointInPolygon(Centre(a), b.points) ||
          PolygonMath::PointInPolygon(Centre(b), a.points));
}

}  // namespace korvo::scanner
