/*
 * Takes a visitor through a tree of nodes and charges the budget on the way. A container brackets
 * its children with an enter and a leave call, while a text goes first and its underline and
 * strikeout follow as shapes, as long as Measure finds the text, spacing included.
 */
#include "scene/nodes.h"

#include "scene/budget.h"
#include "text/paragraph.h"

namespace korvo::scene {
namespace {

constexpr float kLinesPerEm = 20;  // as thick as lines under and through a text are

}  // namespace

SceneNode::SceneNode() { Budget::Spend(Cost::kNodesMade); }

// Delegates so that a copy is paid for like a new node.
SceneNode::SceneNode(const SceneNode&) : SceneNode() {}

void GroupNode::AcceptChildren(SceneVisitor& visitor) {
  for (size_t i = 0; i < children.size(); ++i) {
    Budget::Spend(Cost::kNodesVisited);
    children[i]->Accept(visitor);
  }
}

void ContainerNode::Accept(SceneVisitor& visitor) {
  visitor.EnterContainer(*this);
  AcceptChildren(visitor);
  visitor.LeaveContainer(*this);
}

void ShapeNode::Accept(SceneVisitor& visitor) { visitor.VisitShape(*this); }

void TextNode::Accept(SceneVisitor& visitor) {
  visitor.VisitText(*this);
  const float thickness = font->Size() / kLinesPerEm;
  if ((font->Style() & text::kUnderline) != 0) {
    // Puts the upper edge a tenth of the size below the baseline: at size 20 the line is 1 thick
    // with its middle at 2.5.
    AcceptLine(visitor, font->Size() / 10 + thickness / 2);
  }
  if ((font->Style() & text::kStrikeout) != 0) {
    const float lower = font->Face().isEastAsian ? 1.5f : 0.5f;
    AcceptLine(visitor, thickness * lower - font->StrikeoutPosition());
  }
}

text::PlacedLine TextNode::Place() const {
  // A copy, so that the spacing does not end up in the shared layout.
  text::PlacedLine line = placed ? *placed : text::PlaceGlyphs(text, *font);
  line.Spread(spacing);
  return line;
}

SizeF TextNode::Measure() const { return {Place().advance, font->GetMeasurer().Height()}; }

// `y` is seen from the baseline.
void TextNode::AcceptLine(SceneVisitor& visitor, float y) {
  y += origin.y;
  ShapeNode line(VectorPath::FromLine({origin.x, y}, {origin.x + Measure().width, y}),
                 std::make_shared<const drawing::Pen>(drawing::SolidBrushData{fillColor},
                                                      font->Size() / kLinesPerEm));
  static_cast<TransformAndClip&>(line) = *this;
  visitor.VisitShape(line);
}

AffineMatrix TextNode::TextMatrix() const {
  constexpr float kSlant = 0.3490658f;
  AffineMatrix matrix;
  if ((font->Style() & ~font->Face().style & text::kItalic) == 0) return matrix;
  matrix.m21 = -kSlant;
  // Cancels the slant at the baseline: there x stays as it is, and a point 10 above it moves right
  // by about 3.5.
  matrix.dx = kSlant * origin.y;
  return matrix;
}

void ImageNode::Accept(SceneVisitor& visitor) { visitor.VisitImage(*this); }

}  // namespace korvo::scene
