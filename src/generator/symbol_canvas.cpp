#include "generator/symbol_canvas.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "common/numbers.h"
#include "drawing/paints.h"

namespace korvo::generator {
namespace {

constexpr drawing::ArgbColor kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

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

SymbolCanvas::SymbolCanvas(drawing::Bitmap& bitmap, const GeneratorSettings& settings)
    : pixels_(bitmap.Pixels()),
      graphics_(bitmap),
      settings_(settings),
      font_(ScaleToPixels(settings.textFont, settings.resolution)) {}

void SymbolCanvas::Fill(const Rectangle& area, drawing::ArgbColor color) {
  graphics_.FillRectangle(
      color, Rectangle{origin_.x + area.x, origin_.y + area.y, area.width, area.height});
}

void SymbolCanvas::DrawBorderLine(PointF from, PointF to, int thickness) {
  drawing::Pen pen(drawing::SolidBrushData{settings_.borderColor}, thickness);
  pen.SetDashStyle(settings_.borderDashStyle);
  drawing::PenPaint line = drawing::PenPaintFactory::CreatePaint(pen);
  line.paint.antiAlias = false;
  graphics_.Canvas().StrokePath(VectorPath::FromLine(from, to), line.paint, line.stroke);
}

void SymbolCanvas::FillRow(std::string_view elements, int top, const ElementSizes& sizes) {
  const Rectangle all{0, 0, pixels_.Width(), pixels_.Height()};
  Rectangle row = Intersection(Rectangle{0, origin_.y + top, all.width, sizes.barHeight}, all);
  if (row.height <= 0) return;
  uint32_t color;
  raster::SetArgb(reinterpret_cast<uint8_t*>(&color), settings_.barColor.argb);
  auto* const line = reinterpret_cast<uint32_t*>(pixels_.Row(row.y));
  int x = origin_.x;
  for (const char element : elements) {
    const bool isWide = element == '2' || element == '*', isBar = element == '1' || element == '2';
    const int end = x + (isWide ? sizes.wideWidth : sizes.moduleWidth);
    if (isBar)
      std::fill(line + std::clamp(x, 0, row.width), line + std::clamp(end, 0, row.width), color);
    x = end;
  }
  const int left = std::clamp(origin_.x, 0, row.width), right = std::clamp(x, 0, row.width);
  for (int y = row.y + 1; y < row.Bottom(); ++y) {
    std::memcpy(pixels_.Row(y) + 4 * left, line + left, size_t{4} * (right - left));
  }
}

void SymbolCanvas::Clear(const Rectangle& area) {
  const RectangleF clip(origin_.x + area.x, origin_.y + area.y, area.width, area.height);
  raster::Canvas& canvas = graphics_.Canvas();
  canvas.Save();
  canvas.Clip(VectorPath::FromRectangle(clip));
  graphics_.Clear(settings_.backColor);
  canvas.Restore();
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
    graphics_.DrawTextLine(line, text.font, color, position, width, alignment);
    position.y += line.size.height;
  }
  if (color == kBlack && settings_.backColor == kWhite) ReduceGreys(all);
}

// Four shades are as smooth to the eye, and a PNG packs four pixels of them into a byte.
void SymbolCanvas::ReduceGreys(const RectangleF& area) {
  const int left = std::max(ToInt(area.x), 0);
  const int right = std::min(ToInt(area.Right()) + 1, pixels_.Width());
  const int bottom = std::min(ToInt(area.Bottom()) + 1, pixels_.Height());
  for (int y = std::max(ToInt(area.y), 0); y < bottom; ++y) {
    for (int x = left; x < right; ++x) {
      uint8_t* pixel = pixels_.Row(y) + 4 * x;
      std::memset(pixel, (pixel[0] + 42) / 85 * 85, 3);
    }
  }
}

void SymbolCanvas::DrawImage(const drawing::Image& image, const RectangleF& target) {
  graphics_.DrawImage(image,
                      {origin_.x + target.x, origin_.y + target.y, target.width, target.height});
}

}  // namespace korvo::generator
