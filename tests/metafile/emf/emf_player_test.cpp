/*
 * Plays whole files of records and checks what they draw: shapes, paths, clipping, saved states,
 * and files that are damaged or cut off. Most tests chain records on an Emf and end with Expect,
 * which decodes the bytes and compares pixels. A damaged record has to leave the state alone,
 * which a plain square drawn after it makes visible. The last tests change bytes at random and
 * compare a picture from a file with a stored one.
 */
#include <random>

#include "tests/metafile/emf/emf_files.h"
#include "tests/metafile/whole_files.h"

namespace korvo::metafile {
namespace {

using namespace support;
using Type = EmfRecordType;

// Packs a point into one field, x in the lower half and y in the upper. The mask keeps the sign
// bits of a negative x out of y; 10 and 20 give 20 * 65536 + 10 = 1310730.
int64_t Pair(int x, int y) { return (x & 0xFFFF) | int64_t{y} << 16; }

TEST(EmfPlayer, DrawsLinesAndShapes) {
  // The two polygons of the PolyPolygon end at y = 50 and begin at y = 60, so an empty pixel at
  // 51, 55 shows that they are not joined into one.
  Emf()
      .Fill(10, 10, 20, 90)
      .Play(Type::kPolygon16,
            {0, 0, 0, 0, 4, Pair(30, 10), Pair(40, 10), Pair(40, 90), Pair(30, 90)})
      .Play(Type::kPolyPolygon,
            {0, 0, 0, 0, 2, 6, 3, 3, 50, 10, 60, 10, 50, 50, 50, 60, 60, 60, 50, 90})
      .Play(Type::kEllipse, {70, 10, 90, 30})
      .Select(kBlackPen)
      .Play(Type::kMoveToEx, {70, 50})
      .Play(Type::kLineTo, {90, 50})
      .Play(Type::kPolylineTo16, {0, 0, 0, 0, 1, Pair(90, 80)})
      .Expect({{15, 50, kBlack},
               {35, 50, kBlack},
               {51, 20, kBlack},
               {51, 55, kNothing},
               {51, 70, kBlack},
               {80, 20, kBlack},
               {71, 11, kNothing}});
}

TEST(EmfPlayer, FillsAndClipsByPaths) {
  // Mode 5 replaces the clip. Of the first fill just the part within 10 to 50 remains, and the
  // record without a region, its size being 0, takes the clip away again, so the corner at 95, 95
  // is filled.
  Emf()
      .Play(Type::kBeginPath)
      .Play(Type::kMoveToEx, {10, 10})
      .Play(Type::kLineTo, {50, 10})
      .Play(Type::kLineTo, {50, 50})
      .Play(Type::kLineTo, {10, 50})
      .Play(Type::kCloseFigure)
      .Play(Type::kEndPath)
      .Play(Type::kSelectClipPath, {5})
      .Fill(0, 0, 30, 100)
      .Play(Type::kExtSelectClipRgn, {0, 5})
      .Fill(90, 90, 100, 100)
      .Expect({{20, 20, kBlack}, {5, 20, kNothing}, {20, 60, kNothing}, {95, 95, kBlack}});
}

TEST(EmfPlayer, DrawsByThePointTypesOfARecord) {
  // A type takes one byte, four to a field with the first in the lowest, and kClose is added to
  // the last point of a figure. The curve starts at 60, 10 and has its control points at y = 40,
  // but comes down just to (10 + 3 * 40 + 3 * 40 + 10) / 8 = 32.5. So 75, 20 is inside and 75, 38
  // is not.
  constexpr int64_t kClose = 1, kLine = 2, kBezier = 4, kMove = 6;
  Emf()
      .Play(Type::kBeginPath)
      .Play(Type::kPolyDraw16,
            {0, 0, 0, 0, 7, Pair(10, 10), Pair(50, 10), Pair(50, 50), Pair(60, 10), Pair(60, 40),
             Pair(90, 40), Pair(90, 10), kMove | kLine << 8 | (kLine | kClose) << 16 | kMove << 24,
             kBezier | kBezier << 8 | kBezier << 16})
      .Play(Type::kEndPath)
      .Play(Type::kFillPath)
      // Its curve lacks a point.
      .Play(Type::kPolyDraw, {0, 0, 0, 0, 2, 10, 90, 90, 90, kBezier | kBezier << 8})
      .Expect({{45, 20, kBlack}, {15, 40, kNothing}, {75, 20, kBlack}, {75, 38, kNothing}});
}

TEST(EmfPlayer, GoesBackToTheSavedState) {
  constexpr int64_t kTwo = 0x40000000;  // 2.0f
  // The first restore brings back the brush and the scale; the second finds nothing saved and must
  // change nothing. Were the scale still 2, the square would lie from 60 to 80 and cover 70, 70.
  Emf()
      .Play(Type::kSaveDc)
      .Select(kNullBrush)
      .Play(Type::kSetWorldTransform, {kTwo, 0, 0, kTwo, 0, 0})
      .Play(Type::kRestoreDc, {-1})
      .Play(Type::kRestoreDc, {-1})
      .Fill(30, 30, 40, 40)
      .Expect({{35, 35, kBlack}, {70, 70, kNothing}});
  // The first of two, counted from either end.
  for (const int64_t which : {-2, 1}) {
    Emf()
        .Play(Type::kSaveDc)
        .Play(Type::kSetWorldTransform, {kTwo, 0, 0, kTwo, 0, 0})
        .Play(Type::kSaveDc)
        .Play(Type::kRestoreDc, {which})
        .Play(Type::kRestoreDc, {-1})  // nothing is left
        .Fill(30, 30, 40, 40)
        .Expect({{35, 35, kBlack}, {70, 70, kNothing}});
  }
}

TEST(EmfPlayer, SkipsDamagedRecords) {
  constexpr int64_t kNaN = 0x7FC00000;
  // In turn: a rectangle that lacks its last edge, counts far beyond the end of their records, a
  // transform with NaN, and an unknown type. Had the rectangle been drawn, 5, 5 would be black,
  // and a transform that was taken over would move the last square.
  Emf()
      .Play(Type::kRectangle, {0, 0, 100})
      .Play(Type::kPolygon, {0, 0, 0, 0, 0x7FFFFFFF, 1, 1, 2, 2})
      .Play(Type::kPolyPolygon16, {0, 0, 0, 0, 0x10000000, 5})
      .Play(Type::kSetWorldTransform, {kNaN, 0, 0, 0, 0, 0})
      .Play(static_cast<Type>(200), {1, 2, 3})
      .Fill(10, 10, 20, 20)
      .Expect({{5, 5, kNothing}, {15, 15, kBlack}});
}

TEST(EmfPlayer, RefusesAFileThatEndsInsideARecord) {
  std::vector<uint8_t> file = Emf().Fill(10, 10, 20, 20).Fill(10, 10, 20, 20).GetBytes();
  // The closing record of such a file has 20 bytes, and 4 more are taken from the rectangle before
  // it. Its size of 24 bytes then points past the end of the file.
  file.resize(file.size() - 20 - 4);
  EXPECT_THROW(drawing::Bitmap::FromBytes(file), ArgumentException);
}

TEST(EmfPlayer, EndsWhereNoRecordFollows) {
  EmfFile file = Emf().Fill(10, 10, 20, 20);
  // The record of type 0 ends the playing without an error: the square before it stays in the
  // picture, and the large rectangle behind it is not drawn.
  file.Add(0).Add(static_cast<uint32_t>(Type::kRectangle), {0, 0, 100, 100});
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file.GetBytes());
  EXPECT_EQ(picture.GetPixel(15, 15), kBlack);
  EXPECT_EQ(picture.GetPixel(50, 50), kNothing);
}

TEST(EmfPlayer, PlaysOrRefusesWhateverBytesComeIn) {
  // Many kinds of records in one file, so that a changed byte can hit counts, offsets, object
  // numbers and modes alike.
  const std::vector<uint8_t> whole =
      Emf()
          .Play(Type::kCreatePen, {1, 1, 3, 0, 0xFF})
          .Play(Type::kExtCreatePen, {2, 0, 0, 0, 0, 7, 2, 0, 0xFF, 0, 2, 6, 2})
          .Play(Type::kCreateBrushIndirect, {3, 2, 0xFF00, 4})
          .Select(1)
          .Select(3)
          .Play(Type::kSetMapMode, {8})
          .Play(Type::kSetWindowExtEx, {200, 200})
          .Play(Type::kSetViewportExtEx, {100, 100})
          .Play(Type::kEllipse, {10, 10, 90, 90})
          .Play(Type::kArcTo, {10, 10, 90, 90, 0, 0, 100, 100})
          .Play(Type::kBeginPath)
          .Play(Type::kPolyBezier, {0, 0, 0, 0, 4, 10, 10, 90, 10, 90, 90, 10, 90})
          .Play(Type::kEndPath)
          .Play(Type::kSelectClipPath, {1})
          .Play(Type::kExtSelectClipRgn, {48, 2, 32, 1, 1, 16, 0, 0, 0, 0, 5, 5, 60, 60})
          .Play(Type::kSaveDc)
          .Play(Type::kOffsetClipRgn, {10, 10})
          .Play(Type::kRestoreDc, {-1})
          .Play(Type::kPie, {10, 10, 90, 90, 0, 0, 100, 100})
          .Play(Type::kPolyDraw16,
                {0, 0, 0, 0, 4, Pair(9, 9), Pair(90, 9), Pair(90, 90), Pair(9, 90), 0x05040402})
          .Play(Type::kFrameRgn, {0, 0, 0, 0, 48, 3, 2, 2, 32, 1, 1, 16, 0, 0, 0, 0, 5, 5, 60, 60})
          .Play(Type::kGradientFill,
                {0, 0, 0, 0, 3, 1, 2, 9, 9, 0xFF00, 0, 90, 9, 0, 0, 9, 90, 0, 0xFF00, 0, 1, 2})
          .Play(Type::kExtTextOutW,
                {0, 0, 0, 0, 1, 0, 0, 9, 9, 2, 76, 0x6, 0, 0, 50, 50, 80, 0x620061, 10, 10})
          .Play(Type::kStretchDibits, {0,  0,   0, 0, 9,        9,  0,       0,  1, 1, 80,
                                       40, 120, 4, 0, 0x8800C6, 50, 50,      40, 1, 1, 1 | 32 << 16,
                                       0,  0,   0, 0, 0,        0,  0xFF0000})
          .Fill(0, 0, 200, 200)
          .GetBytes();
  // The fixed seed makes the same files on each run, so a failure can be repeated.
  std::minstd_rand random(1);
  int played = 0;
  for (int i = 0; i < 2000; ++i) {
    std::vector<uint8_t> file = whole;
    // Not the frame, which would make most pictures large.
    for (int change = 0; change < 3; ++change) {
      // The remainder is below the size less 108, so the place lies from 108 to the last byte.
      file[108 + random() % (file.size() - 108)] = static_cast<uint8_t>(random());
    }
    // One file in four is also cut short somewhere behind its first 108 bytes.
    if (i % 4 == 0) file.resize(108 + random() % (file.size() - 108));
    // Refusing means throwing an Exception. An exception of another kind is not caught here and
    // fails the test.
    try {
      drawing::Bitmap::FromBytes(file);
      ++played;
    } catch (const Exception&) {
    }
  }
  // Without this the test would also pass if nearly all files were refused at once and hardly a
  // record was played.
  EXPECT_GT(played, 500);
}

// The picture shows how an office program draws the file.
TEST(EmfPlayer, DrawsWholePicturesAsOthersDo) {
  const std::string path = "tests/metafile/emf/data/inkscape";
  ExpectPicture(path + ".emf", path + ".png");
  EXPECT_GT(CountPlayableDamaged(ReadFile(path + ".emf"), 200), 50);
}

}  // namespace
}  // namespace korvo::metafile
