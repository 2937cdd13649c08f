#include "drawing/graphics.h"

#include <cmath>
#include <string>
#include <vector>

#include "common/errors.h"

namespace korvo::drawing {

namespace {

RectangleF ToFloat(const Rectangle& r) {
  return {static_cast<float>(r.x), static_cast<float>(r.y), static_cast<float>(r.width),
          static_cast<float>(r.height)};
}

RectangleF Bounds(const Image& image) { return ToFloat({0, 0, image.Width(), image.Height()}); }

// What goes in front of something aligned in a layout; nothing where the layout has no end.
float Indent(StringAlignment alignment, float layout, float size) {
  if (alignment == StringAlignment::kNear || !std::isfinite(layout)) return 0;
  return alignment == StringAlignment::kCenter ? (layout - size) / 2 : layout - size;
}

}  // namespace

Graphics::Graphics(Image& image, bool scaleByResolution) : canvas_(image.Pixels()) {
  if (!scaleByResolution) return;
  canvas_.SetMatrix(
      {image.GetHorizontalResolution() / 96, 0, 0, image.GetVerticalResolution() / 96, 0, 0});
}

void Graphics::TranslateTransform(float dx, float dy) { canvas_.SetMatrix({1, 0, 0, 1, dx, dy}); }

void Graphics::SetClipPath(const VectorPath& path, CombineMode mode) {
  SetClipRegion(PolygonRegion(path), mode);
}

void Graphics::SetClipRegion(const PolygonRegion& region, CombineMode mode) {
  clip_.Combine(region, mode);
  const AffineMatrix standing = canvas_.Matrix();
  canvas_.SetMatrix({});
  canvas_.ResetClip();
  canvas_.Clip(clip_.ToPath());
  canvas_.SetMatrix(standing);
}

void Graphics::FillRectangle(ArgbColor color, const RectangleF& rectangle) {
  if (rectangle.width < 0 || rectangle.height < 0) return;
  raster::Paint paint;
  paint.argb = color.argb;
  paint.antiAlias = false;
  canvas_.FillRectangle(rectangle, paint);
}

void Graphics::FillRectangle(ArgbColor color, const Rectangle& rectangle) {
  FillRectangle(color, ToFloat(rectangle));
}

void Graphics::DrawImage(const Image& image, const RectangleF& target) {
  DrawImageRect(image, target, Bounds(image));
}

void Graphics::DrawImageAt(const Image& image, float x, float y) {
  DrawImage(image, {x, y, Bounds(image).width, Bounds(image).height});
}

void Graphics::DrawImageRect(const Image& image, const RectangleF& target,
                             const RectangleF& source) {
  canvas_.DrawPixels(image.Pixels(), source, target, false);
}

void Graphics::DrawImagePoints(const Image& image, std::span<const PointF> points) {
  if (points.size() == 4) return DrawImage(image, GeometryMath::GetBounds(points));
  if (points.size() != 3) {
    throw ArgumentException("A picture is drawn into 3 or 4 points, not " +
                            std::to_string(points.size()) + ".");
  }
  const AffineMatrix standing = canvas_.Matrix();
  canvas_.Concat(AffineMatrix::FromRectToParallelogram(points, Bounds(image)));
  DrawImageAt(image, 0, 0);
  canvas_.SetMatrix(standing);
}

void Graphics::DrawString(TextView text, const text::Font& font, ArgbColor color, PointF position,
                          SizeF layout, const TextFormat& format) {
  const RectangleF bounds = MeasureStringBounds(text, font, format);
  PointF pen{0, position.y - bounds.y + Indent(format.lineAlignment, layout.height, bounds.height)};
  const std::vector<TextView> lines = SplitLines(text);
  for (const TextView line : lines) {
    const PlacedLine placed = PlaceGlyphs(line, font);
    const float left = format.measureTrailingSpaces ? 0 : placed.InkLeft();
    const float width = format.measureTrailingSpaces ? placed.advance : placed.InkWidth();
    pen.x = position.x - left + Indent(format.alignment, layout.width, width);
    DrawLine(placed, font, color, pen);
    pen.y += bounds.height / static_cast<float>(lines.size());
  }
}

void Graphics::DrawStringInRect(TextView text, const text::Font& font, ArgbColor color,
                                PointF position, float width, const TextFormat& format) {
  for (const TextLine& line : WrapLines(text, font, width)) {
    DrawString(line.text, font, color, position, {width, kEndless.height}, format);
    position.y += line.size.height;
  }
}

void Graphics::DrawTextLine(const TextLine& line, const text::Font& font, ArgbColor color,
                            PointF position, float width, StringAlignment alignment) {
  position.x += Indent(alignment, width, line.size.width) - line.placed.InkLeft();
  DrawLine(line.placed, font, color, {position.x, position.y + MeasureAscent(font)});
}

void DrawGlyphs(raster::Canvas& canvas, const PlacedLine& line, const text::Font& font, PointF pen,
                const raster::Paint& paint) {
  const auto& glyphs = line.glyphs;
  // Each run of glyphs from one typeface at once.
  for (size_t first = 0; first < glyphs.size();) {
    const raster::Typeface& typeface = *glyphs[first].typeface;
    std::vector<raster::GlyphAt> run;
    for (; first < glyphs.size() && glyphs[first].typeface.get() == &typeface; ++first) {
      if (glyphs[first].isSpace) continue;
      run.push_back({glyphs[first].glyph, {pen.x + glyphs[first].x, pen.y}});
    }
    canvas.DrawGlyphs(typeface, font.Size(), font.HasSyntheticBold(), run, paint);
  }
}

void Graphics::DrawLine(const PlacedLine& line, const text::Font& font, ArgbColor color,
                        PointF pen) {
  raster::Paint paint;
  paint.argb = color.argb;
  DrawGlyphs(canvas_, line, font, pen, paint);

  const float thickness = std::max(font.StrikeoutThickness(), 1.0f);
  const auto drawRule = [&](float y) {
    FillRectangle(color, RectangleF{pen.x, std::round(y), line.advance, thickness});
  };
  if ((font.Style() & text::kUnderline) != 0) drawRule(pen.y + font.Size() / 10);
  if ((font.Style() & text::kStrikeout) != 0) drawRule(pen.y - font.StrikeoutPosition());
}

}  // namespace korvo::drawing
