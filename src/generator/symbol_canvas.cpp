#include "generator/symbol_canvas.h"

#include <algorithm>
#include <limits>

namespace korvo::generator {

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
    : graphics_(bitmap),
      settings_(settings),
      font_(ScaleToPixels(settings.textFont, settings.resolution)) {}

void SymbolCanvas::Fill(const Rectangle& area, drawing::ArgbColor color) {
  graphics_.FillRectangle(
      color, Rectangle{origin_.x + area.x, origin_.y + area.y, area.width, area.height});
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
  graphics_.DrawString(line, font_, settings_.foreColor,
                       {origin_.x + position.x, origin_.y + position.y});
}

void SymbolCanvas::DrawLines(const TextLines& text, drawing::ArgbColor color, const Rectangle& area,
                             drawing::StringAlignment alignment) {
  PointF position{static_cast<float>(origin_.x + area.x), static_cast<float>(origin_.y + area.y)};
  const SizeF layout{static_cast<float>(area.width), std::numeric_limits<float>::infinity()};
  for (const drawing::TextLine& line : text.lines) {
    graphics_.DrawString(line.text, text.font, color, position, layout, {.alignment = alignment});
    position.y += line.size.height;
  }
}

void SymbolCanvas::DrawImage(const drawing::Image& image, const RectangleF& target) {
  graphics_.DrawImage(image,
                      {origin_.x + target.x, origin_.y + target.y, target.width, target.height});
}

}  // namespace korvo::generator
