/*
 * Checks perspective maps from three sides: the pixels they extract from a noise image, the points
 * they take to known places, and the points they refuse. Extraction is compared with the output of
 * another program and, for the nearest variant, with a direct evaluation of the map. The corner
 * order is the same throughout: top left, top right, bottom right, bottom left as seen in the
 * target.
 */
#include "extras/scanner/perspective_map.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

// 16 by 12 pixels of noise.
const GrayImage& Noise() {
  // Built on first use and shared by the tests, which is possible because nobody may change it.
  static const GrayImage image(
      {130, 183, 14,  238, 127, 26,  80,  57,  190, 240, 126, 194, 52,  127, 6,   110, 208, 143,
       93,  199, 81,  36,  71,  227, 64,  67,  0,   2,   107, 110, 84,  85,  148, 160, 101, 104,
       93,  100, 196, 152, 11,  184, 212, 84,  74,  135, 33,  169, 154, 1,   173, 33,  158, 181,
       156, 246, 161, 94,  246, 241, 90,  29,  131, 11,  183, 206, 9,   214, 187, 192, 4,   231,
       23,  92,  100, 60,  125, 236, 176, 181, 128, 236, 55,  188, 151, 18,  221, 46,  106, 174,
       185, 75,  174, 141, 47,  159, 162, 156, 90,  40,  76,  158, 247, 82,  24,  41,  207, 16,
       121, 176, 128, 233, 215, 74,  28,  16,  252, 171, 106, 66,  67,  211, 54,  86,  222, 190,
       76,  30,  215, 150, 72,  232, 86,  232, 249, 162, 245, 140, 149, 240, 206, 75,  57,  193,
       91,  255, 173, 92,  45,  251, 139, 184, 32,  182, 17,  156, 186, 143, 248, 135, 150, 174,
       91,  5,   242, 128, 166, 140, 237, 147, 182, 178, 140, 176, 209, 179, 88,  230, 186, 171,
       72,  85,  101, 185, 244, 144, 40,  213, 87,  215, 154, 138},
      16);
  return image;
}

TEST(Homography, WarpsLikeImageMagick) {
  // convert noise.pgm -filter point -interpolate Bilinear -distort Perspective '2.5,1.5 0.5,0.5
  // 13,2.75 9.5,0.5 14.75,10.5 9.5,7.5 1.25,9.5 0.5,7.5'
  const GrayImage expected(
      {93,  161, 71,  103, 177, 28,  168, 174, 92,  93,  109, 100, 110, 162, 194, 104,
       145, 234, 155, 70,  122, 41,  169, 139, 219, 83,  109, 104, 109, 219, 99,  194,
       174, 101, 139, 86,  157, 103, 167, 132, 168, 139, 115, 167, 81,  55,  142, 44,
       136, 155, 124, 43,  168, 160, 73,  106, 103, 112, 197, 95,  120, 115, 117, 235,
       165, 181, 116, 203, 145, 176, 214, 134, 90,  179, 163, 156, 130, 163, 168, 201},
      10);
  const PointQuad quad = {{{2.5f, 1.5f}, {13, 2.75f}, {14.75f, 10.5f}, {1.25f, 9.5f}}};
  const GrayImage warped = Homography::ExtractQuad(Noise(), {10, 8}, quad, 255);
  const GrayImage nearest = Homography::ExtractQuadNearest(Noise(), {10, 8}, quad, 255);
  // The quad's corners belong to the centres of the outermost target pixels, hence 0.5 to 9.5 and
  // 0.5 to 7.5 for 10 by 8 pixels. Using 0 to 10 would shrink the sampled area.
  const PerspectiveMap map =
      Homography::FromQuads({{{0.5f, 0.5f}, {9.5f, 0.5f}, {9.5f, 7.5f}, {0.5f, 7.5f}}}, quad);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 10; ++x) {
      EXPECT_NEAR(warped.GetPixel(x, y), expected.GetPixel(x, y), 1) << x << ", " << y;
      const auto [u, v] = map.Map(x + 0.5, y + 0.5);
      // A cast cuts to the pixel that holds the point; the 1e-9 keeps a coordinate such as
      // 2.9999999999 from landing one pixel too low.
      EXPECT_EQ(nearest.GetPixel(x, y),
                Noise().GetPixel(static_cast<int>(u + 1e-9), static_cast<int>(v + 1e-9)));
    }
  }
}

