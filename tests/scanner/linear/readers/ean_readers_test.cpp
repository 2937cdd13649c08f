/*
 * Scans EAN and UPC symbols and their add-ons, and compares the type, the text and the check text.
 * Random numbers go through Wear, which spoils a picture in one way at most, while fixed tables
 * hold the choice between types that share the same bars. The add-on tests check that main symbol
 * and add-on come as two results, the main one first, and how much white must follow an add-on.
 */
#include <gtest/gtest.h>

#include <random>

#include "tests/support/random_texts.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// EAN, UPC, their add-ons and the numbers they carry, as zint draws them.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr int kZintEan = 13, kZintUpca = 34, kZintUpce = 37;

std::string Digits(std::mt19937& random, int count) {
  std::string digits(count, '0');
  for (char& digit : digits) digit = static_cast<char>('0' + random() % 10);
  return digits;
}

// Number system and six digits. Zeros before those that were left out have a shorter form.
std::string UpceNumber(std::mt19937& random) {
  std::string number = std::to_string(random() % 2) + Digits(random, 6);
  const int last = number[6] - '0';
  // A last digit of 3 needs the third digit above 2, a 4 needs the fourth not to be 0, and 5 to 9
  // the fifth. 3 to 9 meets all of these: in 0120453 the 0 at index 3 is replaced, perhaps giving
  // 0127453.
  if (last > 2) number[std::min(last, 5)] = static_cast<char>('3' + random() % 7);
  return number;
}

// The generator decides on the kind of wear and on its angle or noise, so a fixed seed repeats the
// same pictures. One kind in five leaves the picture as it is.
peers::GrayPicture Wear(const peers::GrayPicture& picture, std::mt19937& random) {
  switch (random() % 5) {
    case 0:
      return peers::Turn(picture, random() % 360);
    case 1:
      return peers::Blur(picture, 0.7);
    case 2:
      return peers::AddNoise(picture, 20, random());
    case 3:
      return peers::Shade(picture, 0.5);
    default:
      return picture;
  }
}

TEST(EanReaders, ReadWornSymbolsAloneAndWithAllTypes) {
  std::mt19937 random(7);
  for (int i = 0; i < 90; ++i) {
    const int kind = i % 3;
    const std::string digits = kind == 2 ? UpceNumber(random) : Digits(random, kind == 0 ? 7 : 11);
    const int zint = kind == 0 ? kZintEan : kind == 1 ? kZintUpca : kZintUpce;
    const BarCodeReadType type = kind == 0 ? EAN8 : kind == 1 ? UPCA : UPCE;
    const double module = 2 + random() % 40 / 10.0;
    const auto picture =
        Wear(peers::DrawZint({.symbology = zint, .height = 40}, digits, module), random);
    const std::string alone = Describe(ScanPicture(picture, type));
    // Asking for all types must add nothing and rename nothing, such as a UPCA to the EAN13 that
    // has the same bars.
    EXPECT_EQ(alone, Describe(ScanPicture(picture))) << digits;
    EXPECT_TRUE(alone.starts_with(std::string(NameOf(type)) + " " + digits + "|"))
        << digits << " reads " << alone;
  }
}

struct Reading {
  int zint;
  const char* text;
  BarCodeReadType types;
  const char* found;
};

// One check digit of ten proves little where a bar of one module may have two pixels and one of two
// modules as well.
TEST(EanReaders, TellNoOtherDigitsOfBarsThatWereMovedToWholePixels) {
  constexpr int kHeight = 60, kQuiet = 15;
  // The widths below sum to 127 pixels for the 95 modules of an EAN13, about 1.34 pixels each. The
  // guard at the start shows the rounding: 1, 2, 1 where all three are one module.
  peers::GrayPicture page(127 + 2 * kQuiet, kHeight + 20);
  int x = kQuiet;
  bool isBar = true;
  for (const int width :
       {1, 2, 1, 4, 3, 1, 1, 2, 4, 2, 2, 3, 1, 1, 4, 3, 3, 2, 2, 1, 1, 4, 3, 3, 4, 1, 1, 2, 1, 1,
        2, 1, 3, 1, 3, 2, 4, 2, 1, 3, 4, 2, 2, 1, 4, 3, 1, 1, 2, 4, 1, 3, 4, 3, 1, 1, 2, 1, 1}) {
    if (isBar) peers::Paste(page, peers::GrayPicture(width, kHeight, 0), x, 10);
    isBar = !isBar;
    x += width;
  }
  EXPECT_EQ(Describe(ScanPicture(page)), "EAN13 505914429007|0\n");
}

