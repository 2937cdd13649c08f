/*
 * Checks how scans on even paper are told from photographs, and that an uneven background is
 * removed.
 */
#include "extras/scanner/background_filter.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

TEST(BackgroundFilter, KnowsCleanPagesFromPhotographs) {
  GrayImage clean(100, 100, 255), photograph(100, 100);
  for (int i = 0; i < 10000; ++i) {
    if (i % 100 % 10 < 4) clean.Data()[i] = 0;
    // Brightness grows from the upper left to the lower right and is halved in the bars, 4 of each
    // 10 columns.
    photograph.Data()[i] = static_cast<uint8_t>((i % 100 + i / 100) / (i % 100 % 10 < 4 ? 2 : 1));
  }
  EXPECT_FALSE(BackgroundFilter::HasSpreadHistogram(clean));
  EXPECT_TRUE(BackgroundFilter::HasSpreadHistogram(photograph));

  // Bars stay dark, and the paper between them becomes even.
  const GrayImage even = BackgroundFilter::SubtractBackground(photograph);
  // x + 1 is in a bar, x + 7 on paper.
  for (int x = 20; x < 80; x += 10) EXPECT_LT(even.Row(50)[x + 1] + 40, even.Row(50)[x + 7]) << x;
  EXPECT_TRUE(BackgroundFilter::SubtractBackground(GrayImage()).IsEmpty());
}

}  // namespace
}  // namespace korvo::scanner
