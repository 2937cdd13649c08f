#include "symbology/check_characters.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

using S = SymbologyType;

std::optional<Text> CheckOf(S type, TextView text) {
  const auto calculator = CheckSumFactory::CreateForSymbology(type, text);
  return calculator ? calculator->ComputeCheckText() : std::nullopt;
}

TEST(CheckCharacters, AgreeWithPublishedNumbers) {
  const struct {
    S type;
    TextView text;
    std::optional<Text> check;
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
      {S::VIN, u"1M8GDM9AKP042788", std::nullopt},
      {S::SwissPostParcel, u"47312482", u"9"},
      {S::RM4SCC, u"BX11LT1A", u"I"},
      {S::EAN13, u"   ", std::nullopt},
      {S::EAN13, u"", std::nullopt},
  };
  for (const auto& c : cases) EXPECT_EQ(CheckOf(c.type, c.text), c.check) << ToUtf8(c.text);
}

TEST(CheckCharacters, RefuseWhatCannotBeChecked) {
  EXPECT_THROW(CheckOf(S::EAN13, u"12a"), FormatException);
  EXPECT_THROW(CheckOf(S::SwissPostParcel, u"1234567"), IndexOutOfRangeException);
  EXPECT_THROW(CheckOf(S::Code93Extended, u"A(x)B"), BarcodeException);
  EXPECT_THROW(CheckOf(S::Codabar, u"12"), BarcodeException);
  EXPECT_THROW(CheckSumFactory::CreateForReadType(BarCodeReadType::ITF6, u"12"), BarcodeException);
  EXPECT_FALSE(CheckSumFactory::CreateForSymbologyIfApplicable(S::Codabar, u"12"));
  EXPECT_FALSE(CheckSumFactory::CreateForReadTypeIfApplicable(BarCodeReadType::ITF6, u"12"));
}

}  // namespace
}  // namespace korvo::symbology
