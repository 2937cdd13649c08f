#pragma once

#include <memory>

#include "drawing/image.h"
#include "drawing/text_layout.h"
#include "interface/object.h"
#include "interface/shims/color.h"
#include "symbology/types.h"
#include "text/font.h"
#include "text/font_family_registry.h"

namespace korvo::interface {

// One barcode to draw, as its caller describes it. Everything is kept as it is given; values are
// checked when a barcode is generated. Lengths are in `unit`.
struct BarcodeSettings {
  BarCodeType type = BarCodeType::Code128;
  Text data;     // of a linear symbol
  Text data2D;   // of a two-dimensional one; where one of the two is empty the other serves
  Text supData;  // the two or five digits beside an EAN or UPC

  GraphicsUnit unit = GraphicsUnit::Millimeter;
  float dpiX = 96, dpiY = 96;
  ResolutionType resolutionType = ResolutionType::Graphics;
  float rotate = 0;  // degrees, the finished picture
  bool autoResize = true;
  float imageWidth = 100, imageHeight = 60;  // where the picture does not take the symbol's size
  float topMargin = 1, bottomMargin = 1, leftMargin = 4, rightMargin = 4;

  float x = 0.6F;  // width of a module
  float y = 2;     // height of a row
  float xyRatio = 0;
  float barHeight = 15;
  float wideNarrowRatio = 3;
  float supSpace = 4;  // between a symbol and its supplement
  int32_t columnCount = 0, rowCount = 0;

  bool showText = true, showTextOnBottom = false;
  drawing::StringAlignment textAlignment = drawing::StringAlignment::kCenter;
  float textMargin = 1;  // between bars and text
  text::Font textFont = DefaultFont(8);
  Color fontColor = Color::FromKnownColor(KnownColor::Black);  // kept for callers; draws nothing

  Text topText, bottomText;
  bool showTopText = false, showBottomText = false;
  text::Font topTextFont = DefaultFont(14), bottomTextFont = DefaultFont(14);
  Color topTextColor = Color::FromKnownColor(KnownColor::Black);
  Color bottomTextColor = Color::FromKnownColor(KnownColor::Black);
  drawing::StringAlignment topTextAlignment = drawing::StringAlignment::kCenter;
  drawing::StringAlignment bottomTextAlignment = drawing::StringAlignment::kCenter;
  float topTextMargin = 0;

  Color backColor = Color::FromKnownColor(KnownColor::White);
  bool hasBorder = false;
  float borderWidth = 1;
  Color borderColor = Color::FromKnownColor(KnownColor::Black);
  int32_t borderDashStyle = 0;
  bool useAntiAlias = false;
  int32_t textRenderingHint = 0;

  CheckSumMode useChecksum = CheckSumMode::BySymbology;
  bool showCheckSumChar = false;
  CodabarChar codabarStartChar = CodabarChar::A, codabarStopChar = CodabarChar::A;
  bool showStartCharAndStopChar = false;
  Code128SetMode code128SetMode{3};
  ITF14BorderType itf14BearerBars{};

  Pdf417DataMode pdf417DataMode = Pdf417DataMode::Auto;
  Pdf417ECL pdf417Ecl = Pdf417ECL::Level0;
  bool pdf417Truncated = false;
  int32_t macroFileIndex = -1, macroSegmentIndex = 0;
  QRCodeDataMode qrCodeDataMode = QRCodeDataMode::Auto;
  QRCodeECL qrCodeEcl = QRCodeECL::L;
  std::shared_ptr<drawing::Image> qrCodeLogoImage;
  int32_t aztecLayers = 0;
  int32_t aztecErrorCorrection = 23;  // percent
  DataMatrixSymbolShape dataMatrixSymbolShape{};

  const Text& Data() const { return data.empty() ? data2D : data; }
  const Text& Data2D() const { return data2D.empty() ? data : data2D; }
  void SetData(Text text) { data = std::move(text); }
  void SetData2D(Text text) { data2D = std::move(text); }

 private:
  static text::Font DefaultFont(float size) {
    return text::Font::FromFamily(text::kDefaultFamilyName, text::kRegular, size);
  }
};

template <>
const Members& MembersOf<BarcodeSettings>();
template <>
const Members& MembersOf<text::Font>();
template <>
const Members& MembersOf<drawing::Image>();

}  // namespace korvo::interface
