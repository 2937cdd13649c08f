/*
 * Checks the collection of places already read against the plain way of asking every symbol's
 * polygon in turn. Random, slightly crooked squares are added to both, and then random points have
 * to get the same answer from each.
 */
#include "scanner/context/read_places.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {
namespace {

TEST(ReadPlaces, TellTheSameAsAskingEachSymbol) {
  std::mt19937 random(1);
  // Beyond the image's corner, too, where symbols may reach.
  const auto near = [&](Point p, int reach) {
    const auto off = [&] { return static_cast<int>(random() % (2 * reach + 1)) - reach; };
    return Point{p.x + off(), p.y + off()};
  };
  ReadPlaces places;
  std::vector<std::vector<Point>> symbols;
  for (int i = 0; i < 40; ++i) {
    // The middles range from -50 to 850, so some symbols have corners with negative coordinates.
    const Point middle = near({400, 400}, 450);
    const int side = 5 + static_cast<int>(random() % 90);
    symbols.push_back({near(middle + Point{-side, -side}, 4), near(middle + Point{side, -side}, 4),
                       near(middle + Point{side, side}, 4), near(middle + Point{-side, side}, 4)});
    places.Add(symbols.back());
  }
  places.Add({});  // some readers tell no corners
  int inside = 0;
  for (int i = 0; i < 5000; ++i) {
    const Point place = near({400, 400}, 600);
    const bool isInside = std::ranges::any_of(symbols, [&](const std::vector<Point>& symbol) {
      return PolygonMath::PointInPolygon(place, symbol);
    });
    EXPECT_EQ(places.Contains(place), isInside) << place.x << ", " << place.y;
    inside += isInside;
  }
  // Without enough points inside, a collection that always says no could nearly pass.
  EXPECT_GT(inside, 500);
}

}  // namespace
}  // namespace korvo::scanner
