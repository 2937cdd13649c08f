/*
 * Turns the settings of the public interface into those of the generator, runs it, and exposes
 * both to callers outside through handles. A BarCodeGenerator shares its settings and converts
 * them afresh for every image, so a change made to them between two calls shows in the next
 * picture. The exported functions resolve their handles inside Call, which receives the error
 * slot, and then use the same methods as the member table.
 */
#include "interface/barcode_generator.h"

#include <cmath>

#include "generator/generate.h"
#include "interface/export.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {
namespace {

// A caption without text counts as hidden, so the layout reserves no room for it. The margin is
// not set here; the caller adds it.
generator::TextBlockSettings Caption(const Text& text, bool visible, const text::Font& font,
                                     const Color& color, drawing::StringAlignment alignment) {
  return {text, visible && !text.empty(), font, color.ToArgb(), alignment};
}

// showText decides first: when it is off, showTextOnBottom has no effect.
generator::TextPosition PositionOfText(const BarcodeSettings& settings) {
  if (!settings.showText) return generator::TextPosition::None;
  return settings.showTextOnBottom ? generator::TextPosition::Below
                                   : generator::TextPosition::Above;
}

}  // namespace

// Builds a new object and leaves the source as it is. Some values go through setters, others are
// assigned directly, and those that need a check of their own get it here.
generator::GeneratorSettings ToGeneratorSettings(const BarcodeSettings& from) {
  generator::GeneratorSettings to;
  to.symbology = ToSymbologyFlag(from.type);
  to.SetData(from.Data());
  to.SetData2D(from.Data2D());
  to.supData = from.supData;
  // Readers tell GS1 data behind this mark. Elements in brackets behind it were typed by people.
  if (to.symbology == SymbologyType::DataMatrix && to.data2D.starts_with(u"]d2(")) {
    to.symbology = SymbologyType::GS1DataMatrix;
    to.SetData2D(to.data2D.substr(3));
  }

  to.unit = from.unit;
  to.SetResolution({from.dpiX, from.dpiY, from.resolutionType});
  to.SetImageWidth(from.imageWidth);
  to.SetImageHeight(from.imageHeight);
  to.autoResize = from.autoResize;
  to.SetRotate(from.rotate);
  to.SetMargins({from.leftMargin, from.rightMargin, from.topMargin, from.bottomMargin});

  to.SetX(from.x);
  to.SetY(from.y);
  to.xyRatio = from.xyRatio;
  to.SetBarHeight(from.barHeight);
  to.SetWideNarrowRatio(from.wideNarrowRatio);
  to.SetSupSpace(from.supSpace);
  to.columnCount = from.columnCount;
  to.rowCount = from.rowCount;

  to.textPosition = PositionOfText(from);
  to.textAlignment = from.textAlignment;
  to.textFont = from.textFont;
  to.SetTextMargin(from.textMargin);
  // Written as a negation so that NaN fails too, since no comparison with it is true. Infinity
  // passes that test and needs its own.
  if (!(from.topTextMargin >= 0) || std::isinf(from.topTextMargin)) {
    throw ArgumentException("TopTextMargin is " + std::to_string(from.topTextMargin) +
                            "; it must be zero or more.");
  }
  to.topTextBlock = Caption(from.topText, from.showTopText, from.topTextFont, from.topTextColor,
                            from.topTextAlignment);
  // Must follow the assignment of the block, which replaces it as a whole and would take an
  // earlier margin with it.
  to.topTextBlock.margin = from.topTextMargin;
  to.bottomTextBlock = Caption(from.bottomText, from.showBottomText, from.bottomTextFont,
                               from.bottomTextColor, from.bottomTextAlignment);

  to.backColor = from.backColor.ToArgb();
  to.hasBorder = from.hasBorder;
  to.SetBorderWidth(from.borderWidth);
  to.borderColor = from.borderColor.ToArgb();
  to.borderDashStyle = static_cast<drawing::DashStyle>(from.borderDashStyle);

  to.useChecksum = from.useChecksum;
  to.showCheckSumChar = from.showCheckSumChar;
  to.codabarStartChar = static_cast<char16_t>(from.codabarStartChar);
  to.codabarStopChar = static_cast<char16_t>(from.codabarStopChar);
  to.showStartCharAndStopChar = from.showStartCharAndStopChar;
  to.code128SetMode = static_cast<int32_t>(from.code128SetMode);
  to.itf14BearerBars = static_cast<int32_t>(from.itf14BearerBars);

  to.pdf417DataMode = from.pdf417DataMode;
  to.pdf417Ecl = from.pdf417Ecl;
  to.pdf417Truncated = from.pdf417Truncated;
  // Anything below -1 becomes -1. A negative segment index, by contrast, is not passed on and
  // leaves the generator's default.
  to.macroFileIndex = std::max(from.macroFileIndex, -1);
  if (from.macroSegmentIndex >= 0) to.macroSegmentIndex = from.macroSegmentIndex;
  to.qrCodeDataMode = from.qrCodeDataMode;
  to.qrCodeEcl = from.qrCodeEcl;
  to.qrCodeLogoImage = from.qrCodeLogoImage;
  // From -4 to 32 the number is taken over; 33, for example, is ignored without an error and the
  // default remains.
  if (from.aztecLayers >= -4 && from.aztecLayers <= 32) to.aztecLayers = from.aztecLayers;
  to.SetAztecErrorCorrection(from.aztecErrorCorrection);
  to.dataMatrixSymbolShape = static_cast<int32_t>(from.dataMatrixSymbolShape);
  return to;
}

