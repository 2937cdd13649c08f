/*
 * Checks the set operations of PolygonRegion against an independent judge: cairo's own test of
 * whether a point lies in a filled path. Random paths are combined in six modes, turned back into
 * paths and compared point by point with plain boolean logic. The other tests cover regions
 * without limits, empty ones, huge coordinates and input that would take too long and must be
 * refused. The random generators have fixed seeds, so a failure can be repeated; an added or
 * dropped draw changes the shapes that follow.
 */
#include "drawing/region.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"

namespace korvo::drawing {
namespace {

constexpr float kSide = 100;

// Says what cairo counts as inside a path.
class Judge : public PathSink {
 public:
  // The surface is only there because a context needs one; cairo_in_fill takes no notice of its
  // size, so one pixel is enough. SendTo calls back into the Visit methods below, so the context
  // must exist before the path is sent.
  explicit Judge(const VectorPath& path)
      : surface_(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1)),
        cairo_(cairo_create(surface_)) {
    // Curves are flattened to within 0.005, well below the 0.05 that IsNearEdge leaves as a
    // margin.
    cairo_set_tolerance(cairo_, 0.005);
    path.SendTo(*this);
    const bool isWinding = path.fillMode == FillMode::kWinding;
    cairo_set_fill_rule(cairo_, isWinding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
  }
  ~Judge() override {
    cairo_destroy(cairo_);
    cairo_surface_destroy(surface_);
  }

  bool Contains(double x, double y) const { return cairo_in_fill(cairo_, x, y) != 0; }
  // Compares a point with its four neighbours at a distance of 0.05. If one of them differs, an
  // edge is so close that rounding or the flattening of curves could decide the answer.
  bool IsNearEdge(double x, double y) const {
    const bool here = Contains(x, y);
    for (const double d : {-0.05, 0.05}) {
      if (Contains(x + d, y) != here || Contains(x, y + d) != here) return true;
    }
    return false;
  }

  bool BeginFigure(const PathFigure& figure) override {
    cairo_move_to(cairo_, figure.GetPoint(true).x, figure.GetPoint(true).y);
    return true;
  }
  bool EndFigure(const PathFigure&) override {
    // Open figures are closed too, as a fill treats them that way.
    cairo_close_path(cairo_);
    return true;
  }
  bool VisitPolyline(const PolylineSegment& segment) override {
    for (const PointF& p : segment.points) cairo_line_to(cairo_, p.x, p.y);
    return true;
  }
  bool VisitBezier(const CubicBezierSegment& segment) override {
    const auto& [a, b, c, d] = segment.points;
    // The first point is not passed on: cairo starts a curve at its current point, where the
    // segment before it ended.
    cairo_curve_to(cairo_, b.x, b.y, c.x, c.y, d.x, d.y);
    return true;
  }

 private:
  // Declared before cairo_, since members are initialized in this order and the context is made
  // from the surface.
  cairo_surface_t* surface_;
  cairo_t* cairo_;
};

VectorPath MakePath(std::mt19937& random) {
  // Reaches 10 beyond the tested square on each side, so edges also enter it from outside.
  std::uniform_real_distribution<float> coordinate(-10, kSide + 10);
  const auto point = [&] { return PointF{coordinate(random), coordinate(random)}; };
  VectorPath path;
  path.fillMode = random() % 2 == 0 ? FillMode::kAlternate : FillMode::kWinding;
  // The limit is drawn anew before each pass, which gives one to three figures: the first always,
  // the second in two cases of three.
  for (size_t i = 0; i < 1 + random() % 3; ++i) {
    PathFigure& figure = path.figures.emplace_back();
    figure.isClosed = random() % 2 == 0;
    figure.segments.push_back(PolylineSegment{{point(), point(), point()}});
    // The curve begins where the polyline ends, so the figure has no jump that cairo and the
    // region could read differently.
    figure.segments.push_back(
        CubicBezierSegment{{figure.GetPoint(false), point(), point(), point()}});
  }
  return path;
}

TEST(PolygonRegion, CombinesRandomPathsPointByPoint) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> coordinate(0, kSide);
  for (int round = 0; round < 50; ++round) {
    const VectorPath paths[] = {MakePath(random), MakePath(random)};
    const Judge judgeA(paths[0]), judgeB(paths[1]);
    PolygonRegion regions[6];
    for (int mode = 0; mode < 6; ++mode) {
      // Combine changes the region in place, so each mode starts from a fresh copy of the first
      // path.
      regions[mode] = PolygonRegion(paths[0]);
      regions[mode].Combine(PolygonRegion(paths[1]), static_cast<CombineMode>(mode));
    }
    for (int i = 0; i < 50; ++i) {
      const double x = coordinate(random), y = coordinate(random);
      if (judgeA.IsNearEdge(x, y) || judgeB.IsNearEdge(x, y)) continue;
      const bool inA = judgeA.Contains(x, y), inB = judgeB.Contains(x, y);
      // In the order of the CombineMode numbers, which the loop over mode uses as the index:
      // replace, intersect, union, xor, exclude, complement.
      const bool expected[] = {inB, inA && inB, inA || inB, inA != inB, inA && !inB, inB && !inA};
      for (int mode = 0; mode < 6; ++mode) {
        ASSERT_EQ(Judge(regions[mode].ToPath()).Contains(x, y), expected[mode])
            << round << ", mode " << mode;
      }
    }
  }
}

TEST(PolygonRegion, BeginsWithEverythingAndEndsWithNothing) {
  PolygonRegion region;
  // A default region is without limits and must stay so when shrunk. Were it just a very large
  // rectangle, the scale could make it too small for later operations.
  region.Transform({0.001f, 0, 0, 0.001f, 0, 0});
  region.IntersectRect({10, 10, 5, 5});
  EXPECT_EQ(region.GetBounds(), (RectangleF{10, 10, 5, 5}));
  ASSERT_EQ(region.GetPolygons().size(), 1u);
  // A rectangle is held as five points, one more than it has corners.
  EXPECT_EQ(region.GetPolygons()[0].size(), 5u);
  // x becomes 2x + 1, so 10 turns into 21 and the width 5 into 10.
  region.Transform({2, 0, 0, 1, 1, 0});
  EXPECT_EQ(region.GetBounds(), (RectangleF{21, 10, 10, 5}));
  region.Exclude(PolygonRegion());
  EXPECT_TRUE(region.ToPath().figures.empty());
  // Gives the region some area again; otherwise MakeEmpty would have nothing to remove.
  region.UnionRect({0, 0, 1, 1});
  region.MakeEmpty();
  EXPECT_EQ(region.GetBounds(), RectangleF());
}

TEST(PolygonRegion, BoundsWhatItIsGiven) {
  // The right edge is at -1e30 + 1e30 = 0, and it must survive the huge numbers: cut to -5 to 5,
  // the width is 5 and not 10.
  PolygonRegion region(RectangleF{-1e30f, -1e30f, 1e30f, 2e30f});
  region.IntersectRect({-5, -5, 10, 10});
  EXPECT_EQ(region.GetBounds(), (RectangleF{-5, -5, 5, 10}));

  PolylineSegment endless;
  // Refused for their number alone: the points are all equal, so there is not one crossing.
  endless.points.resize(1'000'001);
  EXPECT_THROW(PolygonRegion(VectorPath{{{{endless}, true}}}), ArgumentException);

  // Few edges, but billions of crossings.
  PolylineSegment tangle;
  std::mt19937 random(1);
  for (int i = 0; i < 100'000; ++i) {
    tangle.points.push_back(
        {static_cast<float>(random() % 999), static_cast<float>(random() % 999)});
  }
  EXPECT_THROW(PolygonRegion(VectorPath{{{{tangle}, true}}}), ArgumentException);

  // No crossing, but every bar ends beside all others.
  std::vector<RectangleF> bars;
  for (int i = 0; i < 20'000; ++i) {
    // Bars are half a unit wide and one unit apart, so they never touch. Their random heights make
    // nearly each bar end at a level of its own.
    const float x = static_cast<float>(i), height = static_cast<float>(random() % 100'000);
    bars.push_back({x, 0, 0.5f, height});
  }
  EXPECT_THROW(PolygonRegion{bars}, ArgumentException);
}

TEST(PolygonRegion, UnitesRectanglesInOneRun) {
  std::vector<RectangleF> rectangles;
  // Starts from an empty rectangle, because a default region would already contain everything.
  PolygonRegion expected(RectangleF{});
  std::mt19937 random(4);
  for (int i = 0; i < 100; ++i) {
    const auto coordinate = [&] { return static_cast<float>(random() % 40); };
    // Subtracting 20 gives sizes from -20 to 19, so rectangles with negative or no extent are
    // among them and must count the same in both ways of uniting.
    rectangles.push_back({coordinate(), coordinate(), coordinate() - 20, coordinate() - 20});
    expected.UnionRect(rectangles.back());
  }
  PolygonRegion difference(rectangles);
  // Xor leaves just the places where the two regions differ, so no polygon may remain.
  difference.Xor(expected);
  EXPECT_TRUE(difference.GetPolygons().empty());
  // An empty list means an empty region, unlike the constructor without arguments.
  EXPECT_TRUE(PolygonRegion(std::span<const RectangleF>()).GetPolygons().empty());
}

}  // namespace
}  // namespace korvo::drawing
