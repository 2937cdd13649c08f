#include "scanner/linear/matching/whole_line.h"

#include <gtest/gtest.h>

#include <vector>

namespace korvo::scanner {
namespace {

// As the outermost ones of something seen from far aside do.
TEST(WholeLine, GoesAcrossBarsThatRunTogether) {
  ScanContext context(GrayImage(200, 100));
  const std::vector<Point> bars{{40, 20}, {160, 20}, {100, 80}, {100, 80}};
  const WholeLine line(context, bars);
  EXPECT_GT(line.Samples().size(), 60);
  EXPECT_LT(line.Samples().size(), 400);
}

}  // namespace
}  // namespace korvo::scanner
