/*
 * Draws barcodes with zint, scans the pictures and compares the type and text that come back. The
 * tables of Reading go through ExpectReadings, which gives each case its own set of allowed types,
 * so the same bars may be told as different types. The last test draws nothing and hands strings
 * straight to Gs1ElementParser.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "scanner/coding/gs1_element_parser.h"
#include "symbology/function_characters.h"
#include "tests/support/read_picture.h"
#include "tests/support/zint_peer.h"

// What Code 128 symbols are read as, by their texts.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr int kZintCode128 = 20, kZintGs1 = 16, kZintGtin = 72, kZintContainer = 75;
constexpr int kGs1Mode = 2;

struct Reading {
  int zint;
  const char* text;
  BarCodeReadType types;
  const char* found;
};

// Compares what stands before the first "|", so a second result would go unnoticed. Without any
// result the string has no "|" and stays empty, which is what a `found` of "" expects.
void ExpectReadings(std::span<const Reading> cases) {
  for (const Reading& c : cases) {
    const int mode = c.zint == kZintGs1 ? kGs1Mode : 1;
    const auto picture = peers::DrawZint({.symbology = c.zint, .inputMode = mode}, c.text, 2);
    const std::string found = Describe(ScanPicture(picture, c.types));
    // The check text follows.
    EXPECT_EQ(found.substr(0, found.find('|')), c.found) << c.text;
  }
}

// As office programs do with pictures of barcodes.
TEST(Code128, IsReadWhereThePictureLacksAPartOfAnOutermostBar) {
  constexpr int kMissing = 5;  // pixels of eight
  const auto whole = peers::DrawZint({.symbology = kZintCode128}, "93955927A", 4);
  const auto isInk = [&](int x) { return whole.At(x, whole.height / 2) == 0; };
  // The outermost bars of Code 128 are two modules wide, here 2 * 4 = 8 pixels, so 3 are left
  // after the cut, less than one module. The loops below have no bounds and need ink in the middle
  // row.
  int left = 0, right = whole.width - 1;
  while (!isInk(left)) ++left;
  while (!isInk(right)) --right;
  for (const int first : {left, right + 1 - kMissing}) {
    auto cut = whole;
    for (int y = 0; y < cut.height; ++y) std::fill_n(&cut.At(first, y), kMissing, 255);
    const std::string found = Describe(ScanPicture(cut));
    EXPECT_EQ(found.substr(0, found.find('|')), "Code128 93955927A") << first;
  }
}

TEST(Gs1Code128, IsToldByItsElements) {
  constexpr auto kAll = AllSupportedTypes;
  // Zint adds the check digit: 0401234512345 becomes 04012345123456. The same bars are EAN14 or
  // SCC14 by the types asked for; EAN14 wins over SCC14 alone, but not among all types. Digits
  // that look like elements stay Code128 without a leading FNC1.
  const Reading cases[] = {
      {kZintGs1, "[01]04012345123456[10]fix1[21]7", GS1Code128,
       "GS1Code128 (01)04012345123456(10)fix1(21)7"},
      {kZintGs1, "[01]04012345123456[10]fix1[21]7", kAll,
       "GS1Code128 (01)04012345123456(10)fix1(21)7"},
      {kZintGs1, "[3103]001750[15]991231", kAll, "GS1Code128 (3103)001750(15)991231"},
      {kZintGtin, "0401234512345", EAN14, "EAN14 (01)04012345123456"},
      {kZintGtin, "0401234512345", EAN14 | SCC14, "EAN14 (01)04012345123456"},
      {kZintGtin, "0401234512345", SCC14, "SCC14 (01)04012345123456"},
      {kZintGtin, "0401234512345", kAll, "SCC14 (01)04012345123456"},
      {kZintContainer, "34012345123456789", SSCC18, "SSCC18 (00)340123451234567895"},
      {kZintContainer, "34012345123456789", kAll, "SSCC18 (00)340123451234567895"},
      {kZintGs1, "[01]04012345123456", Code128, "Code128 ]C10104012345123456"},
      {kZintCode128, "fix 1", GS1Code128, "Code128 fix 1"},
      {kZintCode128, "0104012345123456", kAll, "Code128 0104012345123456"},
  };
  ExpectReadings(cases);
}

TEST(ParcelNumbers, AreToldByTheirLayout) {
  // A layout that does not fit falls back to Code128, but a wrong postal check digit gives
  // nothing. For 47312482 the weights 8 6 4 2 3 5 9 7 sum to 200, which leaves 2 by 11, so the
  // digit is 11 - 2 = 9 and not 8.
  const Reading cases[] = {
      {kZintCode128, "991234567890123456", SwissPostParcel, "SwissPostParcel 991234567890123456"},
      {kZintCode128, "981234567890123456", SwissPostParcel, "Code128 981234567890123456"},
      {kZintCode128, "RM473124829CH", AllSupportedTypes, "SwissPostParcel RM473124829CH"},
      {kZintCode128, "RM473124828CH", SwissPostParcel, ""},
      {kZintCode128, "ABC12345A1B12345670100013X300", AustralianPosteParcel,
       "Code128 ABC12345A1B12345670100013X300"},
      {kZintCode128, "ABC12345A1B1234567010001X3000", AustralianPosteParcel,
       "AustralianPosteParcel ABC12345A1B1234567010001X3000"},
      {kZintCode128, "ABC12345a1B1234567010001X3000", AustralianPosteParcel,
       "Code128 ABC12345a1B1234567010001X3000"},
      {kZintCode128, "ABC12345A1B1234567010001X3000", AllSupportedTypes,
       "AustralianPosteParcel ABC12345A1B1234567010001X3000"},
      {kZintCode128, "12345678901234567890123456789", AllSupportedTypes,
       "Code128 12345678901234567890123456789"},
      {kZintCode128, "12345678901234567890123456789", AustralianPosteParcel,
       "AustralianPosteParcel 12345678901234567890123456789"},
  };
  ExpectReadings(cases);
}

TEST(Gs1ElementParser, TellsWhatIsNoGs1Data) {
  const Text fnc1(1, symbology::kFnc1);
  // `text` and `isGs1` are judged apart: a trailing FNC1 or a rest without a known identifier
  // still gives brackets, yet no GS1 data. Where no element can be told, the text stays as it
  // came, FNC1 included.
  const struct {
    Text data, text;
    bool isGs1;
  } cases[] = {
      {fnc1 + u"10A" + fnc1 + u"1525123021x", u"(10)A(15)251230(21)x", true},
      {fnc1 + u"15251230" + fnc1 + u"21x", u"(15)251230(21)x", true},
      {u"10A", u"10A", false},
      {fnc1 + u"10A" + fnc1, u"(10)A", false},
      {fnc1 + u"1525123005x", u"(15)25123005x", false},
      {fnc1 + u"152512", fnc1 + u"152512", false},
      {fnc1 + u"1525" + fnc1 + u"1230", fnc1 + u"1525" + fnc1 + u"1230", false},
      {u"", u"", false},
  };
  for (const auto& [data, text, isGs1] : cases) {
    const Gs1Text parsed = Gs1ElementParser::Parse(data);
    EXPECT_EQ(parsed.text, text);
    EXPECT_EQ(parsed.isGs1, isGs1) << ToUtf8(data);
  }
}

}  // namespace
}  // namespace korvo::scanner
