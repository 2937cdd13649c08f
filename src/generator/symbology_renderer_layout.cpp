// How a symbology's renderer sizes and draws what it has encoded.
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/errors.h"
#include "common/limits.h"
#include "common/numbers.h"
#include "generator/rotation.h"
#include "generator/symbology_renderer.h"
#include "generator/units.h"

namespace korvo::generator {
namespace {

// Bounds only sides that are asked for: ComputeSizes cuts them to it, RenderToSize refuses what
// lies beyond. A picture that sizes itself meets its limit in CheckPictureSize.
constexpr int kMaxAskedSide = 9999;
constexpr int kMaxLength = 999;  // of everything but the picture itself
constexpr size_t kMaxPrintedText = 1000;

// In modules: what stays clear between a symbol and its border, and between a symbol and its
// supplement.
constexpr int kLinearQuietZone = 10, kMatrixQuietZone = 2, kSupplementQuietZone = 7;

// Longer words, web addresses say, may be broken where a line ends.
constexpr size_t kLongestWholeWord = 24;

// Far beyond any picture, so that sums of a few lengths stay numbers.
constexpr float kFarAway = 1'000'000;

// The cap comes first, so that an infinite length becomes a million before it is turned into an
// int. With the default rounding mode halves go to the even number: 2.5 gives 2, 3.5 gives 4.
int Round(float pixels) { return ToInt(std::nearbyint(std::min(pixels, kFarAway))); }

std::string Describe(Size size) {
  return std::to_string(size.width) + " x " + std::to_string(size.height) + " pixels";
}

// The product is taken in 64 bits, since two large sides can overflow an int. DrawPicture calls
// this before it creates the canvas.
void CheckPictureSize(Size size) {
  if (size.width > limits::kMaxImageSide || size.height > limits::kMaxImageSide ||
      int64_t{size.width} * size.height > limits::kMaxImagePixels) {
    throw BarcodeException("The picture would have " + Describe(size) + "; the limit is " +
                           std::to_string(limits::kMaxImageSide) + " a side and " +
                           std::to_string(limits::kMaxImagePixels) + " in all.");
  }
}

// Bars and spaces only, one row: such a symbol is still read when it is cut lower.
bool IsLinear(std::string_view pattern) {
  // A line feed is not in the set, so a pattern of several rows counts as a matrix even if its
  // rows hold nothing but these characters.
  return pattern.find_first_not_of("012*") == std::string_view::npos;
}

// Gives 0 if there is no word short enough to be kept whole; WidenForWords then sees no reason to
// grow. For "ab cd" the words are 0 to 2 and 3 to 5, and the next start, 6, ends the loop.
float WidestWholeWord(TextView text, const text::Font& font) {
  constexpr TextView kSpaces = u" \t\n";
  float widest = 0;
  for (size_t start = 0, end; start < text.size(); start = end + 1) {
    end = std::min(text.find_first_of(kSpaces, start), text.size());
    if (end - start > kLongestWholeWord) continue;
    widest =
        std::max(widest, drawing::MeasureStringSize(text.substr(start, end - start), font).width);
  }
  return widest;
}

}  // namespace

// The cap keeps one huge setting, a margin for instance, from deciding the size of the picture
// alone. Negative lengths pass through; callers raise them with std::max or std::clamp where it
// matters.
float SymbologyRenderer::HorizontalPixels(float length) const {
  return std::min<float>(
      BarcodeUnitConverter::ToPixels(settings_.unit, settings_.resolution.dpiX, length),
      kMaxLength);
}

float SymbologyRenderer::VerticalPixels(float length) const {
  return std::min<float>(
      BarcodeUnitConverter::ToPixels(settings_.unit, settings_.resolution.dpiY, length),
      kMaxLength);
}

// Keeps a length the same on paper when the two resolutions differ: at 300 by 600 dpi, 2 pixels
// across are 4 pixels down.
float SymbologyRenderer::ToVertical(float horizontalPixels) const {
  return horizontalPixels * settings_.resolution.dpiY / settings_.resolution.dpiX;
}

// Modules have whole pixels, so that equal bars come out equally wide. The result may still be 0
// here; ComputeSizes raises it to 1.
void SymbologyRenderer::ComputeModuleWidthPixels() {
  metrics_.moduleWidth = WholePixels(HorizontalPixels(settings_.x));
}

void SymbologyRenderer::ComputeBarHeightPixels() {
  metrics_.barHeight = WholePixels(VerticalPixels(settings_.barHeight));
}

// A border that is asked for never rounds away: 0.1 mm at 96 dpi are 0.38 pixels and become 1.
// Other methods take a borderX of 0 to mean that there is no border.
void SymbologyRenderer::ComputeBorderPixels() {
  if (!settings_.hasBorder || settings_.borderWidth == 0) return;
  metrics_.borderX = std::max(Round(HorizontalPixels(settings_.borderWidth)), 1);
  metrics_.borderY = std::max(Round(VerticalPixels(settings_.borderWidth)), 1);
}

// Starts from empty metrics, so ChooseModuleWidth can repeat the layout with another X and nothing
// of the last try remains. With autoResize the picture's sides are left to PlaceHorizontally and
// PlaceVertically.
void SymbologyRenderer::ComputeSizes() {
  metrics_ = {};
  if (!settings_.autoResize) {
    const float dpiX = settings_.resolution.dpiX, dpiY = settings_.resolution.dpiY;
    metrics_.imageWidth =
        std::min(Round(BarcodeUnitConverter::ToPixels(settings_.unit, dpiX, settings_.imageWidth)),
                 kMaxAskedSide);
    metrics_.imageHeight =
        std::min(Round(BarcodeUnitConverter::ToPixels(settings_.unit, dpiY, settings_.imageHeight)),
                 kMaxAskedSide);
  }
  ComputeModuleWidthPixels();
  metrics_.moduleWidth = std::clamp(metrics_.moduleWidth, 1, kMaxLength);
  // Wide bars are a whole multiple of the narrow ones. A ratio of 2.5 becomes 3, so modules of 3
  // pixels give wide bars of 9. This needs the module width after its clamp.
  const int ratio = std::clamp(ToInt(settings_.wideNarrowRatio + 0.5), 2, 10);
  metrics_.wideWidth = metrics_.moduleWidth * ratio;
  ComputeBarHeightPixels();
  metrics_.barHeight = std::clamp(metrics_.barHeight, 1, kMaxLength);
  ComputeBorderPixels();
}

// What a text may take across the whole picture: the edge keeps some distance.
Rectangle SymbologyRenderer::TextArea(int top) const {
  // Depends on imageWidth, so PlaceHorizontally must have run. With a picture of 200 pixels, a
  // border of 2 and modules of 3 the edge is 8 and the text gets 184.
  const int edge = metrics_.borderX + 2 * metrics_.moduleWidth;
  return {edge, top, std::max(metrics_.imageWidth - 2 * edge, 1), 0};
}

// An empty result means that the text is neither given room nor drawn. The text is kept beside its
// lines because WidenForWords measures the unbroken words again.
std::optional<SymbologyRenderer::PlacedText> SymbologyRenderer::Place(
    TextView text, const text::Font& font) const {
  if (font.Size() <= 0) return std::nullopt;
  const text::Font scaled = ScaleToPixels(font, settings_.resolution);
  TextLines lines(text, scaled, TextArea(0).width);
  // In a picture of given size a text of three or more lines is left out, as it would take the
  // height that the symbol needs.
  if (lines.lines.empty() || (dropsLongTexts_ && lines.lines.size() > 2)) return std::nullopt;
  return PlacedText{Text(text), std::move(lines)};
}

// The order matters: texts wrap at the width of the picture, and its height depends on how many
// lines they take. pattern_ must be ready, so PrepareEncoding comes before.
void SymbologyRenderer::ComputeLayout() {
  ComputeSizes();
  const Size bars = MeasurePattern(pattern_, metrics_);
  PlaceHorizontally(Round(bars.width));
  PlaceTexts();
  // A wider picture wraps its texts differently, so they are placed again. Where the width was
  // asked for, words stay broken.
  if (settings_.autoResize && !dropsLongTexts_ && WidenForWords()) PlaceTexts();
  PlaceVertically(Round(bars.height));
}

// Assigns all three texts anew, so that a second call leaves nothing from the narrower picture.
void SymbologyRenderer::PlaceTexts() {
  const auto placeCaption = [this](const TextBlockSettings& block) {
    return block.visible ? Place(block.text, block.font) : std::nullopt;
  };
  topText_ = placeCaption(settings_.topTextBlock);
  bottomText_ = placeCaption(settings_.bottomTextBlock);
  text_.reset();
  if (settings_.textPosition != TextPosition::None) {
    text_ = Place(GetDisplayText().substr(0, kMaxPrintedText), settings_.textFont);
  }
}

// Lets the picture grow on both sides of the symbol until no word is broken. Returns whether it
// did.
bool SymbologyRenderer::WidenForWords() {
  float widest = 0;
  for (const auto* text : {&text_, &topText_, &bottomText_}) {
    // Measures only texts in which a word was really cut; a text that merely wraps between words
    // is no reason to grow.
    if (!*text || std::ranges::none_of((*text)->lines.lines, &drawing::TextLine::cutsWord))
      continue;
    widest = std::max(widest, WidestWholeWord((*text)->text, (*text)->lines.font));
  }
  // If the widest word takes 120.3 pixels and the area has 100, 21 are missing: the picture grows
  // by 21 and the symbol moves by 10, which leaves the odd pixel on the right.
  const int missing = Round(std::ceil(widest)) - TextArea(0).width;
  if (missing <= 0) return false;
  metrics_.imageWidth += missing;
  metrics_.symbolX += missing / 2;
  return true;
}

// Without a border the surroundings of the picture may serve as quiet zone, so none is demanded
// unless ChooseModuleWidth asks for it. Modules of 3 pixels give 30 for a linear symbol and 6 for
// a matrix.
int SymbologyRenderer::QuietZone() const {
  if (metrics_.borderX == 0 && !keepsQuietZone_) return 0;
  return (IsLinear(pattern_) ? kLinearQuietZone : kMatrixQuietZone) * metrics_.moduleWidth;
}

// With an endless width nothing wraps, so the result tells how wide the text is by itself.
TextLines SymbologyRenderer::LayOut(TextView line) const {
  constexpr float kEndless = std::numeric_limits<float>::infinity();
  return {line, ScaleToPixels(settings_.textFont, settings_.resolution), kEndless};
}

// Above the bars, the text of the symbol may need the place.
bool SymbologyRenderer::HasSupplementText() const {
  if (supplementPattern_.empty() || settings_.textPosition == TextPosition::None) return false;
  // A text above that is wider than the main bars is spread over the picture by DrawText and would
  // run into the digits of the supplement.
  return settings_.textPosition == TextPosition::Below ||
         LayOut(GetDisplayText()).Width() <= metrics_.mainWidth;
}

// Over the middle of its bars, seen from the symbol. Digits that are much wider than these begin
// behind the bars of the symbol.
RectangleF SymbologyRenderer::PlaceSupplementText() const {
  const TextLines digits = LayOut(supplementText_);
  const SizeF size{digits.Width(), digits.Height()};
  const auto bars = static_cast<float>(supplementPattern_.size() * metrics_.moduleWidth);
  // The supplement's bars end at symbolWidth. If that is 300, the bars take 60 and the digits 40,
  // they begin at 250, in the middle of 240 to 300.
  const float centred = metrics_.symbolWidth - (bars + size.width) / 2;
  const float first = metrics_.mainWidth + metrics_.moduleWidth;
  return {std::max(centred, first), 0, size.width, size.height};
}

// A picture that sizes itself grows around symbol and margins. One of given width only centres the
// symbol, and its margins may shrink down to the quiet zone.
void SymbologyRenderer::PlaceHorizontally(int barsWidth) {
  RenderMetrics& m = metrics_;
  m.mainWidth = m.symbolWidth = barsWidth;
  if (!supplementPattern_.empty()) {
    // The supplement's distance never falls below 7 modules, whatever SupSpace says. Main bars of
    // 190 pixels, modules of 2 and a supplement of 47 modules make 190 + 14 + 94 = 298.
    const int space = WholePixels(HorizontalPixels(settings_.supSpace));
    m.symbolWidth += std::max(space, kSupplementQuietZone * m.moduleWidth) +
                     static_cast<int>(supplementPattern_.size()) * m.moduleWidth;
  }
  const int quietZone = QuietZone();
  const float left = std::max<float>(HorizontalPixels(settings_.margins.left), quietZone);
  float right = std::max<float>(HorizontalPixels(settings_.margins.right), quietZone);
  if (!settings_.autoResize) {
    // Only the quiet zones must fit here, while the width named in the message has room for the
    // margins too.
    if (m.symbolWidth + 2 * quietZone > m.imageWidth - 2 * m.borderX) {
      ThrowNeeds("With this X and the margins, it needs an ImageWidth",
                 m.symbolWidth + 2 * m.borderX + left + right, settings_.resolution.dpiX);
    }
    m.symbolX = (m.imageWidth - m.symbolWidth) / 2;
    return;
  }
  // Wide digits can stick out past the last bar. If the symbol is 298 wide and they end at 310.4,
  // the right margin becomes at least 311 + 2 - 298 = 15 with modules of 2.
  if (HasSupplementText()) {
    const float end = std::ceil(PlaceSupplementText().Right()) + m.moduleWidth;
    right = std::max(right, end - m.symbolWidth);
  }
  m.symbolX = m.borderX + Round(left);
  m.imageWidth = Round(m.symbolWidth + 2 * m.borderX + left + right);
  // RenderToSize sets leastWidth_ to give texts the whole width it has. The symbol stays in the
  // middle of what is added.
  const int spare = std::max(leastWidth_ - m.imageWidth, 0);
  m.symbolX += spare / 2;
  m.imageWidth += spare;
}

// From the top down: caption, symbol, caption. In a picture of given height the symbol stands in
// the middle of what the captions leave.
void SymbologyRenderer::PlaceVertically(int barsHeight) {
  RenderMetrics& m = metrics_;
  // A caption's letters may reach above their line; the margin is at least that overhang, so they
  // do not run into the border.
  const float topMargin = std::max(VerticalPixels(settings_.topTextBlock.margin),
                                   topText_ ? topText_->lines.overhang : 0);
  const float bottomMargin = VerticalPixels(settings_.bottomTextBlock.margin);
  // Letters that touch the modules of a symbol hide it.
  const float clear = IsLinear(pattern_) ? 0 : std::ceil(ToVertical(m.moduleWidth));
  const float textMargin =
      std::max({VerticalPixels(settings_.textMargin), clear, text_ ? text_->lines.overhang : 0});
  // A caption that is absent takes its margin with it. The text of the symbol has its margin
  // twice, towards the bars and on its other side.
  const float topHeight = topText_ ? topMargin + topText_->lines.Height() : 0;
  const float bottomHeight = bottomText_ ? bottomMargin + bottomText_->lines.Height() : 0;
  const float textHeight = text_ ? 2 * textMargin + text_->lines.Height() : 0;
  const float fixedHeight = 2 * m.borderY + topHeight + bottomHeight + textHeight;

  // A linear symbol may touch what stands above and below it.
  const float captionZone = topText_ || bottomText_ ? clear : 0;
  // Without a quiet zone a matrix still keeps one module clear if there is a caption.
  const float quietZone =
      IsLinear(pattern_) ? 0 : std::max(std::ceil(ToVertical(QuietZone())), captionZone);
  float above = std::max(VerticalPixels(settings_.margins.top), quietZone);
  float below = std::max(VerticalPixels(settings_.margins.bottom), quietZone);
  const float wholeHeight = fixedHeight + barsHeight + above + below;
  if (settings_.autoResize) {
    m.imageHeight = Round(wholeHeight);
  } else {
    // What is left for the bars once captions, text and quiet zones have their share; the top and
    // bottom margins give way. Of 100 pixels with 30 fixed and no quiet zone, 70 remain, and
    // linear bars of 90 are cut to 70.
    const int room = ToInt(m.imageHeight - fixedHeight - 2 * quietZone);
    if (barsHeight > room) {
      if (room < 1 || !IsLinear(pattern_)) {
        ThrowNeeds("It needs an ImageHeight", wholeHeight, settings_.resolution.dpiY);
      }
      // Both must change: the canvas is built from the metrics, the lines below use the parameter.
      m.barHeight = barsHeight = room;
    }
    // With nothing kept below, the bottom caption moves down to the border or the edge of the
    // picture.
    above = quietZone + (room - barsHeight) / 2.0f;
    below = 0;
  }

  m.symbolY = Round(m.borderY + topHeight + above);
  m.symbolHeight = Round(barsHeight + textHeight);
  // barsTop, barsBottom and the top of text_ count from symbolY, but the tops of the captions from
  // the edge of the picture. DrawPicture sets the origin to match.
  m.barsTop = settings_.textPosition == TextPosition::Above ? Round(textHeight) : 0;
  m.barsBottom = m.barsTop + barsHeight;
  if (text_) text_->top = Round((m.barsTop > 0 ? 0 : m.barsBottom) + textMargin);
  if (topText_) topText_->top = Round(m.borderY + topMargin);
  // With 10 pixels below and a module of 4 the margin is 5. With 4 below and a module of 3 it is
  // only 1, so that the caption stays one module away from the symbol.
  if (bottomText_) {
    // In the middle of the margin between symbol and edge.
    const float margin = std::min(below / 2, std::max(below - clear, 0.0f));
    bottomText_->top = Round(m.imageHeight - m.borderY - margin - bottomText_->lines.Height());
  }
}

// The resolution is that of the turned picture.
void SymbologyRenderer::TurnResolution() {
  // True for 90, 270 and -90 degrees. It must come before any length is turned into pixels, and
  // just once, as a second call would swap the values back.
  if (std::abs(std::fmod(settings_.rotate, 180.0f)) != 90) return;
  std::swap(settings_.resolution.dpiX, settings_.resolution.dpiY);
}

Size SymbologyRenderer::TurnedPictureSize() const {
  return RotatedSize({metrics_.imageWidth, metrics_.imageHeight}, settings_.rotate, ToVertical(1));
}

// Each step needs the one before: the resolution sets the pixels, the encoding gives the pattern,
// and the layout gives the metrics from which DrawPicture works.
drawing::Bitmap SymbologyRenderer::RenderImage() {
  TurnResolution();
  PrepareEncoding();
  ComputeLayout();
  return DrawPicture().TakeImage();
}

std::vector<uint8_t> SymbologyRenderer::RenderPng() {
  TurnResolution();
  PrepareEncoding();
  ComputeLayout();
  return DrawPicture().TakePng();
}

// Needs a finished layout. The turned picture is checked as well, since a slanted one needs more
// room than the upright one.
SymbolCanvas SymbologyRenderer::DrawPicture() {
  const Size size{metrics_.imageWidth, metrics_.imageHeight};
  CheckPictureSize(size);
  CheckPictureSize(TurnedPictureSize());
  SymbolCanvas canvas(size, settings_, pattern_, metrics_,
                      {metrics_.symbolX, metrics_.symbolY + metrics_.barsTop});
  canvas.SetOrigin({metrics_.symbolX, metrics_.symbolY});
  if (text_) DrawText(canvas, text_->top);
  if (!supplementPattern_.empty()) DrawSupplement(canvas);
  // Captions and border are placed in the picture, text, supplement and logo in the symbol, hence
  // the changes of origin. The logo comes last, to lie on top of the modules.
  canvas.SetOrigin({0, 0});
  DrawCaption(canvas, topText_, settings_.topTextBlock);
  DrawCaption(canvas, bottomText_, settings_.bottomTextBlock);
  PaintBorder(canvas);
  canvas.SetOrigin({metrics_.symbolX, metrics_.symbolY});
  if (settings_.qrCodeLogoImage && symbology_.options.takesLogo) DrawLogo(canvas);
  return canvas;
}

void SymbologyRenderer::PaintBorder(SymbolCanvas& canvas) {
  if (metrics_.borderX == 0 || metrics_.borderY == 0) return;
  // A line is given by its middle: at half its thickness it lies wholly inside the picture. A
  // border of 4 is drawn along 2 and covers 0 to 4.
  const float x = metrics_.borderX / 2.0f, y = metrics_.borderY / 2.0f;
  const float right = metrics_.imageWidth, bottom = metrics_.imageHeight;
  canvas.DrawBorderLine({0, y}, {right, y}, metrics_.borderY);
  canvas.DrawBorderLine({0, bottom - y}, {right, bottom - y}, metrics_.borderY);
  canvas.DrawBorderLine({x, 0}, {x, bottom}, metrics_.borderX);
  canvas.DrawBorderLine({right - x, 0}, {right - x, bottom}, metrics_.borderX);
}

void SymbologyRenderer::DrawCaption(SymbolCanvas& canvas, const std::optional<PlacedText>& text,
                                    const TextBlockSettings& block) {
  if (!text) return;
  const Rectangle area = TextArea(text->top);
  canvas.DrawLines(text->lines, block.color, ToFloat(area.Location()), area.width, block.alignment);
}

// Beside the bars; a text that is wider than they are takes the width of the picture.
void SymbologyRenderer::DrawText(SymbolCanvas& canvas, int top) {
  Rectangle area{0, top, metrics_.mainWidth, 0};
  // TextArea counts from the edge of the picture, the canvas here from the symbol. With an edge of
  // 8 and symbolX at 30, the area starts at -22.
  if (text_->lines.Width() > metrics_.mainWidth) {
    area = TextArea(top);
    area.x -= metrics_.symbolX;
  }
  canvas.DrawLines(text_->lines, drawing::colors::kBlack, ToFloat(area.Location()), area.width,
                   settings_.textAlignment);
}

// To the right of the symbol, its digits on top and its bars as deep as those of the symbol.
void SymbologyRenderer::DrawSupplement(SymbolCanvas& canvas) {
  const int width = static_cast<int>(supplementPattern_.size()) * metrics_.moduleWidth;
  const int left = metrics_.symbolWidth - width;
  int top = metrics_.barsTop;
  // The digits appear only along with the symbol's own text; if that was dropped, the bars take
  // the full height.
  if (text_ && HasSupplementText()) {
    const RectangleF text = PlaceSupplementText();
    // On low bars the digits would leave nothing to scan.
    const bool hasRoom =
        metrics_.symbolX + text.Right() <= metrics_.imageWidth - metrics_.borderX &&
        (top > 0 || 2 * text.height <= metrics_.barsBottom);
    if (hasRoom) {
      canvas.DrawLines(LayOut(supplementText_), drawing::colors::kBlack,
                       {text.x, top > 0 ? text_->top : 0.0f});
    }
    // With the text below, the bars start under the digits: of 80 pixels, digits of 12 leave bars
    // of 68. Digits beside a text above take nothing from them.
    if (hasRoom && top == 0) top = Round(text.height);
  }
  const ElementSizes sizes{.moduleWidth = metrics_.moduleWidth,
                           .barHeight = metrics_.barsBottom - top};
  for (Rectangle bar : LayOutBars(supplementPattern_, sizes)) {
    canvas.FillBar({left + bar.x, top, bar.width, bar.height});
  }
}

// In the middle of the symbol, a fifth of its side.
void SymbologyRenderer::DrawLogo(SymbolCanvas& canvas) {
  const drawing::Image& logo = *settings_.qrCodeLogoImage;
  const float side = metrics_.mainWidth;
  // The longer side of the logo decides, so its shape is kept: on a symbol of 200 pixels a logo of
  // 100 by 50 is drawn as 40 by 20, given equal resolutions.
  const float scale = 0.2f * side / std::max(logo.Width(), logo.Height());
  const float width = logo.Width() * scale, height = ToVertical(logo.Height() * scale);
  const float middle = (metrics_.barsTop + metrics_.barsBottom) / 2.0f;
  canvas.DrawImage(logo, {(side - width) / 2, middle - height / 2, width, height});
}

drawing::Bitmap SymbologyRenderer::RenderToSize(Size size) {
  const Size target{WholePixels(BarcodeUnitConverter::ToPixels(
                        settings_.unit, settings_.resolution.dpiX, size.width)),
                    WholePixels(BarcodeUnitConverter::ToPixels(
                        settings_.unit, settings_.resolution.dpiY, size.height))};
  if (target.width < 1 || target.height < 1 || target.width > kMaxAskedSide ||
      target.height > kMaxAskedSide) {
    throw BarcodeException("A picture of " + Describe(target) +
                           " was asked for; its sides must be 1 to " +
                           std::to_string(kMaxAskedSide) + ".");
  }
  // Comes after the target is converted, because the size asked for is that of the turned picture,
  // while the layout works on the unturned one.
  TurnResolution();
  PrepareEncoding();
  settings_.autoResize = true;
  settings_.hasBorder = false;
  settings_.itf14BearerBars = 0;
  dropsLongTexts_ = true;
  // Texts may take the whole width, but where the picture is turned askew.
  if (std::fmod(settings_.rotate, 90.0f) == 0) {
    // The layout is made before the turn, so at 90 degrees its width becomes the height of the
    // target.
    leastWidth_ = std::fmod(settings_.rotate, 180.0f) == 0 ? target.width : target.height;
  }
  ChooseModuleWidth(target);

  drawing::Bitmap picture(target.width, target.height);
  drawing::Graphics graphics(picture);
  graphics.Clear(settings_.backColor);
  // Draws the layout that ChooseModuleWidth left in the metrics. What the symbol does not fill
  // keeps the background colour.
  const drawing::Bitmap symbol = DrawPicture().TakeImage();
  graphics.DrawImageAt(symbol, (target.width - symbol.Width()) / 2,
                       (target.height - symbol.Height()) / 2);
  return picture;
}

// Tries whole module widths from the widest down, each with a complete layout, as texts and quiet
// zones change with it. The first that fits is therefore the largest.
void SymbologyRenderer::ChooseModuleWidth(Size target) {
  const float unitsPerPixel =
      1 / BarcodeUnitConverter::ToPixels(settings_.unit, settings_.resolution.dpiX, 1);
  const float rowShape = settings_.y / settings_.x;
  const int modules = static_cast<int>(std::min(pattern_.find('\n'), pattern_.size()));
  // No turn makes room for more than both sides together.
  const int widest = std::min((target.width + target.height) / modules, kMaxLength);
  // The margins were chosen before anybody knew how wide a module is. Only where the smallest
  // symbol has no room for a quiet zone they have to do.
  for (const bool keepsQuietZone : {true, false}) {
    keepsQuietZone_ = keepsQuietZone;
    for (int width = widest; width > 0; --width) {
      // Half a pixel more than needed, so that rounding errors in the unit conversion cannot cost
      // a pixel: for 3 it aims at 3.5, which WholePixels takes as 3. The rows keep their shape
      // through Y.
      settings_.x = (width + 0.5f) * unitsPerPixel;
      settings_.y = settings_.x * rowShape;
      ComputeLayout();
      const Size size = TurnedPictureSize();
      if (size.width <= target.width && size.height <= target.height) return;
    }
  }
  throw BarcodeException("The symbol does not fit into " + Describe(target) + ". " +
                         (IsLinear(pattern_) ? "With this BarHeight, it" : "It") + " needs " +
                         Describe(TurnedPictureSize()) + ".");
}

// Always throws, and rounds up so that the length named is enough: 100.2 pixels at 96 dpi in
// inches are 101 / 96 = 1.052, shown as 1.06. std::to_string writes six decimals, of which four
// are cut.
void SymbologyRenderer::ThrowNeeds(std::string_view what, float pixels, float dpi) const {
  const float length = std::ceil(pixels) / BarcodeUnitConverter::ToPixels(settings_.unit, dpi, 1);
  std::string hundredths = std::to_string(std::ceil(length * 100) / 100);
  hundredths.resize(hundredths.size() - 4);
  throw BarcodeException("The symbol does not fit into the picture. " + std::string(what) + " of " +
                         hundredths + ".");
}

}  // namespace korvo::generator
