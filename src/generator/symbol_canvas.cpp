/*
 * Paints a symbol, its texts, border and logo, and hands the result over as a bitmap or a PNG.
 * Bars and texts go into picture_, which starts with two colours, the background as 0 and black as
 * 1. Borders and images need Graphics, which turns the picture into a bitmap on first use. Since
 * results are then taken from the bitmap, bars and texts must be painted before that. Taking the
 * image moves the bitmap out, so it is the last step.
 */
#include "generator/symbol_canvas.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "common/numbers.h"
#include "drawing/paints.h"
#include "generator/rotation.h"
#include "raster/image_file.h"

namespace korvo::generator {
namespace {

constexpr drawing::ArgbColor kBlack = 0xFF000000;

// As a canvas paints it.
uint32_t ToPixel(drawing::ArgbColor color) {
  uint32_t value;
  if (color.Alpha() == 255) {
    raster::SetArgb(reinterpret_cast<uint8_t*>(&value), color.argb);
    return value;
  }
  // A translucent colour is painted on a single pixel and read back, so the background has the
  // very value that a canvas would give it.
  raster::Pixels pixel(1, 1);
  raster::Canvas(pixel).Clear(color.argb);
  std::memcpy(&value, pixel.Row(0), sizeof value);
  return value;
}

bool TakesFromOtherFonts(const text::PlacedLine& line) {
  return std::ranges::any_of(line.glyphs, [&](const text::PlacedGlyph& glyph) {
    return glyph.typeface != line.typefaces.front().get();
  });
}

float RoomAbove(const drawing::TextLine& first, float ascent) {
  // Ink is measured from the baseline with y growing downwards, so -y is how far it rises. Ink
  // 12.3 high over an ascent of 10 lacks 2.3 and gets 3 + 1 pixels.
  const float missing = -first.placed.ink.y - ascent;
  return missing > 0 ? std::ceil(missing) + 1 : 0;
}

float RoomBelow(const drawing::TextLine& last, float ascent) {
  const float missing = last.placed.ink.Bottom() - (last.size.height - ascent);
  return missing > 0 ? std::ceil(missing) + 1 : 0;
}

// A font's own letters get along with each other, but others may be higher and deeper.
float RoomBetween(const drawing::TextLine& upper, const drawing::TextLine& lower) {
  if (!TakesFromOtherFonts(upper.placed) && !TakesFromOtherFonts(lower.placed)) return 0;
  const float missing = upper.placed.ink.Bottom() - lower.placed.ink.y - lower.size.height;
  return std::max(std::ceil(missing), 0.0f);
}

}  // namespace

TextLines::TextLines(TextView text, const text::Font& font, float width) : font(font) {
  std::vector<drawing::TextLine> wrapped = drawing::WrapLines(text, font, width);
  if (wrapped.empty()) return;
  const float ascent = drawing::MeasureAscent(font);
  for (drawing::TextLine& line : wrapped) {
    // Must be worked out before the line is moved into `lines`.
    const float above = lines.empty() ? RoomAbove(line, ascent) : RoomBetween(lines.back(), line);
    lines.push_back({std::move(line), above});
  }
  below = RoomBelow(lines.back(), ascent);
  const float top = -lines[0].placed.ink.y - lines[0].above;
  // Set where the ink still rises above the rounded ascent: an ascent of 10.4 rounds to 10, and
  // ink 10.4 high then stands out although RoomAbove adds nothing.
  overhang = top > std::floor(ascent + 0.5f) ? 1 : 0;
}

float TextLines::Width() const {
  float width = 0;
  for (const drawing::TextLine& line : lines) width = std::max(width, line.size.width);
  return width;
}

float TextLines::Height() const {
  float height = below;
  for (const Line& line : lines) height += line.above + line.size.height;
  return height;
}

text::Font ScaleToPixels(const text::Font& font, const Resolution& resolution) {
  text::Font scaled = font;
  // A point is 1/72 inch: 8 points at 96 dots per inch become 10.67 pixels.
  scaled.Scale(resolution.dpiY / 72);
  return scaled;
}

SymbolCanvas::SymbolCanvas(Size size, const GeneratorSettings& settings, std::string_view pattern,
                           const ElementSizes& sizes, Point corner)
    : settings_(settings), picture_(size.width, {ToPixel(settings.backColor), ToPixel(kBlack)}) {
  DrawPattern(pattern, sizes, corner, size.height, picture_);
}

drawing::Graphics& SymbolCanvas::Graphics() {
  // Made on first demand, because TakePng has a direct way as long as there is no bitmap.
  if (!graphics_) {
    bitmap_ = std::make_unique<drawing::Bitmap>(picture_.ToPixels(), settings_.resolution.dpiX,
                                                settings_.resolution.dpiY);
    graphics_ = std::make_unique<drawing::Graphics>(*bitmap_);
  }
  return *graphics_;
}

drawing::Bitmap SymbolCanvas::TakeImage() {
  Graphics();
  // The graphics object draws on the bitmap, so it has to go before the bitmap is moved away.
  graphics_.reset();
  return RotateImage(std::move(*bitmap_), settings_.rotate);
}

std::vector<uint8_t> SymbolCanvas::TakePng() {
  // With neither a bitmap nor a rotation, picture_ is encoded directly. SetRotate turns small
  // angles into exactly 0, which this comparison relies on.
  if (!bitmap_ && settings_.rotate == 0) {
    return raster::EncodePng(picture_, settings_.resolution.dpiX, settings_.resolution.dpiY);
  }
  const drawing::Bitmap image = TakeImage();
  // Taken from the image and not from the settings, since quarter turns exchange the two
  // resolutions.
  return raster::EncodePng(image.Pixels(), image.GetHorizontalResolution(),
                           image.GetVerticalResolution());
}

void SymbolCanvas::FillBar(const Rectangle& area) {
  picture_.Fill(raster::MovedBy(area, origin_), 1);
}

void SymbolCanvas::DrawBorderLine(PointF from, PointF to, int thickness) {
  drawing::Pen pen(drawing::SolidBrushData{settings_.borderColor}, thickness);
  pen.SetDashStyle(settings_.borderDashStyle);
  drawing::PenPaint line = drawing::PenPaintFactory::CreatePaint(pen);
  // Without this, edges between two pixels would come out in mixed colours.
  line.paint.antiAlias = false;
  // The points are used as they are; unlike bars, texts and images they are not moved by origin_.
  Graphics().Canvas().StrokePath(VectorPath::FromLine(from, to), line.paint, line.stroke);
}

void SymbolCanvas::DrawLines(const TextLines& text, drawing::ArgbColor color, PointF corner,
                             float width, drawing::StringAlignment alignment) {
  const float ascent = drawing::MeasureAscent(text.font);
  float top = corner.y + origin_.y;
  for (const TextLines::Line& line : text.lines) {
    top += line.above;
    // For a width of 100 and a line of 60, the indent is 0 for kNear, 20 for kCenter and 40
    // otherwise.
    const float spare = alignment == drawing::StringAlignment::kNear ? 0 : width - line.size.width;
    const float indent = alignment == drawing::StringAlignment::kCenter ? spare / 2 : spare;
    // Subtracting ink.x puts the visible left edge of the ink at the indent, rather than the pen's
    // position.
    const float left = corner.x + origin_.x + (indent - line.placed.ink.x);
    DrawLine(line.placed, text.font, color, {left, top + ascent});
    top += line.size.height;
  }
}

void SymbolCanvas::DrawLine(const text::PlacedLine& line, const text::Font& font,
                            drawing::ArgbColor color, PointF pen) {
  for (const text::GlyphRun& run : line.RunsFrom(pen)) {
    const bool embolden = font.HasSyntheticBold();
    picture_.Paint(run.typeface->Ink(run.glyphs, font.Size(), embolden, {}), color.argb);
  }
  const auto drawRule = [&](float y) {
    const float thickness = std::max(font.StrikeoutThickness(), 1.0f);
    const int left = ToInt(std::round(pen.x)), top = ToInt(std::round(y));
    // Both ends are rounded, not the length: from 10.4 with an advance of 20.3 the rule runs from
    // 10 to 31.
    const Rectangle rule{left, top, ToInt(std::round(pen.x + line.advance)) - left,
                         ToInt(std::round(top + thickness)) - top};
    const Rectangle all{0, 0, picture_.Width(), picture_.Height()};
    // Cut to the picture, as a rule may reach beyond its edge. 255 is full coverage.
    const auto ink = std::make_shared<raster::Coverage>(Intersection(rule, all), 255);
    picture_.Paint(std::vector<raster::PlacedInk>{{ink, {}}}, color.argb);
  };
  if ((font.Style() & text::kUnderline) != 0) drawRule(pen.y + font.Size() / 10);
  if ((font.Style() & text::kStrikeout) != 0) drawRule(pen.y - font.StrikeoutPosition());
}

void SymbolCanvas::DrawImage(const drawing::Image& image, const RectangleF& target) {
  Graphics().DrawImage(image,
                       {origin_.x + target.x, origin_.y + target.y, target.width, target.height});
}

}  // namespace korvo::generator
