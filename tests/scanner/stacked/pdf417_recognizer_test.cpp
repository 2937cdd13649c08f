/*
 * Draws PDF417, truncated and MicroPDF417 symbols with Zint, runs the whole scan pipeline on the
 * pictures and compares the texts found. Texts joins all results into one string, so a symbol that
 * is read twice fails a test just as one that is missed.
 */
#include "scanner/stacked/pdf417_recognizer.h"

#include <gtest/gtest.h>

#include "scanner/scan_pipeline.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;
using enum BarCodeReadType;

constexpr int kPdf417 = 55, kTruncated = 56, kMicroPdf417 = 84;

DecodeResultList Scan(const GrayPicture& picture, BarCodeReadType types = AllSupportedTypes) {
  ScanContext context(GrayImage(picture.pixels, picture.width), {.readTypes = types});
  ScanPipeline(context.Settings()).Process(context);
  return context.Results();
}

// One text a line.
std::string Texts(const GrayPicture& picture, BarCodeReadType types = AllSupportedTypes) {
  std::string texts;
  for (const DecodeResult& result : Scan(picture, types)) texts += ToUtf8(result.Text()) + "\n";
  return texts;
}

TEST(Pdf417Recognizer, ReadsAllSizesAtAnyTurn) {
  for (int columns = 1; columns <= 30; ++columns) {
    for (const int symbology : {kPdf417, kTruncated}) {
      // Steps of 52 degrees give each number of columns an angle of its own: 7 columns are turned
      // by 364 % 360 = 4 degrees. Truncated symbols take quarter turns.
      const int degrees = symbology == kPdf417 ? columns * 52 % 360 : columns % 4 * 90;
      const GrayPicture picture =
          peers::DrawZint({.symbology = symbology, .option2 = columns}, "Korvo reads 417", 2, 2);
      EXPECT_EQ(Texts(peers::Turn(picture, degrees), Pdf417), "Korvo reads 417\n")
          << symbology << " with " << columns << " columns at " << degrees;
    }
  }
  const std::string longest(1200, 'x');
  for (const int columns : {11, 16, 30}) {
    EXPECT_EQ(Texts(peers::DrawZint({.symbology = kPdf417, .option2 = columns}, longest, 2)),
              longest + "\n");
  }
}

TEST(Pdf417Recognizer, ReadsMicroPdf417OfAllSizes) {
  for (int columns = 1; columns <= 4; ++columns) {
    // Lengths grow by one up to 8, then by about an eighth, which tries short texts closely and
    // long ones sparsely.
    for (size_t length = 1; length < 240; length += length / 8 + 1) {
      const std::string text(length, 'x');
      GrayPicture picture;
      try {
        picture = peers::DrawZint({.symbology = kMicroPdf417, .option2 = columns}, text, 3, 2);
      } catch (const std::runtime_error&) {
        // Longer texts would not fit this number of columns either, so the next number is tried.
        break;  // so much does not fit
      }
      EXPECT_EQ(Texts(picture, MicroPdf417), text + "\n") << columns << " columns";
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
