/*
 * Checks what a SceneDevice draws, by rendering its scene and looking at single pixels. A test
 * changes the state of the device context (selected objects, mapping, clip, path, raster
 * operation), calls drawing methods that read this state, and then compares colours on white
 * paper. The tests cover the order in which state and drawing depend on each other, the direction
 * of arcs and texts when y is mirrored, and operations that need the pixels below.
 */
#include "metafile/playback/scene_device.h"

#include <gtest/gtest.h>

#include "raster/image_file.h"
#include "scene/scene_renderer.h"
#include "tests/metafile/metafile_files.h"

namespace korvo::metafile {
namespace {

using drawing::ArgbColor;

constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000, kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
constexpr int kSide = 100;
// Stock handles, which can be selected without adding an object first.
constexpr uint32_t kNullBrush = 0x80000005, kBlackBrush = 0x80000004, kNullPen = 0x80000008;

// Draws on a picture of 100 x 100 pixels, device units being pixels.
class SceneDeviceTest : public testing::Test {
 protected:
  explicit SceneDeviceTest(std::vector<uint8_t> file = support::EmfFile({kSide, kSide}).GetBytes())
      : file_(std::move(file)), header_(file_), device(header_, FindInstalledFont) {
    // Without a pen, shapes have no outline that could colour pixels next to their edges.
    device.State().SelectObject(kNullPen);
  }

  // What stands on white paper.
  raster::Pixels Render() {
    raster::Pixels pixels(kSide, kSide);
    raster::Canvas canvas(pixels);
    // Where the scene draws nothing the paper shows, so white in a test means untouched or painted
    // white.
    canvas.Clear(kWhite);
    scene::SceneRenderer().Render(*device.GetScene(), canvas);
    return pixels;
  }
  // Renders the whole scene anew on every call, so tests that look at many pixels call Render once
  // and keep the result. A pixel takes four bytes.
  uint32_t At(int x, int y) { return raster::ToArgb(Render().Row(y) + 4 * x); }

  // Members are initialised in the order of declaration: the header reads the file, and the device
  // needs the header.
  std::vector<uint8_t> file_;
  MetafileHeaderReader header_;

