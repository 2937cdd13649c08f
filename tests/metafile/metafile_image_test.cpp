/*
 * Treats metafiles as images: loads them into bitmaps, clones and saves them, and draws them
 * within scenes. Most tests start from a small EMF whose left half is black and whose right half
 * stays transparent, so the position of the middle shows how the picture was scaled.
 */
#include <gtest/gtest.h>

#include "common/errors.h"
#include "common/limits.h"
#include "common/stream_bytes.h"
#include "drawing/image.h"
#include "metafile/emf/emf_record_type.h"
#include "scene/scene_renderer.h"
#include "tests/metafile/metafile_files.h"

namespace korvo::drawing {
namespace {

using metafile::EmfRecordType;
using support::EmfFile;

constexpr uint32_t kBlack = 0xFF000000;
constexpr int64_t kBlackBrush = 0x80000004, kNullPen = 0x80000008;

void Add(EmfFile& file, EmfRecordType type, std::initializer_list<int64_t> fields) {
  file.Add(static_cast<uint32_t>(type), fields);
}

// Its left half is black.
std::vector<uint8_t> HalfBlack(Size size) {
  // The null pen matters: an outline would reach past the middle and blur where black ends.
  EmfFile file(size);
  Add(file, EmfRecordType::kSelectObject, {kNullPen});
  Add(file, EmfRecordType::kSelectObject, {kBlackBrush});
  Add(file, EmfRecordType::kRectangle, {0, 0, size.width / 2, size.height});
  return file.GetBytes();
}

TEST(MetafileImage, TakesThePixelsOfItsHeaderAsFarAsTheyAreNotTooMany) {
  // The cases fit a width of at most 2048 and a height of at most 16384, with both sides scaled
  // alike: 30000 x 2 shrinks to 2048 wide, and its height of 0.14 is held at 1. 1000 x 4096 stays
  // as it is, though 4096 x 1000 is halved.
  for (const auto& [header, pixels] : {std::pair<Size, Size>{{60, 20}, {60, 20}},
                                       {{4096, 1000}, {2048, 500}},
                                       {{1000, 4096}, {1000, 4096}},
                                       {{100, 32768}, {50, 16384}},
                                       {{30000, 2}, {2048, 1}}}) {
    const Bitmap bitmap = Bitmap::FromBytes(HalfBlack(header));
    EXPECT_EQ(bitmap.GetSize(), pixels);
    EXPECT_EQ(bitmap.GetHorizontalResolution(), 96);
    // Two pixels left of the middle and one right of it, so a column blended by scaling does not
    // matter.
    EXPECT_EQ(bitmap.GetPixel(pixels.width / 2 - 2, 0), kBlack);
    EXPECT_EQ(bitmap.GetPixel(pixels.width / 2 + 1, 0), 0u);
  }
}

TEST(MetafileImage, GivesItsFileBack) {
  const std::vector<uint8_t> file = HalfBlack({60, 20});
  MemoryStream source(file), emf, png;
  // Saves from a clone, so the original bytes have to survive the copying too.
  const auto image = Image::FromStream(source)->Clone();
  EXPECT_EQ(image->Format(), ImageFormat::Emf);
  image->Save(emf, ImageFormat::Emf);
  // Saving as EMF must return the same bytes, not a newly written file. Saving as PNG has to play
  // the records.
  EXPECT_EQ(StreamBytes::ReadAll(emf), file);
  image->Save(png, ImageFormat::Png);
  EXPECT_EQ(Bitmap::FromStream(png).GetPixel(10, 10), kBlack);
}

TEST(MetafileImage, PlaysIntoOnePictureWhereThatIsAskedFor) {
  const std::vector<uint8_t> file = HalfBlack({60, 20});
  scene::MetafileRenderOptions options;
  options.playbackMode = scene::PlaybackMode::kRaster;
  // The 60 x 20 file is played at half its size, so black ends at x = 15.
  const auto scene = scene::PlayMetafile(file, {30, 10}, options);
  ASSERT_TRUE(scene);
  ASSERT_EQ(scene->children.size(), 1U);
  raster::Pixels pixels(30, 10);
  raster::Canvas canvas(pixels);
  scene::SceneRenderer().Render(*scene, canvas);
  // The fourth byte of a pixel is its alpha. x = 10 lies in the black half and x = 20 in the empty
  // one.
  EXPECT_EQ(pixels.Row(5)[4 * 10 + 3], 255);
  EXPECT_EQ(pixels.Row(5)[4 * 20 + 3], 0);
}

TEST(MetafileImage, FailsToLoadPastALimit) {
  EmfFile file({10, 10});
  // The "<=" makes one save more than the limit allows, and none is ever restored.
  for (int i = 0; i <= limits::kMaxSavedStates; ++i) Add(file, EmfRecordType::kSaveDc, {});
  EXPECT_THROW(Bitmap::FromBytes(file.GetBytes()), Exception);
}

TEST(MetafileImage, IsDrawnInsideAnotherSceneWithinItsFrame) {
  EmfFile tooLarge({10, 10});
  Add(tooLarge, EmfRecordType::kSelectObject, {kBlackBrush});
  // Reaches far beyond the frame of 10 x 10 on all sides, so whatever is not cut off would colour
  // neighbouring pixels.
  Add(tooLarge, EmfRecordType::kRectangle, {-50, -50, 50, 50});
  const auto share = [](std::vector<uint8_t> file) {
    return std::make_shared<const std::vector<uint8_t>>(std::move(file));
  };
  // Two nodes share these bytes and draw them at different sizes.
  const scene::SharedBytes half = share(HalfBlack({100, 100}));
  scene::ContainerNode root;
  root.Add<scene::ImageNode>(half, PointF{0, 0}, SizeF{4, 1});
  root.Add<scene::ImageNode>(half, PointF{5, 0}, SizeF{2, 1});
  root.Add<scene::ImageNode>(share(tooLarge.GetBytes()), PointF{8, 0}, SizeF{2, 1});
  raster::Pixels pixels(12, 1);
  raster::Canvas canvas(pixels);
  scene::SceneRenderer().Render(root, canvas);
  std::string row;
  // Pixels that are not fully opaque count as dots, so a half-covered one shows up as a gap.
  for (int x = 0; x < 12; ++x) row += pixels.Row(0)[4 * x + 3] == 255 ? '#' : '.';
  // The half-black picture 4 wide fills pixels 0 and 1, the one 2 wide at x = 5 fills pixel 5. The
  // oversized one fills its 8 and 9 and nothing beside them.
  EXPECT_EQ(row, "##...#..##..");
}

}  // namespace
}  // namespace korvo::drawing
