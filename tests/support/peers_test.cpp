/*
 * Draws a Code 128 symbol with zint, wears it in several ways, and expects ZXing and ZBar to find
 * exactly one symbol with the same text each time.
 */
#include <gtest/gtest.h>

#include "tests/support/wear.h"
#include "tests/support/zbar_peer.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::peers {
namespace {

// The judges must agree with each other before they judge us.
TEST(Peers, ReadWhatZintDraws) {
  const GrayPicture clean = DrawZint({.symbology = 20}, "Korvo 128", 3.3);
  for (const GrayPicture& picture :
       {clean, Turn(clean, 7), Shade(AddNoise(Blur(clean, 0.7), 8, 1), 0.6),
        Tilt(clean, 600, 300, {{{30, 40}, {560, 20}, {570, 270}, {40, 250}}})}) {
    const auto zxing = ReadZxing(picture);
    ASSERT_EQ(zxing.size(), 1u);
    EXPECT_EQ(zxing[0].text, "Korvo 128");
    EXPECT_EQ(zxing[0].format, "Code128");
    const auto zbar = ReadZbar(picture);
    ASSERT_EQ(zbar.size(), 1u);
    EXPECT_EQ(zbar[0].text, "Korvo 128");
  }
  // Input that zint refuses must throw, so that a test cannot go on with an empty drawing.
  EXPECT_THROW(ZintModules({.symbology = 13}, "12a"), std::runtime_error);
}

}  // namespace
}  // namespace korvo::peers
