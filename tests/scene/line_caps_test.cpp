/*
 * Strokes lines with capped pens and checks two results that have to fit together: the separate
 * shapes PathStroker::Stroke returns for the caps, and the line LineCapGeometry::Wrap returns with
 * its ends drawn back to make room for them. The expected coordinates mostly scale with the width
 * of 4 set in MakePen. The last test covers how LineCapMapper::SetCap sorts numbers into plain and
 * drawn caps.
 */
#include "scene/line_caps.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scene {
namespace {

using drawing::CustomLineCap;
using drawing::LineCapKind;
using drawing::LineCapSize;

// A pen 4 wide whose lines end in a cap.
drawing::Pen MakePen(LineCapKind kind, LineCapSize size = LineCapSize::kMedium) {
  drawing::Pen pen(drawing::SolidBrushData{drawing::colors::kRed}, 4);
  pen.caps.capWidth = 4;
  pen.caps.endCap = {kind, size, size, nullptr};
  return pen;
}

ShapeNode Line(std::vector<PointF> points, drawing::Pen pen) {
  return ShapeNode({{{{PolylineSegment{std::move(points)}}}}},
                   std::make_shared<const drawing::Pen>(std::move(pen)));
}

TEST(PathStroker, PutsEachCapAtTheEndOfTheLine) {
  // Apart from the arrow, a cap measures three pen widths, 3 * 4 = 12. Triangle and stealth have
  // their tip at x = 100, so the line stops halfway into them at 94; diamond and oval are centred
  // on 100 and the line keeps its length.
  const struct {
    LineCapKind kind;
    RectangleF cap;  // of a line to the right that ends at (100, 0)
    float lineEnd;
  } cases[] = {{LineCapKind::kTriangle, {88, -6, 12, 12}, 94},
               {LineCapKind::kStealth, {88, -6, 12, 12}, 94},
               {LineCapKind::kDiamond, {94, -6, 12, 12}, 100},
               {LineCapKind::kOval, {94, -6, 12, 12}, 100},
               {LineCapKind::kArrow, {82.268f, -8.866f, 17.732f, 17.731f}, 94.8f}};
  for (const auto& c : cases) {
    // The last step, 0.1 down, is too short to set the direction; if it did, the caps would point
    // down.
    const ShapeNode line = Line({{0, 0}, {100, 0}, {100, 0.1f}}, MakePen(c.kind));
    const auto caps = PathStroker::Stroke(line, 1);
    ASSERT_EQ(caps.size(), 1u);
    EXPECT_TRUE(caps[0]->brush && !caps[0]->pen);
    const RectangleF bounds = PathBoundsVisitor::Measure(caps[0]->path);
    const auto kind = static_cast<int>(c.kind);
    EXPECT_NEAR(bounds.x, c.cap.x, 0.01) << kind;
    EXPECT_NEAR(bounds.y, c.cap.y, 0.01) << kind;
    EXPECT_NEAR(bounds.width, c.cap.width, 0.01) << kind;
    EXPECT_NEAR(bounds.height, c.cap.height, 0.01) << kind;
    const auto shorter = LineCapGeometry::Wrap(line, 1);
    EXPECT_NEAR(shorter->path.figures[0].GetPoint(false).x, c.lineEnd, 0.01) << kind;
  }
}

TEST(PathStroker, LeavesInnerCornersAndClosedFiguresAlone) {
  drawing::Pen pen = MakePen(LineCapKind::kTriangle);
  pen.caps.startCap = pen.caps.endCap;
  ShapeNode shape = Line({{0, 50}, {0, 0}, {50, 0}}, pen);
  // The first two control points coincide, so the direction at the start has to come from the
  // third, (30, 100). It runs right, which moves the start from (0, 100) to (6, 100).
  PathFigure curve =
      PathFigure::FromBeziers(std::vector<PointF>{{0, 100}, {0, 100}, {30, 100}, {50, 120}});
  curve.AddLine({50, 120}, {50, 160});
  shape.path.figures.push_back(curve);
  shape.path.figures.push_back(PathFigure::FromRectangle({0, 0, 9, 9}));
  shape.path.figures.emplace_back();

  // Two open figures with two ends each make four caps; the rectangle and the empty figure add
  // none.
  EXPECT_EQ(PathStroker::Stroke(shape, 1).size(), 4u);
  const auto line = LineCapGeometry::Wrap(shape, 1);
  const auto& figures = line->path.figures;
  ASSERT_EQ(figures.size(), 4u);
  EXPECT_EQ(std::get<PolylineSegment>(figures[0].segments[0]).points,
            (std::vector<PointF>{{0, 44}, {0, 0}, {44, 0}}));
  EXPECT_EQ(figures[1].GetPoint(true), (PointF{6, 100}));
  EXPECT_EQ(GetEndPoint(figures[1].segments[0]), (PointF{50, 120}));
  EXPECT_EQ(figures[1].GetPoint(false), (PointF{50, 154}));
  EXPECT_TRUE(figures[2].isClosed);

  // A line without length gives a cap no direction to point in.
  EXPECT_TRUE(PathStroker::Stroke(Line({{5, 5}, {5, 5}}, pen), 1).empty());
  EXPECT_TRUE(PathStroker::Stroke(Line({{5, 5}, {9, 5}}, MakePen(LineCapKind::kNone)), 1).empty());
}

// In a drawing in inches, 0.01 of them may be a pixel.
TEST(PathStroker, MeasuresItsLeastSizesInPixels) {
  drawing::Pen pen = MakePen(LineCapKind::kTriangle);
  pen.width = pen.caps.capWidth = 0.001f;
  const auto caps = PathStroker::Stroke(Line({{0, 0}, {1, 0}}, pen), 0.01f);
  // Three pen widths would be only 0.003; the cap comes out at six pixels of 0.01 instead.
  EXPECT_NEAR(PathBoundsVisitor::Measure(caps.at(0)->path).width, 0.06, 0.001);
}

TEST(PathStroker, TurnsAndScalesThePensOwnCap) {
  drawing::Pen pen = MakePen(LineCapKind::kCustom);
  CustomLineCap cap{VectorPath::FromRectangle({0, -2, 1, 3}), 0.5f, 1.5f, true};
  pen.caps.endCap.customCap = std::make_shared<CustomLineCap>(cap);
  const ShapeNode line = Line({{0, 0}, {100, 0}}, pen);
  auto caps = PathStroker::Stroke(line, 1);
  EXPECT_TRUE(caps.at(0)->brush && !caps[0]->pen);
  // The cap is scaled by 4 * 0.5 = 2 and turned so that its y axis runs along the line: y from -2
  // to 1 becomes x from 96 to 102. The line is drawn back by 1.5 pen widths, to 100 - 1.5 * 4 =
  // 94.
  EXPECT_EQ(PathBoundsVisitor::Measure(caps[0]->path), (RectangleF{96, -2, 6, 2}));
  EXPECT_EQ(LineCapGeometry::Wrap(line, 1)->path.figures[0].GetPoint(false), (PointF{94, 0}));

  cap.isFilled = false;
  // The pen holds its own copy of cap, so the changed flag needs a new one.
  pen.caps.endCap.customCap = std::make_shared<CustomLineCap>(cap);
  caps = PathStroker::Stroke(Line({{0, 0}, {100, 0}}, pen), 1);
  EXPECT_EQ(caps.at(0)->pen->width, 2);
  // One that could not be read.
  pen.caps.endCap.customCap = nullptr;
  EXPECT_TRUE(PathStroker::Stroke(Line({{0, 0}, {100, 0}}, pen), 1).empty());
}

TEST(LineCapMapper, KeepsPlainCapsAndDrawsTheOthers) {
  drawing::Pen pen;
  LineCapMapper::SetCap(pen, 3, true);
  EXPECT_EQ(pen.startCap, drawing::PenLineCap::kRound);
  // 20 has no plain counterpart here: the end itself goes flat and the triangle is noted in caps.
  LineCapMapper::SetCap(pen, 20, false);
  EXPECT_EQ(pen.endCap, drawing::PenLineCap::kFlat);
  EXPECT_EQ(pen.caps.endCap.kind, LineCapKind::kTriangle);
  EXPECT_EQ(pen.caps.startCap.kind, LineCapKind::kNone);
  EXPECT_THROW(LineCapMapper::SetCap(pen, 21, true), ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace korvo::scene
