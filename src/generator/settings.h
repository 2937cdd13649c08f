#pragma once

#include <cstdint>
#include <memory>

#include "common/text.h"
#include "drawing/brushes.h"
#include "drawing/colors.h"
#include "drawing/image.h"
#include "drawing/text_layout.h"
#include "symbology/types.h"
#include "text/font.h"
#include "text/font_family_registry.h"

namespace korvo::generator {

// Where the human-readable text stands.
enum class TextPosition { Above, Below, None };

// Distances of the symbol from the edges of the picture, in the unit of the settings.
struct Margins {
  float left = 4, right = 4, top = 1, bottom = 1;
};

// Dots per inch; where one of them is 0, both count as 96.
struct Resolution {
  float dpiX = 96, dpiY = 96;
  ResolutionType type = ResolutionType::Graphics;
};

// A caption above or below the symbol. The font's size is in points.
struct TextBlockSettings {
  Text text;
  bool visible = false;
  text::Font font = text::Font::FromFamily(text::kDefaultFamilyName, 0, 8);
  drawing::ArgbColor color = 0xFF000000;
  drawing::StringAlignment alignment = drawing::StringAlignment::kNear;
  float margin = 0;
};

// All that a renderer knows of what it shall draw. Lengths are in `unit` unless they say
// otherwise. Fields with limits are written through their setter, which refuses a value outside
// them, NaN and infinity among these, and then changes nothing; enums may hold any number and are
// checked where they are used.
struct GeneratorSettings {
  SymbologyType symbology = SymbologyType::Code128;

  Text data = u"1234567890";
  Text data2D = data;  // for two-dimensional symbols; blank: `data`
  Text supData;        // digits of the small symbol to the right of an EAN or UPC

  GraphicsUnit unit = GraphicsUnit::Millimeter;
  Resolution resolution;
  float imageWidth = 120, imageHeight = 30;  // without autoResize
  bool autoResize = true;
  float rotate = 0;  // degrees, clockwise, between -360 and 360
  Margins margins;

  float x = 0.6f;        // width of a module
  float y = 2;           // height of a row of stacked symbols
  float barHeight = 15;  // of linear symbols
  float wideNarrowRatio = 3;
  float xyRatio = 0;
  float supSpace = 4;  // between a symbol and its supplement

  // The human-readable text of the symbol; the font's size is in points.
  TextPosition textPosition = TextPosition::Below;
  drawing::StringAlignment textAlignment = drawing::StringAlignment::kCenter;
  text::Font textFont = text::Font::FromFamily(text::kDefaultFamilyName, 0, 8);
  float textMargin = 1;  // between text and bars
  TextBlockSettings topTextBlock, bottomTextBlock;
  std::shared_ptr<const drawing::Image> qrCodeLogoImage;  // in the middle of a QR Code

  drawing::ArgbColor backColor = 0xFFFFFFFF;

  bool hasBorder = false;
  float borderWidth = 0.6f;
  drawing::ArgbColor borderColor = 0xFF000000;
  drawing::DashStyle borderDashStyle = drawing::DashStyle::kSolid;

  CheckSumMode useChecksum = CheckSumMode::BySymbology;
  bool showCheckSumChar = false;
  char16_t codabarStartChar = u'A', codabarStopChar = u'A';
  bool showStartCharAndStopChar = false;
  int32_t code128SetMode = 3;  // starts in code set A (0), B (1) or C (2); others: the best one
  int32_t itf14BearerBars = 0;

  int32_t columnCount = 0, rowCount = 0;  // of matrix and stacked symbols; 0: as needed
  Pdf417DataMode pdf417DataMode = Pdf417DataMode::Auto;
  Pdf417ECL pdf417Ecl = Pdf417ECL::Level0;
  bool pdf417Truncated = false;
  int32_t macroFileIndex = -1, macroSegmentIndex = 0;
  QRCodeDataMode qrCodeDataMode = QRCodeDataMode::Auto;
  QRCodeECL qrCodeEcl = QRCodeECL::L;
  int32_t aztecErrorCorrection = 23;  // percent
  int32_t aztecLayers = 0;
  int32_t dataMatrixSymbolShape = 0;

  // Throws BarcodeException for an empty text. Sets data2D too.
  void SetData(Text text);
  // A blank text counts as none.
  void SetData2D(Text text);

  // Zero or more, else BarcodeException.
  void SetImageWidth(float value);
  void SetImageHeight(float value);
  void SetBorderWidth(float value);
  void SetSupSpace(float value);
  void SetTextMargin(float value);
  // More than zero, else BarcodeException.
  void SetX(float value);
  void SetY(float value);
  void SetBarHeight(float value);
  void SetWideNarrowRatio(float value);
  // Zero or more, else ArgumentException.
  void SetMargins(const Margins& value);
  void SetResolution(const Resolution& value);
  // Any finite number of degrees, else BarcodeException. Less than one counts as none.
  void SetRotate(float degrees);
  // Sticks to 5 to 95 percent.
  void SetAztecErrorCorrection(int32_t percent);
};

}  // namespace korvo::generator
