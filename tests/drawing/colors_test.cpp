/*
 * Checks that channels are clamped to 0 through 255, so 300 becomes 0xFF and -5 becomes 0.
 */
#include "drawing/colors.h"

#include <gtest/gtest.h>

namespace korvo::drawing {
namespace {

TEST(ArgbColor, ClampsItsChannels) {
  const ArgbColor color(300, -5, 128, 256);
  EXPECT_EQ(color.argb, 0xFF0080FFu);
  EXPECT_EQ(color.Green(), 128);
}

}  // namespace
}  // namespace korvo::drawing
