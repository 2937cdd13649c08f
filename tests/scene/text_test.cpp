/*
 * Checks what text nodes become when they are drawn as shapes: the rule under or through the text,
 * the slant given to an upright face, and the place of each glyph. The Shapes visitor keeps copies
 * of what it receives, and the tests then measure the paths and read the transforms. Widths are
 * those of the real fonts.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "scene/nodes.h"
#include "scene/text_renderer.h"
#include "text/font_system.h"

namespace korvo::scene {
namespace {

using drawing::colors::kBlack;
using drawing::colors::kEmpty;
using drawing::colors::kRed;

SharedFont MakeFont(TextView family, int style, float size = 20) {
  return std::make_shared<const text::Font>(
      style, text::FontSystem::Instance().GetFace(family, style), size);
}

// Keeps the shapes that a visit hands out.
struct Shapes : SceneVisitor {
  std::vector<ShapeNode> all;
  void VisitShape(ShapeNode& shape) override { all.push_back(shape); }
};

TEST(TextNode, RulesRunUnderAndThroughItsWholeWidth) {
  for (const auto& [style, above] :
       {std::pair{text::kRegular, 0}, {text::kUnderline, -1}, {text::kStrikeout, 1}}) {
    // The font lacks the last character; another one draws it.
    TextNode node(MakeFont(u"DejaVu Sans", style), kRed, kEmpty, u"A\u4E2D", {100, 50});
    node.transform.dx = 7;
    Shapes shapes;
    node.Accept(shapes);
    ASSERT_EQ(shapes.all.size(), above == 0 ? 0u : 1u);
    if (above == 0) continue;
    const ShapeNode& rule = shapes.all[0];
    const RectangleF bounds = PathBoundsVisitor::Measure(rule.path);
    EXPECT_EQ(bounds.x, 100);
    // The A takes 0.684 of the size, so 13.68, and the borrowed character a full 20: 33.68
    // together.
    EXPECT_NEAR(bounds.width, 0.684f * 20 + 20, 0.1);
    // y grows downward and the baseline is at 50. The sign makes one test of both cases: an
    // underline must start below 51, a strikeout above 49.
    EXPECT_GT((50 - bounds.y) * static_cast<float>(above), 1);
    EXPECT_EQ(rule.transform.dx, 7);
    EXPECT_EQ(rule.pen->width, 1);
  }
}

TEST(TextNode, SlantsOnlyWhatItsFaceLeavesUpright) {
  const auto matrix = [](TextView family, int style) {
    return TextNode(MakeFont(family, style), kBlack, kEmpty, u"A", {30, 40}).TextMatrix();
  };
  EXPECT_TRUE(matrix(u"Liberation Sans", text::kItalic).IsIdentity());
  EXPECT_TRUE(matrix(u"Noto Sans Ogham", text::kRegular).IsIdentity());
  const AffineMatrix slant = matrix(u"Noto Sans Ogham", text::kItalic);
  // The slant leaves the node's own position fixed; one unit above it moves 0.349 to the right.
  EXPECT_EQ(slant.TransformPoint({30, 40}), (PointF{30, 40}));
  EXPECT_NEAR(slant.TransformPoint({30, 39}).x, 30.349, 0.001);
}

TEST(TextRenderer, MovesEachGlyphBehindTheOnesBefore) {
  const SharedFont font = MakeFont(u"DejaVu Sans", text::kRegular);
  // The literal is split because the second A is a hex digit and would otherwise join the escape.
  const TextNode node(font, kBlack, kRed,
                      u"A \xF020"
                      u"A",
                      {100, 50});
  Shapes shapes;
  TextRenderer::DrawTextAsShapes(node, shapes);
  // The space and U+F020 give no shape, yet their widths count in the offset of the second A.
  ASSERT_EQ(shapes.all.size(), 2u);
  const auto& measurer = font->GetMeasurer();
  EXPECT_EQ(shapes.all[0].transform.dx, 0);
  EXPECT_FLOAT_EQ(shapes.all[1].transform.dx, measurer.MeasureChar('A', 20) +
                                                  measurer.MeasureChar(' ', 20) +
                                                  measurer.MeasureChar(0xF020, 20));
  EXPECT_TRUE(shapes.all[0].brush && shapes.all[0].pen);
  EXPECT_NEAR(PathBoundsVisitor::Measure(shapes.all[0].path).height, 20 * 0.729, 0.1);
}

}  // namespace
}  // namespace korvo::scene
