#include "scanner/postal/postal_recognizer.h"

#include <gtest/gtest.h>
#include <zint.h>

#include <random>

#include "scanner/context/scan_context.h"
#include "scanner/postal/postal_decoders.h"
#include "tests/peers/pages.h"
#include "tests/peers/wear.h"
#include "tests/peers/zint_peer.h"

namespace korvo::scanner {
namespace {

using R = BarCodeReadType;

struct Code {
  R type;
  int zint;
  std::string text;      // for zint
  std::string expected;  // of ours
};

std::string RandomText(std::mt19937& random, std::string_view alphabet, size_t length) {
  std::string text(length, '0');
  for (char& c : text) c = alphabet[random() % alphabet.size()];
  return text;
}

// One of each post's codes.
std::vector<Code> RandomCodes(std::mt19937& random) {
  constexpr std::string_view kDigits = "0123456789";
  std::string tracking = RandomText(random, kDigits, 20);
  tracking[1] = static_cast<char>('0' + random() % 5);
  constexpr size_t kZip[] = {0, 5, 9, 11}, kPostnet[] = {5, 9, 11};
  const std::string zip = RandomText(random, kDigits, kZip[random() % 4]);
  const std::string royal =
      RandomText(random, "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ", 5 + random() % 6);
  const std::string postnet = RandomText(random, kDigits, kPostnet[random() % 3]);
  const std::string planet = RandomText(random, kDigits, 11 + 2 * (random() % 2));
  const std::string sorting = RandomText(random, kDigits, 8);
  return {
      {R::OneCode, BARCODE_USPS_IMAIL, tracking + (zip.empty() ? "" : "-" + zip), tracking + zip},
      {R::RM4SCC, BARCODE_RM4SCC, royal, royal},
      {R::Postnet, BARCODE_POSTNET, postnet, postnet},
      {R::Planet, BARCODE_PLANET, planet, planet},
      {R::AustraliaPost, BARCODE_AUSPOST, sorting, "11" + sorting},
  };
}

DecodeResultList Read(const peers::GrayPicture& picture, R types = R::AllSupportedTypes) {
  ScanContext context(GrayImage(picture.pixels, picture.width), {.readTypes = types});
  return PostalRecognizer::Run(context);
}

TEST(PostalRecognizer, ReadsWornSymbolsAtAnyAngle) {
  std::mt19937 random(1);
  int read = 0, all = 0;
  for (int i = 0; i < 27; ++i) {
    for (const Code& code : RandomCodes(random)) {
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
  const std::vector<Code> codes = RandomCodes(random);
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
