/*
 * Puts the QR encoder before three judges: the zxing reader, the zint encoder and a second count
 * of the mask penalty kept here. Pattern leads text through the renderer to rows of characters,
 * VersionOf takes the size from the first row, and ReadBytes draws the rows and reads them back.
 * Tests that need a certain mask go below the renderer and call the steps of QrEncoderCore
 * themselves. The random generators have fixed seeds, so that a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "common/errors.h"
#include "generator/matrix/qr_encoder.h"
#include "generator/renderer_factory.h"
#include "symbology/qr_tables.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

// PrepareEncoding has to come before GetPattern. Exceptions pass through to the caller, which the
// tests of refused input rely on.
std::string Pattern(const Text& text, QRCodeECL level, QRCodeDataMode mode = QRCodeDataMode::Auto) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = SymbologyType::QR;
  settings.qrCodeEcl = level;
  settings.qrCodeDataMode = mode;
  settings.SetData(text);
  const auto renderer = SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  return renderer->GetPattern();
}

// A symbol is 17 + 4 * version modules wide, with one character for each, so a first row of 21
// characters means version 1.
int VersionOf(const std::string& pattern) {
  return (static_cast<int>(pattern.find('\n')) - 17) / 4;
}

// Empty unless exactly one symbol is read, so a failed reading shows up as a mismatch with the
// expected bytes.
std::vector<uint8_t> ReadBytes(const std::string& pattern) {
  const auto readings = peers::ReadZxing(DrawPattern(pattern, 3, 3), "QRCode");
  return readings.size() == 1 ? readings[0].bytes : std::vector<uint8_t>();
}

TEST(QrCode, EveryVersionAndLevelReadsWhenFull) {
  std::mt19937 random(7);
  for (int version = 1; version <= 40; ++version) {
    for (int level = 0; level <= 3; ++level) {
      // Four bits go to the mode. With 19 data codewords 148 bits remain: less a count of 10 bits
      // they hold 138 * 3 / 10 = 41 digits, less 9 bits 25 capitals, and less 8 bits 17 bytes.
      const int bits = 8 * symbology::QrBlockTable::Get(version, level).DataCodewords() - 4;
      // The count field grows at versions 10 and 27, by 2 bits a step for digits and capitals, but
      // for bytes just once, from 8 to 16.
      const int widths = version < 10 ? 0 : version < 27 ? 1 : 2;
      const int digits = (bits - 10 - 2 * widths) * 3 / 10;
      const int capitals = (bits - 9 - 2 * widths) * 2 / 11;
      const int bytes = (bits - (widths == 0 ? 8 : 16)) / 8;
      const Text texts[] = {RandomText(random, digits, u'0', u'9'),
                            RandomText(random, capitals, symbology::QrVersionTable::kAlphanumeric),
                            RandomText(random, bytes, u'\0', u'\u00FF')};
      const Text& text = texts[(version + level) % 3];
      const std::string pattern = Pattern(text, static_cast<QRCodeECL>(level));
      ASSERT_EQ(VersionOf(pattern), version) << text.size() << " characters, level " << level;
      ASSERT_EQ(ReadBytes(pattern), ExpectedBytes(text)) << "version " << version << ", " << level;
    }
  }
}

// As readers tell them, or typed in brackets. In the second, a percent sign would part the
// elements.
TEST(QrCode, DrawsGs1DataAgain) {
  // Version 40 at level L has 23648 bits. 4295 capitals take 23623, mode and count 17 and the GS1
  // mark 4, which makes 23644; one capital more would need 23649.
  const Text longest = Text(4295, u'A');
  for (const Text& text :
       {Text(u"0104012345123456"), Text(u"10A%B"), Text(u"10AB\u001D21x"), longest}) {
    const auto readings =
        peers::ReadZxing(DrawPattern(Pattern(u"]Q3" + text, QRCodeECL::L), 3, 3), "QRCode");
    ASSERT_EQ(readings.size(), 1u) << ToUtf8(text);
    EXPECT_EQ(readings[0].identifier, "]Q3");
    EXPECT_EQ(Text(readings[0].bytes.begin(), readings[0].bytes.end()), text);
  }
  // Spaces around the brackets and the line break at the end are dropped. Element 10 has no fixed
  // length, so a separator must part it from 21.
  EXPECT_EQ(Pattern(u"]Q3(10)AB (21) x\r\n", QRCodeECL::L),
            Pattern(u"]Q310AB\u001D21x", QRCodeECL::L));
  EXPECT_THROW(Pattern(u"]Q3(01)123", QRCodeECL::L), BarcodeException);
  EXPECT_THROW(Pattern(u"]Q3" + longest + u"A", QRCodeECL::L), InvalidCodeException);
}

// A reader corrects a few wrong modules without a word; zint's grids show them.
TEST(QrCode, EqualsZintModuleForModule) {
  std::mt19937 random(10);
  for (int version = 1; version <= 40; ++version) {
    for (int mask = 0; mask < 8; ++mask) {
      const int level = (version + mask) % 4;
      const auto ecl = static_cast<QRCodeECL>(level);
      // Lower-case letters fit neither numeric nor alphanumeric mode, so zint has to use bytes as
      // well.
      const Text text = RandomText(random, 3 + random() % (8 * version), u'a', u'z');
      const auto mode = QRCodeDataMode::Byte;
      if (QrEncoderCore::ChooseVersion(mode, text.size(), ecl) > version) continue;
      const auto data = QrEncoderCore::BuildBitStream(mode, version, ecl, text);
      const auto modules = QrEncoderCore::PlaceSymbol(QrEncoderCore::Interleave(data, version, ecl),
                                                      ecl, version, mask);
      // zint counts levels from 1 and takes the mask, also counted from 1, in the bits from 8
      // upwards: mask 0 is passed as 256.
      const auto expected = peers::ZintModules(
          {.symbology = 58, .option1 = level + 1, .option2 = version, .option3 = (mask + 1) << 8},
          ToUtf8(text));
      for (size_t row = 0; row < modules.size(); ++row) {
        for (size_t column = 0; column < modules.size(); ++column) {
          ASSERT_EQ(modules[row][column], expected[row][column])
              << version << ", mask " << mask << ", row " << row << ", column " << column;
        }
      }
    }
  }
}

TEST(QrCode, TextsOfAllLanguagesRead) {
  std::mt19937 random(8);
  for (int i = 0; i < 20; ++i) {
    for (const Text& text : TextsOfAllKinds(random, 1 + random() % 100)) {
      const auto level = static_cast<QRCodeECL>(random() % 4);
      ASSERT_EQ(ReadBytes(Pattern(text, level)), ExpectedBytes(text)) << ToUtf8(text);
    }
  }
}

TEST(QrCode, TakesTheSmallestVersionAndASuitableMode) {
  constexpr auto kAuto = QRCodeDataMode::Auto, kNumeric = QRCodeDataMode::Numeric,
                 kAlphaNumber = QRCodeDataMode::AlphaNumber, kByte = QRCodeDataMode::Byte;
  // The first lengths stand in pairs around a limit, the last that fits and the first that does
  // not. 7089 digits fill version 40 to the last bit: 4 + 14 + 2363 * 10 = 23648.
  const struct {
    Text text;
    QRCodeECL level;
    QRCodeDataMode mode;
    int version;
  } cases[] = {
      {Text(41, u'1'), QRCodeECL::L, kAuto, 1},
      {Text(42, u'1'), QRCodeECL::L, kAuto, 2},
      {Text(34, u'1'), QRCodeECL::M, kAuto, 1},
      {Text(35, u'1'), QRCodeECL::M, kAuto, 2},
      {Text(25, u'A'), QRCodeECL::L, kAuto, 1},
      {Text(26, u'A'), QRCodeECL::L, kAuto, 2},
      {Text(17, u'a'), QRCodeECL::L, kAuto, 1},
      {Text(18, u'a'), QRCodeECL::L, kAuto, 2},
      {Text(25, u'1'), QRCodeECL::L, kAlphaNumber, 1},
      {Text(26, u'1'), QRCodeECL::L, kAlphaNumber, 2},
      {Text(18, u'1'), QRCodeECL::L, kByte, 2},
      {Text(25, u'A'), QRCodeECL::L, kNumeric, 1},           // not digits: as if Auto
      {Text(17, u'a'), QRCodeECL::L, kAlphaNumber, 1},       // nor capitals
      {Text(41, u'1'), QRCodeECL::L, QRCodeDataMode{3}, 1},  // no mode at all
      {Text(2953, u'a'), QRCodeECL::L, kAuto, 40},
      {Text(1273, u'a'), QRCodeECL::H, kAuto, 40},
      {Text(7089, u'1'), QRCodeECL::L, kAuto, 40},
  };
  for (const auto& c : cases) {
    const std::string pattern = Pattern(c.text, c.level, c.mode);
    EXPECT_EQ(VersionOf(pattern), c.version)
        << c.text.size() << " x " << ToUtf8(c.text.substr(0, 1));
    EXPECT_EQ(ReadBytes(pattern), ExpectedBytes(c.text));
  }
}

TEST(QrCode, RefusesWhatDoesNotFit) {
  EXPECT_THROW(Pattern(Text(2954, u'a'), QRCodeECL::L), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(7090, u'1'), QRCodeECL::L), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(1853, u'A'), QRCodeECL::H), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(1'000'000, u'a'), QRCodeECL::L), InvalidCodeException);
  EXPECT_THROW(Pattern(u"1", QRCodeECL{4}), BarcodeException);
  EXPECT_THROW(Pattern(u"1", QRCodeECL{-1}), BarcodeException);
}

// The rules of clause 7.8.3.1, module by module.
int Penalty(const symbology::QrMatrix& modules) {
  const int size = static_cast<int>(modules.size());
  int score = 0, dark = 0;
  for (const bool upright : {false, true}) {
    const auto at = [&](int line, int i) { return upright ? modules[i][line] : modules[line][i]; };
    for (int line = 0; line < size; ++line) {
      std::string row;
      for (int i = 0; i < size; ++i) row += at(line, i) ? '1' : '0';
      for (int i = 0, end; i < size; i = end) {
        for (end = i; end < size && row[end] == row[i];) ++end;
        // A run of 5 costs 3 and each further module 1, so 7 alike cost 5.
        if (end - i >= 5) score += end - i - 2;
      }
      for (int i = 0; i + 7 <= size; ++i) {
        if (row.compare(i, 7, "1011101") != 0) continue;
        // Light modules on one side are enough, and on both sides they still cost 40 once. They
        // have to lie within the symbol; the margin does not count.
        const bool light = (i >= 4 && row.compare(i - 4, 4, "0000") == 0) ||
                           (i + 11 <= size && row.compare(i + 7, 4, "0000") == 0);
        if (light) score += 40;
      }
    }
  }
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      // Counted before the last row and column are passed over, as these have dark modules but
      // begin no block.
      dark += modules[y][x];
      if (x + 1 == size || y + 1 == size) continue;
      const int sum = modules[y][x] + modules[y][x + 1] + modules[y + 1][x] + modules[y + 1][x + 1];
      // The sum is 0 or 4 when the four modules are alike. Blocks may overlap, so a square of 3 x
      // 3 costs 4 * 3 = 12.
      if (sum % 4 == 0) score += 3;
    }
  }
  // Each full 5 percent away from half costs 10: with 57 percent dark, 7 / 5 is cut to 1.
  return score + 10 * static_cast<int>(std::abs(100.0 * dark / (size * size) - 50) / 5);
}

TEST(QrCode, TakesTheMaskOfTheLowestPenalty) {
  std::mt19937 random(9);
  // Version 1 has no alignment patterns, and from version 7 on the symbol also carries its version
  // number.
  for (const int version : {1, 2, 6, 7, 19, 40}) {
    std::vector<uint16_t> codewords(symbology::QrBlockTable::TotalCodewords(version));
    for (uint16_t& codeword : codewords) codeword = static_cast<uint16_t>(random() % 256);
    int best = 0, lowest = std::numeric_limits<int>::max();
    for (int mask = 0; mask < 8; ++mask) {
      const int penalty =
          Penalty(QrEncoderCore::PlaceSymbol(codewords, QRCodeECL::Q, version, mask));
      // Of equal penalties the lowest mask stays, and ChooseMask has to settle ties the same way.
      if (penalty >= lowest) continue;
      lowest = penalty;
      best = mask;
    }
    EXPECT_EQ(QrEncoderCore::ChooseMask(codewords, QRCodeECL::Q, version), best) << version;
  }
}

}  // namespace
}  // namespace korvo::generator
