/*
 * Renders small scenes onto a canvas of a few pixels and compares the outcome as text, one letter
 * a pixel, so that an expected string can be read as the picture itself. Small helpers build the
 * brushes, squares, clips and PNG files, and Draw renders and transcribes the scene. Black and red
 * have to come out exactly, since a blended colour reads as '?'. Several scenes put a plain square
 * after a node that can't be drawn, to show that rendering goes on past it.
 */
#include "scene/scene_renderer.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>
#include <vector>

#include "common/errors.h"
#include "common/limits.h"
#include "drawing/image.h"
#include "raster/image_file.h"
#include "scene/budget.h"
#include "scene/image_effects.h"
#include "text/font_system.h"

namespace korvo::scene {
namespace {

using drawing::colors::kBlack;
using drawing::colors::kEmpty;
using drawing::colors::kRed;

SharedBrush Solid(drawing::ArgbColor color) {
  return std::make_shared<const drawing::Brush>(drawing::SolidBrushData{color});
}

std::shared_ptr<ShapeNode> Square(float x, float y, float side, drawing::ArgbColor color) {
  return std::make_shared<ShapeNode>(VectorPath::FromRectangle({x, y, side, side}), nullptr,
                                     Solid(color));
}

SharedPath Clip(const RectangleF& rectangle) {
  return std::make_shared<const VectorPath>(VectorPath::FromRectangle(rectangle));
}

SharedBytes MakePng(int width, int height, uint32_t argb) {
  raster::Pixels pixels(width, height);
  raster::Canvas(pixels).Clear(argb);
  return std::make_shared<const std::vector<uint8_t>>(raster::EncodePng(pixels));
}

// # black, r red, . nothing, ? anything else; one word a row.
std::string Draw(SceneNode& scene, int width, int height,
                 SceneRenderer renderer = SceneRenderer()) {
  raster::Pixels pixels(width, height);
  raster::Canvas canvas(pixels);
  renderer.Render(scene, canvas);
  // Whatever rendering saves has to be restored by the end, or a transform or clip could leak into
  // later drawing.
  EXPECT_EQ(canvas.SavedStates(), 0u);
  std::string text;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint32_t argb = raster::ToArgb(pixels.Row(y) + 4 * x);
      text += argb == kBlack.argb ? '#' : argb == kRed.argb ? 'r' : argb == 0 ? '.' : '?';
    }
    text += ' ';
  }
  return text;
}

TEST(SceneRenderer, TransformsAndClipsWhatContainersHold) {
  ContainerNode root;
  const auto moved = root.Add<ContainerNode>();
  // Maps x to 2x + 1 and y to 2y, so the clip 1 wide becomes columns 1 and 2, and the nested clip,
  // which starts at y = 1, lets red through from row 2 on. The square added to root at x = 4 shows
  // that neither reaches a sibling.
  moved->transform = {2, 0, 0, 2, 1, 0};
  moved->clip = Clip({0, 0, 1, 9});  // moved and scaled, too
  moved->children.push_back(Square(0, 0, 2, kBlack));
  const auto nested = moved->Add<ContainerNode>();
  nested->clip = Clip({0, 1, 9, 9});
  nested->children.push_back(Square(0, 0, 2, kRed));
  root.children.push_back(Square(4, 0, 1, kRed));
  EXPECT_EQ(Draw(root, 6, 5), ".##.r. .##... .rr... .rr... ...... ");
}

TEST(SceneRenderer, StrokesOverTheFill) {
  ShapeNode shape(VectorPath::FromRectangle({1, 1, 4, 3}),
                  std::make_shared<const drawing::Pen>(drawing::SolidBrushData{kBlack}, 2.0f),
                  Solid(kRed));
  // The stroke of 2 reaches 1 to each side of the outline, so of the fill only columns 2 and 3 in
  // row 2 stay red.
  EXPECT_EQ(Draw(shape, 6, 5), "###### ###### ##rr## ###### ###### ");
}