// Null is refused here, so the other methods can use settings_ without a test.
BarCodeGenerator::BarCodeGenerator(std::shared_ptr<const BarcodeSettings> settings)
    : settings_(std::move(settings)) {
  if (!settings_) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, settings");
}

std::vector<uint8_t> BarCodeGenerator::GenerateImageBytes() const {
  return generator::GeneratePng(ToGeneratorSettings(*settings_));
}

// The size is in the unit of the settings. This overload goes through GenerateRawPixels rather
// than GeneratePng, so the two results must not be treated alike.
std::vector<uint8_t> BarCodeGenerator::GenerateImageBytes(Size size) const {
  return generator::GenerateRawPixels(ToGeneratorSettings(*settings_), size);
}

// Copies everything, then puts back what the destination is to keep. A field added to
// BarcodeSettings is therefore copied unless it also joins the list below.
void BarCodeGenerator::CopySettings(BarcodeSettings& destination, const BarcodeSettings& source) {
  const BarcodeSettings kept = destination;
  destination = source;
  // Takes what the accessors of the source return, the same ones that ToGeneratorSettings reads,
  // in place of the plain fields.
  destination.data = source.Data();
  destination.data2D = source.Data2D();

  // The type stays, so the destination draws the new data in its own symbology. The top caption's
  // text comes from the source with only its looks kept, while the bottom caption is kept
  // entirely.
  destination.type = kept.type;
  destination.fontColor = kept.fontColor;
  destination.textFont = kept.textFont;
  destination.topTextFont = kept.topTextFont;
  destination.topTextColor = kept.topTextColor;
  destination.topTextAlignment = kept.topTextAlignment;
  destination.topTextMargin = kept.topTextMargin;
  destination.bottomText = kept.bottomText;
  destination.showBottomText = kept.showBottomText;
  destination.bottomTextFont = kept.bottomTextFont;
  destination.bottomTextColor = kept.bottomTextColor;
  destination.bottomTextAlignment = kept.bottomTextAlignment;
  destination.backColor = kept.backColor;
  destination.borderColor = kept.borderColor;
  destination.showStartCharAndStopChar = kept.showStartCharAndStopChar;
  destination.itf14BearerBars = kept.itf14BearerBars;
  destination.qrCodeLogoImage = kept.qrCodeLogoImage;
  destination.aztecLayers = kept.aztecLayers;
  destination.aztecErrorCorrection = kept.aztecErrorCorrection;
  destination.dataMatrixSymbolShape = kept.dataMatrixSymbolShape;
}

template <>
const Members& MembersOf<std::vector<uint8_t>>() {
  return ArrayMembers<std::vector<uint8_t>>();
}

template <>
const Members& MembersOf<BarCodeGenerator>() {
  using Settings = std::shared_ptr<BarcodeSettings>;
  // Built at the first call and shared from then on. The two entries named GenerateImageBytes
  // differ only in their parameters.
  static const Members members = {
      Method("GenerateImageBytes",
             [](const BarCodeGenerator& self) { return self.GenerateImageBytes(); }),
      Method("GenerateImageBytes",
             [](const BarCodeGenerator& self, Size size) { return self.GenerateImageBytes(size); }),
      Static("CopySettings",
             [](Settings destination, Settings source) {
               BarCodeGenerator::CopySettings(*destination, *source);
             }),
      Static("ToSymbologyFlag", [](BarCodeType type) { return ToSymbologyFlag(type); }),
      Static("FromSymbologyFlag", FromSymbologyFlag),
  };
  return members;
}

// Uses ResolveOptional, as the constructor has its own test for missing settings.
KORVO_EXPORT Handle BarCodeGenerator_CreateBarCodeGeneratorS(Handle settings, ErrorSlot error) {
  return Call(error, [&] {
    return std::make_shared<BarCodeGenerator>(ResolveOptional<BarcodeSettings>(settings));
  });
}

KORVO_EXPORT IntPtrArray BarCodeGenerator_GenerateImageBytes(Handle generator, ErrorSlot error) {
  return Call(error, [&] {
    return GetIntPtrArray(ResolveObject<BarCodeGenerator>(generator)->GenerateImageBytes());
  });
}

// The size is resolved before the generator, so if both handles are bad the error is about the
// size.
KORVO_EXPORT IntPtrArray BarCodeGenerator_GenerateImageBytesB(Handle generator, Handle size,
                                                              ErrorSlot error) {
  return Call(error, [&] {
    const Size wanted = Resolve<Size>(size);
    return GetIntPtrArray(ResolveObject<BarCodeGenerator>(generator)->GenerateImageBytes(wanted));
  });
}

// The first handle has no name and is not used, because CopySettings is static and needs no
// generator.
KORVO_EXPORT void BarCodeGenerator_CopySettings(Handle, Handle destination, Handle source,
                                                ErrorSlot error) {
  Call(error, [&] {
    BarCodeGenerator::CopySettings(*ResolveObject<BarcodeSettings>(destination),
                                   *ResolveObject<BarcodeSettings>(source));
  });
}

}  // namespace korvo::interface
