/*
 * Drives the barcode generator through its handle interface, as a caller would, and checks the
 * pictures with zxing-cpp or by their bytes. Each test starts with new settings and a generator
 * bound to them, changes the settings and then draws, so a change made after the generator was
 * created must still reach the picture. Failures show as a count of 0 or a handle of 0, with the
 * reason in error_.
 */
#include <gmock/gmock.h>

#include "tests/interface/caller.h"
#include "tests/support/rendered_picture.h"
#include "tests/support/zxing_peer.h"

// From a caller's settings to a picture that somebody else's reader understands.
namespace korvo {
namespace {

// Copies the bytes and then frees the caller's buffer, so an array can be taken only once.
std::vector<uint8_t> Taken(const IntPtrArray& array) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(array.data[0]);
  std::vector<uint8_t> copy(bytes, bytes + array.count);
  Korvo_FreeHGlobal(reinterpret_cast<void*>(array.data[0]));
  return copy;
}

// What zxing-cpp reads.
std::string Read(const peers::GrayPicture& picture) {
  const auto readings = peers::ReadZxing(picture);
  // Anything but exactly one symbol gives a count such as "0 symbols", which then appears in the
  // message of the failed comparison.
  return readings.size() == 1 ? readings[0].text : std::to_string(readings.size()) + " symbols";
}

class Drawing : public testing::Test {
 protected:
  // Must stay above generator_: members are initialised in the order of their declaration, and the
  // generator needs this handle.
  KorvoHandle settings_ = BarcodeSettings_CreateBarcodeSettings(nullptr);
  KorvoHandle generator_ = BarCodeGenerator_CreateBarCodeGeneratorS(settings_, nullptr);
  Error error_;
};

TEST_F(Drawing, FollowsTheSettingsFromPictureToPicture) {
  // The literal is split because a hex escape takes in every hex digit that follows, and the "e"
  // is one.
  for (const char* text : {"Gr\xC3\xBC\xC3\x9F"
                           "e 2027",
                           "PARCEL-0042"}) {
    BarcodeSettings_set_Data(settings_, text, error_);
    const auto png = Taken(BarCodeGenerator_GenerateImageBytes(generator_, error_));
    EXPECT_EQ(error_.Text(), "none");
    EXPECT_EQ(std::string(png.begin(), png.begin() + 8), "\x89PNG\r\n\x1A\n");
    EXPECT_EQ(Read(generator::DecodePng(png)), text);
  }
}

TEST_F(Drawing, ForgetsALogoThatWasTakenAway) {
  BarcodeSettings_set_Type(settings_, KORVO_QR_CODE, error_);
  BarcodeSettings_set_Data(settings_, "12345", error_);
  const auto plain = Taken(BarCodeGenerator_GenerateImageBytes(generator_, error_));
  // The plain symbol serves as its own logo, which saves the test an image file.
  const KorvoHandle logo = Korvo_CreateStream(plain.data(), static_cast<int32_t>(plain.size()));
  BarcodeSettings_SetQRCodeLogoImageI(settings_, logo, error_);
  EXPECT_NE(Taken(BarCodeGenerator_GenerateImageBytes(generator_, error_)), plain);
  Korvo_SetIntPtr(settings_, "QRCodeLogoImage", 0);
  // Equal byte for byte, so removing the logo leaves no trace in later pictures.
  EXPECT_EQ(Taken(BarCodeGenerator_GenerateImageBytes(generator_, error_)), plain);
  EXPECT_EQ(error_.Text(), "none");
}

TEST_F(Drawing, IsReachedByName) {
  BarcodeSettings_set_Data(settings_, "12345", error_);
  const KorvoHandle png = Korvo_GetIntPtr(generator_, "GenerateImageBytes", "");
  EXPECT_GT(Korvo_GetIntValue(png, "Length", ""), 100);
  // The argument is written as type and value in one string. 0x89 is the first byte of every PNG
  // file.
  EXPECT_EQ(Korvo_GetIntValue(png, "Get", "int : 0"), 0x89);
}

TEST_F(Drawing, GivesBarePixelsOfTheAskedSize) {
  BarcodeSettings_set_Data(settings_, "PARCEL-0042", error_);
  BarcodeSettings_set_Unit(settings_, 2, error_);  // pixels
  const auto pixels = Taken(
      BarCodeGenerator_GenerateImageBytesB(generator_, Size_CreateWH(500, 120, error_), error_));
  EXPECT_EQ(error_.Text(), "none");
  ASSERT_EQ(pixels.size(), 500U * 120 * 4);
  EXPECT_EQ(Read(generator::ToGray(pixels.data(), 500, 120)), "PARCEL-0042");
  EXPECT_EQ(BarCodeGenerator_GenerateImageBytesB(generator_, 0, error_).count, 0);
  EXPECT_NE(error_.Text(), "none");
}

TEST_F(Drawing, NamesTheHeightThatIsTooMuchForTheAskedSize) {
  BarcodeSettings_set_Data(settings_, "PARCEL-0042", error_);
  const KorvoHandle size = Size_CreateWH(50, 20, error_);  // millimetres
  EXPECT_EQ(BarCodeGenerator_GenerateImageBytesB(generator_, size, error_).count, 0);
  // At 96 pixels to the inch, 50 mm are 188.98 pixels and 20 mm are 75.59, both cut to 188 and 75.
  // The height needed starts with an 8, so it is more than 75, and the lower bars set next make it
  // fit.
  EXPECT_THAT(error_.Text(), testing::HasSubstr("With this BarHeight, it needs 188 x 8"));
  BarcodeSettings_set_BarHeight(settings_, 12, error_);
  EXPECT_EQ(BarCodeGenerator_GenerateImageBytesB(generator_, size, error_).count, 188 * 75 * 4);
}

TEST_F(Drawing, RefusesWhatCannotBeDrawn) {
  EXPECT_EQ(BarCodeGenerator_CreateBarCodeGeneratorS(0, error_), 0U);
  EXPECT_NE(error_.Text(), "none");
  EXPECT_EQ(Entry(BarCodeGenerator_GenerateImageBytes(generator_, error_), 0), 0U);  // no data
  EXPECT_NE(error_.Text(), "none");
  // Valid data comes first, so that only the margin is left to complain about.
  BarcodeSettings_set_Data(settings_, "1", error_);
  BarcodeSettings_set_TopTextMargin(settings_, -1, error_);
  EXPECT_EQ(BarCodeGenerator_GenerateImageBytes(generator_, error_).count, 0);
  EXPECT_THAT(error_.Text(), testing::HasSubstr("-1"));
}

TEST_F(Drawing, CopiesSettingsButNotTypeAndColours) {
  BarcodeSettings_set_Data2D(settings_, "both", error_);
  BarcodeSettings_set_BarHeight(settings_, 7, error_);
  BarcodeSettings_set_Type(settings_, KORVO_CODE39, error_);
  BarcodeSettings_set_BackColor(settings_, Color_get_Red(error_), error_);
  const KorvoHandle copy = BarcodeSettings_CreateBarcodeSettings(error_);
  BarCodeGenerator_CopySettings(0, copy, settings_, error_);
  // Qualified, because the Taken for byte arrays above hides the one for strings.
  EXPECT_EQ(korvo::Taken(BarcodeSettings_get_Data(copy, error_)), "both");
  EXPECT_EQ(BarcodeSettings_get_BarHeight(copy, error_), 7);
  // Code 128 is what new settings start with, so the Code 39 of the source was not taken over.
  EXPECT_EQ(BarcodeSettings_get_Type(copy, error_), KORVO_CODE128);
  // Red has no green in it, so 255 shows that the background was not copied either.
  EXPECT_EQ(Color_get_G(BarcodeSettings_get_BackColor(copy, error_), error_), 255);
  EXPECT_EQ(error_.Text(), "none");
}

TEST_F(Drawing, RefusesTheTypeThatIsOnlyRead) {
  BarcodeSettings_set_Type(settings_, KORVO_MICRO_QR, error_);
  BarcodeSettings_set_Data(settings_, "1", error_);
  EXPECT_EQ(BarCodeGenerator_GenerateImageBytes(generator_, error_).count, 0);
  EXPECT_THAT(error_.Text(), testing::HasSubstr("MicroQR is read, not drawn"));
}

}  // namespace
}  // namespace korvo