TEST(SceneRenderer, FillsPiecesThatTouchWithoutALineBetween) {
  ContainerNode root;
  // The first two squares share pixel 2, half each. Red and then black are painted over it, and no
  // trace of the red may remain.
  root.children = {Square(0, 0, 2.5f, kBlack), Square(2.5f, 0, 2.5f, kBlack), Square(1, 0, 1, kRed),
                   Square(2, 0, 1, kRed), Square(2, 0, 1, kBlack)};
  EXPECT_EQ(Draw(root, 5, 1), "#r### ");
}

TEST(SceneRenderer, LeavesOutOnlyTheNodesWithUnusableNumbers) {
  constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
  ContainerNode root;
  // The first two matrices have a determinant of 0, in the second 1 * 4 - 2 * 2, and so no
  // inverse; the others hold a NaN and a scale far too large to use.
  for (const AffineMatrix& matrix :
       {AffineMatrix{0, 0, 0, 1, 0, 0}, AffineMatrix{1, 2, 2, 4, 0, 0},
        AffineMatrix{1, 0, 0, 1, kNan, 0}, AffineMatrix{1e30f, 0, 0, 1e30f, 0, 0}}) {
    const auto container = root.Add<ContainerNode>();
    container->transform = matrix;
    container->clip = Clip({0, 0, 3, 3});
    container->children.push_back(Square(1, 0, 3, kRed));
  }
  root.children.push_back(Square(kNan, 0, 3, kRed));
  // Leaves pixel 2 uncovered, where stray red could show.
  root.children.push_back(Square(1, 0, 1, kBlack));
  EXPECT_EQ(Draw(root, 3, 1), ".#. ");
}

TEST(SceneRenderer, StretchesImagesAndMirrorsThemWithTheirContainer) {
  raster::Pixels picture(2, 1);
  raster::SetArgb(picture.Row(0), kRed.argb);
  raster::SetArgb(picture.Row(0) + 4, kBlack.argb);
  const auto file = std::make_shared<const std::vector<uint8_t>>(raster::EncodePng(picture));
  ContainerNode root;
  root.Add<ImageNode>(file, PointF{1, 0}, SizeF{2, 1});
  const auto mirrored = root.Add<ContainerNode>();
  // x becomes 3 - x, so the picture's red left half lands in column 2 and its black right half in
  // column 1, one row down.
  mirrored->transform = {-1, 0, 0, 1, 3, 1};
  mirrored->Add<ImageNode>(file, PointF{0, 0}, SizeF{2, 1});
  EXPECT_EQ(Draw(root, 4, 2), ".r#. .#r. ");
}

TEST(SceneRenderer, BrokenImagesAreReplacedOrLeftOut) {
  // Takes a std::string rather than a char pointer, so that the zero bytes inside bmp are kept.
  const auto text = [](std::string bytes) {
    return std::make_shared<const std::vector<uint8_t>>(bytes.begin(), bytes.end());
  };
  // A bitmap that claims 30000 x 1000 pixels and has none.
  std::string bmp = "BM" + std::string(12, '\0') +
                    std::string("\x28\0\0\0\x30\x75\0\0\xE8\x03", 10) +
                    std::string("\0\0\1\0\x20\0", 6) + std::string(24, '\0');
  // A PNG's signature and size header take 33 bytes, so the first 40 still tell the size, 50 x 50,
  // but hold no picture data.
  std::vector<uint8_t> cut = *MakePng(50, 50, 0xFF123456);
  cut.resize(40);
  for (const SharedBytes& file : {text("%PDF-1.4"), text(""), text(bmp),
                                  SharedBytes(std::make_shared<std::vector<uint8_t>>(cut))}) {
    ContainerNode root;
    root.Add<ImageNode>(file, PointF{0, 0}, SizeF{32, 32});
    root.children.push_back(Square(32, 0, 1, kBlack));
    SceneRenderer withoutFallback;
    withoutFallback.SetFallbackOnImageError(false);
    EXPECT_EQ(Draw(root, 33, 1, withoutFallback), std::string(32, '.') + "# ");
    const std::string replaced = Draw(root, 33, 32);
    // The replacement has some colour other than black and red, which Draw writes as '?'.
    EXPECT_NE(replaced.find('?'), std::string::npos);
  }
}

