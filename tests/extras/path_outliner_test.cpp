/*
 * Checks that straight edges, including the closing one, become Bezier curves, and that the result
 * has the alternate fill mode even for a winding path.
 */
#include "extras/path_outliner.h"

#include <gtest/gtest.h>

namespace korvo::scene {
namespace {

TEST(PathOutliner, MakesCurvesOfEdges) {
  const VectorPath triangle{{{{PolylineSegment{{{0, 0}, {4, 0}, {4, 2}}}}, true}},
                            FillMode::kWinding};
  const VectorPath curves = PathOutliner::OutlinePath(triangle);
  EXPECT_EQ(curves.fillMode, FillMode::kAlternate);
  ASSERT_EQ(curves.figures.at(0).segments.size(), 3u);
  // The closing edge, from (4, 2) to (0, 0); its control point is the midpoint.
  const auto& last = std::get<CubicBezierSegment>(curves.figures[0].segments[2]);
  EXPECT_EQ(last.points[0], (PointF{4, 2}));
  EXPECT_EQ(last.points[1], (PointF{2, 1}));
  EXPECT_EQ(last.points[3], (PointF{0, 0}));
}

}  // namespace
}  // namespace korvo::scene
