#include "scanner/postal/postal_recognizer.h"

#include <gtest/gtest.h>

#include <random>

#include "scanner/context/scan_context.h"
#include "scanner/postal/postal_decoders.h"
#include "tests/peers/pages.h"
#include "tests/peers/wear.h"
#include "tests/peers/zint_peer.h"
#include "tests/scanner/postal/postal_symbols.h"

namespace korvo::scanner {
namespace {

using R = BarCodeReadType;

DecodeResultList Read(const peers::GrayPicture& picture, R types = R::AllSupportedTypes) {
  ScanContext context(GrayImage(picture.pixels, picture.width),
                      {.readTypes = types, .postalCustomerMode = PostalCustomerMode::Characters});
  return PostalRecognizer::Run(context);
}

TEST(PostalRecognizer, ReadsWornSymbolsAtAnyAngle) {
  std::mt19937 random(1);
  int read = 0, all = 0;
  for (int i = 0; i < 27; ++i) {
    for (const PostalSymbol& code : RandomPostalSymbols(random)) {
      const double moduleSize = 1.5 + 0.5 * (i % 9);
      const peers::GrayPicture clean =
          peers::DrawZint({.symbology = code.zint}, code.text, moduleSize);
      const double angle = i % 3 == 0 ? 0 : i * 13;
      peers::GrayPicture worn = peers::Turn(clean, angle);
      worn = peers::Shade(peers::AddNoise(peers::Blur(worn, 0.15 * moduleSize), 6, i), 0.6);
      const DecodeResultList results = Read(worn);
      ++all;
      for (const DecodeResult& result : results) {
        EXPECT_EQ(ToUtf8(result.Text()), code.expected) << i;
        EXPECT_EQ(result.readType, code.type);
      }
      read += results.size() == 1;
    }
  }
  EXPECT_GE(read, all * 97 / 100) << "of " << all;
}

// Each code of a page once, where it stands.
TEST(PostalRecognizer, FindsSymbolsOnAPage) {
  std::mt19937 random(3);
  peers::GrayPicture page = peers::TextPage(1200, 1000);
  const std::vector<PostalSymbol> codes = RandomPostalSymbols(random);
  const auto placeOf = [](size_t i) { return 40 + 180 * static_cast<int>(i); };
  for (size_t i = 0; i < codes.size(); ++i) {
    const auto symbol = peers::DrawZint({.symbology = codes[i].zint}, codes[i].text, 3);
    peers::Paste(page, symbol, 60, placeOf(i));
  }
  const DecodeResultList results = Read(page);
  ASSERT_EQ(results.size(), codes.size());
  for (size_t i = 0; i < codes.size(); ++i) {
    const auto found = std::ranges::find(results, codes[i].type, &DecodeResult::readType);
    ASSERT_NE(found, results.end());
    EXPECT_EQ(ToUtf8(found->Text()), codes[i].expected);
    EXPECT_NEAR(found->points[0].x, 60 + 10 * 3, 3);
    EXPECT_NEAR(found->points[0].y, placeOf(i) + 10 * 3, 3);
  }
}

TEST(PostalRecognizer, FindsNothingWhereNothingIs) {
  for (const peers::GrayPicture& page :
       {peers::TextPage(800, 800), peers::PhotoPage(800, 800), peers::HalftonePage(800, 800),
        peers::HatchingPage(800, 800)}) {
    EXPECT_TRUE(Read(page).empty());
  }
}

TEST(PostalRecognizer, RefusesDamagedCodes) {
  const std::string mail = "ATTFATTDTTADTAATTDTDTATTDAFDDFADFDFTFFFFFTATFAAAATDFFTDAADFTFDTDT";
  EXPECT_EQ(IntelligentMailDecoder::DecodeOriented(mail)->text, u"01234567094987654321");
  EXPECT_TRUE(IntelligentMailDecoder::DecodeOriented(TurnFourState(mail))->isUpsideDown);
  for (size_t i = 0; i < mail.size(); ++i) {
    for (const char bar : {'F', 'A', 'D', 'T'}) {
      std::string damaged = mail;
      damaged[i] = bar;
      if (damaged != mail) {
        EXPECT_FALSE(IntelligentMailDecoder::DecodeOriented(damaged)) << i << bar;
      }
    }
  }
  // 12345 with its check digit 5, then with another first digit.
  const std::string postnet = "HLLLHHLLHLHLLHHLLHLLHLHLHLLHLHLH";
  EXPECT_EQ(PostnetDigitTables::Decode(postnet, false, CheckMode::Required)->text, u"12345");
  EXPECT_FALSE(
      PostnetDigitTables::Decode("HHHLLL" + postnet.substr(6), false, CheckMode::Required));
}

}  // namespace
}  // namespace korvo::scanner