TEST(EanReaders, TellTextsAndCheckTexts) {
  // UPCA is an EAN13 with a leading 0, so 401234512345 gives none. An ISSN drops 977 and the two
  // digits behind its seven, then gets its own check digit: 2434561 sums to 122 with weights 8 to
  // 2, which leaves 1 by 11 and so makes an X. Among all types the numbers stay EAN13.
  const Reading cases[] = {
      {kZintEan, "5512345", EAN8, "EAN8 5512345|7\n"},
      {kZintUpca, "01234567890", UPCA | EAN13, "UPCA 01234567890|5\n"},
      {kZintEan, "401234512345", UPCA, ""},
      {kZintUpce, "0123456", UPCE, "UPCE 0123456|5\n"},
      {kZintUpce, "1123456", UPCE, "UPCE 1123456|2\n"},
      {kZintEan, "400781732709", UPCE | EAN8 | Supplement, ""},
      {kZintEan, "978316148410", ISBN, "ISBN 978316148410|0\n"},
      {kZintEan, "979109636707", ISBN | ISMN, "ISBN 979109636707|8\n"},
      {kZintEan, "979026000043", ISBN | ISMN, "ISMN 979026000043|8\n"},
      {kZintEan, "977037859500", ISSN, "ISSN 03785955|2\n"},
      {kZintEan, "977037859512", ISSN, "ISSN 03785955|5\n"},
      {kZintEan, "977243456100", ISSN, "ISSN 2434561X|6\n"},
      {kZintEan, "401234512345", ISBN | ISSN | ISMN, ""},
      {kZintEan, "978316148410", AllSupportedTypes, "EAN13 978316148410|0\n"},
      {kZintEan, "977037859500", AllSupportedTypes, "EAN13 977037859500|2\n"},
  };
  for (const Reading& c : cases) {
    const auto picture = peers::DrawZint({.symbology = c.zint}, c.text, 2.5);
    EXPECT_EQ(Describe(ScanPicture(picture, c.types)), c.found) << c.text;
  }
}

TEST(Supplements, ComeApartFromTheirSymbols) {
  std::mt19937 random(5);
  for (int i = 0; i < 40; ++i) {
    // No leading 0, since such a number would be read as UPCA and not as the EAN13 expected below.
    const std::string main = std::to_string(1 + random() % 9) + Digits(random, 11);
    const std::string addOn = Digits(random, i % 2 ? 5 : 2);
    const auto drawn = peers::DrawZint({.symbology = kZintEan, .height = 40}, main + "+" + addOn,
                                       2 + random() % 30 / 10.0);
    const auto picture = Wear(drawn, random);
    EXPECT_EQ(Describe(ScanPicture(picture, Supplement)), "Supplement " + addOn + "|\n");
    const DecodeResultList all = ScanPicture(picture);
    EXPECT_EQ(all.size(), 2) << main << " reads " << Describe(all);
    EXPECT_NE(Describe(all).find("EAN13 " + main), std::string::npos);
    EXPECT_NE(Describe(all).find("Supplement " + addOn), std::string::npos);
  }
}

// The rest of a page may begin right behind an add-on. Where the picture ends there, its last bar
// may be cut, which makes another digit.
TEST(Supplements, NeedLittleWhiteBehindThemButSome) {
  // With a margin of 0 zint still leaves five white modules behind the add-on, 15 pixels here.
  constexpr int kModule = 3, kWhiteBehind = 5 * kModule;
  for (const char* addOn : {"01", "55999"}) {
    const auto drawn = peers::DrawZint({.symbology = kZintEan, .height = 40},
                                       std::string("978020175284+") + addOn, kModule, 0);
    // The page is black, so its ink starts right after those 15 pixels.
    peers::GrayPicture onPage(drawn.width + 30, drawn.height, 0);
    peers::Paste(onPage, drawn, 0, 0);
    EXPECT_EQ(Describe(ScanPicture(onPage, Supplement)),
              std::string("Supplement ") + addOn + "|\n");
    // Takes off all the white and one pixel of the last bar, after which no add-on may be told.
    peers::GrayPicture cut(drawn.width - kWhiteBehind - 1, drawn.height);
    peers::Paste(cut, drawn, 0, 0);
    EXPECT_EQ(Describe(ScanPicture(cut, Supplement)), "");
  }
}

// Whoever asks for one text gets the number, however the label lies.
TEST(Supplements, AreToldAfterTheSymbolThatTheyAddTo) {
  std::mt19937 random(7);
  for (int i = 0; i < 40; ++i) {
    const std::string digits = "4" + RandomText(random, 11, std::string_view("0123456789"));
    const std::string addOn = RandomText(random, i % 2 ? 2 : 5, std::string_view("0123456789"));
    const auto symbol = peers::DrawZint({.symbology = 13}, digits + "+" + addOn, 1 + i % 4);
    // The size changes each round and the turn every fourth, so 16 rounds go through all pairs of
    // them.
    const DecodeResultList results = ScanPicture(peers::Turn(symbol, 90 * (i / 4 % 4)));
    ASSERT_EQ(results.size(), 2) << digits << " " << addOn;
    EXPECT_EQ(ToUtf8(results[0].Text()), digits);
    EXPECT_EQ(ToUtf8(results[1].Text()), addOn);
  }
}

}  // namespace
}  // namespace korvo::scanner
