/*
 * Gives callers access to the fields of BarcodeSettings, by handle and by name. One macro list
 * describes the plain properties and is expanded twice, into the member table and into a pair of
 * exported functions for each entry, so a new line there reaches both. Data, Data2D, the fonts and
 * the logo are written by hand, because their getters or setters do more than read or store one
 * field. Setters change the object that the handle stands for, and a generator that shares it sees
 * the change in its next picture.
 */
#include "interface/barcode_settings.h"

#include "interface/export.h"
#include "interface/shims/streams.h"
#include "values/text_encoding.h"

namespace korvo::interface {

// Each property once: what its getter returns, what its setter takes, its name (odd spellings are
// what callers know), its field.
#define KORVO_SETTINGS_PROPERTIES(P)                                      \
  P(int32_t, int32_t, Type, type)                                         \
  P(Handle, Handle, BackColor, backColor)                                 \
  P(float, float, BarHeight, barHeight)                                   \
  P(Handle, Handle, FontColor, fontColor)                                 \
  P(float, float, TopMargin, topMargin)                                   \
  P(float, float, LeftMargin, leftMargin)                                 \
  P(float, float, TopTextMargin, topTextMargin)                           \
  P(int32_t, int32_t, UseChecksum, useChecksum)                           \
  P(int32_t, uint8_t, AutoResize, autoResize)                             \
  P(char*, const char*, TopText, topText)                                 \
  P(Handle, Handle, TopTextColor, topTextColor)                           \
  P(int32_t, int32_t, ITF14BearerBars, itf14BearerBars)                   \
  P(int32_t, uint8_t, ShowTopText, showTopText)                           \
  P(int32_t, int32_t, Unit, unit)                                         \
  P(int32_t, int32_t, TextRenderingHint, textRenderingHint)               \
  P(float, float, Rotate, rotate)                                         \
  P(int32_t, uint8_t, ShowText, showText)                                 \
  P(int32_t, uint8_t, ShowTextOnBottom, showTextOnBottom)                 \
  P(float, float, BottomMargin, bottomMargin)                             \
  P(float, float, TextMargin, textMargin)                                 \
  P(float, float, RightMargin, rightMargin)                               \
  P(int32_t, int32_t, TextAlignment, textAlignment)                       \
  P(int32_t, uint8_t, UseAntiAlias, useAntiAlias)                         \
  P(float, float, ImageHeight, imageHeight)                               \
  P(float, float, ImageWidth, imageWidth)                                 \
  P(int32_t, int32_t, ColumnCount, columnCount)                           \
  P(int32_t, int32_t, RowCount, rowCount)                                 \
  P(float, float, DpiX, dpiX)                                             \
  P(float, float, DpiY, dpiY)                                             \
  P(int32_t, int32_t, ResolutionType, resolutionType)                     \
  P(int32_t, uint8_t, ShowCheckSumChar, showCheckSumChar)                 \
  P(int32_t, uint16_t, CodabarStartChar, codabarStartChar)                \
  P(int32_t, uint16_t, CodabarStopChar, codabarStopChar)                  \
  P(int32_t, uint8_t, ShowStartCharAndStopChar, showStartCharAndStopChar) \
  P(char*, const char*, SupData, supData)                                 \
  P(float, float, SupSpace, supSpace)                                     \
  P(float, float, WideNarrowRatio, wideNarrowRatio)                       \
  P(int32_t, uint8_t, HasBorder, hasBorder)                               \
  P(float, float, BorderWidth, borderWidth)                               \
  P(Handle, Handle, BorderColor, borderColor)                             \
  P(int32_t, int32_t, BorderDashStyle, borderDashStyle)                   \
  P(float, float, X, x)                                                   \
  P(float, float, Y, y)                                                   \
  P(float, float, XYRatio, xyRatio)                                       \
  P(int32_t, int32_t, Code128SetMode, code128SetMode)                     \
  P(int32_t, int32_t, Pdf417DataMode, pdf417DataMode)                     \
  P(int32_t, int32_t, Pdf417ECL, pdf417Ecl)                               \
  P(int32_t, uint8_t, Pdf417Truncated, pdf417Truncated)                   \
  P(int32_t, int32_t, AztecLayers, aztecLayers)                           \
  P(int32_t, int32_t, AztecErrorCorrection, aztecErrorCorrection)         \
  P(int32_t, int32_t, DataMatrixSymbolShape, dataMatrixSymbolShape)       \
  P(int32_t, int32_t, MacroFileIndex, macroFileIndex)                     \
  P(int32_t, int32_t, MacroSegmentIndex, macroSegmentIndex)               \
  P(int32_t, int32_t, QRCodeDataMode, qrCodeDataMode)                     \
  P(int32_t, int32_t, QRCodeECL, qrCodeEcl)                               \
  P(int32_t, int32_t, TopTextAligment, topTextAlignment)                  \
  P(char*, const char*, BottomText, bottomText)                           \
  P(Handle, Handle, BottomTextColor, bottomTextColor)                     \
  P(int32_t, uint8_t, ShowBottomText, showBottomText)                     \
  P(int32_t, int32_t, BottomTextAligment, bottomTextAlignment)

namespace {

// Serves the three font setters. The style goes on as a bare number, without a check here.
text::Font FindFont(const char* familyName, int32_t style, float size) {
  return text::Font::FromFamily(PtrToString(familyName), style, size);
}

// Refuses a logo when it is set, while other values wait for their check until a barcode is
// generated. It takes ownership, so a refused image is destroyed by the throw, and it needs an
// image, not null.
std::unique_ptr<drawing::Image> Readable(std::unique_ptr<drawing::Image> logo) {
  if (logo->IsFallback()) {
    throw ArgumentException(std::string("The picture, of the format ") +
                            drawing::ImageFormatSniffer::FormatName(logo->Format()) +
                            ", cannot be read.");
  }
  return logo;
}

// A value from a caller into its field.
void Store(Text& field, const char* text) { field = PtrToValidString(text); }
// The field holds a Color of its own, not the caller's handle.
void Store(Color& field, Handle color) { field = Resolve<Color>(color); }
// Takes what the two overloads above do not. For a text or a colour both they and the template
// match exactly, and the plain function wins. A further field type that needs conversion needs its
// own overload, placed before the exports are expanded.
template <typename Field, typename Value>
void Store(Field& field, Value value) {
  // Numbers are cast without a check of range. A bool field turns any value but 0 into true, so
  // AutoResize set to 2 reads back as 1; an enum field keeps even a number that has no name.
  field = static_cast<Field>(value);
}

}  // namespace

// Uses just the last two columns: P(float, float, X, x) becomes Field("X", &BarcodeSettings::x)
// with a comma, which lets the entries follow one another inside the braces.
#define KORVO_SETTINGS_MEMBER(result, argument, name, field) Field(#name, &BarcodeSettings::field),

template <>
const Members& MembersOf<BarcodeSettings>() {
  // Built once, at the first call; the language makes that initialisation safe among threads.
  static const Members members = {
    Property("Data", &BarcodeSettings::Data, &BarcodeSettings::SetData),
    Property("Data2D", &BarcodeSettings::Data2D, &BarcodeSettings::SetData2D),
    Field("TextFont", &BarcodeSettings::textFont),
    Field("TopTextFont", &BarcodeSettings::topTextFont),
    Field("BottomTextFont", &BarcodeSettings::bottomTextFont),
    Field("QRCodeLogoImage", &BarcodeSettings::qrCodeLogoImage),
    KORVO_SETTINGS_PROPERTIES(KORVO_SETTINGS_MEMBER)
  };
  return members;
}

template <>
const Members& MembersOf<text::Font>() {
  // Getters alone: a font is replaced as a whole, through the font setters or the TextFont
  // members.
  static const Members members = {
      Property("Name", &text::Font::FamilyName),
      Property("Style", &text::Font::Style),
      Property("Size", &text::Font::Size),
  };
  return members;
}

template <>
const Members& MembersOf<drawing::Image>() {
  static const Members members = {
      Property("Width", &drawing::Image::Width),
      Property("Height", &drawing::Image::Height),
  };
  return members;
}

// The third column becomes part of the exported symbol, so changing a spelling there breaks
// callers: TopTextAligment yields BarcodeSettings_get_TopTextAligment, which reads
// topTextAlignment. The first two columns differ where the C types do, as with a flag that goes in
// as uint8_t and comes out as int32_t. The getter's lambda returns by value, so Call receives a
// copy of the field.
#define KORVO_SETTINGS_EXPORTS(result, argument, name, field)                                      \
  KORVO_EXPORT result BarcodeSettings_get_##name(Handle settings, ErrorSlot error) {               \
    return Call(error, [&] { return ResolveObject<BarcodeSettings>(settings)->field; });           \
  }                                                                                                \
  KORVO_EXPORT void BarcodeSettings_set_##name(Handle settings, argument value, ErrorSlot error) { \
    Call(error, [&] { Store(ResolveObject<BarcodeSettings>(settings)->field, value); });           \
  }
