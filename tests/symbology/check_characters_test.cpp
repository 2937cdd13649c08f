/*
 * Compares computed check characters with fixed expected ones, type by type, and tests which
 * exception bad input raises. Both tests go through CheckOf, which passes type and text on to the
 * factory.
 */
#include "symbology/check_characters.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

using S = SymbologyType;

Text CheckOf(S type, TextView text) { return CheckSumFactory::ComputeCheckText(type, text); }

// For EAN13 the digits weigh 1 and 3 in turn: 17 + 3 * 22 = 83, and 7 is missing to 90. Extended
// Code 39 counts the pairs, so abc is summed as +A+B+C: 156 mod 43 = 27, which is R. An empty
// result means no check character, as for Codabar or a VIN of 16 characters instead of 17.
TEST(CheckCharacters, AgreeWithPublishedNumbers) {
  const struct {
    S type;
    TextView text;
    TextView check;
  } cases[] = {
      {S::EAN13, u"590123412345", u"7"},
      {S::UPCA, u"03600029145", u"2"},
      {S::Code11, u"123-45", u"5"},
      {S::Code39Standard, u"CODE39", u"W"},
      {S::Code39Standard, u"  ", u"X"},
      {S::Code39Extended, u"abc", u"R"},
      {S::Code93Standard, u"TEST93", u"+6"},
      {S::Standard2of5, u"1234567", u"0"},
      {S::MSI, u"1234567", u"4"},
      {S::DeutschePostIdentcode, u"56310243031", u"3"},
      {S::DeutschePostLeitcode, u"2134807501640", u"1"},
      {S::PZN, u"2758089", u"9"},
      {S::PZN, u"123456", u"2"},  // the old form
      {S::VIN, u"1M8GDM9AXKP042788", u"X"},
      {S::VIN, u"1M8GDM9AKP042788", u""},
      {S::SwissPostParcel, u"47312482", u"9"},
      {S::RM4SCC, u"BX11LT1A", u"I"},
      {S::EAN13, u"", u""},
      {S::Codabar, u"12", u""},
      {S::Postnet, u"12345", u"5"},
      {S::OPC, u"123456789", u"7"},
  };
  for (const auto& c : cases) EXPECT_EQ(CheckOf(c.type, c.text), c.check) << ToUtf8(c.text);
}

// Wrong input does not always give an empty text: seven digits throw for SwissPostParcel, where
// the eight above give a check digit.
TEST(CheckCharacters, RefuseWhatCannotBeChecked) {
  EXPECT_THROW(CheckOf(S::EAN13, u"12a"), FormatException);
  EXPECT_THROW(CheckOf(S::SwissPostParcel, u"1234567"), IndexOutOfRangeException);
  EXPECT_THROW(CheckOf(S::Code93Extended, u"A(x)B"), BarcodeException);
}

}  // namespace
}  // namespace korvo::symbology
