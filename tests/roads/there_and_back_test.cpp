#include <gmock/gmock.h>

#include "tests/interface/caller.h"

// What our own writers draw comes back as it was, for every type that can be read.
namespace korvo {
namespace {

struct Journey {
  int type;
  const char* data;
  const char* text;  // as the readers tell it: without check digits, with identifiers
};

constexpr Journey kJourneys[] = {
    {KORVO_CODABAR, "12-34", "12-34"},
    {KORVO_CODE11, "12-34", "12-34"},
    {KORVO_CODE25, "123456", "123456"},
    {KORVO_INTERLEAVED25, "123456789012", "123456789012"},
    {KORVO_CODE39, "CODE 39", "CODE 39"},
    {KORVO_CODE39_EXTENDED, "Code 39", "Code 39"},
    {KORVO_CODE93, "CODE 93", "CODE 93"},
    {KORVO_CODE93_EXTENDED, "Code 93", "Code 93"},
    {KORVO_CODE128, "fix1 caf\xC3\xA9", "fix1 caf\xC3\xA9"},
    {KORVO_EAN8, "1234567", "1234567"},
    {KORVO_EAN13, "400638133393", "400638133393"},
    {KORVO_EAN14, "0401234512345", "(01)04012345123456"},
    {KORVO_SCC14, "0401234512345", "(01)04012345123456"},
    {KORVO_SSCC18, "34012345000000000", "(00)340123450000000000"},
    {KORVO_ITF14, "0401234512345", "0401234512345"},
    {KORVO_ITF6, "123456", "123456"},
    {KORVO_UPCA, "03600029145", "03600029145"},
    {KORVO_POSTNET, "12345", "12345"},
    {KORVO_PLANET, "12345678901", "12345678901"},
    {KORVO_MSI, "123456", "123456"},
    {KORVO_QR_CODE,
     "Gr\xC3\xBC\xC3\x9F"
     "e",
     "Gr\xC3\xBC\xC3\x9F"
     "e"},
    {KORVO_PDF417, "Korvo 417", "Korvo 417"},
    {KORVO_PDF417_MACRO, "Korvo 417", "Korvo 417"},
    {KORVO_RSS14, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS14_TRUNCATED, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS_LIMITED, "0401234512345", "(01)0401234512345"},
    {KORVO_RSS_EXPANDED, "(01)04012345123456", "(01)04012345123456"},
    {KORVO_USPS, "01234567094987654321", "01234567094987654321"},
    {KORVO_SWISS_POST_PARCEL, "991234567890123456", "991234567890123456"},
    {KORVO_OPC, "123456789", "123456789"},
    {KORVO_DEUTSCHE_POST_IDENTCODE, "56310243031", "56310243031"},
    {KORVO_DEUTSCHE_POST_LEITCODE, "2104012345678", "2104012345678"},
    {KORVO_ROYAL_MAIL_4_STATE, "BX11LT1A", "BX11LT1A"},
};

// Plain, then in a border.
TEST(ThereAndBack, EveryTypeReadsWhatItDraws) {
  for (size_t i = 0; i < 2 * std::size(kJourneys); ++i) {
    const Journey& journey = kJourneys[i / 2];
    Error error;
    const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
    BarcodeSettings_set_Type(settings, journey.type, error);
    BarcodeSettings_set_Data(settings, journey.data, error);
    BarcodeSettings_set_HasBorder(settings, static_cast<uint8_t>(i % 2), error);
    const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error);
    const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, error);
    const auto* bytes = reinterpret_cast<const uint8_t*>(png.data[0]);
    const KorvoHandle image = Korvo_CreateStream(bytes, png.count);
    const IntPtrArray texts = BarcodeScanner_ScanSBI(image, journey.type, 0, error);
    EXPECT_EQ(error.Text(), "none") << journey.type;
    const auto* first = reinterpret_cast<const char* const*>(texts.data[0]);
    EXPECT_THAT(std::vector<std::string>(first, first + texts.count),
                testing::ElementsAre(journey.text))
        << journey.type;
  }
  Korvo_FreeAllAllocated();
}

}  // namespace
}  // namespace korvo
