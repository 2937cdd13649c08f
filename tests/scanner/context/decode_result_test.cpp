#include "scanner/context/decode_result.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

DecodeResult At(std::vector<Point> points) {
  DecodeResult result(u"x", BarCodeReadType::Code128);
  result.points = std::move(points);
  return result;
}

TEST(DecodeResult, MostVotesWinAndTheFirstAmongEquals) {
  DecodeResult result(u"A", BarCodeReadType::EAN13);
  EXPECT_EQ(result.VoteCount(), 1);
  for (const char16_t* text : {u"B", u"B", u"A"}) result.AddVote(text);
  EXPECT_EQ(result.Text(), u"A");
  result.AddVote(u"B");
  EXPECT_EQ(result.Text(), u"B");
  EXPECT_EQ(result.ToString(), "EAN13 \"B\" x3");
  // Votes for what it said before count no more.
  result.storedText = Text(u"A");
  EXPECT_EQ(result.ToString(), "EAN13 \"A\" x1");
  result.AddVote(u"A");
  EXPECT_EQ(result.ToString(), "EAN13 \"A\" x2");
  EXPECT_THROW(TextVotes().Winner(), BarcodeNotFoundException);
}

TEST(DecodeResult, BoxesIncludeBothEnds) {
  EXPECT_EQ(At({}).BoundingBox(), Rectangle());
  EXPECT_EQ(At({{20, 5}, {10, 5}}).BoundingBox(), (Rectangle{10, 5, 11, 1}));
  EXPECT_FALSE(At({{0, 3}, {9, 3}}).OverlapsAlongAxis(At({{10, 3}, {19, 3}})));
  EXPECT_TRUE(At({{0, 3}, {9, 3}}).OverlapsAlongAxis(At({{9, 3}, {19, 3}})));
  EXPECT_FALSE(At({{3, 0}, {3, 9}}).OverlapsAlongAxis(At({{3, 10}, {3, 15}, {3, 19}})));
}

TEST(DecodeResult, UnitesWithUprightBoxesUnlessLocated) {
  const DecodeResult other = At({{5, 5}, {30, 5}, {30, 6}, {5, 6}});
  DecodeResult result = At({{10, 10}, {20, 10}, {20, 20}, {10, 20}});
  result.lineNumber = 0;
  result.UniteAlignedBox(other);
  EXPECT_EQ(result.points[0], (Point{10, 10}));
  result.lineNumber = -1;
  result.UniteAlignedBox(At({{0, 5}, {30, 50}, {60, 5}, {30, 0}}));
  EXPECT_EQ(result.points[0], (Point{10, 10}));
  result.UniteAlignedBox(other);
  EXPECT_EQ(result.points, (std::vector<Point>{{5, 5}, {30, 5}, {30, 20}, {5, 20}}));
}

TEST(DecodeResult, OneRowTakesCornersWithHeight) {
  DecodeResult line = At({{0, 7}, {50, 7}, {50, 7}, {0, 7}});
  const DecodeResult area = At({{1, 5}, {49, 5}, {49, 30}, {1, 30}});
  DecodeResult same = area;
  same.AdoptCornersIfDegenerate(line);
  EXPECT_EQ(same.points, area.points);
  line.AdoptCornersIfDegenerate(area);
  EXPECT_EQ(line.points, area.points);
  line.SetCornersFromRect({2, 3}, 10.9f, 0);
  EXPECT_EQ(line.points, area.points);
  line.SetCornersFromRect({2, 3}, 10.9f, 4);
  EXPECT_EQ(line.points, (std::vector<Point>{{2, 3}, {12, 3}, {12, 7}, {2, 7}}));
}

TEST(PolygonMath, MeasuresSquares) {
  const std::vector<Point> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  EXPECT_EQ(PolygonMath::Area(square), 100);
  for (const Point inside : {Point{5, 5}, Point{10, 10}, Point{9, 1}}) {
    EXPECT_TRUE(PolygonMath::PointInPolygon(inside, square));
  }
  for (const Point outside : {Point{11, 5}, Point{5, 11}, Point{-1, 5}}) {
    EXPECT_FALSE(PolygonMath::PointInPolygon(outside, square));
  }
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{5, 6}, {20, 6}, {20, 20}, {5, 20}})), 20);
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{5, -6}, {8, -6}, {8, 20}, {5, 20}})), 30);
  EXPECT_EQ(PolygonMath::BoxOverlapArea(At(square), At({{10, 0}, {20, 0}, {20, 9}, {10, 9}})), 0);
}

}  // namespace
}  // namespace korvo::scanner
