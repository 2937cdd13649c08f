/*
 * Checks how pens become strokes and brushes become paints. The gradient and texture tests fill a
 * square of 100 by 100 pixels through Fill and compare single pixels with colors worked out by
 * hand; the others also look at dash lists, the cache of hatch tiles and the stops of a
 * ColorBlend. The tests change one pen or brush step by step, so a setting made early still holds
 * in later checks until it is reset. Steps can't be reordered without working out the expected
 * colors anew.
 */
#include "drawing/paints.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "common/errors.h"
#include "drawing/image.h"
#include "raster/image_file.h"

namespace korvo::drawing {
namespace {

using testing::ElementsAre;

// Colors are 0xAARRGGBB, the form in which GetPixel returns them.
constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF;

void FillRectangle(raster::Canvas& canvas, const RectangleF& rectangle,
                   const raster::Paint& paint) {
  canvas.FillPath(VectorPath::FromRectangle(rectangle), paint);
}

// What a brush makes of the square from (0, 0) to (100, 100).
Bitmap Fill(const Brush& brush) {
  Bitmap image(100, 100);
  raster::Canvas canvas(image.Pixels());
  FillRectangle(canvas, {0, 0, 100, 100}, BrushPaintFactory::CreatePaint(brush));
  return image;
}

// Compares channel by channel, because a packed color that is off by one in red differs by 65536
// as a number. The slack covers pixels being sampled at their centres, half a pixel from the round
// coordinate.
void ExpectNear(uint32_t actual, ArgbColor expected, int slack) {
  const ArgbColor color(actual);
  EXPECT_NEAR(color.Alpha(), expected.Alpha(), slack);
  EXPECT_NEAR(color.Red(), expected.Red(), slack);
  EXPECT_NEAR(color.Green(), expected.Green(), slack);
  EXPECT_NEAR(color.Blue(), expected.Blue(), slack);
}

TEST(PenPaintFactory, GivesRoundDashesTheirLength) {
  Pen pen(SolidBrushData{kRed}, 4);
  pen.SetDashPattern({1, 1});
  pen.dashOffset = 2;
  EXPECT_THAT(PenPaintFactory::CreateStroke(pen).dashes, ElementsAre(1, 1));
  EXPECT_EQ(PenPaintFactory::CreateStroke(pen).dashOffset, 2);
  // Round caps fill the place of a whole dash.
  pen.dashCap = DashCap::kRound;
  // The two caps add one pen width to a dash, so the dash gives up 1 and the gap gains 1: {1, 1}
  // becomes {0, 2}. A dash of 0 is raised to 0.01 so that it still has a length.
  EXPECT_THAT(PenPaintFactory::CreateStroke(pen).dashes, ElementsAre(0.01, 2));

  pen.dashCap = DashCap::kFlat;
  pen.SetDashPattern({3, 1, 0});
  // A list of odd length is doubled, because dashes and gaps take turns: in the second round the 3
  // is a gap. The zero entry becomes 0.01 here too.
  EXPECT_THAT(PenPaintFactory::CreateStroke(pen).dashes, ElementsAre(3, 1, .01, 3, 1, .01));
  EXPECT_THROW(pen.SetDashStyle(static_cast<DashStyle>(6)), ArgumentException);
}

TEST(BrushPaintFactory, BlendsLinearGradients) {
  LinearGradientBrushData brush(kRed, kBlue, {0, 0, 100, 1});
  // A quarter of the way from red to blue: red is 255 * 0.75 = 191 and blue is 255 * 0.25 = 64.
  ExpectNear(Fill(brush).GetPixel(25, 50), {255, 191, 0, 64}, 3);
  // Halved in width, the gradient ends at x = 50, so pixel 52 lies just inside its second run.
  // That run begins with red, or with blue where the mode mirrors it in x. Clamp is expected to
  // repeat like plain tiling. Half a pixel past 52 is 5% of the run, about 13 levels, hence the
  // slack of 16.
  brush.transform = {0.5f, 0, 0, 1, 0, 0};
  for (const WrapMode mode : {WrapMode::kTile, WrapMode::kTileFlipX, WrapMode::kTileFlipY,
                              WrapMode::kTileFlipXY, WrapMode::kClamp}) {
    brush.wrapMode = mode;
    const bool isMirrored = mode == WrapMode::kTileFlipX || mode == WrapMode::kTileFlipXY;
    ExpectNear(Fill(brush).GetPixel(52, 50), isMirrored ? kBlue : kRed, 16);
  }
  brush.transform = {};
  // Positions before the first one take its factor, so the left half stays red. Pixel 75 is
  // halfway from 0.5 to 1 and gets an even mix.
  brush.blendPositions = {0.5, 1};
  brush.blendFactors = {0, 1};
  const Bitmap blended = Fill(brush);
  ExpectNear(blended.GetPixel(25, 50), kRed, 1);
  ExpectNear(blended.GetPixel(75, 50), {255, 127, 0, 128}, 4);
  // Interpolation colors win over the blend factors that are still set. Outside 0.2 to 0.8 the
  // nearest color goes on unchanged, so these pixels match exactly.
  brush.interpolationColors = {{kWhite, 0.2f}, {kBlue, 0.8f}};
  EXPECT_EQ(Fill(brush).GetPixel(10, 50), kWhite);
  EXPECT_EQ(Fill(brush).GetPixel(90, 50), kBlue);

  // With the interpolation colors gone the factors count again, and now there is one factor for
  // two positions.
  brush.interpolationColors.clear();
  brush.blendFactors = {1};
  EXPECT_THROW(Fill(brush), IndexOutOfRangeException);
  EXPECT_THROW(LinearGradientBrushData(kRed, kBlue, {0, 0, 0, 5}), ArgumentException);
}

TEST(BrushPaintFactory, LaysHatches) {
  Bitmap image(16, 16);
  raster::Canvas canvas(image.Pixels());
  // The matrix maps -300 to 0 and 1300 to 16, so the rectangle covers the image exactly. The red
  // rows still come at y = 0 and 8: the hatch keeps to the pixels of the image and is neither
  // scaled nor moved by 3.
  canvas.SetMatrix({0.01f, 0, 0, 0.01f, 3, 3});
  FillRectangle(canvas, {-300, -300, 1600, 1600},
                BrushPaintFactory::CreatePaint(HatchBrushData{0, kWhite, kRed}));
  for (int y = 0; y < 16; ++y) EXPECT_EQ(image.GetPixel(5, y), y % 8 == 0 ? kRed : kWhite) << y;

  const auto tile = HatchBitmapCache::GetHatchImage({0, kWhite, kRed});
  EXPECT_EQ(tile, HatchBitmapCache::GetHatchImage({0, kWhite, kRed}));
  // Byte 1 of a pixel is a channel that white has in full and red lacks, so row 0 is red and row 1
  // white.
  EXPECT_EQ(tile->Row(0)[1], 0);
  EXPECT_EQ(tile->Row(1)[1], 255);
  EXPECT_EQ(HatchBitmapCache::GetHatchImage({53, kWhite, kRed})->Width(), 32);
  // Asking for 300 other tiles drives the first one out of the cache, so the same request then
  // yields a new object.
  for (uint32_t color = 0; color < 300; ++color) HatchBitmapCache::GetHatchImage({7, color, kRed});
  EXPECT_NE(tile, HatchBitmapCache::GetHatchImage({0, kWhite, kRed}));
}

TEST(BrushPaintFactory, MirrorsTexturesAsAsked) {
  Bitmap picture(50, 50);
  raster::Canvas canvas(picture.Pixels());
  canvas.Clear(kWhite);
  FillRectangle(canvas, {0, 0, 10, 10}, BrushPaintFactory::CreatePaint(SolidBrushData{kRed}));
  TextureBrushData brush;
  brush.image = std::make_shared<const std::vector<uint8_t>>(raster::EncodePng(picture.Pixels()));
  // The picture is 50 wide and high, so four copies fill the square, each with its red corner at
  // the upper left unless mirrored. Flipping in x moves the corner of the right copies to x = 90
  // to 99, away from the pixel tested at 55. With clamp there is a single copy and no red outside
  // it.
  const struct {
    WrapMode mode;
    bool right, below, across;  // where the red corner is, in the other three quarters
  } cases[] = {{WrapMode::kTile, true, true, true},
               {WrapMode::kTileFlipX, false, true, false},
               {WrapMode::kTileFlipY, true, false, false},
               {WrapMode::kTileFlipXY, false, false, false},
               {WrapMode::kClamp, false, false, false}};
  for (const auto& c : cases) {
    brush.wrapMode = c.mode;
    const Bitmap image = Fill(brush);
    EXPECT_EQ(image.GetPixel(5, 5), kRed);
    EXPECT_EQ(image.GetPixel(55, 5) == kRed, c.right) << static_cast<int>(c.mode);
    EXPECT_EQ(image.GetPixel(5, 55) == kRed, c.below) << static_cast<int>(c.mode);
    EXPECT_EQ(image.GetPixel(55, 55) == kRed, c.across) << static_cast<int>(c.mode);
  }
}

TEST(BrushPaintFactory, LaysPartsOfTexturesInOtherColors) {
  Bitmap picture(4, 2);
  raster::Canvas canvas(picture.Pixels());
  canvas.Clear(kBlue);
  FillRectangle(canvas, {2, 0, 1, 2}, BrushPaintFactory::CreatePaint(SolidBrushData{kRed}));
  TextureBrushData brush;
  brush.image = std::make_shared<const std::vector<uint8_t>>(raster::EncodePng(picture.Pixels()));
  // The start at 1.8 counts as column 2, so the tile is one red and one blue pixel wide. Even x
  // show the red one, turned to white, and odd x the blue one. Its new color has alpha 0 and reads
  // back as 0, without the green.
  brush.sourceRectangle = {1.8f, 0, 2, 1};
  brush.remapTable = {{kRed, kWhite}, {kBlue, 0x0000FF00}};
  EXPECT_EQ(Fill(brush).GetPixel(6, 7), kWhite);
  EXPECT_EQ(Fill(brush).GetPixel(7, 7), 0u);
  brush.opacity = 0.5f;
  // 255 * 0.5 is cut to 127, or 0x7F; only the alpha changes.
  EXPECT_EQ(Fill(brush).GetPixel(6, 7), 0x7FFFFFFFu);

  // A hundred zero bytes are no image, yet the fill must paint something instead of throwing.
  brush.image = std::make_shared<const std::vector<uint8_t>>(100);
  EXPECT_NE(Fill(brush).GetPixel(6, 7), 0u);  // the picture of a broken image
}

TEST(BrushPaintFactory, RunsPathGradientsFromTheCentre) {
  PathGradientBrushData brush;
  brush.boundaryPath = VectorPath::FromRectangle({0, 0, 100, 100});
  brush.centerPoint = {50, 50};
  brush.centerColor = kWhite;
  // One color for each corner, in the order of the path's points; along an edge they blend, so
  // (50, 0) is half red and half blue.
  brush.surroundColors = {kRed, kBlue, kRed, kBlue};
  const Bitmap corners = Fill(brush);
  ExpectNear(corners.GetPixel(50, 50), kWhite, 6);
  ExpectNear(corners.GetPixel(0, 0), kRed, 6);
  ExpectNear(corners.GetPixel(99, 0), kBlue, 6);
  ExpectNear(corners.GetPixel(50, 0), {255, 127, 0, 127}, 6);

  brush.surroundColors = {kRed};
  // The diagonals are the seams between the four triangles around the centre; no pixel there may
  // be left partly transparent.
  for (int i = 0; i < 100; ++i) EXPECT_EQ(Fill(brush).GetPixel(i, i) >> 24, 0xFFu) << i;
  brush.blendPositions = {0, 0.5f, 1};
  // Position 0 is the edge and 1 the centre. Pixel 20 is at about 0.4, where the factor is hugely
  // negative; it must be limited to 0, which gives the color of the edge.
  brush.blendFactors = {-1e30f, 0, 1e30f};
  ExpectNear(Fill(brush).GetPixel(20, 50), kRed, 12);

  brush.interpolationColors = {{kRed, 0}, {kBlue, 0.5}, {kWhite, 1}};
  const Bitmap rays = Fill(brush);
  ExpectNear(rays.GetPixel(50, 50), kWhite, 12);
  ExpectNear(rays.GetPixel(25, 50), kBlue, 12);
  ExpectNear(rays.GetPixel(0, 50), kRed, 12);

  // A path without area gives nothing to blend over, so the pixels keep the 0 of a new bitmap.
  brush.boundaryPath = VectorPath::FromLine({0, 0}, {100, 0});
  EXPECT_FALSE(brush.HasArea());
  EXPECT_EQ(Fill(brush).GetPixel(50, 50), 0u);
}

TEST(ColorBlend, FillsUpItsEnds) {
  // The lists in wrong and nan have a valid start, so it is the second position that must be
  // refused. NaN needs care, as it compares false with both limits.
  const float positions[] = {0.2f, 0.8f}, wrong[] = {0, 1.5f}, nan[] = {0, NAN};
  const ArgbColor colors[] = {kRed, kBlue};
  const ColorBlend blend(positions, colors);
  // Stops at 0 and 1 are added with the color of their neighbour.
  EXPECT_THAT(blend.positions, ElementsAre(0, 0.2f, 0.8f, 1));
  EXPECT_THAT(blend.colors, ElementsAre(colors[0], colors[0], colors[1], colors[1]));
  EXPECT_THROW(ColorBlend(wrong, colors), ArgumentException);
  EXPECT_THROW(ColorBlend(nan, colors), ArgumentException);
  // One position for two colors.
  EXPECT_THROW(ColorBlend({positions, 1}, colors), ArgumentException);
}

}  // namespace
}  // namespace korvo::drawing
