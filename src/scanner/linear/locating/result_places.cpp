/*
 * Works out the middle and the sides of a decode result from its corner points, and from these
 * whether two results cover one spot.
 */
#include "scanner/linear/locating/result_places.h"

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {

// The mean of the points, of which there must be at least one, as their count divides the sum.
PointD MiddleOf(const DecodeResult& result) {
  PointD sum;
  for (const Point p : result.points)
    sum = sum + PointD{static_cast<double>(p.x), static_cast<double>(p.y)};
  const auto count = static_cast<double>(result.points.size());
  return {sum.x / count, sum.y / count};
}

double WidthOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[1]);
}

double HeightOf(const DecodeResult& result) {
  return Geometry::Distance(result.points[0], result.points[3]);
}

// Either middle will do: that of a long symbol may miss a short one inside it, while the short
// one's middle still lies in the long one.
bool AreInOnePlace(const DecodeResult& a, const DecodeResult& b) {
  const auto liesIn = [](const DecodeResult& inner, const DecodeResult& outer) {
    const PointD middle = MiddleOf(inner);
    return PolygonMath::PointInPolygon({ToInt(middle.x), ToInt(middle.y)}, outer.points);
  };
  return HasArea(a) && HasArea(b) && (liesIn(a, b) || liesIn(b, a));
}

}  // namespace korvo::scanner