KORVO_SETTINGS_PROPERTIES(KORVO_SETTINGS_EXPORTS)

KORVO_EXPORT Handle BarcodeSettings_CreateBarcodeSettings(ErrorSlot error) {
  return Call(error, [] {
    values::TextEncoding::RegisterLegacyPages();  // see Encoding_GetEncoding
    // Every call makes a separate object with the initial values from the struct, such as Code128
    // at 96 dpi.
    return std::make_shared<BarcodeSettings>();
  });
}

KORVO_EXPORT char* BarcodeSettings_get_Data(Handle settings, ErrorSlot error) {
  // Not always the field itself: if just Data2D was set, to "12", this returns "12" too.
  return Call(error, [&] { return ResolveObject<BarcodeSettings>(settings)->Data(); });
}

KORVO_EXPORT void BarcodeSettings_set_Data(Handle settings, const char* text, ErrorSlot error) {
  // Writes one field and leaves data2D alone. Storing an empty text therefore does not make the
  // getter empty while data2D still has content.
  Call(error, [&] { ResolveObject<BarcodeSettings>(settings)->data = PtrToValidString(text); });
}

KORVO_EXPORT char* BarcodeSettings_get_Data2D(Handle settings, ErrorSlot error) {
  // The mirror of get_Data: an empty data2D gives way to data.
  return Call(error, [&] { return ResolveObject<BarcodeSettings>(settings)->Data2D(); });
}

