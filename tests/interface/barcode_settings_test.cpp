/*
 * Checks the settings object through its exported getters and setters, and through access by
 * property name. Tables pair each property with its two functions and its initial value, so that
 * one test can walk through them all with a fresh and a changed object. The other tests cover what
 * such a table cannot show: how the two data texts stand in for each other, what is refused, and
 * how logos reach the drawn barcode.
 */
#include <gtest/gtest.h>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

// One row for each property: its exports and what a new object holds.
template <typename Result, typename Argument, typename Value>
struct Row {
  // Names the property in failure messages, and serves as its test value in the tables of texts
  // and colours.
  const char* name;
  // Result and Argument differ where the exports do: a flag is set as uint8_t but read as int32_t,
  // and a text is set as const char* but returned as char*, which the caller must free.
  Result (*get)(KorvoHandle, char**);
  void (*set)(KorvoHandle, Argument, char**);
  // What a new object holds, in a form that can be compared: texts as std::string, colours by
  // their names.
  Value initial;
};
// Pastes the name into both exports, so PROPERTY(Type, 9) becomes "Type",
// BarcodeSettings_get_Type, BarcodeSettings_set_Type, 9. A property whose exports do not follow
// this pattern cannot stand in these tables.
#define PROPERTY(name, initial) \
  { #name, BarcodeSettings_get_##name, BarcodeSettings_set_##name, initial }

const Row<int32_t, int32_t, int32_t> kNumbers[] = {
    PROPERTY(Type, 9),
    PROPERTY(UseChecksum, 1),
    PROPERTY(ITF14BearerBars, 0),
    PROPERTY(Unit, 6),
    PROPERTY(TextRenderingHint, 0),
    PROPERTY(TextAlignment, 1),
    PROPERTY(ColumnCount, 0),
    PROPERTY(RowCount, 0),
    PROPERTY(ResolutionType, 0),
    PROPERTY(BorderDashStyle, 0),
    PROPERTY(Code128SetMode, 3),
    PROPERTY(Pdf417DataMode, 0),
    PROPERTY(Pdf417ECL, 0),
    PROPERTY(AztecLayers, 0),
    PROPERTY(AztecErrorCorrection, 23),
    PROPERTY(DataMatrixSymbolShape, 0),
    PROPERTY(MacroFileIndex, -1),
    PROPERTY(MacroSegmentIndex, 0),
    PROPERTY(QRCodeDataMode, 0),
    PROPERTY(QRCodeECL, 0),
    PROPERTY(TopTextAligment, 1),
    PROPERTY(BottomTextAligment, 1),
};
const Row<int32_t, uint16_t, int32_t> kCharacters[] = {
    PROPERTY(CodabarStartChar, 65),
    PROPERTY(CodabarStopChar, 65),
};
const Row<int32_t, uint8_t, int32_t> kFlags[] = {
    PROPERTY(AutoResize, 1),
    PROPERTY(ShowTopText, 0),
    PROPERTY(ShowText, 1),
    PROPERTY(ShowTextOnBottom, 0),
    PROPERTY(UseAntiAlias, 0),
    PROPERTY(ShowCheckSumChar, 0),
    PROPERTY(ShowStartCharAndStopChar, 0),
    PROPERTY(HasBorder, 0),
    PROPERTY(Pdf417Truncated, 0),
    PROPERTY(ShowBottomText, 0),
};
const Row<float, float, float> kLengths[] = {
    PROPERTY(BarHeight, 15),
    PROPERTY(TopMargin, 1),
    PROPERTY(LeftMargin, 4),
    PROPERTY(TopTextMargin, 0),
    PROPERTY(Rotate, 0),
    PROPERTY(BottomMargin, 1),
    PROPERTY(TextMargin, 1),
    PROPERTY(RightMargin, 4),
    PROPERTY(ImageHeight, 60),
    PROPERTY(ImageWidth, 100),
    PROPERTY(DpiX, 96),
    PROPERTY(DpiY, 96),
    PROPERTY(SupSpace, 4),
    PROPERTY(WideNarrowRatio, 3),
    PROPERTY(BorderWidth, 1),
    PROPERTY(X, 0.6F),
    PROPERTY(Y, 2),
    PROPERTY(XYRatio, 0),
};
const Row<char*, const char*, std::string> kTexts[] = {
    PROPERTY(Data, ""),    PROPERTY(Data2D, ""),     PROPERTY(TopText, ""),
    PROPERTY(SupData, ""), PROPERTY(BottomText, ""),
};
const Row<KorvoHandle, KorvoHandle, std::string> kColors[] = {
    PROPERTY(BackColor, "White"),       PROPERTY(FontColor, "Black"),
    PROPERTY(TopTextColor, "Black"),    PROPERTY(BorderColor, "Black"),
    PROPERTY(BottomTextColor, "Black"),
};

// Every property gets a value of its own before any is read, so that none may share a field.
TEST(BarcodeSettings, KeepWhatTheyAreGiven) {
  Error error;
  const KorvoHandle fresh = BarcodeSettings_CreateBarcodeSettings(error);
  const KorvoHandle changed = BarcodeSettings_CreateBarcodeSettings(error);
  // Counts up in the same row order as setNumbers, so both must start from the same number for a
  // table.
  const auto checkNumbers = [&](const auto& rows, int first) {
    int value = first;
    for (const auto& row : rows) {
      EXPECT_EQ(row.get(fresh, error), row.initial) << row.name;
      EXPECT_EQ(row.get(changed, error), value++) << row.name;
    }
  };
  const auto setNumbers = [&](const auto& rows, int value) {
    for (const auto& row : rows) row.set(changed, value++, error);
  };
  // The 22 rows get -7 to 14: Type is set to -7, UseChecksum to -6 and BottomTextAligment to 14.
  // Many of these make no sense for their property, and the setters must keep them all the same.
  setNumbers(kNumbers, -7);
  setNumbers(kCharacters, 66);
  setNumbers(kLengths, -3);
  // A flag has only two values, so each gets the opposite of its initial one instead of a number
  // of its own.
  for (const auto& row : kFlags) row.set(changed, !row.initial, error);
  for (const auto& row : kTexts) row.set(changed, row.name, error);
  // Color_FromName accepts a word that is no known colour and keeps it as the name, so each colour
  // can carry the name of its property.
  for (const auto& row : kColors) row.set(changed, Color_FromName(row.name, error), error);

  // Reading starts only after the last table is written. A setter that touched a neighbour's field
  // would go unnoticed if each row were checked right after it was set.
  checkNumbers(kNumbers, -7);
  checkNumbers(kCharacters, 66);
  checkNumbers(kLengths, -3);
  for (const auto& row : kFlags) {
    EXPECT_EQ(row.get(fresh, error), row.initial) << row.name;
    EXPECT_EQ(row.get(changed, error), !row.initial) << row.name;
  }
  for (const auto& row : kTexts) {
    EXPECT_EQ(Taken(row.get(fresh, error)), row.initial) << row.name;
    EXPECT_EQ(Taken(row.get(changed, error)), row.name);
  }
  for (const auto& row : kColors) {
    EXPECT_EQ(Taken(Color_get_Name(row.get(fresh, error), error)), row.initial) << row.name;
    EXPECT_EQ(Taken(Color_get_Name(row.get(changed, error), error)), row.name);
  }
  // Covers all calls above, as the slot has not been read until here.
  EXPECT_EQ(error.Text(), "none");
  // Handle 0 gives zero and fills the slot, instead of crashing.
  EXPECT_EQ(BarcodeSettings_get_BarHeight(0, error), 0);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");
}

TEST(BarcodeSettings, ReadOneDataForTheOther) {
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(nullptr);
  // Data has to be null for Data2D to take its place. Once Data has a text again, each property
  // returns its own.
  BarcodeSettings_set_Data(settings, nullptr, nullptr);
  BarcodeSettings_set_Data2D(settings, "2D", nullptr);
  EXPECT_EQ(Taken(BarcodeSettings_get_Data(settings, nullptr)), "2D");
  BarcodeSettings_set_Data(settings, "1D", nullptr);
  EXPECT_EQ(Taken(BarcodeSettings_get_Data(settings, nullptr)), "1D");
  EXPECT_EQ(Taken(BarcodeSettings_get_Data2D(settings, nullptr)), "2D");
}

TEST(BarcodeSettings, TakeFontsByNameAndLogosFromFilesOrStreams) {
  Error error;
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
  BarcodeSettings_SetTextFont(settings, "No such family", 1, 12, error);  // takes the default
  // Fonts and logos are reached by property name, which returns a handle to the object or 0 if
  // there is none.
  const KorvoHandle font = Korvo_GetIntPtr(settings, "TextFont", "");
  EXPECT_EQ(Korvo_GetIntValue(font, "Style", ""), 1);
  // The family does not exist, so only the presence of some name can be checked, not which one it
  // is.
  EXPECT_NE(Taken(Korvo_GetStringValue(font, "Name", "")), "");
  EXPECT_EQ(error.Text(), "none");

  BarcodeSettings_SetQRCodeLogoImage(settings, "no such file", error);
  EXPECT_NE(error.Text(), "none");
  const uint8_t pixel[] = "P";  // no picture at all
  BarcodeSettings_SetQRCodeLogoImageI(settings, Korvo_CreateStream(pixel, 1), error);
  EXPECT_NE(error.Text(), "none");
  // Neither the missing file nor the single byte may leave a half-made logo behind.
  EXPECT_EQ(Korvo_GetIntPtr(settings, "QRCodeLogoImage", ""), 0U);

  // The smallest GIF: one white point.
  const uint8_t gif[] = {71, 73, 70, 56, 57, 97, 1, 0, 1, 0, 128, 0, 0, 255, 255, 255, 0, 0,
                         0,  44, 0,  0,  0,  0,  1, 0, 1, 0, 0,   2, 2, 68,  1,   0,   59};
  BarcodeSettings_SetQRCodeLogoImageI(settings, Korvo_CreateStream(gif, sizeof gif), error);
  EXPECT_EQ(error.Text(), "none");
  // A width of 1 proves that the picture was decoded, and marks it for the checks below.
  EXPECT_EQ(Korvo_GetIntValue(Korvo_GetIntPtr(settings, "QRCodeLogoImage", ""), "Width", ""), 1);

  // Pictures that are known but cannot be drawn leave the old one.
  for (const std::string unreadable : {"<svg xmlns='http://www.w3.org/2000/svg'/>", "GIF89a\1\1"}) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(unreadable.data());
    BarcodeSettings_SetQRCodeLogoImageI(
        settings, Korvo_CreateStream(bytes, static_cast<int32_t>(unreadable.size())), error);
    EXPECT_NE(error.Text(), "none") << unreadable;
    // Still the width of the GIF: a logo is replaced only once the new one has been read.
    EXPECT_EQ(Korvo_GetIntValue(Korvo_GetIntPtr(settings, "QRCodeLogoImage", ""), "Width", ""), 1);
  }
}

