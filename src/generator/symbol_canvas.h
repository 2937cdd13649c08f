#pragma once

#include <vector>

#include "common/geometry.h"
#include "common/text.h"
#include "drawing/graphics.h"
#include "drawing/text_layout.h"
#include "generator/pattern.h"
#include "generator/settings.h"

namespace korvo::generator {

// A text broken into lines. All lengths are pixels, the size of the font too.
struct TextLines {
  text::Font font;
  std::vector<drawing::TextLine> lines;
  float accents;  // how far the first line rises above its own height

  TextLines(TextView text, const text::Font& font, float width);
  float Width() const;
  float Height() const;  // with the accents
};

// Where renderers draw: whole pixels, counted from an origin that moves, in the settings' colours.
class SymbolCanvas {
 public:
  SymbolCanvas(drawing::Bitmap& bitmap, const GeneratorSettings& settings);

  void SetOrigin(Point origin) { origin_ = origin; }

  void FillBar(const Rectangle& area) { Fill(area, settings_.barColor); }
  // One row of bars and spaces, sizes.barHeight high.
  void FillRow(std::string_view elements, int top, const ElementSizes& sizes);
  void Fill(const Rectangle& area, drawing::ArgbColor color);
  // In the colour and dash style of the border.
  void DrawBorderLine(PointF from, PointF to, int thickness);
  // Back to the background, a transparent one too.
  void Clear(const Rectangle& area);

  // One line in the font and colour of the human-readable text, its upper left corner at
  // `position`.
  SizeF MeasureText(TextView line) const;
  void DrawText(TextView line, PointF position);

  // From the top of the area down, each line aligned within its width.
  void DrawLines(const TextLines& text, drawing::ArgbColor color, const Rectangle& area,
                 drawing::StringAlignment alignment);
  void DrawImage(const drawing::Image& image, const RectangleF& target);

 private:
  void DrawLinesAt(const TextLines& text, drawing::ArgbColor color, PointF position, float width,
                   drawing::StringAlignment alignment);
  void ReduceGreys(const RectangleF& area);

  raster::Pixels& pixels_;
  drawing::Graphics graphics_;
  const GeneratorSettings& settings_;
  text::Font font_;
  Point origin_;
};

// A font of n points is n x dpi / 72 pixels high, whatever the horizontal resolution.
text::Font ScaleToPixels(const text::Font& font, const Resolution& resolution);

}  // namespace korvo::generator
