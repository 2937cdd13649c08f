/*
 * Sends data through the library's own writer and reader by way of a PNG stream. Draw turns a type
 * and a text into a picture, Read scans that picture, and the table says which text must come out.
 * That text is then drawn again and must read the same, so the reader's form has to be valid input
 * for the writer. Settings, generators and texts pile up during a test and are released together
 * at its end.
 */
#include <gmock/gmock.h>

#include "tests/interface/caller.h"

// What our own writers draw comes back as it was, and what our readers tell can be drawn again.
namespace korvo {
namespace {

// The data is what the first drawing gets, and the text is both the expected reading and the data
// of the second drawing.
struct Journey {
  int type;
  const char* data;
  const char* text;  // as the readers tell it: without check digits, with identifiers
};

// Data and text differ where the symbology or the reader changes something. Interleaved 2 of 5
// codes digits in pairs, so "12345" gets a leading 0. Plain Code 39 has no small letters. EAN-14
// adds its check digit: 3 * 15 + 19 = 64 for 0401234512345, so 6. The character \x1D ends a field
// of variable length before the next one, and literals are split where a hex digit would otherwise
// join the escape.
constexpr Journey kJourneys[] = {
    {KORVO_CODABAR, "12-34", "12-34"},
    {KORVO_CODE11, "12-34", "12-34"},
    {KORVO_CODE25, "123456", "123456"},
    {KORVO_INTERLEAVED25, "12345", "012345"},
    {KORVO_CODE39, "Code 39", "CODE 39"},
    {KORVO_CODE39_EXTENDED, "Code 39", "Code 39"},
    {KORVO_CODE93, "CODE 93", "CODE 93"},
    {KORVO_CODE93_EXTENDED, "Code 93", "Code 93"},
    {KORVO_CODE128, "fix1 caf\xC3\xA9", "fix1 caf\xC3\xA9"},
    {KORVO_EAN8, "1234567", "1234567"},
    {KORVO_EAN13, "400638133393", "400638133393"},
    {KORVO_EAN128, "(10)AB(21)12", "(10)AB(21)12"},
    {KORVO_EAN14, "0401234512345", "(01)04012345123456"},
    {KORVO_SCC14, "0401234512345", "(01)04012345123456"},
    {KORVO_SSCC18, "34012345000000000", "(00)340123450000000000"},
    {KORVO_ITF14, "0401234512345", "0401234512345"},
    {KORVO_ITF6, "123456", "123456"},
    {KORVO_UPCA, "03600029145", "03600029145"},
    {KORVO_UPCE, "123456", "0123456"},
    {KORVO_POSTNET, "12345", "12345"},
    {KORVO_PLANET, "12345678901", "12345678901"},
    {KORVO_MSI, "123456", "123456"},
    {KORVO_DATA_MATRIX, "Korvo 16022", "Korvo 16022"},
    {KORVO_DATA_MATRIX,
     "\xC3\xA8"
     "10AB\xC3\xA8"
     "2112",
     "]d210AB\x1D"
     "2112"},
    {KORVO_DATA_MATRIX, "]d2(01)04012345123456(10)AB(21)12",
     "]d2010401234512345610AB\x1D"
     "2112"},
    {KORVO_QR_CODE,
     "Gr\xC3\xBC\xC3\x9F"
     "e",
     "Gr\xC3\xBC\xC3\x9F"
     "e"},
    {KORVO_QR_CODE,
     "]Q310AB\x1D"
     "2112",
     "]Q310AB\x1D"
     "2112"},
    {KORVO_QR_CODE, "]Q3(01)04012345123456(10)AB(21)12",
     "]Q3010401234512345610AB\x1D"
     "2112"},
    {KORVO_PDF417, "Korvo 417", "Korvo 417"},
    {KORVO_PDF417_MACRO, "Korvo 417", "Korvo 417"},
    {KORVO_RSS14, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS14_TRUNCATED, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS_LIMITED, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS_EXPANDED, "(01)04012345123456(10)AB(21)x",
     "(01)0401234512345610AB\x1D"
     "21x"},
    {KORVO_RSS_EXPANDED, "(10)AB(21)x",
     "10AB\x1D"
     "21x"},
    {KORVO_RSS_EXPANDED, "(01)94012345123459(3922)125(10)AB",
     "(01)94012345123459(3922)125\x1D"
     "10AB"},
    {KORVO_USPS, "01234567094987654321", "01234567094987654321"},
    {KORVO_SWISS_POST_PARCEL, "991234567890123456", "991234567890123456"},
    {KORVO_SWISS_POST_PARCEL, "RR 473 124 829 CH", "RR473124829CH"},
    {KORVO_PZN, "123456", "-123456"},  // the old form
    {KORVO_OPC, "123456789", "123456789"},
    {KORVO_DEUTSCHE_POST_IDENTCODE, "56310243031", "56310243031"},
    {KORVO_DEUTSCHE_POST_LEITCODE, "2104012345678", "2104012345678"},
    {KORVO_ROYAL_MAIL_4_STATE, "BX11LT1A", "BX11LT1A"},
    {KORVO_SINGAPORE_POST_4_STATE, "123456", "123456"},
    {KORVO_AZTEC,
     "Gr\xC3\xBC\xC3\x9F"
     "e",
     "Gr\xC3\xBC\xC3\x9F"
     "e"},
};

class ThereAndBack : public testing::Test {
 protected:
  // Neither Draw nor Read frees anything, so this has to.
  ~ThereAndBack() override { Korvo_FreeAllAllocated(); }