 public:
  SceneDevice device;
};

class WmfSceneDeviceTest : public SceneDeviceTest {
 protected:
  WmfSceneDeviceTest() : SceneDeviceTest(support::PlaceableWmf(0, 0, kSide, kSide)) {}
};

TEST_F(SceneDeviceTest, FillsOpaqueRectanglesWhateverIsSelected) {
  // An empty brush and an operation that keeps what is there must stop FillRectangle, but neither
  // the opaque rectangle, which uses the background colour, nor a single pixel.
  device.State().SelectObject(kNullBrush);
  device.State().backgroundMode = DeviceContextState::kTransparent;
  device.State().backgroundColour = kBlack;
  device.State().SetRop2(DeviceContextState::kNoPen);
  device.FillOpaqueRectangle({10, 10, 3, 80});
  device.FillRectangle({20, 10, 3, 80});
  device.SetPixel(kRed, {30, 30});
  EXPECT_EQ(At(11, 50), kBlack);
  EXPECT_EQ(At(21, 50), kWhite);
  EXPECT_EQ(At(30, 30), kRed);
}

TEST_F(SceneDeviceTest, GoesBackToTheStateThatWasSaved) {
  device.State().SelectObject(kBlackBrush);
  device.context.SaveState();
  device.State().SelectObject(kNullBrush);
  device.State().mapping->ModifyWorldTransform({2, 0, 0, 2, 0, 0}, WorldTransformMode::kSet);
  device.State().IntersectClipRect({0, 0, 1, 1});
  device.context.RestoreState();
  device.context.RestoreState();  // nothing is left
  // Had the doubled world survived, the square would lie at 80 to 100 and colour (85, 85); had the
  // small clip survived, nothing would show at (45, 45).
  device.DrawRectangle({40, 40, 10, 10});
  EXPECT_EQ(At(45, 45), kBlack);
  EXPECT_EQ(At(85, 85), kWhite);
}

TEST_F(SceneDeviceTest, ClipsInDeviceUnits) {
  device.State().SelectObject(kBlackBrush);
  device.State().mapping->ModifyWorldTransform({10, 0, 0, 10, 5, 0}, WorldTransformMode::kSet);
  // In pixels this clip runs from 15 to 55 across, and the exclusion below takes 15 to 35 away.
  device.State().IntersectClipRect({1, 1, 4, 4});
  device.State().ExcludeClipRect({1, 1, 2, 4});
  // One unit is 10 pixels, so 35 to 55 becomes 45 to 65. With the 5 added it would end at 70, and
  // (66, 20) would be black.
  device.State().OffsetClip({1, 0});  // not by the transform's 5 as well
  device.DrawRectangle({0, 0, 10, 10});
  EXPECT_EQ(At(44, 20), kWhite);
  EXPECT_EQ(At(46, 20), kBlack);
  EXPECT_EQ(At(64, 20), kBlack);
  EXPECT_EQ(At(66, 20), kWhite);
}

TEST_F(SceneDeviceTest, CollectsShapesInAPath) {
  DeviceContextState& state = device.State();
  state.SelectObject(kBlackBrush);
  state.pathBracket.BeginPath();
  device.DrawRectangle({10, 10, 80, 80});
  device.DrawEllipse({30, 30, 40, 40});
  device.DrawRoundRect({12, 12, 10, 10}, {4, 4});
  // An open path only collects, so nothing is drawn yet.
  EXPECT_EQ(At(15, 50), kWhite);
  state.pathBracket.EndPath();
  // Points stay where they were drawn.
  state.mapping->ModifyWorldTransform({1, 0, 0, 1, 50, 0}, WorldTransformMode::kSet);
  // Shapes within shapes cut holes: the ellipse and the rounded rectangle stay white inside the
  // black square.
  device.FillPath();
  EXPECT_EQ(At(25, 50), kBlack);
  EXPECT_EQ(At(50, 50), kWhite);
  EXPECT_EQ(At(17, 17), kWhite);
  // The first fill used the path up. Filled again under the moved world, it would reach (95, 50).
  device.FillPath();
  EXPECT_EQ(At(95, 50), kWhite);

  state.pathBracket.BeginPath();
  device.DrawPie({-40, 10, 80, 80}, {0, 10}, {0, 90});  // the left half, with the world moved
  state.pathBracket.EndPath();
  // From here on only the left half lets paint through, so the red that covers the whole picture
  // leaves the black at (80, 50).
  device.SelectClipPath(RegionMode::kCopy);
  device.FillRectangle({-50, 0, 100, 100}, kRed);
  EXPECT_EQ(At(40, 50), kRed);
  EXPECT_EQ(At(80, 50), kBlack);
}

TEST_F(SceneDeviceTest, JoinsAnArcToTheCurrentPosition) {
  device.State().SelectObject(0x80000007);  // black pen
  device.State().currentPosition = {10, 10};
  // The box is centred on (50, 40), so the arc runs from (80, 40) to (50, 10). A line from (10,
  // 10) leads to its start, with (45, 25) in the middle, and the current position moves to its
  // end.
  device.ArcTo({20, 10, 60, 60}, {80, 40}, {50, 10});
  EXPECT_NEAR(device.State().currentPosition.x, 50, 0.01);
  EXPECT_NEAR(device.State().currentPosition.y, 10, 0.01);
  EXPECT_NE(At(45, 25), kWhite);  // half way to the arc's start
}

// The three quarters of an arc that runs counter-clockwise from the right to the bottom.
template <typename Test>
void ExpectThreeQuarters(Test& test, SceneDevice& device, bool mirrored) {
  const float bottom = mirrored ? -100.0f : 100.0f;
  const RectangleF box = {0, 0, 100, bottom};
  device.DrawPie(box, {100, bottom / 2}, {50, bottom});
  // These are pixels on the page and the same for both directions of y; the lower right quarter
  // stays empty.
  for (const auto& [x, y, filled] :
       {std::tuple{70, 30, true}, {30, 30, true}, {30, 70, true}, {70, 70, false}}) {
    EXPECT_EQ(test(x, y), filled ? kBlack : kWhite) << x << ", " << y << ", " << mirrored;
  }
}

TEST_F(WmfSceneDeviceTest, DrawsArcsCounterClockwiseOnThePage) {
  const auto at = [this](int x, int y) { return At(x, y); };
  auto brush = std::make_shared<SolidBrushObject>(kBlack);
  // Adding the brush gives it the handle that is selected next.
  device.context.objects.Add(brush);
  device.State().SelectObject(brush->handleIndex);
  ExpectThreeQuarters(at, device, false);
  // Both pies belong on the same pixels, so the outputs are reset in between; the first pie would
  // otherwise answer for the second.
  device.context.ResetOutputs();
  device.State().mapping->SetWindowExt({100, -100});
  ExpectThreeQuarters(at, device, true);
}

TEST_F(SceneDeviceTest, DropsWhatATransformFlattens) {
  device.State().SelectObject(kBlackBrush);
  // With this matrix every x becomes 0, so shapes shrink to a line. Rectangle, text and path must
  // leave no node in the scene.
  device.State().mapping->ModifyWorldTransform({0, 0, 0, 1, 0, 0}, WorldTransformMode::kSet);
  device.DrawRectangle({0, 0, 50, 50});
  device.DrawText({.text = u"A", .reference = {10, 10}});
  device.State().pathBracket.BeginPath();
  device.DrawRectangle({0, 0, 50, 50});
  device.State().pathBracket.EndPath();
  device.FillPath();
  EXPECT_TRUE(device.GetScene()->children.empty());
}

// Counts pixels whose blue is below 128, enough to tell black letters from white paper. A count
// bears the soft edges of letters, which a test of single pixels would not.
int DarkPixels(const raster::Pixels& pixels, Rectangle area) {
  int dark = 0;
  for (int y = area.y; y < area.Bottom(); ++y) {
    for (int x = area.x; x < area.Right(); ++x) {
      dark += (raster::ToArgb(pixels.Row(y) + 4 * x) & 0xFF) < 128;
    }
  }
  return dark;
}

TEST_F(SceneDeviceTest, KeepsLettersUprightWhereYPointsUp) {
  device.State().backgroundMode = DeviceContextState::kTransparent;
  for (const bool yUp : {false, true}) {
    device.context.ResetOutputs();
    device.State().mapping->ModifyWorldTransform({4, 0, 0, yUp ? -4.0f : 4.0f, 0, 0},
                                                 WorldTransformMode::kSet);
    // Either sign puts the text at 20 pixels from the top: 5 * 4 or -5 * -4.
    const float top = yUp ? -5.0f : 5.0f;
    device.DrawText({.text = u"T",
                     .reference = {5, top},
                     .scale = {device.State().GetXSign(), device.State().GetYSign()}});
    const raster::Pixels picture = Render();
    const int upper = DarkPixels(picture, {0, 20, kSide, 28});
    const int lower = DarkPixels(picture, {0, 48, kSide, 28});
    // The bar of a T makes its upper part darker than its stem; upside down, the lower band would
    // win.
    EXPECT_GT(upper, lower + 20) << yUp;
    EXPECT_GT(lower, 20) << yUp;
  }
}

TEST_F(SceneDeviceTest, TurnsTextsCounterClockwiseOnThePage) {
  std::vector<uint8_t> record;
  BinaryWriter writer(record);
  // The fields are handle, height, width, two angles in tenths of a degree, and weight. 900 turns
  // the text by 90 degrees.
  for (const int field : {1, -10, 0, 900, 900, 400, 0, 0}) {
    writer.WriteUInt32(static_cast<uint32_t>(field));
  }
  MetafileReader reader(record);
  device.context.objects.Add(LogFontObject::ReadEmf(reader, FindInstalledFont));
  device.State().SelectObject(1);
  device.State().textAlign = 0x18;  // on the baseline
  for (const float up : {-1.0f, 1.0f}) {
    device.context.ResetOutputs();
    device.State().mapping->ModifyWorldTransform({2, 0, 0, -2 * up, 0, 0},
                                                 WorldTransformMode::kSet);
    device.DrawText({.text = u"HHH",
                     .reference = {25, -25 * up},
                     .scale = {device.State().GetXSign(), device.State().GetYSign()}});
    const raster::Pixels picture = Render();
    EXPECT_GT(DarkPixels(picture, {28, 0, 24, 52}), 50) << up;
    EXPECT_EQ(DarkPixels(picture, {0, 52, kSide, 48}), 0) << up;
  }
}

TEST_F(SceneDeviceTest, CombinesImagesWithWhatLiesBelow) {
  // Black on the left, white on the right.
  raster::Pixels mask(2, 2);
  for (int y = 0; y < 2; ++y) {
    raster::SetArgb(mask.Row(y), kBlack);
    raster::SetArgb(mask.Row(y) + 4, kWhite);
  }
  const auto image = std::make_shared<std::vector<uint8_t>>(raster::EncodePng(mask));
  device.FillRectangle({0, 0, 100, 50}, kRed);
  for (const bool mirrored : {false, true}) {
    if (mirrored) {
      // This turns the picture by half a circle within 100 x 100: the target below lands on 70 to
      // 90 across, and the black half of the mask moves to its right side.
      device.State().mapping->ModifyWorldTransform({-1, 0, 0, -1, 100, 100},
                                                   WorldTransformMode::kSet);
    }
    device.DrawImageRop(image, RasterOperation::kSrcAnd, {0, 0, 2, 2},
                        {10, mirrored ? 70.0f : 10.0f, 20, 20});
  }
  EXPECT_EQ(At(11, 15), kBlack);
  EXPECT_EQ(At(28, 15), kRed);
  EXPECT_EQ(At(88, 15), kBlack);
  EXPECT_EQ(At(71, 15), kRed);
}

// As office programs draw a transparent picture: its mask, black where it shows, and then the
// picture itself on black.
TEST_F(SceneDeviceTest, KeepsWhatLiesUnderTransparentPictures) {
  // Black stripes on every second column show any pixel that a later image touches.
  for (float x = 0; x < kSide; x += 2) device.FillRectangle({x, 0, 1, kSide}, kBlack);
  const auto draw = [&](uint32_t shown, uint32_t other, RasterOperation operation) {
    raster::Pixels picture(4, 1);
    // Stretched over 100 pixels, column 1 covers 25 to 50.
    for (int x = 0; x < 4; ++x) raster::SetArgb(picture.Row(0) + 4 * x, x == 1 ? shown : other);
    device.DrawImageRop(std::make_shared<std::vector<uint8_t>>(raster::EncodePng(picture)),
                        operation, {0, 0, 4, 1}, {0, 0, kSide, kSide});
  };
  // White leaves the backdrop as it is under "and", black under "or". So the mask blackens the
  // shape alone, and the picture then colours just that.
  draw(kBlack, kWhite, RasterOperation::kSrcAnd);
  draw(kRed, kBlack, RasterOperation::kSrcPaint);
  const raster::Pixels picture = Render();
  const auto at = [&](int x) { return raster::ToArgb(picture.Row(50) + 4 * x); };
  EXPECT_EQ(at(37), kRed);
  // The test starts well to the right of the edge at 50; from there the stripes have to be exact.
  for (int x = 65; x < kSide; ++x) EXPECT_EQ(at(x), x % 2 == 0 ? kBlack : kWhite) << x;
}

// Office programs clip colours by inverting everything twice, with the shape in black between.
TEST_F(SceneDeviceTest, ShowsInvertedShapesInWhatWasBlackBetween) {
  constexpr int kXorPen = 7, kCopyPen = 13;
  const auto red = std::make_shared<SolidBrushObject>(kRed);
  device.context.objects.Add(red);
  const auto fill = [&](uint32_t brush, int mode, const RectangleF& area) {
    device.State().SelectObject(brush);
    device.State().SetRop2(mode);
    device.DrawRectangle(area);
  };
  fill(kBlackBrush, kCopyPen, {0, 0, 20, kSide});
  device.State().IntersectClipRect({10, 10, 80, 80});
  // White inverted with red is cyan, and with red again white. What is painted black between the
  // passes is inverted once and ends up red; the old black at the left is inverted twice and
  // stays.
  for (const int pass : {1, 2}) {
    if (pass == 2) fill(kBlackBrush, kCopyPen, {30.5f, 30.5f, 20, 20});
    // The two inverted areas meet at 60.3, inside a pixel, and column 60 is checked as well: the
    // seam must not show.
    fill(red->handleIndex, kXorPen, {0, 0, 60.3f, kSide});
    fill(red->handleIndex, kXorPen, {60.3f, 0, 60, kSide});
  }
  const raster::Pixels picture = Render();
  for (int x = 0; x < kSide; ++x) {
    const uint32_t expected = x < 20 ? kBlack : x < 32 || x > 49 ? kWhite : kRed;
    // The edges of the shape, at 30.5 and 50.5, cover pixels by half, so the columns around them
    // are left out.
    if (x != 30 && x != 31 && x != 50) {
      EXPECT_EQ(raster::ToArgb(picture.Row(40) + 4 * x), expected) << x;
    }
  }
}

TEST(CombineColors, LeavesOutWhatTheSourceDoesNotChange) {
  // A result of 0 means that the source would leave the backdrop as it is, as black does under
  // exclusive or.
  constexpr uint32_t kLeftOut = 0;
  // In bits: kSrcErase is the source and the inverted backdrop, so white over red gives cyan,
  // 0xFF00FFFF. kMergePaint is the inverted source or the backdrop, so black gives white over any
  // colour.
  struct Case {
    RasterOperation operation;
    uint32_t source, backdrop, result;
  } cases[] = {{RasterOperation::kSrcErase, kWhite, kRed, 0xFF00FFFF},
               {RasterOperation::kSrcErase, kWhite, kWhite, kBlack},
               {RasterOperation::kSrcInvert, kBlack, kRed, kLeftOut},
               {RasterOperation::kSrcInvert, kRed, kBlue, 0xFFFF00FF},
               {RasterOperation::kSrcAnd, kWhite, kRed, kLeftOut},
               {RasterOperation::kSrcAnd, kRed, kBlue, kBlack},
               {RasterOperation::kMergePaint, kWhite, kRed, kLeftOut},
               {RasterOperation::kMergePaint, kBlack, kRed, kWhite},
               {RasterOperation::kSrcPaint, kBlack, kRed, kLeftOut},
               {RasterOperation::kSrcPaint, kRed, kBlue, 0xFFFF00FF}};
  for (const auto& [operation, source, backdrop, result] : cases) {
    EXPECT_EQ(CombineColors(operation, source, backdrop), result)
        << std::hex << static_cast<uint32_t>(operation) << " " << source << " " << backdrop;
  }
}

}  // namespace
}  // namespace korvo::metafile
