#pragma once

#include <memory>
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
  struct Line : drawing::TextLine {
    float above = 0;  // what its letters need beyond the height of the font's lines
  };

  text::Font font;
  std::vector<Line> lines;
  float below = 0;     // the same behind the last line
  float overhang = 0;  // above it all: letters stand on whole pixels, which may be a little higher

  TextLines(TextView text, const text::Font& font, float width);
  float Width() const;
  float Height() const;
};

// Where renderers draw: whole pixels, counted from an origin that moves, in the settings' colours.
// Most symbols are nothing but bars and texts: what they are drawn in becomes pixels for the rest.
class SymbolCanvas {
 public:
  // Begins with the symbol's bars, their upper left corner at `corner`.
  SymbolCanvas(Size size, const GeneratorSettings& settings, std::string_view pattern,
               const ElementSizes& sizes, Point corner);

  // The finished picture, turned as the settings say.
  drawing::Bitmap TakeImage();
  std::vector<uint8_t> TakePng();

  void SetOrigin(Point origin) { origin_ = origin; }

  void FillBar(const Rectangle& area);
  // From the upper left corner down, each line aligned within a width.
  void DrawLines(const TextLines& text, drawing::ArgbColor color, PointF corner, float width = 0,
                 drawing::StringAlignment alignment = drawing::StringAlignment::kNear);

  // After all bars and texts. The line has the colour and dash style of the border.
  void DrawBorderLine(PointF from, PointF to, int thickness);
  void DrawImage(const drawing::Image& image, const RectangleF& target);

 private:
  void DrawLine(const text::PlacedLine& line, const text::Font& font, drawing::ArgbColor color,
                PointF pen);
  drawing::Graphics& Graphics();

  const GeneratorSettings& settings_;
  raster::IndexedPicture picture_;
  std::unique_ptr<drawing::Bitmap> bitmap_;
  std::unique_ptr<drawing::Graphics> graphics_;  // on the bitmap
  Point origin_;
};

// A font of n points is n x dpi / 72 pixels high, whatever the horizontal resolution.
text::Font ScaleToPixels(const text::Font& font, const Resolution& resolution);

}  // namespace korvo::generator