KORVO_EXPORT void BarcodeSettings_set_Data2D(Handle settings, const char* text, ErrorSlot error) {
  Call(error, [&] { ResolveObject<BarcodeSettings>(settings)->data2D = PtrToValidString(text); });
}

KORVO_EXPORT void BarcodeSettings_SetTextFont(Handle settings, const char* familyName,
                                              int32_t style, float size, ErrorSlot error) {
  Call(error, [&] {
    // The right side of an assignment is evaluated first, so the font is found before the settings
    // are resolved, and a failure in either leaves the former font in place.
    ResolveObject<BarcodeSettings>(settings)->textFont = FindFont(familyName, style, size);
  });
}

KORVO_EXPORT void BarcodeSettings_SetTopTextFont(Handle settings, const char* familyName,
                                                 int32_t style, float size, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<BarcodeSettings>(settings)->topTextFont = FindFont(familyName, style, size);
  });
}

KORVO_EXPORT void BarcodeSettings_SetBottomTextFont(Handle settings, const char* familyName,
                                                    int32_t style, float size, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<BarcodeSettings>(settings)->bottomTextFont = FindFont(familyName, style, size);
  });
}

KORVO_EXPORT void BarcodeSettings_SetQRCodeLogoImage(Handle settings, const char* path,
                                                     ErrorSlot error) {
  Call(error, [&] {
    // The picture is read and checked before the assignment, so a refused file leaves the former
    // logo. The unique_ptr turns into the field's shared_ptr, and the old image lives on while
    // another owner holds it.
    ResolveObject<BarcodeSettings>(settings)->qrCodeLogoImage =
        Readable(drawing::Image::FromFile(PtrToPath(path)));
  });
}

KORVO_EXPORT void BarcodeSettings_SetQRCodeLogoImageI(Handle settings, Handle stream,
                                                      ErrorSlot error) {
  Call(error, [&] {
    // Same order as for a file, but the stream has been read from by the time a picture is
    // refused.
    ResolveObject<BarcodeSettings>(settings)->qrCodeLogoImage =
        Readable(drawing::Image::FromStream(*ResolveObject<Stream>(stream)));
  });
}

}  // namespace korvo::interface
