/*
 * Draws on canvases a few pixels in size and compares the outcome as text. A test makes Pixels,
 * puts a Canvas over them, draws, and then reads the Pixels themselves through Show. Most drawing
 * is without antialiasing, so a pixel has exactly one of the named colours and a stray blend shows
 * up as a question mark. Matrix and clip are state of the canvas that lasts from call to call,
 * which is why the tests set, save and restore them with care. The last test feeds in extreme
 * numbers and only asks that the canvas still works.
 */
#include "raster/canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <iterator>
#include <limits>
#include <random>
#include <string>

#include "common/errors.h"

namespace korvo::raster {
namespace {

constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF, kRed = 0xFFFF0000;

// Antialiasing is off unless asked for, because partly covered edge pixels would blend and no
// longer match a colour that Show knows.
Paint Solid(uint32_t argb, bool antiAlias = false) {
  Paint paint;
  paint.argb = argb;
  paint.antiAlias = antiAlias;
  return paint;
}

// One character a pixel: # black, . white, r red, blank transparent, ? anything else.
std::string Show(const Pixels& pixels) {
  std::string text;
  for (int y = 0; y < pixels.Height(); ++y) {
    for (int x = 0; x < pixels.Width(); ++x) {
      const uint8_t* p = pixels.Row(y) + 4 * x;
      // The bytes lie in memory as red, green, blue, alpha and are regrouped to the 0xAARRGGBB
      // order of the constants above.
      const uint32_t argb = static_cast<uint32_t>(p[3]) << 24 | p[0] << 16 | p[1] << 8 | p[2];
      text += argb == kBlack   ? '#'
              : argb == kWhite ? '.'
              : argb == kRed   ? 'r'
              : argb == 0      ? ' '
                               : '?';
    }
    text += '\n';
  }
  return text;
}

void FillRectangle(Canvas& canvas, const RectangleF& rectangle, const Paint& paint) {
  canvas.FillPath(VectorPath::FromRectangle(rectangle), paint);
}

// Negative sizes reach back from the corner: {3, 2, -2, -1} covers columns 1 and 2 of row 1. The
// matrix {0, 1, -1, 0, 4, 1} maps (x, y) to (4 - y, x + 1), so an upright 1 by 2 rectangle ends up
// lying in columns 2 and 3 of row 1. A rectangle with NaN and a matrix of zeros draw nothing.
TEST(Canvas, FillsWholePixelsWithoutMixing) {
  const struct {
    RectangleF rectangle;
    AffineMatrix matrix;
    const char* expected;
  } cases[] = {
      {{1, 1, 2, 1}, {}, ".....\n.##..\n.....\n"},
      // The centres of pixels decide.
      {{0.6f, 0.4f, 2, 1}, {}, ".##..\n.....\n.....\n"},
      {{-9, -9, 10, 99}, {}, "#....\n#....\n#....\n"},
      {{3, 2, -2, -1}, {}, ".....\n.##..\n.....\n"},
      {{0, 0, 1, 2}, {0, 1, -1, 0, 4, 1}, ".....\n..##.\n.....\n"},
      {{0, 0, 0.4f, 9}, {}, ".....\n.....\n.....\n"},
      {{0, 0, 1, 1}, {2, 0, 0, 2, 1, 0}, ".##..\n.##..\n.....\n"},
      {{-1e30f, 1, 2e30f, 1}, {}, ".....\n#####\n.....\n"},
      {{NAN, 1, 2, 1}, {}, ".....\n.....\n.....\n"},
      {{0, 0, 5, 5}, {0, 0, 0, 0, 0, 0}, ".....\n.....\n.....\n"},
  };
  for (const auto& c : cases) {
    Pixels pixels(5, 3);
    Canvas canvas(pixels);
    canvas.Clear(kWhite);
    canvas.SetMatrix(c.matrix);
    FillRectangle(canvas, c.rectangle, Solid(kBlack));
    EXPECT_EQ(Show(pixels), c.expected);
  }
}

TEST(Canvas, ClipsEveryWayOfDrawing) {
  Pixels pixels(5, 4);
  Canvas canvas(pixels);
  canvas.Save();
  canvas.Clip(VectorPath::FromRectangle({1, 1, 3, 2}));
  // Clear obeys the clip as well: the frame around the 3 by 2 area stays transparent.
  canvas.Clear(kWhite);
  FillRectangle(canvas, {0, 0, 2, 9}, Solid(kBlack));
  canvas.FillPath(VectorPath::FromRectangle({3, 0, 9, 2}), Solid(kRed));
  EXPECT_EQ(Show(pixels), "     \n #.r \n #.. \n     \n");

  VectorPath hole = VectorPath::FromRectangle({0, 0, 5, 4});
  // A figure inside another cuts a hole, so pixel (2, 1) keeps its white. The new clip is larger
  // than the first, yet nothing appears outside the first, since clips intersect.
  hole.figures.push_back(PathFigure::FromRectangle({2, 1, 1, 1}));
  canvas.Clip(hole);
  FillRectangle(canvas, {0, 0, 9, 9}, Solid(kRed));
  EXPECT_EQ(Show(pixels), "     \n r.r \n rrr \n     \n");

  // An empty path clips everything away, so the black Clear leaves no trace. Restore then brings
  // back the state before Save, without any clip, and pixel (0, 0) can be painted.
  canvas.Clip({});
  canvas.Clear(kBlack);
  canvas.Restore();
  FillRectangle(canvas, {0, 0, 1, 1}, Solid(kBlack));
  EXPECT_EQ(Show(pixels), "#    \n r.r \n rrr \n     \n");
  // The one Save has been used up, and a Restore without its Save throws.
  EXPECT_THROW(canvas.Restore(), InvalidOperationException);
}

TEST(Canvas, StrokesHairlinesAndDashes) {
  Pixels pixels(12, 3);
  Canvas canvas(pixels);
  // Dividing the coordinates by the scale puts the line across all 12 pixels at height 1.5
  // whatever the scale, so the expected texts can be compared with each other.
  const auto draw = [&](const Stroke& stroke, float scale = 1) {
    canvas.SetMatrix({});
    canvas.Clear(kWhite);
    canvas.SetMatrix({scale, 0, 0, scale, 0, 0});
    canvas.StrokePath(VectorPath::FromLine({0, 1.5f / scale}, {12 / scale, 1.5f / scale}),
                      Solid(kBlack), stroke);
    // A row takes 12 characters and a line break, so the middle row starts at 13.
    return Show(pixels).substr(13, 12);
  };
  EXPECT_EQ(draw({.width = 0}, 100), "############");
  EXPECT_EQ(draw({.dashes = {3, 1}}), "###.###.###.");
  // The offset starts one unit into the pattern, which leaves two units of the first dash.
  EXPECT_EQ(draw({.dashes = {3, 1}, .dashOffset = 1}), "##.###.###.#");
  // Dashes count in line widths: 3 * 0.05 * 20 is 3 pixels. In the next case the line would be
  // 0.02 pixels wide; it is widened to one pixel and its dashes grow with it.
  EXPECT_EQ(draw({.width = 0.05f, .dashes = {3, 1}}, 20), "###.###.###.");
  EXPECT_EQ(draw({.dashes = {3, 1}}, 0.02f), "###.###.###.");
  // Under an uneven matrix a line keeps its pixel where it would be thinner.
  canvas.SetMatrix({4, 0, 0, 0.02f, 0, 0});
  canvas.Clear(kWhite);
  // The height 75 * 0.02 is 1.5, the middle row. The upright line below stands at 1 * 4 and is 4
  // pixels wide, which gives columns 2 to 5.
  canvas.StrokePath(VectorPath::FromLine({0, 75}, {3, 75}), Solid(kBlack), {});
  canvas.StrokePath(VectorPath::FromLine({1, 0}, {1, 150}), Solid(kBlack), {});
  EXPECT_EQ(Show(pixels), "..####......\n############\n..####......\n");
  // What cairo would refuse, or never finish.
  const double infinity = std::numeric_limits<double>::infinity();
  // Patterns of no length, infinite length or minute length fall back to a solid line; the minute
  // one would need 6 billion dashes for 12 pixels. A width of NaN draws nothing.
  EXPECT_EQ(draw({.dashes = {0, 0}}), "############");
  EXPECT_EQ(draw({.dashes = {1, infinity}}), "############");
  EXPECT_EQ(draw({.dashes = {1e-9, 1e-9}}), "############");
  EXPECT_EQ(draw({.width = 1e30f}), "############");
  EXPECT_EQ(draw({.width = NAN}), "............");
}

// The black and the white pixel sit in a red surround, so any neighbour that leaks into a part
// shows as red or as a blend. A source that reaches past the edge is not stretched: {2, 1, 4, 1}
// fills two pixels and leaves the two for the missing columns untouched.
TEST(Canvas, DrawsPartsOfPicturesWithoutTheirNeighbours) {
  Pixels picture(4, 3);
  Canvas painter(picture);
  painter.Clear(kRed);
  FillRectangle(painter, {1, 1, 1, 1}, Solid(kBlack));
  FillRectangle(painter, {2, 1, 1, 1}, Solid(kWhite));

  const struct {
    RectangleF source, target;
    AffineMatrix matrix;
    const char* expected;
  } cases[] = {
      {{0, 0, 4, 3}, {1, 0, 4, 3}, {}, " rrrr \n r#.r \n rrrr \n"},
      // Mirrored, turned, and cut off at the picture's edge.
      {{1, 1, 2, 1}, {4, 1, -2, 1}, {}, "      \n  .#  \n      \n"},
      {{1, 1, 2, 1}, {0, 0, 2, 1}, {0, 1, -1, 0, 3, 0}, "  #   \n  .   \n      \n"},
      {{2, 1, 4, 1}, {0, 1, 4, 1}, {}, "      \n.r    \n      \n"},
      // One pixel blown up stays one colour.
      {{1, 1, 1, 1}, {0, 0, 6, 3}, {}, "######\n######\n######\n"},
      {{0, 0, 4, 3}, {0, 0, 0, 3}, {}, "      \n      \n      \n"},
      {{0, 0, INFINITY, 3}, {0, 0, 1, 3}, {}, "      \n      \n      \n"},
  };
  for (const auto& c : cases) {
    Pixels pixels(6, 3);
    Canvas canvas(pixels);
    canvas.SetMatrix(c.matrix);
    canvas.DrawPixels(picture, c.source, c.target, false);
    EXPECT_EQ(Show(pixels), c.expected);
  }
}

TEST(Canvas, LaysTilesAndGradients) {
  const auto tile = std::make_shared<Pixels>(2, 1);
  Canvas tilePainter(*tile);
  FillRectangle(tilePainter, {0, 0, 1, 1}, Solid(kBlack));
  Pixels pixels(8, 1);
  Canvas canvas(pixels);
  // The tile is one black and one clear pixel, moved to x = 2. Mirroring turns every second copy
  // round, so equal pixels meet in pairs; clamping carries black on to the left and clear on to
  // the right.
  const auto fill = [&](TileMode mode) {
    Paint paint = Solid(0);
    paint.tile = tile;
    paint.tileMode = mode;
    paint.matrix.dx = 2;
    canvas.Clear(kWhite);
    FillRectangle(canvas, {0, 0, 8, 1}, paint);
    return Show(pixels);
  };
  EXPECT_EQ(fill(TileMode::kRepeat), "#.#.#.#.\n");
  EXPECT_EQ(fill(TileMode::kMirror), ".##..##.\n");
  EXPECT_EQ(fill(TileMode::kClamp), "###.....\n");

  // Far away they look the same.
  Paint far = Solid(0);
  far.tile = tile;
  // A multiple of the tile's width, so the pattern at x = 0 is the same as without the offset.
  // Clamped, the whole canvas lies left of the tile and takes its black pixel.
  far.matrix.dx = 4e6f;
  canvas.Clear(kWhite);
  FillRectangle(canvas, {0, 0, 8, 1}, far);
  EXPECT_EQ(Show(pixels), "#.#.#.#.\n");
  far.tileMode = TileMode::kClamp;
  FillRectangle(canvas, {0, 0, 8, 1}, far);
  EXPECT_EQ(Show(pixels), "########\n");

  Paint gradient;
  // The colours expected below still run from x = 0 to 8, so this matrix must move tiles only and
  // not gradients.
  gradient.matrix.dx = -4e6f;
  gradient.gradient = {{0, kRed}, {1, 0xFF0000FF}};
  gradient.gradientEnd = {8, 0};
  FillRectangle(canvas, {0, 0, 8, 1}, gradient);
  const uint8_t* row = pixels.Row(0);
  // Colours are taken at pixel centres: the first lies 0.5 / 8 of the way along, which leaves 7.5
  // / 8 of the red.
  EXPECT_NEAR(row[0], 255 * 7.5 / 8, 2);
  EXPECT_NEAR(row[2], 255 * 0.5 / 8, 2);
  EXPECT_NEAR(row[4 * 7], 255 * 0.5 / 8, 2);
  EXPECT_NEAR(row[4 * 7 + 2], 255 * 7.5 / 8, 2);
}

TEST(Canvas, DrawsOnAfterAnyNumbers) {
  constexpr float kOdd[] = {0,     1,      -1,     0.5f,  3,      7,       NAN,      INFINITY,
                            1e30f, -1e30f, 1e-30f, 3e38f, 8.4e6f, -8.4e6f, 32767.5f, -0.0f};
  // The fixed seed makes a failing round come back on the next run.
  std::mt19937 random(3);
  const auto odd = [&] { return kOdd[random() % std::size(kOdd)]; };
  const auto point = [&] { return PointF{odd(), odd()}; };
  const auto rectangle = [&] { return RectangleF{odd(), odd(), odd(), odd()}; };
  const auto tile = std::make_shared<Pixels>(3, 2);
  const auto typeface = Typeface::Open("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", 0);
  // The test depends on this system font and ends here where it is not installed.
  ASSERT_TRUE(typeface);

  Pixels pixels(20, 20);
  Canvas canvas(pixels);
  for (int i = 0; i < 20'000; ++i) {
    const AffineMatrix matrix{odd(), odd(), odd(), odd(), odd(), odd()};
    // Save and Restore enclose each round, since a clip can only shrink: without them the canvas
    // would soon be clipped to nothing and later rounds would test little.
    canvas.Save();
    canvas.SetMatrix(random() % 4 == 0 ? matrix : AffineMatrix());
    Paint paint = Solid(static_cast<uint32_t>(random()), random() % 2 == 0);
    paint.matrix = random() % 2 == 0 ? matrix : AffineMatrix();
    paint.tileMode = static_cast<TileMode>(random() % 3);
    if (random() % 4 == 0) paint.tile = tile;
    if (random() % 4 == 0) {
      paint.gradient = {{odd(), kRed}, {odd(), kBlack}};
      paint.gradientEnd = point();
    }
    VectorPath path;
    path.figures.push_back({{PolylineSegment{{point(), point(), point()}},
                             CubicBezierSegment{{point(), point(), point(), point()}}},
                            random() % 2 == 0});
    Stroke stroke{.width = odd(), .miterLimit = odd(), .dashOffset = odd()};
    stroke.join = static_cast<LineJoin>(random() % 3);
    stroke.cap = static_cast<LineCap>(random() % 3);
    if (random() % 2 == 0) stroke.dashes = {odd(), odd()};
    if (random() % 4 == 0) canvas.Clip(path);
    switch (random() % 5) {
      case 0:
        FillRectangle(canvas, rectangle(), paint);
        break;
      case 1:
        canvas.FillPath(path, paint);
        break;
      case 2:
        canvas.StrokePath(path, paint, stroke);
        break;
      case 3:
        canvas.DrawPixels(*tile, rectangle(), rectangle(), random() % 2 == 0);
        break;
      default:
        canvas.DrawGlyphs(*typeface, odd(), false, std::vector<GlyphAt>{{40, point()}}, paint);
    }
    canvas.Restore();
  }
  // A cairo context that has met an error ignores all later drawing, so this plain rectangle shows
  // whether any round has left one behind.
  canvas.Clear(kWhite);
  canvas.FillPath(VectorPath::FromRectangle({0, 0, 1, 1}), Solid(kBlack));
  EXPECT_EQ(Show(pixels).substr(0, 3), "#..");
}

}  // namespace
}  // namespace korvo::raster
