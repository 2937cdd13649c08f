/*
 * Plays records that fill areas, either with gradients or by a region that the record brings
 * along, and looks at single pixels of the picture. Emf collects the records of a test into one
 * file, so they all draw into the same picture. Gradients are read from the decoded bitmap, as
 * their colors need a tolerance, while regions go through Expect.
 */
#include "tests/metafile/emf/emf_files.h"

namespace korvo::metafile {
namespace {

using namespace support;
using Type = EmfRecordType;

// How much red and blue a pixel holds.
void ExpectMixture(const drawing::Bitmap& picture, Point at, int red, int blue) {
  // The color has alpha in its top byte, then red, green and blue. Alpha must be full, while red
  // and blue may be off by 8 of 255.
  const uint32_t color = picture.GetPixel(at.x, at.y);
  EXPECT_EQ(color >> 24, 255) << at.x << ", " << at.y;
  EXPECT_NEAR(static_cast<int>(color >> 16 & 0xFF), red, 8) << at.x << ", " << at.y;
  EXPECT_NEAR(static_cast<int>(color & 0xFF), blue, 8) << at.x << ", " << at.y;
}

TEST(EmfAreaRecords, FillsWithGradients) {
  // A channel has 16 bits, with the full color in the upper byte. Both constants are equal because
  // the place decides: a vertex is x, y, a field with red in its lower half, and a field with blue
  // in its lower half.
  constexpr int64_t kRed = 0xFF00, kBlue = 0xFF00, kNoBounds = 0;
  constexpr int kHorizontal = 0, kVertical = 1, kTriangle = 2;
  // After the bounds come the number of vertices, the number of shapes and the mode, then the
  // vertices and the indices of those that make a shape. The last record claims 0x7FFFFFFF
  // vertices and brings none, so it must be passed over before anything is read or reserved for
  // them.
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(
      Emf()
          .Play(Type::kGradientFill, {kNoBounds, 0, 0, 0, 2, 1, kHorizontal,  //
                                      0, 0, kRed, 0, 40, 20, 0, kBlue, 0, 1})
          .Play(Type::kGradientFill, {kNoBounds, 0, 0, 0, 2, 1, kVertical,  //
                                      50, 0, kRed, 0, 100, 40, 0, kBlue, 0, 1})
          // From right to left.
          .Play(Type::kGradientFill, {kNoBounds, 0, 0, 0, 2, 1, kHorizontal,  //
                                      40, 20, kRed, 0, 0, 40, 0, kBlue, 0, 1})
          .Play(Type::kGradientFill,
                {kNoBounds, 0,  0,    0, 3,   1,  kTriangle,  //
                 0,         50, kRed, 0, 100, 50, 0,         kBlue, 0, 100, 0, kBlue, 0, 1, 2})
          // Without a height, and without vertices.
          .Play(Type::kGradientFill, {kNoBounds, 0, 0, 0, 2, 1, kVertical,  //
                                      0, 60, kRed, 0, 100, 60, 0, kBlue, 0, 1})
          .Play(Type::kGradientFill, {kNoBounds, 0, 0, 0, 0x7FFFFFFF, 1, kHorizontal})
          .GetBytes());
  ExpectMixture(picture, {0, 10}, 255, 0);
  ExpectMixture(picture, {19, 10}, 128, 128);
  ExpectMixture(picture, {39, 10}, 0, 255);
  ExpectMixture(picture, {52, 0}, 255, 0);
  ExpectMixture(picture, {98, 39}, 0, 255);
  ExpectMixture(picture, {39, 30}, 255, 0);
  ExpectMixture(picture, {0, 30}, 0, 255);
  ExpectMixture(picture, {1, 51}, 250, 5);
  ExpectMixture(picture, {50, 50}, 126, 129);
  // About a quarter along both sides that leave the red corner, 25 of 100 and 12 of 50, so the two
  // blue corners together make up half the color.
  ExpectMixture(picture, {25, 62}, 126, 129);
  EXPECT_EQ(picture.GetPixel(90, 90), kNothing);
}

TEST(EmfAreaRecords, FillsAndOutlinesRegions) {
  // The region of one square of 20 pixels, in two halves.
  const auto draw = [](Emf& emf, Type type, std::vector<int64_t> fields, int left, int top) {
    // A header of 32 bytes, whose fields are its size, the type, 2 rectangles, their 32 bytes and
    // the bounds, then the rectangles by their edges. Together that is 64 bytes.
    for (const int64_t field : {32, 1, 2, 32, 0, 0, 0, 0, left, top, left + 10, top + 20,  //
                                left + 10, top, left + 20, top + 20}) {
      fields.push_back(field);
    }
    // The bounds and the size of the region go before what the caller gave, such as the brush, and
    // the region itself is already behind it.
    fields.insert(fields.begin(), {0, 0, 0, 0, 64});
    emf.Play(type, fields);
  };
  Emf emf;
  emf.Select(kNullBrush);
  draw(emf, Type::kFillRgn, {kBlackBrush}, 10, 10);
  // The frame lies inside the region, 4 pixels wide and 9 high: 43 is the last column on the left
  // and 18 the last row at the top. The pixel at 50, 20 stays empty, so the seam between the
  // halves gets no frame.
  draw(emf, Type::kFrameRgn, {kBlackBrush, 4, 9}, 40, 10);
  draw(emf, Type::kInvertRgn, {}, 70, 10);
  draw(emf, Type::kPaintRgn, {}, 10, 50);
  // Painting takes the selected brush, so the same record draws only from here on; filling names
  // its brush itself.
  emf.Select(kBlackBrush);
  draw(emf, Type::kPaintRgn, {}, 40, 50);
  emf.Expect({{20, 20, kBlack},
              {43, 20, kBlack},
              {44, 20, kNothing},
              {50, 20, kNothing},
              {50, 18, kBlack},
              {39, 20, kNothing},
              {75, 20, kNothing},
              {20, 60, kNothing},
              {50, 60, kBlack}});
}

}  // namespace
}  // namespace korvo::metafile
