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

constexpr drawing::ArgbColor kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

// As a canvas paints it.
uint32_t ToPixel(drawing::ArgbColor color) {
  uint32_t value;
  if (color.Alpha() == 255) {
    raster::SetArgb(reinterpret_cast<uint8_t*>(&value), color.argb);
    return value;
  }
  raster::Pixels pixel(1, 1);
  raster::Canvas(pixel).Clear(color.argb);
  std::memcpy(&value, pixel.Row(0), sizeof value);
  return value;
}

}  // namespace

TextLines::TextLines(TextView text, const text::Font& font, float width)
    : font(font), lines(drawing::WrapLines(text, font, width)), accents(0) {
  if (lines.empty()) return;
  const float ascent = drawing::MeasureAscent(font);
  const float above = -lines[0].placed.InkTop() - ascent;
  if (above > 0) accents = std::ceil(above) + 1;
}

float TextLines::Width() const {
  float width = 0;
  for (const drawing::TextLine& line : lines) width = std::max(width, line.size.width);
  return width;
}

float TextLines::Height() const {
  float height = accents;
  for (const drawing::TextLine& line : lines) height += line.size.height;
  return height;
}

text::Font ScaleToPixels(const text::Font& font, const Resolution& resolution) {
  text::Font scaled = font;
  scaled.Scale(resolution.dpiY / 72);
  return scaled;
}

SymbolCanvas::SymbolCanvas(Size size, const GeneratorSettings& settings, std::string_view pattern,
                           const ElementSizes& sizes, Point corner)
    : settings_(settings),
      bars_(size.width, {ToPixel(settings.backColor), ToPixel(kBlack)}),
      font_(ScaleToPixels(settings.textFont, settings.resolution)) {
  DrawPattern(pattern, sizes, corner, size.height, bars_);
}

drawing::Graphics& SymbolCanvas::Graphics() {
  if (!graphics_) {
    bitmap_ = std::make_unique<drawing::Bitmap>(bars_.ToPixels(), settings_.resolution.dpiX,
                                                settings_.resolution.dpiY);
    graphics_ = std::make_unique<drawing::Graphics>(*bitmap_);
  }
  return *graphics_;
}

drawing::Bitmap SymbolCanvas::TakeImage() {
  Graphics();
  graphics_.reset();
  return RotateImage(std::move(*bitmap_), settings_.rotate);
}

std::vector<uint8_t> SymbolCanvas::TakePng() {
  if (!bitmap_ && settings_.rotate == 0) {
    return raster::EncodePng(bars_, settings_.resolution.dpiX, settings_.resolution.dpiY);
  }
  const drawing::Bitmap image = TakeImage();
  return raster::EncodePng(image.Pixels(), image.GetHorizontalResolution(),
                           image.GetVerticalResolution());
}

void SymbolCanvas::FillBar(const Rectangle& area) {
  Graphics().FillRectangle(
      kBlack, Rectangle{origin_.x + area.x, origin_.y + area.y, area.width, area.height});
}

void SymbolCanvas::DrawBorderLine(PointF from, PointF to, int thickness) {
  drawing::Pen pen(drawing::SolidBrushData{settings_.borderColor}, thickness);
  pen.SetDashStyle(settings_.borderDashStyle);
  drawing::PenPaint line = drawing::PenPaintFactory::CreatePaint(pen);
  line.paint.antiAlias = false;
  Graphics().Canvas().StrokePath(VectorPath::FromLine(from, to), line.paint, line.stroke);
}

SizeF SymbolCanvas::MeasureText(TextView line) const {
  return drawing::MeasureStringSize(line, font_);
}

void SymbolCanvas::DrawText(TextView line, PointF position) {
  constexpr float kEndless = std::numeric_limits<float>::infinity();
  const TextLines text(line, font_, kEndless);
  DrawLinesAt(text, settings_.foreColor, position, text.Width(), {});
}

void SymbolCanvas::DrawLines(const TextLines& text, drawing::ArgbColor color, const Rectangle& area,
                             drawing::StringAlignment alignment) {
  const PointF position(area.x, area.y + text.accents);
  DrawLinesAt(text, color, position, area.width, alignment);
}

void SymbolCanvas::DrawLinesAt(const TextLines& text, drawing::ArgbColor color, PointF position,
                               float width, drawing::StringAlignment alignment) {
  position = {position.x + origin_.x, position.y + origin_.y};
  const RectangleF all(position.x, position.y - text.accents, width, text.Height());
  for (const drawing::TextLine& line : text.lines) {
    Graphics().DrawTextLine(line, text.font, color, position, width, alignment);
    position.y += line.size.height;
  }
  if (color == kBlack && settings_.backColor == kWhite) ReduceGreys(all);
}

// Four shades are as smooth to the eye, and a PNG packs four pixels of them into a byte.
void SymbolCanvas::ReduceGreys(const RectangleF& area) {
  raster::Pixels& pixels = bitmap_->Pixels();
  const int left = std::max(ToInt(area.x), 0);
  const int right = std::min(ToInt(area.Right()) + 1, pixels.Width());
  const int bottom = std::min(ToInt(area.Bottom()) + 1, pixels.Height());
  for (int y = std::max(ToInt(area.y), 0); y < bottom; ++y) {
    for (int x = left; x < right; ++x) {
      uint8_t* pixel = pixels.Row(y) + 4 * x;
      std::memset(pixel, (pixel[0] + 42) / 85 * 85, 3);
    }
  }
}

void SymbolCanvas::DrawImage(const drawing::Image& image, const RectangleF& target) {
  Graphics().DrawImage(image,
                       {origin_.x + target.x, origin_.y + target.y, target.width, target.height});
}

}  // namespace korvo::generator
