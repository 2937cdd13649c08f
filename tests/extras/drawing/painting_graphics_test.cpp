/*
 * Checks drawing through PaintingGraphics: scaling by resolution, pictures placed by points, and
 * combined clips. Tiny images are turned into text by Show, so an expected picture can be read row
 * by row in the code.
 */
#include "extras/drawing/painting_graphics.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "common/errors.h"

namespace korvo::drawing {
namespace {

constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

// # black, . white, ? anything else; one word a row.
std::string Show(const Bitmap& image) {
  std::string text;
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const uint32_t pixel = image.GetPixel(x, y);
      text += pixel == kBlack ? '#' : pixel == kWhite ? '.' : '?';
    }
    text += ' ';
  }
  return text;
}

TEST(Graphics, ScalesByTheResolutionOnlyWhereAsked) {
  for (const bool scaled : {false, true}) {
    // 192 dots per inch across and 96 down make the scale 2 by 1: the first square covers pixels 2
    // and 3 when scaled. The rectangle of negative width draws nothing.
    Bitmap image(6, 2, 192, 96);
    PaintingGraphics graphics(image, scaled);
    graphics.Clear(kWhite);
    graphics.FillRectangle(kBlack, Rectangle{1, 0, 1, 1});
    graphics.FillRectangle(kBlack, RectangleF{5, 1, -1, 1});
    EXPECT_EQ(Show(image), scaled ? "..##.. ...... " : ".#.... ...... ");
    // Once a translation is set, both cases paint one pixel at x = 4; the scale by resolution no
    // longer takes part.
    graphics.TranslateTransform(4, 1);
    graphics.FillRectangle(kBlack, Rectangle{0, 0, 1, 1});
    EXPECT_EQ(Show(image), scaled ? "..##.. ....#. " : ".#.... ....#. ");
  }
}

TEST(Graphics, DrawsPicturesIntoPoints) {
  Bitmap picture(3, 2);
  PaintingGraphics painter(picture);
  painter.Clear(kWhite);
  painter.FillRectangle(kBlack, Rectangle{0, 0, 1, 1});
  painter.FillRectangle(kBlack, Rectangle{0, 1, 2, 1});

  Bitmap turned(2, 3);
  PaintingGraphics graphics(turned);
  // Three points say where the upper left, upper right and lower left corners go. Here the top row
  // runs down the right side, a quarter turn clockwise.
  graphics.DrawImagePoints(picture, std::vector<PointF>{{2, 0}, {2, 3}, {0, 0}});
  EXPECT_EQ(Show(turned), "## #. .. ");

  Bitmap boxed(4, 3);
  PaintingGraphics box(boxed);
  box.Clear(kWhite);
  // Of four points just the bounding box counts, from (1, 1) to (4, 3), and the picture isn't
  // turned.
  box.DrawImagePoints(picture, std::vector<PointF>{{4, 3}, {1, 1}, {4, 1}, {1, 3}});
  EXPECT_EQ(Show(boxed), ".... .#.. .##. ");
  EXPECT_THROW(box.DrawImagePoints(picture, std::vector<PointF>(2)), ArgumentException);
}

TEST(Graphics, CombinesItsClips) {
  const struct {
    CombineMode mode;
    const char* expected;
  } cases[] = {{CombineMode::kReplace, "..##"}, {CombineMode::kIntersect, "..#."},
               {CombineMode::kUnion, ".###"},   {CombineMode::kXor, ".#.#"},
               {CombineMode::kExclude, ".#.."}, {CombineMode::kComplement, "...#"}};
  for (const auto& c : cases) {
    Bitmap image(4, 1);
    PaintingGraphics graphics(image);
    graphics.Clear(kWhite);
    // Clips are given in pixels of the image and ignore the translation; otherwise both would lie
    // left of it. The path covers pixels 1 and 2, the region 2 and 3. The filled rectangle does
    // move, but is large enough to cover the image still.
    graphics.TranslateTransform(-10, 0);
    graphics.SetClipPath(VectorPath::FromRectangle({1, 0, 2, 1}), CombineMode::kIntersect);
    graphics.SetClipRegion(PolygonRegion(RectangleF{2, 0, 9, 1}), c.mode);
    graphics.FillRectangle(kBlack, Rectangle{0, 0, 99, 99});
    EXPECT_EQ(Show(image), std::string(c.expected) + ' ');
  }
}

}  // namespace
}  // namespace korvo::drawing