// Latin-1, say: another character in its place would travel in the barcode.
TEST(BarcodeSettings, RefuseTextsThatAreNotUtf8) {
  Error error;
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
  void (*const setters[])(KorvoHandle, const char*, char**) = {
      BarcodeSettings_set_Data, BarcodeSettings_set_Data2D, BarcodeSettings_set_SupData,
      BarcodeSettings_set_TopText, BarcodeSettings_set_BottomText};
  for (const auto set : setters) {
    set(settings, "caf\xE9", error);
    EXPECT_EQ(error.Text(), "The text is not UTF-8.");
  }
  // Access by name has no error slot, so the refusal shows only in Data staying empty.
  Korvo_SetStringValue(settings, "Data", "", "caf\xE9");
  EXPECT_EQ(Taken(BarcodeSettings_get_Data(settings, error)), "");
}

TEST(BarcodeSettings, TakeMetafilesForLogos) {
  Error error;
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(error);
  BarcodeSettings_set_Type(settings, KORVO_QR_CODE, error);
  BarcodeSettings_set_Data(settings, "https://example.org/with/a/logo", error);
  const KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, error);
  // The image comes back as an address in data[0] and its length in bytes in count. It is copied
  // into a string so that two drawings can be compared.
  const auto draw = [&] {
    const IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, error);
    const auto* bytes = reinterpret_cast<const uint8_t*>(png.data[0]);
    return std::string(bytes, bytes + png.count);
  };
  const std::string plain = draw();
  // The logo is set after the generator was made from these settings, so the generator must look
  // at them anew for each drawing. The path is relative to the directory the tests run in.
  BarcodeSettings_SetQRCodeLogoImage(settings, "tests/metafile/emf/data/inkscape.emf", error);
  const std::string image = draw();
  EXPECT_NE(image, plain);
  const auto* bytes = reinterpret_cast<const uint8_t*>(image.data());
  const KorvoHandle stream = Korvo_CreateStream(bytes, static_cast<int32_t>(image.size()));
  // The logo covers part of the symbol, yet the text must still be readable.
  EXPECT_EQ(Taken(BarcodeScanner_ScanOneS(stream, error)), "https://example.org/with/a/logo");
  EXPECT_EQ(error.Text(), "none");
}

TEST(BarcodeSettings, AreReachedByName) {
  const KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(nullptr);
  Korvo_SetIntValue(settings, "QRCodeECL", "", 3);
  EXPECT_EQ(BarcodeSettings_get_QRCodeECL(settings, nullptr), 3);
  EXPECT_EQ(Korvo_GetIntValue(settings, "QRCodeECL", ""), 3);
  Korvo_SetStringValue(settings, "Data", "", "12");
  // Data2D was never set here, so it answers with Data, the reverse of the fallback tested above.
  EXPECT_EQ(Taken(Korvo_GetStringValue(settings, "Data2D", "")), "12");
  Korvo_SetIntPtr(settings, "BackColor", Color_get_Red(nullptr));
  // Nothing reports the misfit, as this function takes no error slot. The property must still hold
  // a colour afterwards.
  Korvo_SetIntPtr(settings, "BackColor", Size_Create(nullptr));  // does not fit
  EXPECT_EQ(Color_get_R(Korvo_GetIntPtr(settings, "BackColor", ""), nullptr), 255);
}

}  // namespace
}  // namespace korvo