TEST(Homography, FillsWhatLiesOutside) {
  // Three units across four pixel centres make steps of exactly 1, so samples hit pixel centres
  // and need no blending. Column 3 falls on x = 0.5 and row 2 on y = 0.5, the first ones inside
  // the image.
  const PointQuad shifted = {{{-2.5f, -1.5f}, {0.5f, -1.5f}, {0.5f, 1.5f}, {-2.5f, 1.5f}}};
  const GrayImage corner = Homography::ExtractQuad(Noise(), {4, 4}, shifted, 7);
  for (int y = 0; y < 4; ++y) {
    for (int x = 0; x < 4; ++x) {
      EXPECT_EQ(corner.GetPixel(x, y), x < 3 || y < 2 ? 7 : Noise().GetPixel(x - 3, y - 2));
    }
  }
  // The first three corners lie on one line, so no invertible map exists; four equal corners fail
  // likewise.
  EXPECT_THROW(Homography::ExtractQuad(Noise(), {4, 4}, {{{1, 1}, {2, 2}, {5, 5}, {1, 9}}}, 0),
               ArgumentException);
  EXPECT_THROW(Homography::ExtractQuad(Noise(), {4, 4}, {}, 0), ArgumentException);
}

TEST(PerspectiveMap, TakesCornersToCornersAndBack) {
  const PerspectiveMap square =
      PerspectiveTransform::SquareToQuad({{{0, 0}, {10, 0}, {8, 5}, {2, 5}}});
  EXPECT_EQ(square.MapPoint(PointF{0, 1}), (PointF{2, 5}));
  EXPECT_EQ(square.MapPoint(PointF{1, 1}), (PointF{8, 5}));
  EXPECT_EQ(square.MapPoint(Point{1, 0}), (Point{10, 0}));
  // The adjoint is the inverse times a factor. Map divides by the third coordinate, which cancels
  // that factor, so no determinant is needed to come back to the start.
  const auto [x, y] = PerspectiveMap(square.Adjoint().Times(square)).Map(0.3, 0.7);
  EXPECT_NEAR(x, 0.3, 1e-12);
  EXPECT_NEAR(y, 0.7, 1e-12);
}

TEST(GridBoundsTransform, MovesPointsOntoTheBorderButNoFarther) {
  // An identity map, so whatever changes below is the work of the bounds.
  const auto same = PerspectiveTransform::SquareToQuad({{{0, 0}, {1, 0}, {1, 1}, {0, 1}}});
  const GridBoundsTransform grid(same, {100, 50});
  std::vector<PointF> points = {{-1, 5}, {50, 20}, {100, 7}, {30, 50.5f}};
  grid.TransformPoints(points);
  // For a size of 100 by 50 the last valid coordinates are 99 and 49. A point just past the border
  // is moved onto them: -1 becomes 0, and 50.5 becomes 49.
  EXPECT_THAT(points,
              testing::ElementsAre(PointF{0, 5}, PointF{50, 20}, PointF{99, 7}, PointF{30, 49}));
  EXPECT_THROW(grid.MapPoint({-2, 5}), InvalidOperationException);
  EXPECT_THROW(grid.MapPoint({5, 51}), InvalidOperationException);
  // NaN makes every ordered comparison false, so a check that looks only for values too small or
  // too large would let it pass.
  EXPECT_THROW(grid.MapPoint({NAN, 5}), InvalidOperationException);
}

}  // namespace
}  // namespace korvo::scanner
