#include "generator/symbol_canvas.h"

#include <algorithm>
#include <cstring>

#include "common/numbers.h"
#include "drawing/paints.h"

namespace korvo::generator {
namespace {

constexpr drawing::ArgbColor kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

}  // namespace

float TextLines::Width() const {
  float width = 0;
  for (const drawing::TextLine& line : lines) width = std::max(width, line.size.width);
  return width;
}

float TextLines::Height() const {
  float height = 0;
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

void SymbolCanvas::RepeatLine(const Rectangle& area) {
  const Rectangle inside =
      Intersection(Rectangle{origin_.x + area.x, origin_.y + area.y, area.width, area.height},
                   Rectangle{0, 0, pixels_.Width(), pixels_.Height()});
  for (int y = inside.y + 1; y < inside.Bottom(); ++y) {
    std::memcpy(pixels_.Row(y) + 4 * inside.x, pixels_.Row(inside.y) + 4 * inside.x,
                size_t{4} * inside.width);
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
  const SizeF size = MeasureText(line);
  DrawLine(line, font_, settings_.foreColor, {position.x, position.y, size.width, size.height}, {});
}

void SymbolCanvas::DrawLines(const TextLines& text, drawing::ArgbColor color, const Rectangle& area,
                             drawing::StringAlignment alignment) {
  RectangleF line(area.x, area.y, area.width, 0);
  for (const auto& [content, size] : text.lines) {
    line.height = size.height;
    DrawLine(content, text.font, color, line, alignment);
    line.y += size.height;
  }
}

void SymbolCanvas::DrawLine(TextView line, const text::Font& font, drawing::ArgbColor color,
                            RectangleF area, drawing::StringAlignment alignment) {
  area.x += origin_.x;
  area.y += origin_.y;
  graphics_.DrawString(line, font, color, area.Location(), area.Size(), {.alignment = alignment});
  if (color == kBlack && settings_.backColor == kWhite) ReduceGreys(area);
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
