/*
 * Checks how a decode result settles its text by votes, how it boxes its corner points, and how
 * the polygon test treats points on the border. The votes are cast one after another on the same
 * result, so each expectation depends on those before it.
 */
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
  // The constructor's text is the first vote, so this makes two for each, and A wins as the
  // earlier one.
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
  // From 10 to 20 with both ends is 11 pixels wide, and a single row is 1 high.
  EXPECT_EQ(At({{20, 5}, {10, 5}}).BoundingBox(), (Rectangle{10, 5, 11, 1}));
}

TEST(PolygonMath, TellsWhatLiesInside) {
  const std::vector<Point> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  // The corner and the edge count as inside.
  for (const Point inside : {Point{5, 5}, Point{10, 10}, Point{9, 1}}) {
    EXPECT_TRUE(PolygonMath::PointInPolygon(inside, square));
  }
  for (const Point outside : {Point{11, 5}, Point{5, 11}, Point{-1, 5}}) {
    EXPECT_FALSE(PolygonMath::PointInPolygon(outside, square));
  }
}

}  // namespace
}  // namespace korvo::scanner
