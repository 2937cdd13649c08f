/*
 * Checks cutting strips out of an image, splitting them into runs of one colour, and matching
 * those runs against module widths. A run holds its length, start and colour, in that order.
 */
#include "extras/scanner/run_tools.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

using testing::ElementsAre;

TEST(RunTools, CutsStripsOutOfAnImage) {
  const GrayImage image({1, 2, 3, 4, 5, 6}, 3);
  EXPECT_EQ(RunTools::SampleAt(image, {{{0, 1}, {3, 0}, {2, 0}}}, 9), GrayImage({4, 9, 3}, 3));
  // Columns -5 to 50 are clipped to the image, while the margin of 1 adds a row on both sides; row
  // -1 does not exist and is filled with 9.
  EXPECT_EQ(RunTools::Band(image, 0, -5, 50, 1, 9), GrayImage({9, 9, 9, 1, 2, 3, 4, 5, 6}, 3));
  // The strip is laid on its side: image columns 1, 2 and the missing 3 become rows.
  EXPECT_EQ(RunTools::Column(image, 2, 0, 9, 1, 9), GrayImage({2, 5, 3, 6, 9, 9}, 2));
  EXPECT_EQ(RunTools::Column(image, 0, 1, 0, 0, 9), GrayImage(std::vector<uint8_t>{4}, 1));
  EXPECT_THROW(RunTools::Band(image, 2, 0, 1, 0, 9), ArgumentException);
  EXPECT_THROW(RunTools::Column(image, 3, 0, 1, 0, 9), ArgumentException);
}

TEST(RunTools, MergesShortRunsIntoTheirNeighbours) {
  // Any value other than 0 counts as light and is stored as 255.
  EXPECT_THAT(RunTools::Runs({{0, 0, 1, 7, 1, 0}}),
              ElementsAre(PixelRun{2, 0, 0}, PixelRun{3, 2, 255}, PixelRun{1, 5, 0}));
  const PixelRun runs[] = {{5, 0, 0}, {1, 5, 255}, {4, 6, 0}, {3, 10, 255}};
  // The light run of 1 vanishes and its dark neighbours join: 5 + 1 + 4 = 10.
  EXPECT_THAT(RunTools::MergeShortRuns(runs, 255, 1),
              ElementsAre(PixelRun{10, 0, 0}, PixelRun{3, 10, 255}));
  EXPECT_THROW(RunTools::MergeShortRuns({}, 255, 1), ArgumentOutOfRangeException);
}

TEST(RunTools, FindsModulePatterns) {
  const uint8_t finder[] = {1, 1, 3, 1, 1};
  const PixelRun runs[] = {{40, 0, 255}, {10, 40, 0},   {10, 50, 255},
                           {30, 60, 0},  {10, 90, 255}, {10, 100, 0}};
  EXPECT_FALSE(RunTools::MatchModules(runs, 0, finder, 7, 0.5f, 0.5f));
  const auto match = RunTools::MatchModules(runs, 1, finder, 7, 0.5f, 0.5f);
  ASSERT_TRUE(match);
  EXPECT_FLOAT_EQ(match->score, 1);
  EXPECT_EQ(match->start, 40);
  // Seven modules span 70 pixels, or 10 each, and the end is inclusive: 40 + 70 - 1 = 109.
  EXPECT_EQ(match->end, 109);
  EXPECT_EQ(match->colour, 0);
  EXPECT_EQ(RunTools::FindRunNear({{{}, *match}}, {1, 41, 109, 0}, 1), 1);
  EXPECT_EQ(RunTools::FindRunNear({{{}, *match}}, {1, 41, 109, 0}, 0), -1);
  // Five runs from index 2 would need a seventh run, but there are six.
  EXPECT_THROW(RunTools::MatchModules(runs, 2, finder, 7, 1, 0), ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace korvo::scanner