  KorvoHandle Draw(int type, const std::string& data, bool hasBorder) {
    const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error_);
    BarcodeSettings_set_Type(settings, type, error_);
    BarcodeSettings_set_Data(settings, data.c_str(), error_);
    BarcodeSettings_set_HasBorder(settings, hasBorder, error_);
    BarcodeSettings_set_WideNarrowRatio(settings, wideNarrowRatio_, error_);
    const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error_);
    const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, error_);
    // This call does not take error_, so after a failed drawing its message is still there for the
    // test to look at.
    return Korvo_CreateStream(reinterpret_cast<const uint8_t*>(png.data[0]), png.count);
  }

  std::vector<std::string> Read(int type, KorvoHandle image) {
    // These two are scanned for without naming a type. The single text expected from them then
    // also means that no other reader finds something in the same picture.
    const bool isFoundAlone = type != KORVO_EAN128 && type != KORVO_SINGAPORE_POST_4_STATE;
    const IntPtrArray texts = isFoundAlone ? BarcodeScanner_ScanSBI(image, type, 0, error_)
                                           : BarcodeScanner_ScanS(image, error_);
    const auto* first = reinterpret_cast<const char* const*>(texts.data[0]);
    // Copies the texts into strings, so the result does not depend on the library's memory.
    return {first, first + texts.count};
  }

  float wideNarrowRatio_ = 3;
  Error error_;
};

// Plain, then in a border and from the text that was read.
TEST_F(ThereAndBack, EveryTypeReadsWhatItDrawsAndDrawsWhatItReads) {
  for (const Journey& journey : kJourneys) {
    EXPECT_THAT(Read(journey.type, Draw(journey.type, journey.data, false)),
                testing::ElementsAre(journey.text))
        << journey.type;
    // For UPC-E, "123456" was read as "0123456": drawn from those seven digits, it must give them
    // again and not gain another 0.
    EXPECT_THAT(Read(journey.type, Draw(journey.type, journey.text, true)),
                testing::ElementsAre(journey.text))
        << journey.type;
    ASSERT_EQ(error_.Text(), "none") << journey.type;
  }
}

// Some printers need them.
TEST_F(ThereAndBack, ReadsTheWidestBarsThatItDraws) {
  for (const int type :
       {KORVO_CODABAR, KORVO_CODE11, KORVO_CODE25, KORVO_INTERLEAVED25, KORVO_CODE39, KORVO_ITF14,
        KORVO_ITF6, KORVO_OPC, KORVO_DEUTSCHE_POST_LEITCODE}) {
    // Set anew for each type, because the round before left 5.4 behind.
    wideNarrowRatio_ = 3;
    // The types treat "123456" differently, so the reading at the usual ratio is the measure, not
    // a fixed text.
    const auto usual = Read(type, Draw(type, "123456", false));
    wideNarrowRatio_ = 5.4f;
    EXPECT_EQ(Read(type, Draw(type, "123456", false)), usual) << type;
    // Without this, two empty results would count as equal.
    EXPECT_EQ(usual.size(), 1u) << type;
  }
}

// Seven digits may also be an old number with its check digit: another medicine.
TEST_F(ThereAndBack, DrawsNoPznFromATextWithoutItsCheckDigit) {
  // The last 9 is the check digit: 2*1 + 7*2 + 5*3 + 8*4 + 0*5 + 8*6 + 9*7 = 174, which leaves 9
  // when divided by 11. The reader drops it.
  EXPECT_THAT(Read(KORVO_PZN, Draw(KORVO_PZN, "27580899", false)),
              testing::ElementsAre("-2758089"));
  // As an old number, 275808 has the weights 2 to 7: the sum is 141, which again leaves 9, the
  // seventh digit. Both meanings fit, so the writer must refuse.
  Draw(KORVO_PZN, "-2758089", false);
  EXPECT_THAT(error_.Text(), testing::HasSubstr("old number"));
}

}  // namespace
}  // namespace korvo
