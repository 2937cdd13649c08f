/*
 * Counts how many lines of a path cross the pixel rows, and checks what the canvas does when there
 * are too many. Closed builds the figures for every test. Exact counts come first, then the canvas
 * that refuses or draws a scribble, then the parts into which SplitLines cuts a path.
 */
#include "raster/path_density.h"

#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"
#include "raster/canvas.h"

namespace korvo::raster {
namespace {

VectorPath Closed(std::vector<PointF> points) {
  return {{PathFigure{{PolylineSegment{std::move(points)}}, true}}};
}

TEST(PathDensity, CountsTheLinesInEachRow) {
  std::vector<PointF> zigzag;
  for (int i = 0; i < 2000; ++i) zigzag.push_back({1, i % 2 == 0 ? 5.5f : 9.5f});
  const auto count = [&](const AffineMatrix& matrix, int rows) {
    const PathDensity density = PathDensity::Of(Closed(zigzag), matrix, rows);
    return std::pair(density.crossings, density.mostInRow);
  };
  // A line from 5.5 to 9.5 touches rows 5 to 9, so five. At double height it runs from 11 to 19
  // and row 19 counts too, so nine. With 7 rows only 5 and 6 are left.
  EXPECT_EQ(count({}, 100), (std::pair<int64_t, int64_t>(5 * 2000, 2000)));
  EXPECT_EQ(count({1, 0, 0, 2, 0, 0}, 100), (std::pair<int64_t, int64_t>(9 * 2000, 2000)));
  EXPECT_EQ(count({}, 7), (std::pair<int64_t, int64_t>(2 * 2000, 2000)));
}

// Without limits, either would take minutes.
TEST(PathDensity, ScribblesAreDrawnLineByLineOrRefused) {
  std::mt19937 random(1);
  std::vector<PointF> points;
  for (int i = 0; i < 100'000; ++i) {
    points.push_back({static_cast<float>(random() % 300), static_cast<float>(random() % 300)});
  }
  const VectorPath scribble = Closed(points);
  Pixels pixels(300, 300);
  Canvas canvas(pixels);
  EXPECT_THROW(canvas.FillPath(scribble, {}), InvalidOperationException);
  EXPECT_THROW(canvas.Clip(scribble), InvalidOperationException);
  canvas.StrokePath(scribble, {}, {});
  EXPECT_EQ(ToArgb(pixels.Row(150) + 4 * 150), 0xFF000000);
  Pixels high(300, 3000);
  Canvas highCanvas(high);
  // A line of the scribble spans about 100 rows on average, here about 1000: ten times the
  // crossings, too many even for a stroke.
  highCanvas.SetMatrix({1, 0, 0, 10, 0, 0});
  EXPECT_THROW(highCanvas.StrokePath(scribble, {}, {}), InvalidOperationException);
}

TEST(SplitLines, GivesPartsThatGoOnWhereTheLastOneEnded) {
  VectorPath path = Closed(std::vector<PointF>(600, {3, 4}));
  path.figures[0].segments.push_back(CubicBezierSegment{{{3, 4}, {5, 6}, {7, 8}, {9, 9}}});
  std::get<PolylineSegment>(path.figures[0].segments[0]).points[0] = {1, 2};
  const std::vector<VectorPath> parts = SplitLines(path);
  ASSERT_EQ(parts.size(), 3u);
  PointF pen{1, 2};
  for (const VectorPath& part : parts) {
    EXPECT_EQ(part.figures[0].GetPoint(true), pen);
    EXPECT_FALSE(part.figures[0].isClosed);
    pen = part.figures[0].GetPoint(false);
  }
  // The parts are open, so the closing line from (9, 9) has to be drawn as a line of its own.
  EXPECT_EQ(pen, (PointF{1, 2}));
}

}  // namespace
}  // namespace korvo::raster
