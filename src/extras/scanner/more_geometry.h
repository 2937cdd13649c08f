#pragma once

#include "scanner/imaging/geometry.h"

// Further lines, distances and angles in an image.
namespace korvo::scanner {

namespace Geometry {

double ManhattanF(PointF a, PointF b);
// At `vertex`, between the rays to `b` and `c`; not a number where one of them has no length.
double AngleAt(AnyPoint vertex, AnyPoint b, AnyPoint c);
// Whether the way from a over b to c turns clockwise, or not at all.
bool IsLeftTurn(PointF a, PointF b, PointF c);

// Of a line across one at `angle`.
double PerpendicularAngle(double angle);

// Positive below the line.
double SignedDistance(AnyPoint p, const LineRecord& line);
// Between two lines, 0 to pi / 2.
double AcuteAngleBetween(const LineRecord& a, const LineRecord& b);
// The nearest pixel, halves to the even one; none for parallel lines.
std::optional<Point> IntersectAtPixel(const LineRecord& a, const LineRecord& b);

struct WeightedAngle {
  double angle, weight;
};
// The mean of two line angles by weight, unless they differ by more than `maxDifference`.
std::optional<WeightedAngle> MergeAngles(WeightedAngle a, WeightedAngle b, double maxDifference);

// Whether the segments cross, or one lies beside the other, give or take the tolerance.
bool SegmentsNear(const Segment& a, const Segment& b, double tolerance);

struct PointFPair {
  PointF first, second;
};
// The two points of `line` that lie `distance` from its point `p`, the one further right first.
PointFPair PointAlong(const LineRecord& line, double distance, PointF p);
// Of these two the one farther from, or nearer to, `reference`.
PointF PointOnLine(const LineRecord& line, PointF p, PointF reference, bool farther,
                   double distance);

}  // namespace Geometry

namespace AngleUtil {

// The same line's angle between 0 and pi.
float FoldToPi(float angle);
// a - b, more than -pi and at most pi.
double AngleDiff(double a, double b);
double AngleDiffAbs(double a, double b);

}  // namespace AngleUtil

// The direction that edges have, from the contrast along each of four directions: horizontal,
// pi / 4, vertical and -pi / 4.
namespace OrientationEstimator {

using Contrasts = std::array<float, 4>;

// Adds the contrast around each point; points on the image's border do not count.
void AccumulateContrast(std::span<const Point> points, const GrayImage& image, Contrasts& sums);
// Not a number where no direction stands out.
float EstimateAngle(Contrasts sums);

}  // namespace OrientationEstimator

// Free cells are 0.
using MaskGrid = Raster<uint8_t>;

namespace PointSetGrower {

// Takes all free cells that hang together with `seeds`, at corners too, and returns their number,
// the seeds included. The caller has taken the seeds. Adds the cells to `output`, nearest first,
// until it holds more than `maxOutput`.
int Grow(MaskGrid& grid, std::vector<Point> seeds, std::vector<Point>* output = nullptr,
         int maxOutput = 0);

}  // namespace PointSetGrower

// The outermost points of a set, the first of equal ones.
struct IntBounds {
  Point top, bottom, left, right;

  // Throws ArgumentException without points.
  explicit IntBounds(std::span<const Point> points);

  void Include(Point p);
  void IncludeAll(std::span<const Point> points);
  void Merge(const IntBounds& other);
  // Both ends included.
  Rectangle ToRectangle() const;
};

}  // namespace korvo::scanner
