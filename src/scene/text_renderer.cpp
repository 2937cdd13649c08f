/*
 * Turns a text into one shape per visible character and hands them to a visitor in a container
 * moved to the text's origin. Blank characters and those without an outline get no shape but still
 * move the pen, so what follows keeps its place.
 */
#include "scene/text_renderer.h"

#include "common/string_compare.h"
#include "text/code_points.h"
#include "text/typeface_factory.h"

namespace korvo::scene {
namespace {

constexpr char32_t kSymbols = 0xF000;  // where symbol fonts keep the codes up to U+00FF

bool IsBlank(char32_t codePoint) {
  if (text::IsNeverDrawn(codePoint)) return true;
  // U+F020 becomes U+0020, a space. The test for 0xFF must come before the cast, which would cut
  // the 0x10020 left of U+1F020 to a space as well.
  if (codePoint >= kSymbols) codePoint -= kSymbols;
  return codePoint <= 0xFF && StringCompare::IsBlank(static_cast<char16_t>(codePoint));
}

}  // namespace

bool TextRenderer::DrawsAsShapes(const text::FontFace& face) {
  return face.isSymbolFont && !face.hasCffOutlines;
}

void TextRenderer::DrawTextAsShapes(const TextNode& node, SceneVisitor& visitor) {
  const text::Font& font = *node.font;
  const Text characters = node.GetGlyphText();
  const auto outlines = text::TextPathBuilder::BuildGlyphOutlines(font, characters);
  SharedBrush brush;
  SharedPen pen;
  if (node.fillColor != drawing::colors::kEmpty) {
    brush = std::make_shared<const drawing::Brush>(drawing::SolidBrushData{node.fillColor});
  }
  if (node.strokeColor != drawing::colors::kEmpty) {
    pen = std::make_shared<const drawing::Pen>(drawing::SolidBrushData{node.strokeColor}, 1.0f);
  }

  ContainerNode container;
  container.transform.dx = node.origin.x;
  container.transform.dy = node.origin.y;
  const text::FontMeasurer measurer = font.GetMeasurer();
  float x = 0;
  for (size_t i = 0; i < characters.size();) {
    // Also moves `i` past the character, which is why the loop has no step of its own.
    const char32_t codePoint = NextCodePoint(characters, i);
    const auto outline = outlines.find(codePoint);
    if (!IsBlank(codePoint) && outline != outlines.end()) {
      container.Add<ShapeNode>(outline->second, pen, brush)->transform.dx = x;
    }
    // With widths of 10 and a spacing of 2, characters stand at 0, 12 and 24.
    x += measurer.MeasureChar(codePoint, font.Size()) + node.spacing;
  }
  container.Accept(visitor);
}

}  // namespace korvo::scene
