/*
 * Checks the three DataBar kinds, which zint draws as symbologies 29 (omnidirectional), 30
 * (limited) and 31 (expanded). Random numbers and elements test the decoding, while other tests
 * spoil the surroundings or the scale of a symbol and often ask just for exactly one result. Low
 * symbols come from DrawLow at one pixel a module, and the tests scale them and lay them on paper
 * or beside other ink. The last test needs no picture and decodes a string of bits.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <random>

#include "scanner/linear/readers/databar_expanded_reader.h"
#include "symbology/check_characters.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

std::string RandomDigits(std::mt19937& random, int count) {
  std::string digits(count, '0');
  for (char& c : digits) c = static_cast<char>('0' + random() % 10);
  return digits;
}

std::string CheckDigit(const std::string& digits) {
  return ToUtf8(symbology::GtinCheck(FromUtf8(digits)));
}

TEST(DataBar, ReadsGtins) {
  std::mt19937 random(5);
  for (int i = 0; i < 300; ++i) {
    const bool limited = i % 3 == 0;
    std::string gtin = RandomDigits(random, 13);
    // DataBar Limited can hold only numbers that begin with 0 or 1.
    if (limited) gtin[0] = static_cast<char>('0' + random() % 2);
    auto picture = peers::DrawZint({.symbology = limited ? 30 : 29}, gtin + CheckDigit(gtin),
                                   1.5 + random() % 40 / 10.0);
    // Kinds repeat every three rounds and turns every four, so each kind is read both ways up.
    if (i % 4 > 1) picture = peers::Turn(picture, 180);
    const BarCodeReadType type = limited ? DatabarLimited : DatabarOmniDirectional;
    EXPECT_EQ(Describe(ReadPicture(picture, type)),
              std::string(NameOf(type)) + " (01)" + gtin + "|" + CheckDigit(gtin) + "\n");
  }
}

TEST(DataBar, ReadsBlurredSymbols) {
  std::mt19937 random(7);
  for (int i = 0; i < 40; ++i) {
    const std::string gtin = RandomDigits(random, 13);
    const std::string text = gtin + CheckDigit(gtin);
    const bool expanded = i % 2;
    // The expanded kind takes its data as GS1 elements with bracketed identifiers, hence input
    // mode 2; the other takes the bare number.
    const auto drawn =
        peers::DrawZint({.symbology = expanded ? 31 : 29, .inputMode = expanded ? 2 : 1},
                        expanded ? "[01]" + text : text, 2.5);
    const auto picture = peers::Blur(drawn, 1.5);
    const auto results = ReadPicture(picture, expanded ? DatabarExpanded : DatabarOmniDirectional);
    ASSERT_EQ(results.size(), 1) << text;
    // The expanded kind has the check digit within its text and an empty check text, the other
    // kind has it in the check text alone. Joined, both give the same string.
    EXPECT_EQ(ToUtf8(results[0].Text() + results[0].checkText), "(01)" + text);
  }
}

// Brackets and separators left out.
std::string Plain(const std::string& text) {
  std::string plain;
  for (const char c : text) {
    // Parentheses may also be data, as in the third set of RandomElement, so both sides of a
    // comparison have to go through here.
    if (!std::strchr("[]()\x1d", c)) plain += c;
  }
  return plain;
}

// An element of random data.
std::string RandomElement(std::mt19937& random) {
  // Digits, then capitals with a few signs, then small letters and more signs: DataBar Expanded
  // has a denser encodation for each smaller set, so mixed elements make it change between them.
  constexpr std::string_view kKinds[] = {"0123456789", "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ*,-./",
                                         "ABCabcxyz0123456789!\"%&'()*+,-./:;<=>?_"};
  // The data of these identifiers may vary in length, so one to five characters suit each of them,
  // and a separator has to end an element that another one follows.
  constexpr std::string_view kIdentifiers[] = {"10", "21", "240", "91"};
  const std::string_view kind = kKinds[random() % 3];
  std::string data(1 + random() % 5, ' ');
  for (char& c : data) c = kind[random() % kind.size()];
  return "[" + std::string(kIdentifiers[random() % 4]) + "]" + data;
}

// Whose modules are whole pixels, while those that a DataBar would need are not.
TEST(DataBar, IsNoOtherSymbol) {
  const struct {
    int zint;
    const char* text;
    double module;
  } cases[] = {{8, "P3J6NBFX3MJ6PS6BN", 2}, {34, "58455980735", 3}, {13, "722494523348", 1}};
  for (const auto& [zint, text, module] : cases) {
    const auto symbol = peers::DrawZint({.symbology = zint, .height = 20}, text, module);
    // Only DatabarLimited is asked for, so no result of the right type can hide a wrong reading.
    EXPECT_EQ(Describe(ScanPicture(symbol, DatabarLimited)), "") << text;
  }
}

// At one pixel a module it looked like another number from its wrong end.
TEST(DataBar, IsReadFromOneEndOnly) {
  const auto symbol = peers::DrawZint({.symbology = 30, .height = 60}, "1810671203069", 1);
  for (const int degrees : {0, 180}) {
    EXPECT_EQ(Describe(ScanPicture(peers::Turn(symbol, degrees))),
              "DatabarLimited (01)1810671203069|0\n");
  }
}

TEST(DataBar, IsReadInAFrameThatTouchesItsGuards) {
  const auto bars = peers::DrawZint({.symbology = 29, .height = 40}, "0571835153989", 2, 0);
  for (const int line : {1, 4}) {
    peers::GrayPicture page(bars.width + 60, bars.height + 60);
    // A black rectangle that is `line` pixels larger on each side goes down first and the bars
    // cover its middle, which leaves a frame that touches them. The margin of 0 above is needed
    // for that.
    peers::Paste(page, peers::GrayPicture(bars.width + 2 * line, bars.height + 2 * line, 0),
                 30 - line, 30 - line);
    peers::Paste(page, bars, 30, 30);
    EXPECT_EQ(Describe(ScanPicture(page)), "DatabarOmniDirectional (01)0571835153989|0\n") << line;
  }
}

// A black frame, and the grey lid of a scanner.
TEST(DataBar, IsReadTenPixelsAwayFromAFrame) {
  // In pixels: the gap is five modules wide at 2 pixels a module, and little more than three at 3.
  constexpr int kGap = 10, kFrame = 40;
  for (const double module : {2.0, 3.0}) {
    const auto symbol =
        peers::DrawZint({.symbology = 29, .height = 33}, "2001234567890", module, 0);
    for (const uint8_t grey : {0, 128}) {
      const int width = symbol.width + 2 * kGap, height = symbol.height + 2 * kGap;
      peers::GrayPicture page(width + 2 * kFrame, height + 2 * kFrame, grey);
      peers::Paste(page, peers::GrayPicture(width, height), kFrame, kFrame);
      peers::Paste(page, symbol, kFrame + kGap, kFrame + kGap);
      EXPECT_EQ(ScanPicture(page, DatabarOmniDirectional).size(), 1);
    }
  }
}

// They need no quiet zone, and a frame one module away is none of their bars. Where a program moves
// bars to whole pixels, those of one module and of two may be equally wide.
TEST(DataBar, IsReadOneModuleAwayFromAFrameWithBarsOfWholePixels) {
  constexpr int kAbove = 4, kFrame = 2;  // modules
  const struct {
    int zint, mode;
    std::string text;
  } symbols[] = {
      {29, 1, "20012345678909"}, {30, 1, "10012345678902"}, {31, 2, "[01]90012345678908[10]A1"}};
  for (const auto& [zint, mode, text] : symbols) {
    const auto bars =
        peers::DrawZint({.symbology = zint, .inputMode = mode, .height = 33}, text, 1, 0);
    // Laid out at one pixel a module: a black page, on it paper one module wider than the bars on
    // either side, then the bars. Scaling the whole afterwards moves the frame and the bars by the
    // same rounding.
    peers::GrayPicture modules(bars.width + 2 + 2 * kFrame, bars.height + 2 * (kAbove + kFrame), 0);
    peers::Paste(modules, peers::GrayPicture(bars.width + 2, bars.height + 2 * kAbove), kFrame,
                 kFrame);
    peers::Paste(modules, bars, kFrame + 1, kFrame + kAbove);
    for (const double module : {1.7, 1.8, 2.0, 2.5, 3.0}) {
      EXPECT_EQ(ScanPicture(peers::ResizeRounded(modules, module)).size(), 1)
          << text << ", " << module << " pixels a module";
    }
  }
}

// Low ones, so that nothing else than the first look reads them. `zint` is the kind.
peers::GrayPicture DrawLow(int zint, std::mt19937& random) {
  // The leading 0 makes the number fit DataBar Limited as well, so one rule serves all three
  // kinds.
  const std::string digits = "0" + RandomDigits(random, 12), gtin = digits + CheckDigit(digits);
  const bool expanded = zint == 31;
  return peers::DrawZint({.symbology = zint, .inputMode = expanded ? 2 : 1, .height = 13},
                         expanded ? "[01]" + gtin : gtin, 1, 0);
}

peers::GrayPicture OnPaper(const peers::GrayPicture& symbol) {
  peers::GrayPicture page(symbol.width + 20, symbol.height + 20);
  peers::Paste(page, symbol, 10, 10);
  return page;
}

// A symbol that fills its picture: where a program makes that smaller, the last column is as dark
// as the bar in it, however little of the bar is there.
TEST(DataBar, IsReadWhereTheLastBarIsAPixelWider) {
  std::mt19937 random(8);
  for (const double about : {1.3, 1.4, 1.5}) {
    for (const int zint : {29, 30, 31}) {
      const auto bars = DrawLow(zint, random);
      // Chosen so that the scaled width ends a tenth of a pixel into a new column. With 96 columns
      // and 1.3, 124.8 is cut to 124, and 124.1 / 96 gives a module of about 1.293 pixels.
      const double module = (std::floor(about * bars.width) + 0.1) / bars.width;
      EXPECT_EQ(ScanPicture(OnPaper(peers::Resize(bars, module))).size(), 1)
          << zint << ", " << module << " pixels a module";
    }
  }
}

TEST(DataBar, IsReadWhereModulesAreHardlyLargerThanPixels) {
  std::mt19937 random(9);
  // At 1.04 pixels a module the bars drift against the pixels by a whole one in 25 modules, so in
  // between edges fall at all parts of a pixel.
  for (const double module : {1.04, 1.07, 1.1, 1.15, 1.2}) {
    for (const int zint : {29, 30, 31}) {
      EXPECT_EQ(ScanPicture(OnPaper(peers::Resize(DrawLow(zint, random), module))).size(), 1)
          << zint << ", " << module << " pixels a module";
    }
  }
}

// Half as large, as most programs do it: each pixel takes a little of those around it, and less
// from those behind them.
peers::GrayPicture Halve(const peers::GrayPicture& picture) {
  // The cubic weights of bicubic scaling, for distances from 0 up: 1 at 0, nothing at 1 and from 2
  // on, and below zero between 1 and 2, such as -0.0625 at 1.5. That makes edges overshoot.
  const auto weightAt = [](double x) {
    return x < 1 ? (1.5 * x - 2.5) * x * x + 1 : x < 2 ? ((2.5 - 0.5 * x) * x - 4) * x + 2 : 0;
  };
  peers::GrayPicture half(picture.width / 2, picture.height / 2);
  // Slightly more than 2 for an odd width: 101 columns become 50, each 2.02 wide. Dividing
  // distances by it stretches the weights over about four columns to either side.
  const double step = static_cast<double>(picture.width) / half.width;
  for (int x = 0; x < half.width; ++x) {
    const double middle = (x + 0.5) * step;
    double weights = 0, sum = 0;
    for (int i = 0; i < picture.width; ++i) {
      const double weight = weightAt(std::abs(i + 0.5 - middle) / step);
      weights += weight;
      // Only the top row is looked at and its grey fills the whole column, so this suits nothing
      // but upright bars that reach from top to bottom.
      sum += weight * picture.At(i, 0);
    }
    // At the borders a part of the weights falls outside the picture, so the sum is divided by
    // those that were used. Weights below zero may push it out of 0 to 255, which has to be mended
    // before the cast.
    const auto grey = static_cast<uint8_t>(std::clamp(sum / weights + 0.5, 0.0, 255.0));
    for (int y = 0; y < half.height; ++y) half.At(x, y) = grey;
  }
  return half;
}

// Bars that fill a picture from top to bottom are no dust, be there paper beside them or not.
TEST(DataBar, IsReadWhereItFillsAPictureThatWasMadeSmaller) {
  std::mt19937 random(11);
  for (const int zint : {29, 30, 31}) {
    for (const int before : {0, 1, 5, 10}) {
      for (int i = 0; i < 10; ++i) {
        // Doubled here and halved by Halve, so the modules end at about one pixel again, blurred
        // on the way.
        const auto bars = peers::Resize(DrawLow(zint, random), 2);
        // With an odd number of columns each module lies elsewhere between the pixels.
        peers::GrayPicture picture(bars.width + 2 * before + i % 2, bars.height);
        peers::Paste(picture, bars, before, 0);
        EXPECT_EQ(ScanPicture(Halve(picture)).size(), 1) << zint << ", " << before << ", " << i;
      }
    }
  }
}

// It asks for no quiet zone.
TEST(DataBar, IsReadBesideALineOfDust) {
  constexpr int kModule = 4, kHeight = 14;
  std::mt19937 random(10);
  for (const int zint : {29, 30, 31}) {
    const auto symbol = peers::Resize(DrawLow(zint, random), kModule);
    // Lower than the scaled symbol, so that just a strip of 14 rows is left of it.
    peers::GrayPicture bars(symbol.width, kHeight);
    peers::Paste(bars, symbol, 0, 0);
    peers::GrayPicture page = OnPaper(bars);
    // OnPaper puts the symbol at column 10, so one column of paper, a quarter of a module, parts
    // it from the line on either side.
    for (const int x : {8, page.width - 9}) {
      for (int y = 0; y < page.height; ++y) page.At(x, y) = 100;
    }
    EXPECT_EQ(ScanPicture(page).size(), 1) << zint;
  }
}

TEST(DataBarExpanded, ReadsElementStringsOfAllLengths) {
  std::mt19937 random(6);
  for (int i = 0; i < 200; ++i) {
    const std::string gtin = RandomDigits(random, 13);
    std::string text = i % 2 ? "[01]" + gtin + CheckDigit(gtin) : RandomElement(random);
    // None to three more elements, so the symbols differ much in length; odd rounds start with a
    // GTIN.
    for (int more = i % 4; more > 0; --more) text += RandomElement(random);
    auto picture =
        peers::DrawZint({.symbology = 31, .inputMode = 2}, text, 1.5 + random() % 40 / 10.0);
    if (i % 4 > 1) picture = peers::Turn(picture, 180);
    const auto results = ReadPicture(picture, DatabarExpanded);
    ASSERT_EQ(results.size(), 1) << text;
    // The drawn text has brackets round each identifier, the result only round some, with
    // separators elsewhere, so just the characters in common are compared.
    EXPECT_EQ(Plain(ToUtf8(results[0].Text())), Plain(text));
  }
}

TEST(DataBarExpanded, ReadsTheLongestSymbol) {
  const std::string text = "91" + std::string(68, '7');
  const auto picture =
      peers::DrawZint({.symbology = 31, .inputMode = 2}, "[91]" + text.substr(2), 2);
  EXPECT_EQ(Describe(ReadPicture(picture, DatabarExpanded)), "DatabarExpanded " + text + "|\n");
}

TEST(DataBarExpanded, TellsElementsAsTheSymbolHasThem) {
  // Identifiers get parentheses where the symbol's own encoding method implies them; those in its
  // general data come as plain digits. A separator follows only an element of varying length, as
  // the price in 3932. "\035" is the separator in octal, which takes three digits at most, so
  // "\03510A" goes on with "10A".
  const struct {
    const char *data, *text;
  } cases[] = {
      {"[01]90012345678908[3103]001750", "(01)90012345678908(3103)001750"},
      {"[01]90012345678908[3202]009999", "(01)90012345678908(3202)009999"},
      {"[01]90012345678908[3203]000000", "(01)90012345678908(3203)000000"},
      {"[01]90012345678908[3103]032768", "(01)90012345678908(3103)032768"},
      {"[01]90012345678908[3922]795", "(01)90012345678908(3922)795"},
      {"[01]90012345678908[3932]0401234[10]A", "(01)90012345678908(3932)0401234\03510A"},
      {"[01]90012345678908[3201]012345[17]991231", "(01)90012345678908(3201)012345(17)991231"},
      {"[01]00012345678905[10]ABC123", "(01)0001234567890510ABC123"},
      {"[10]1[21]2", "101\035212"},
      {"[10]123", "10123"},
  };
  for (const auto& [data, text] : cases) {
    const auto picture = peers::DrawZint({.symbology = 31, .inputMode = 2}, data, 2);
    EXPECT_EQ(Describe(ReadPicture(picture, DatabarExpanded)),
              "DatabarExpanded " + std::string(text) + "|\n");
  }
}

// Behind an FNC1 among letters come digits anyway.
TEST(DataBarExpanded, SkipsLatchesThatLabelPrintersRepeat) {
  // Writes the lowest `count` bits of a value, the highest first: bits(5, 4) is 0101.
  const auto bits = [](int value, int count) {
    Text text;
    while (count-- > 0) text += value >> count & 1 ? u'1' : u'0';
    return text;
  };
  // Two digits in seven bits: 42 gives 4 * 11 + 2 + 8 = 54, or 0110110. The 8 keeps the first four
  // bits from being 0000, which is the latch to letters.
  const auto pair = [&](int digits) { return bits(digits / 10 * 11 + digits % 10 + 8, 7); };
  // Five header bits, 10 and 12 as digits, the latch to letters, an A in six bits and FNC1. After
  // that FNC1 the decoder is back at digits, so a latch of 000 changes nothing and must not be
  // taken for data.
  const Text batch = u"00000" + pair(10) + pair(12) + u"0000" + bits(u'A' - 33, 6) + u"01111";
  const Text count = pair(42) + pair(21) + pair(23);
  for (const char16_t* latch : {u"", u"000"}) {
    EXPECT_EQ(DataBarExpandedSymbology::DecodeElementString(batch + latch + count),
              u"1012A\u001D422123");
  }
}

}  // namespace
}  // namespace korvo::scanner