TEST(SceneRenderer, BrokenTexturesLeaveTheirShapesEmpty) {
  drawing::TextureBrushData texture;
  std::vector<uint8_t> cut = *MakePng(50, 50, kRed.argb);
  // 20 bytes end inside the PNG's size header, right after the width.
  cut.resize(20);
  texture.image = std::make_shared<const std::vector<uint8_t>>(cut);
  ContainerNode root;
  root.Add<ShapeNode>(VectorPath::FromRectangle({0, 0, 2, 1}), nullptr,
                      std::make_shared<const drawing::Brush>(texture));
  root.children.push_back(Square(1, 0, 1, kBlack));
  EXPECT_EQ(Draw(root, 2, 1), ".# ");
}

TEST(SceneRenderer, EffectsChangeThePictureThatIsDrawn) {
  struct Blacken : ImageEffect {
    void ApplyToImage(drawing::Bitmap& bitmap) override {
      raster::Canvas(bitmap.Pixels()).Clear(kBlack.argb);
    }
  };
  ContainerNode root;
  const SharedBytes red = MakePng(1, 1, kRed.argb);
  // Both nodes hold the same bytes, so the second one staying red shows that an effect alters its
  // own node's picture and not the shared file.
  root.Add<ImageNode>(red, PointF{0, 0}, SizeF{1, 1})->effects = {std::make_shared<Blacken>()};
  root.Add<ImageNode>(red, PointF{1, 0}, SizeF{1, 1});
  EXPECT_EQ(Draw(root, 3, 1), "#r. ");
}

TEST(SceneRenderer, ShapesThatShareABrushDecodeItsPictureOnce) {
  const auto brush = [] {
    drawing::TextureBrushData texture;
    texture.image = MakePng(2, 2, kRed.argb);
    return std::make_shared<const drawing::Brush>(texture);
  };
  const auto draw = [](const SharedBrush& first, const SharedBrush& second) {
    const Budget::Metafile account;
    // Leaves room for 4 pixels, exactly one decoded 2 x 2 picture. Two shapes with one brush fit;
    // two brushes need 8 and throw, though their pictures are alike.
    Budget::Spend(Cost::kPixels, limits::kMaxScenePixels - 4);
    ContainerNode root;
    root.Add<ShapeNode>(VectorPath::FromRectangle({0, 0, 1, 1}), nullptr, first);
    root.Add<ShapeNode>(VectorPath::FromRectangle({2, 0, 1, 1}), nullptr, second);
    return Draw(root, 3, 1);
  };
  const SharedBrush shared = brush();
  EXPECT_EQ(draw(shared, shared), "r.r ");
  EXPECT_THROW(draw(brush(), brush()), InvalidOperationException);
}

TEST(SceneRenderer, DrawsTextsWithFillAndOutline) {
  const auto face = text::FontSystem::Instance().GetFace(u"DejaVu Sans", text::kBold);
  const auto font = std::make_shared<const text::Font>(text::kBold, face, 20.0f);
  const auto draw = [&](drawing::ArgbColor fill, drawing::ArgbColor outline) {
    TextNode dash(font, fill, outline, u"\u2588", {0, 16});  // a full block
    // A row is 8 letters and a space, so this cuts out row 5, which runs through the block.
    return Draw(dash, 8, 8).substr(9 * 5, 8);
  };
  EXPECT_EQ(draw(kBlack, kEmpty), "########");
  EXPECT_EQ(draw(kEmpty, kEmpty), "........");
  // The outline alone marks the block's left edge, within the first two columns; the inside stays
  // empty.
  EXPECT_EQ(draw(kEmpty, kBlack).substr(2), "......");
  EXPECT_NE(draw(kEmpty, kBlack).substr(0, 2), "..");
}

}  // namespace
}  // namespace korvo::scene
