/*
 * Checks how the corner points of decoded results are compared, merged and replaced, and the area
 * arithmetic behind it. Results are built from bare points, since text and type play no part here.
 */
#include "extras/scanner/result_corners.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

using namespace ResultCorners;

DecodeResult At(std::vector<Point> points) {
  DecodeResult result(u"x", BarCodeReadType::Code128);
  result.points = std::move(points);
  return result;
}

TEST(ResultCorners, ShareColumnsOrRows) {
  EXPECT_FALSE(OverlapsAlongAxis(At({{0, 3}, {9, 3}}), At({{10, 3}, {19, 3}})));
  // Both ends belong to a range, so sharing column 9 alone is an overlap.
  EXPECT_TRUE(OverlapsAlongAxis(At({{0, 3}, {9, 3}}), At({{9, 3}, {19, 3}})));
  EXPECT_FALSE(OverlapsAlongAxis(At({{3, 0}, {3, 9}}), At({{3, 10}, {3, 15}, {3, 19}})));
}

TEST(ResultCorners, UnitesWithUprightBoxesUnlessLocated) {
  const DecodeResult other = At({{5, 5}, {30, 5}, {30, 6}, {5, 6}});
  DecodeResult result = At({{10, 10}, {20, 10}, {20, 20}, {10, 20}});
  // A line number of 0 or more marks a located result, whose corners stay; -1 lets the union
  // happen.
  result.lineNumber = 0;
  UniteAlignedBox(result, other);
  EXPECT_EQ(result.points[0], (Point{10, 10}));
  result.lineNumber = -1;
  // The other corners form a tilted shape, not an upright box, and so change nothing.
  UniteAlignedBox(result, At({{0, 5}, {30, 50}, {60, 5}, {30, 0}}));
  EXPECT_EQ(result.points[0], (Point{10, 10}));
  UniteAlignedBox(result, other);
  EXPECT_EQ(result.points, (std::vector<Point>{{5, 5}, {30, 5}, {30, 20}, {5, 20}}));
}

TEST(ResultCorners, OneRowTakesCornersWithHeight) {
  DecodeResult line = At({{0, 7}, {50, 7}, {50, 7}, {0, 7}});
  const DecodeResult area = At({{1, 5}, {49, 5}, {49, 30}, {1, 30}});
  DecodeResult same = area;
  AdoptCornersIfDegenerate(same, line);
  EXPECT_EQ(same.points, area.points);
  AdoptCornersIfDegenerate(line, area);
  EXPECT_EQ(line.points, area.points);
  // A height of 0 would make the corners flat again, so the call leaves them alone.
  SetCornersFromRect(line, {2, 3}, 10.9f, 0);
  EXPECT_EQ(line.points, area.points);
  SetCornersFromRect(line, {2, 3}, 10.9f, 4);
  // The right edge is 2 + 10.9 = 12.9, cut to 12.
  EXPECT_EQ(line.points, (std::vector<Point>{{2, 3}, {12, 3}, {12, 7}, {2, 7}}));
}

TEST(PolygonMath, MeasuresSquares) {
  const std::vector<Point> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  EXPECT_EQ(PolygonMath::Area(square), 100);
  // Columns 5 to 10 and rows 6 to 10 are shared, so 5 * 4 = 20.
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{5, 6}, {20, 6}, {20, 20}, {5, 20}})), 20);
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{5, -6}, {8, -6}, {8, 20}, {5, 20}})), 30);
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{10, 0}, {20, 0}, {20, 9}, {10, 9}})), 0);
}

}  // namespace
}  // namespace korvo::scanner
