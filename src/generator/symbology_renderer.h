#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/text.h"
#include "drawing/image.h"
#include "generator/pattern.h"
#include "generator/settings.h"
#include "generator/symbol_canvas.h"
#include "generator/symbologies.h"

namespace korvo::generator {

// Where everything of one picture stands, in whole pixels.
struct RenderMetrics : ElementSizes {
  int borderX = 0, borderY = 0;  // thickness of the border at the sides, and above and below
  int imageWidth = 0, imageHeight = 0;
  int symbolX = 0, symbolY = 0;  // upper left corner of the symbol: bars and human-readable text
  int symbolWidth = 0, symbolHeight = 0;
  int mainWidth = 0;                // of the bars without the supplement
  int barsTop = 0, barsBottom = 0;  // seen from symbolY
};

// Turns the settings into a picture of one symbol. A symbology derives from it and overrides
// Encode, and where needed how data is cleaned, sizes are chosen and texts are drawn. An object
// draws one symbol and owns a copy of the settings that it may change.
class SymbologyRenderer {
 public:
  explicit SymbologyRenderer(const GeneratorSettings& settings);
  virtual ~SymbologyRenderer() = default;
  SymbologyRenderer(const SymbologyRenderer&) = delete;
  SymbologyRenderer& operator=(const SymbologyRenderer&) = delete;

  // The picture as the settings size it. All of these throw BarcodeException where the data cannot
  // be encoded or the symbol does not fit.
  drawing::Bitmap RenderImage();
  std::vector<uint8_t> RenderPng();

  // A picture of exactly this size, given in the unit of the settings: the symbol without border,
  // its modules as wide as they fit together with texts and margins, in the middle.
  drawing::Bitmap RenderToSize(Size size);

  // Encodes the data: fills pattern and texts.
  void PrepareEncoding();

  const std::string& GetPattern() const { return pattern_; }
  // What people read beside the bars; with the check characters where the settings ask for them.
  Text GetDisplayText() const;
  const Text& GetCheckText() const { return checkText_; }
  const std::string& GetSupplementPattern() const { return supplementPattern_; }

 protected:
  // The data as Encode takes it, by the symbology's row: without separators, filled up to its
  // length. Refuses what would lose a character. PrepareEncoding calls it before Encode.
  virtual Text ValidateData(const Text& text) const;

  // The pattern of `text`, as pattern.h describes it. The display text is the caller's data and the
  // check text is empty unless it sets them.
  virtual std::string Encode(const Text& text) = 0;

  // Whether a supplement of two or five digits may stand to the right of the symbol.
  bool IsSplitTextType() const { return symbology_.options.takesSupplement; }

  // Set the fields of metrics_ that they are named for, in this order; all are kept within 1 to 999
  // pixels afterwards. The second one sets the heights of short and four-state bars too.
  virtual void ComputeModuleWidthPixels();
  virtual void ComputeBarHeightPixels();
  virtual void ComputeBorderPixels();

  // Draws what surrounds the symbol. The origin is the corner of the picture.
  virtual void PaintBorder(SymbolCanvas& canvas);

  // Draws the human-readable text after the bars. The origin is the corner of the symbol; `top` is
  // where the layout has left room for the text, above or below the bars.
  virtual void DrawText(SymbolCanvas& canvas, int top);

  void SetDisplayText(Text text) { displayText_ = std::move(text); }
  void SetCheckText(Text text) { checkText_ = std::move(text); }

  // The steps of ValidateData. A check digit behind a number gives way to the computed one; a trade
  // item number may have its identifier and zeros in front.
  Text KeepCharacters(TextView text) const;
  Text FitNumber(Text digits) const;
  Text FitGtin(const Text& text) const;

  // By the settings and the symbology's row.
  bool WantsCheckSum() const;
  // The check characters that the symbology gives `data`, kept as the check text.
  Text ComputeCheckText(TextView data);

  // One line in the font of the human-readable text.
  TextLines LayOut(TextView line) const;

  // `why` goes on after "it".
  [[noreturn]] void ThrowInvalidData(std::string_view why) const;
  [[noreturn]] void ThrowWrongLength(TextView digits) const;

  // A length of the settings, not rounded, at most 999.
  float HorizontalPixels(float length) const;
  float VerticalPixels(float length) const;
  // As long on paper, along the other side.
  float ToVertical(float horizontalPixels) const;

  GeneratorSettings settings_;
  const Symbology& symbology_;
  RenderMetrics metrics_;

 private:
  struct PlacedText {
    Text text;
    TextLines lines;
    int top = 0;
  };

  Text GetText() const;
  void CheckReadability() const;

  void ComputeSizes();
  void ComputeLayout();
  void PlaceTexts();
  bool WidenForWords();
  int QuietZone() const;  // in pixels; 0 where the margins alone decide
  bool HasSupplementText() const;
  RectangleF PlaceSupplementText() const;
  void PlaceHorizontally(int barsWidth);
  void PlaceVertically(int barsHeight);
  Rectangle TextArea(int top) const;
  std::optional<PlacedText> Place(TextView text, const text::Font& font) const;
  void TurnResolution();
  Size TurnedPictureSize() const;
  void ChooseModuleWidth(Size target);
  // Names the length in the unit of the settings, rounded up.
  [[noreturn]] void ThrowNeeds(std::string_view what, float pixels, float dpi) const;

  SymbolCanvas DrawPicture();
  void DrawCaption(SymbolCanvas& canvas, const std::optional<PlacedText>& text,
                   const TextBlockSettings& block);
  void DrawSupplement(SymbolCanvas& canvas);
  void DrawLogo(SymbolCanvas& canvas);

  std::string pattern_, supplementPattern_;
  Text displayText_, checkText_, supplementText_;
  std::optional<PlacedText> text_, topText_, bottomText_;
  bool dropsLongTexts_ = false;  // instead of breaking them into more than two lines
  bool keepsQuietZone_ = false;  // without a border, too
  int leastWidth_ = 0;           // of the picture, with autoResize
};

}  // namespace korvo::generator
