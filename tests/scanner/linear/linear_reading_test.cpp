#include <gtest/gtest.h>

#include "scanner/linear/linear_recognizer.h"
#include "scanner/scan_context.h"
#include "tests/peers/wear.h"
#include "tests/peers/zint_peer.h"

namespace korvo::scanner {
namespace {

std::string Read(const peers::GrayPicture& picture, BarCodeReadType types) {
  ScanContext context(GrayImage(picture.pixels, picture.width), {.readTypes = types});
  std::string found;
  for (const DecodeResult& result : LinearRecognizer::Recognize(context)) {
    found += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text()) + "\n";
  }
  return found;
}

TEST(LinearReading, ReadsCode128AndEan13) {
  const auto code128 = peers::DrawZint({.symbology = 20}, "Hello 123456", 2.5);
  const auto ean13 = peers::DrawZint({.symbology = 13}, "4006381333931", 1.7);
  EXPECT_EQ(Read(code128, BarCodeReadType::Code128), "Code128 Hello 123456\n");
  EXPECT_EQ(Read(peers::Turn(code128, 180), BarCodeReadType::Code128), "Code128 Hello 123456\n");
  EXPECT_EQ(Read(ean13, BarCodeReadType::AllSupportedTypes), "EAN13 400638133393\n");
}

}  // namespace
}  // namespace korvo::scanner
