#include <gtest/gtest.h>

#include "tests/support/pages.h"
#include "tests/support/peak_memory.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// A program of its own: memory that others left behind would hide what a scan takes.
namespace korvo::scanner {
namespace {

// All readers look at a page of text, and keep what it was where they cover what they read.
TEST(LargePictures, TakeAtMostFiveBytesForAPixel) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "The sanitizer takes memory, too.";
#endif
  constexpr int kSide = 4600;
  constexpr int64_t kPixels = int64_t{kSide} * kSide;
  peers::GrayPicture page = peers::TextPage(kSide, kSide);
  peers::Paste(page, peers::DrawZint({.symbology = 58}, "Korvo", 3, 4), kSide / 2, kSide / 2);
  // Black and white is looked at twice, with dots and with greys.
  for (const peers::GrayPicture& picture : {page, peers::Scatter(peers::Recolor(page, 0, 230))}) {
    const int64_t peak = peers::PeakMemoryOf([&] {
      if (ScanPicture(picture).size() != 1) throw std::runtime_error("The QR Code was not read.");
    });
    EXPECT_GT(peak, kPixels);
    EXPECT_LE(peak, 5 * kPixels);
  }
}

}  // namespace
}  // namespace korvo::scanner
