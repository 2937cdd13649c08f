/*
 * Builds EMF pictures in memory whose comment records hold EMF+ records, decodes them as bitmaps
 * and checks single pixels or the bounds of the ink. The builder collects EMF+ records in a buffer
 * and packs them into one EMF comment when a plain EMF record or the finished file is asked for,
 * so the order of calls is the order of playback. An object has to be defined before the record
 * that names its number. The text tests start from copies of a shared builder, and the last two
 * tests read a picture from disk instead.
 */
#include <gtest/gtest.h>

#include <bit>
#include <string>

#include "drawing/colors.h"
#include "drawing/image.h"
#include "metafile/emfplus/emf_plus_record_type.h"
#include "raster/canvas.h"
#include "raster/image_file.h"
#include "tests/metafile/metafile_files.h"
#include "tests/metafile/whole_files.h"
#include "text/char_to_glyph_map.h"
#include "text/font_system.h"

namespace korvo::metafile {
namespace {

using support::EmfFile;
using Type = EmfPlusRecordType;
using Bytes = std::vector<uint8_t>;

constexpr uint32_t kNothing = 0, kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kBlack = 0xFF000000;
constexpr uint32_t kComment = 70, kRectangle = 43, kSelectObject = 37;
// Stock objects have the top bit set, so they need no record that creates them first.
constexpr uint32_t kBlackBrush = 0x80000004, kNullPen = 0x80000008;
// Flags: a colour in place of a brush, 16-bit coordinates, appended to the transform.
constexpr int kColor = 0x8000, kShort = 0x4000, kAppended = 0x2000;
// The values leave the low byte of the flags free for the object's number, so number and type can
// be joined with a plain "or".
enum ObjectType {
  kBrush = 0x100,
  kPen = 0x200,
  kPath = 0x300,
  kRegion = 0x400,
  kImage = 0x500,
  kFont = 0x600,
  kStringFormat = 0x700
};

// Integers take 32 bits, as floats do; a pair of them makes a 16-bit point.
struct Fields : Bytes {
  // Appends the arguments from left to right, and the type of each argument picks the layout. A
  // size_t of 64 bits would be ambiguous among the overloads, which is why sizes are cast before
  // they come here.
  template <typename... T>
  explicit Fields(T... values) {
    (Add(values), ...);
  }
  void Add(uint32_t value) { BinaryWriter(*this).WriteUInt32(value); }
  void Add(int value) { Add(static_cast<uint32_t>(value)); }
  void Add(float value) { Add(std::bit_cast<uint32_t>(value)); }
  void Add(double value) { Add(static_cast<float>(value)); }
  void Add(const Bytes& bytes) { insert(end(), bytes.begin(), bytes.end()); }
  // The mask keeps the sign bits of a negative x out of the upper half, where y goes. (10, 90)
  // becomes 0x005A000A.
  void Add(std::pair<int, int> point) { Add((point.first & 0xFFFF) | point.second << 16); }
};

constexpr int kVersion = static_cast<int>(0xDBC01002);

// 100 x 100 pixels. EMF records alternate with comments full of EMF+ records.
class EmfPlus {
 public:
  // The header goes in at construction, so it precedes whatever a test adds. Its last two fields
  // are the dots per inch, and the record's flags tell whether the file is dual.
  explicit EmfPlus(int headerFlags = 0) {
    Play(Type::kHeader, headerFlags, Fields(kVersion, 0, 96, 96));
  }

  // The size counts the record's own 12 bytes of type, flags, size and data size: 4 bytes of data
  // make a record of 16.
  EmfPlus& Play(Type type, int flags, const Bytes& data = {}) {
    return AddRecord(type, flags, static_cast<uint32_t>(12 + data.size()), data);
  }
  // Takes the size apart from the data, so that a test can write one that does not fit. The type
  // fills the low 16 bits of the first field and the flags the high ones.
  EmfPlus& AddRecord(Type type, int flags, uint32_t size, const Bytes& data) {
    records_.Add(static_cast<int>(type) | flags << 16);
    records_.Add(size);
    records_.Add(static_cast<uint32_t>(data.size()));
    records_.Add(data);
    return *this;
  }
  EmfPlus& Define(int id, ObjectType type, const Bytes& data) {
    return Play(Type::kObject, id | type, data);
  }
  EmfPlus& FillRect(uint32_t color, int x, int y, int width, int height) {
    return Play(Type::kFillRects, kColor,
                Fields(color, 1, 1.0f * x, 1.0f * y, 1.0f * width, 1.0f * height));
  }
  // Closes the open comment first. Otherwise the EMF+ records added before this one would land
  // behind it in the file.
  EmfPlus& PlayEmf(uint32_t type, std::initializer_list<int64_t> fields) {
    EndComment();
    file_.Add(type, fields);
    return *this;
  }

  // The end record goes into a copy of the file, so more records can be added afterwards and the
  // bytes taken again.
  Bytes GetBytes() {
    EndComment();
    return file_.GetBytes();
  }

  struct Pixel {
    int x, y;
    uint32_t argb;
  };
  void Expect(std::initializer_list<Pixel> pixels) {
    const drawing::Bitmap picture = drawing::Bitmap::FromBytes(GetBytes());
    ASSERT_EQ(picture.GetSize(), (Size{100, 100}));
    for (const auto& [x, y, argb] : pixels) {
      EXPECT_EQ(picture.GetPixel(x, y), argb) << x << ", " << y;
    }
  }

 private:
  // The size field counts the four bytes of the "EMF+" mark but not itself. A header alone has 28
  // bytes, so the field says 32 and the comment's body has 36. An empty buffer writes no comment,
  // and clearing it keeps records from being written twice.
  void EndComment() {
    if (records_.empty()) return;
    Fields comment(static_cast<uint32_t>(records_.size() + 4), 0x2B464D45, Bytes(records_));
    file_.AddBytes(kComment, comment);
    records_.clear();
  }

  EmfFile file_{{100, 100}};
  Fields records_;
};

// The last three fields are a complete solid brush inside the pen, laid out like the brushes that
// other tests define alone.
Fields SolidPen(uint32_t color, float width) {
  return Fields(kVersion, 0, 0, 0, width, kVersion, 0, color);
}

TEST(EmfPlusPlayer, DrawsEveryShape) {
  // The count comes first and then the corners of a square, so the same bytes serve for polygons,
  // lines, curves and one Bézier segment.
  const Fields points(4, std::pair(10, 10), std::pair(90, 10), std::pair(90, 90),
                      std::pair(10, 90));
  const std::pair<int, int> box[] = {std::pair(10, 10), std::pair(80, 80)};
  // Fill records have a colour before the tension and draw records do not. The optional argument
  // covers both.
  const auto curve = [&](auto... first) { return Fields(first..., 0.5f, Bytes(points)); };
  const int fill = kColor | kShort;
  // A pen 12 wide reaches 6 pixels to either side of the line from y = 10, so (50, 11) and (12,
  // 12) lie on a drawn rectangle. The closed curve with tension 0.5 swings out to about y = 0
  // halfway along the top and so misses (50, 11). The curve that starts at point 1 with three
  // segments asks for more than four points have, and a negative start is as wrong.
  const struct {
    Type type;
    int flags;
    Fields data;
    bool middle, corner, edge;  // at (50, 50), (12, 12) and (50, 11)
  } cases[] = {
      {Type::kFillRects, fill, Fields(kRed, 1, box[0], box[1]), true, true, true},
      {Type::kDrawRects, kShort, Fields(1, box[0], box[1]), false, true, true},
      {Type::kFillPolygon, fill, Fields(kRed, Bytes(points)), true, true, true},
      {Type::kDrawLines, kShort, points, false, true, true},
      {Type::kFillEllipse, fill, Fields(kRed, box[0], box[1]), true, false, true},
      {Type::kDrawEllipse, kShort, Fields(box[0], box[1]), false, false, true},
      {Type::kFillPie, fill, Fields(kRed, 90.f, 90.f, box[0], box[1]), false, false, false},
      {Type::kDrawPie, kShort, Fields(180.f, 180.f, box[0], box[1]), true, false, true},
      {Type::kDrawArc, kShort, Fields(180.f, 180.f, box[0], box[1]), false, false, true},
      {Type::kFillClosedCurve, fill, curve(kRed), true, true, true},
      {Type::kDrawClosedCurve, kShort, curve(), false, true, false},
      {Type::kDrawCurve, kShort, Fields(0.f, 0, 3, Bytes(points)), false, true, true},
      {Type::kDrawCurve, kShort, Fields(0.f, 1, 3, Bytes(points)), false, false, false},
      {Type::kDrawCurve, kShort, Fields(0.f, -1, 3, Bytes(points)), false, false, false},
      {Type::kDrawBeziers, kShort, points, false, true, false},
  };
  for (const auto& c : cases) {
    EmfPlus file;
    // Draw records name pen 0 by leaving the low byte of their flags zero. Fill records bring
    // their own colour, so the pen does not touch them.
    file.Define(0, kPen, SolidPen(kRed, 12)).Play(c.type, c.flags, c.data);
    const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file.GetBytes());
    const int type = static_cast<int>(c.type);
    EXPECT_EQ(picture.GetPixel(50, 50) == kRed, c.middle) << std::hex << type;
    EXPECT_EQ(picture.GetPixel(12, 12) == kRed, c.corner) << std::hex << type;
    EXPECT_EQ(picture.GetPixel(50, 11) == kRed, c.edge) << std::hex << type;
  }
}

// A square path in each way to store points.
TEST(EmfPlusPlayer, ReadsPathsOfAllKinds) {
  // A start, two lines, and a last line whose high bit closes the figure. Without that bit the
  // left edge would not be stroked.
  const Bytes types = {0, 1, 1, 0x81};
  // The third path stores steps from point to point instead of positions. A step takes one byte,
  // or two when the top bit of the first is set: 0x80, 40 is 40, and 0xFF, 0xD8 is -40 in 15 bits.
  // That gives (10, 10), (50, 10), (50, 50) and (10, 50) again.
  const Fields paths[] = {
      Fields(kVersion, 4, 0, 10.f, 10.f, 50.f, 10.f, 50.f, 50.f, 10.f, 50.f, types),
      Fields(kVersion, 4, kShort, std::pair(10, 10), std::pair(50, 10), std::pair(50, 50),
             std::pair(10, 50), types),
      Fields(kVersion, 4, 0x0800, Bytes{10, 10, 0x80, 40, 0, 0, 40, 0xFF, 0xD8, 0}, types)};
  for (const Fields& path : paths) {
    // The flags name the path, so the pen's number has to stand in the data of the draw record. A
    // pen 4 wide covers 8 to 12 and 48 to 52, which puts x = 10 and x = 49 in the stroke and x =
    // 55 outside.
    EmfPlus()
        .Define(7, kPath, path)
        .Define(0, kPen, SolidPen(kBlue, 4))
        .Play(Type::kFillPath, 7 | kColor, Fields(kRed))
        .Play(Type::kDrawPath, 7, Fields(0))
        .Expect({{30, 30, kRed}, {10, 30, kBlue}, {49, 30, kBlue}, {55, 30, kNothing}});
  }
}

TEST(EmfPlusPlayer, CombinesTransforms) {
  // Scales both axes alike and moves along x; the order is that of a 2 x 3 matrix with the offsets
  // last.
  const auto matrix = [](float scale, float dx) { return Fields(scale, 0.f, 0.f, scale, dx, 0.f); };
  // Without the appended flag a new transform acts before the old one. The red unit square is
  // therefore moved by 1 and then doubled: 2 to 4 units, or 19.2 to 38.4 pixels. The appended move
  // comes after the doubling, so blue spans 60 to 80. Multiplying by 0.5 cancels the 2, and the
  // turn maps (x, y) to (60 - y, x), which puts black at 50 to 60 on both axes.
  EmfPlus()
      .Play(Type::kSetPageTransform, 4, Fields(0.1f))  // tenths of an inch: 9.6 pixels
      .Play(Type::kScaleWorldTransform, 0, Fields(2.f, 2.f))
      .Play(Type::kTranslateWorldTransform, 0, Fields(1.f, 0.f))
      .FillRect(kRed, 0, 0, 1, 1)
      .Play(Type::kResetWorldTransform, 0)
      .Play(Type::kSetPageTransform, 2, Fields(1.f))
      .Play(Type::kSetWorldTransform, 0, matrix(2, 0))
      .Play(Type::kTranslateWorldTransform, kAppended, Fields(60.f, 0.f))
      .FillRect(kBlue, 0, 0, 10, 10)
      .Play(Type::kMultiplyWorldTransform, 0, matrix(0.5f, 0))
      .Play(Type::kRotateWorldTransform, 0, Fields(90.f))
      .FillRect(kBlack, 50, 0, 10, 10)
      .Expect({{18, 10, kNothing},
               {25, 10, kRed},
               {37, 18, kRed},
               {40, 10, kNothing},
               {59, 10, kNothing},
               {61, 10, kBlue},
               {79, 19, kBlue},
               {55, 55, kBlack},
               {61, 55, kNothing}});
}

TEST(EmfPlusPlayer, ClipsAndRestores) {
  // The operator 4 comes before its two operands and takes the second rectangle out of the first:
  // 10 to 50 on both axes, with a hole from 20 to 30.
  const Fields region(kVersion, 2, 4, 0x10000000, 10.f, 10.f, 40.f, 40.f, 0x10000000, 20.f, 20.f,
                      10.f, 10.f);
  // Moved by 40, the clip spans x from 50 to 90 with its hole from 60 to 70, so blue shows at 85
  // but not at 65. Restoring 6 undoes the move and keeps the region; restoring 5 removes the clip,
  // which lets black reach y = 95. The region's green then covers the red. The last clip leaves
  // nothing, so the final fill must change no pixel.
  EmfPlus()
      .Define(1, kRegion, region)
      .Play(Type::kSave, 0, Fields(5))
      .Play(Type::kSetClipRegion, 1)
      .Play(Type::kSave, 0, Fields(6))
      .Play(Type::kOffsetClip, 0, Fields(40.f, 0.f))
      .FillRect(kBlue, 0, 0, 100, 100)
      .Play(Type::kRestore, 0, Fields(6))
      .FillRect(kRed, 0, 0, 48, 100)
      .Play(Type::kRestore, 0, Fields(5))
      .FillRect(kBlack, 0, 90, 100, 10)
      .Play(Type::kFillRegion, 1 | kColor, Fields(0xFF00FF00))
      .Play(Type::kSetClipRect, 0x500, Fields(0.f, 0.f, 99.f, 99.f))  // all but everything
      .FillRect(kBlack, 0, 0, 100, 100)
      .Expect({{15, 15, 0xFF00FF00},
               {25, 25, kNothing},
               {65, 25, kNothing},
               {85, 25, kBlue},
               {5, 5, kNothing},
               {50, 95, kBlack}});
}

// The unit of the source stands in either byte of the flags.
TEST(EmfPlusPlayer, FitsContainersIntoTheirTarget) {
  // Target rectangle, source rectangle and the container's number. The source is one inch, or 96
  // pixels, so the red square of 96 shrinks to 40 and ends at 90. Blue is drawn after the end and
  // must be back in plain pixels.
  const Fields container(50.f, 50.f, 40.f, 40.f, 0.f, 0.f, 1.f, 1.f, 9);
  for (const int unit : {4, 0x400}) {
    EmfPlus()
        .Play(Type::kBeginContainer, unit, container)
        .FillRect(kRed, 0, 0, 96, 96)
        .Play(Type::kEndContainer, 0, Fields(9))
        .FillRect(kBlue, 0, 0, 20, 20)
        .Expect({{52, 52, kRed}, {88, 88, kRed}, {92, 92, kNothing}, {10, 10, kBlue}});
  }
}

TEST(EmfPlusPlayer, DrawsImages) {
  raster::Pixels pixels(4, 2);
  raster::Canvas(pixels).Clear(kRed);
  // Width, height, stride and format stay zero, because the PNG that follows carries its own.
  const Fields file(kVersion, 1, 0, 0, 0, 0, 1, raster::EncodePng(pixels));
  // Two pixels of 4 bits: the colours 1 and 0.
  const Fields indexed(kVersion, 1, 2, 1, 4, 0x30402, 0, 0, 2, kBlue, 0x80000000, 0x10);
  const Bytes metafile = EmfPlus().FillRect(kBlack, 0, 0, 50, 100).GetBytes();
  // An image of the second kind holds a whole metafile, preceded by its length in bytes.
  const Fields nested(kVersion, 2, 3, static_cast<uint32_t>(metafile.size()), metafile);
  // The first image grows from 4 x 2 to 20 x 10. The second gets three corners, upper left, upper
  // right and lower left, which turn it by a quarter: its left pixel, colour 1, ends up on top and
  // the blue one below. The nested metafile shrinks from 100 to 40, so its black half ends at x =
  // 70.
  EmfPlus()
      .Define(1, kImage, file)
      .Define(2, kImage, indexed)
      .Define(3, kImage, nested)
      .Play(Type::kDrawImage, 1 | kShort,
            Fields(0, 2, 0.f, 0.f, 4.f, 2.f, std::pair(10, 10), std::pair(20, 10)))
      .Play(Type::kDrawImagePoints, 2,
            Fields(0, 2, 0.f, 0.f, 2.f, 1.f, 3, 50.f, 10.f, 50.f, 30.f, 40.f, 10.f))
      .Play(Type::kDrawImage, 3 | kShort,
            Fields(0, 2, 0.f, 0.f, 100.f, 100.f, std::pair(50, 50), std::pair(40, 40)))
      .Expect({{12, 12, kRed},
               {28, 18, kRed},
               {32, 12, kNothing},
               {45, 12, 0x80000000},
               {45, 28, kBlue},
               {55, 70, kBlack},
               {75, 70, kNothing}});
}

TEST(EmfPlusPlayer, PutsLongObjectsTogether) {
  // In object records this bit means that more of the object follows, while in fill records the
  // same bit marks a colour.
  constexpr int kContinues = 0x8000;
  const Fields brush(kVersion, 0, kRed);
  // Splits the 12 bytes of the brush into 8 and 4.
  const Bytes head(brush.begin(), brush.begin() + 8), tail(brush.begin() + 8, brush.end());
  const auto total = static_cast<int>(brush.size());
  // The last piece no longer has the continuing flag, and it must be understood with the total
  // size in front of it or without. Brush 2 shows that the next object starts afresh.
  for (const Fields& last : {Fields(tail), Fields(total, tail)}) {
    EmfPlus()
        .Play(Type::kObject, kContinues | kBrush | 1, Fields(total, head))
        .Play(Type::kObject, kBrush | 1, last)
        .Define(2, kBrush, Fields(kVersion, 0, kBlue))
        .Play(Type::kFillRects, kShort, Fields(1, 1, std::pair(0, 0), std::pair(50, 100)))
        .Play(Type::kFillRects, kShort, Fields(2, 1, std::pair(50, 0), std::pair(50, 100)))
        .Expect({{20, 50, kRed}, {70, 50, kBlue}});
  }
}

// Office programs write their texts so.
TEST(EmfPlusPlayer, LeavesTheDrawingToEmfRecords) {
  // EMF rectangles count from a GetDC record up to the next EMF+ record that draws. The two that
  // cover the whole picture fall outside such stretches, so (5, 5) stays empty and (15, 15) red.
  // The last rectangle selects nothing itself, so the black brush from the first stretch must
  // still be in force.
  EmfPlus()
      .PlayEmf(kSelectObject, {kNullPen})
      .PlayEmf(kSelectObject, {kBlackBrush})
      .PlayEmf(kRectangle, {0, 0, 100, 100})
      .FillRect(kRed, 10, 10, 50, 50)
      .Play(Type::kGetDC, 0)
      .PlayEmf(kSelectObject, {kNullPen})
      .PlayEmf(kSelectObject, {kBlackBrush})
      .PlayEmf(kRectangle, {20, 20, 90, 90})
      .FillRect(kBlue, 30, 30, 10, 10)
      .PlayEmf(kRectangle, {0, 0, 100, 100})
      .Play(Type::kGetDC, 0)
      .PlayEmf(kRectangle, {0, 90, 10, 100})
      .Expect(
          {{5, 5, kNothing}, {15, 15, kRed}, {25, 25, kBlack}, {35, 35, kBlue}, {5, 95, kBlack}});
}

TEST(EmfPlusPlayer, TakesTheEmfRecordsForWhatItCannotDraw) {
  constexpr int kDual = 1;
  const Fields runLengthTypes(kVersion, 4, 0x1000, 0, 0);
  // With EMF records both halves must be black, even the one filled before the undrawable path
  // appeared. Without them the path is passed over and both fills remain.
  for (const bool hasEmf : {true, false}) {
    EmfPlus file(kDual);
    file.FillRect(kRed, 0, 0, 100, 50)
        .Define(1, kPath, runLengthTypes)
        .FillRect(kRed, 0, 50, 100, 50);
    if (hasEmf) file.PlayEmf(kSelectObject, {kBlackBrush}).PlayEmf(kRectangle, {0, 0, 101, 101});
    file.Expect({{50, 20, hasEmf ? kBlack : kRed}, {50, 70, hasEmf ? kBlack : kRed}});
  }
}

TEST(EmfPlusPlayer, SkipsDamagedRecordsAndObjects) {
  // Had the page unit 6, millimetres, been taken, the blue square would cover the whole picture
  // and not stop at 50. The count of 1 << 30 has data for a single number behind it. Brush 99 was
  // never defined, so its fill must leave the blue alone. The final red fill shares a comment with
  // the broken record and is lost with it.
  EmfPlus()
      .FillRect(kRed, 0, 0, 100, 100)
      .Play(Type::kClear, 0, Fields(0xFF00FF00))
      .Play(Type::kSetPageTransform, 6)  // without a scale
      .Play(Type::kFillRects, kColor, Fields(kRed, 1 << 30, 0.f))
      .Play(Type::kSetWorldTransform, 0, Fields(NAN, 0.f, 0.f, 1.f, 0.f, 0.f))
      .Define(1, kBrush, Fields(kVersion, 0, kBlue))
      .Define(1, kBrush, Fields(kVersion, 7))  // unknown: the blue one stays
      .Play(Type::kFillRects, kShort, Fields(1, 1, std::pair(0, 0), std::pair(50, 50)))
      .Play(Type::kFillRects, kShort, Fields(99, 1, std::pair(0, 0), std::pair(50, 50)))
      .AddRecord(Type::kSave, 0, 4, {})  // smaller than any: ends the comment
      .FillRect(kRed, 0, 0, 100, 100)
      .Expect({{20, 20, kBlue}, {70, 70, 0xFF00FF00}});
}

// Puts a zero after each character, low byte first, so it suits ASCII text alone. No terminator is
// added; records give the length themselves.
Bytes Utf16(const std::string& text) {
  Bytes bytes;
  for (const char c : text) bytes.insert(bytes.end(), {static_cast<uint8_t>(c), 0});
  return bytes;
}

// The bounds of all that was drawn.
Rectangle FindInk(EmfPlus& file) {
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file.GetBytes());
  Rectangle ink;
  for (int y = 0; y < picture.Height(); ++y) {
    for (int x = 0; x < picture.Width(); ++x) {
      // Pixels with less than a quarter of full alpha are passed over, so faint smoothed edges do
      // not widen the bounds.
      if (picture.GetPixel(x, y) >> 24 < 64) continue;
      const Rectangle pixel{x, y, 1, 1};
      // The first pixel replaces the empty rectangle, which would otherwise pull the point (0, 0)
      // into the union. A blank picture returns the empty rectangle.
      ink = ink.width == 0 ? pixel : Union(ink, pixel);
    }
  }
  return ink;
}

class EmfPlusText : public testing::Test {
 protected:
  // 20 pixels high, whatever the page measures in.
  EmfPlusText() {
    const std::string family = "DejaVu Sans";
    // The page measures in inches but the font in points: 15 / 72 inch is 20 pixels at 96 dots per
    // inch. The 11 is the number of characters in the family name and must change with it.
    file_.Play(Type::kSetPageTransform, 4, Fields(1.0f))
        .Define(1, kFont, Fields(kVersion, 15.0f, 3, 0, 0, 11, Utf16(family)));
  }

  // One pixel in page units; positions given in pixels are multiplied by it.
  static constexpr float kInch = 1 / 96.0f;
  EmfPlus file_;
};

TEST_F(EmfPlusText, FillsItsArea) {
  constexpr int kVertical = 2, kNoWrap = 0x1000;
  const struct {
    int flags, alignment;
    RectangleF area;
    Rectangle ink;  // "HHHH" is about 60 wide, its letters 15 high
  } cases[] = {{0, 0, {0, 0, 100, 100}, {2, 4, 58, 15}},
               {0, 2, {0, 0, 100, 100}, {40, 4, 58, 15}},
               {kVertical, 0, {0, 0, 100, 100}, {5, 2, 15, 58}},
               {kNoWrap, 0, {10, 0, 30, 100}, {12, 4, 28, 15}}};
  for (const auto& c : cases) {
    // A copy, so that a case adds its format and text to the same font and page as the others.
    EmfPlus file = file_;
    const RectangleF& r = c.area;
    // Alignment 2 moves the ink to the far side, where it ends at 98. The unwrapped text is cut at
    // the right end of its area: 12 + 28 = 40.
    file.Define(2, kStringFormat,
                Fields(kVersion, c.flags, 0, c.alignment, 0, 0, 0, 0, 0, 0, 0, 1.0f, 0))
        .Play(Type::kDrawString, 1 | kColor,
              Fields(kBlack, 2, 4, r.x * kInch, r.y * kInch, r.width * kInch, r.height * kInch,
                     Utf16("HHHH")));
    const Rectangle ink = FindInk(file);
    EXPECT_NEAR(ink.x, c.ink.x, 2) << c.flags;
    EXPECT_NEAR(ink.y, c.ink.y, 2) << c.flags;
    EXPECT_NEAR(ink.width, c.ink.width, 3) << c.flags;
    EXPECT_NEAR(ink.height, c.ink.height, 2) << c.flags;
  }
}

TEST_F(EmfPlusText, PutsGlyphsWhereTheyBelong) {
  constexpr int kIsText = 1, kOnlyFirstPosition = 4;
  // Two glyphs of 16 bits fill four bytes, so the positions follow without a gap. They are points
  // on the baseline, at x = 10 and x = 70.
  const auto draw = [&](int options, const Bytes& glyphs, const Bytes& matrix = {}) {
    EmfPlus file = file_;
    file.Play(Type::kDrawDriverString, 1 | kColor,
              Fields(kBlack, options, matrix.empty() ? 0 : 1, 2, glyphs, 10 * kInch, 50 * kInch,
                     70 * kInch, 50 * kInch, matrix));
    return FindInk(file);
  };
  const Rectangle text = draw(kIsText, Utf16("HH"));
  EXPECT_NEAR(text.x, 12, 1);
  EXPECT_NEAR(text.Right(), 83, 1);
  EXPECT_NEAR(text.Bottom(), 50, 1);
  // The second letter now follows the first by its own advance: it starts at about 25 instead of
  // 70, and the right end drops by 45.
  EXPECT_NEAR(draw(kIsText | kOnlyFirstPosition, Utf16("HH")).Right(), 38, 1);
  // Twice as large, in the same places.
  const Rectangle large = draw(kIsText, Utf16("HH"), Fields(2.f, 0.f, 0.f, 2.f, 0.f, 0.f));
  // The space left of the letter doubles from 2 to 4 pixels, while the origin stays at 10.
  EXPECT_NEAR(large.x, 14, 1);
  EXPECT_NEAR(large.height, 29, 1);
  // Without the text option the same 16 bits are glyph numbers, so the face's own number for H
  // must give exactly the same ink.
  const auto face = text::FontSystem::Instance().GetFace(u"DejaVu Sans", 0);
  const int glyph = face->glyphMap->GetGlyphOrDefault(U'H').glyphId;
  EXPECT_EQ(draw(0, Fields(std::pair(glyph, glyph))), text);
}

TEST_F(EmfPlusText, FindsTheSignsOfTheSymbolFont) {
  // Format 99 is not defined and the area has no size, so the text is drawn with default settings
  // and without bounds.
  const auto draw = [&](const std::string& family, const Bytes& signs) {
    EmfPlus file = file_;
    file.Define(3, kFont,
                Fields(kVersion, 15.0f, 3, 0, 0, static_cast<int>(family.size()), Utf16(family)))
        .Play(Type::kDrawString, 3 | kColor, Fields(kBlack, 99, 2, 0.f, 0.f, 0.f, 0.f, signs));
    return FindInk(file);
  };
  const Rectangle delta = draw("Times New Roman", {0x94, 0x03, 0x94, 0x03});
  // Guards the comparison below, which two blank pictures would pass as well.
  EXPECT_GT(delta.width, 20);
  // U+F044 is the Symbol font's place for the sign that Unicode has at U+0394, the capital delta.
  EXPECT_EQ(draw("Symbol", {0x44, 0xF0, 0x44, 0xF0}), delta);
}

// A relative path, so the tests have to run from the directory that contains "tests".
constexpr char kShapes[] = "tests/metafile/emfplus/data/shapes.emf";

// One of everything, looked at beside what an office program makes of it.
TEST(EmfPlusPlayer, DrawsWholePicturesAsTheyWereJudged) {
  support::ExpectPicture(kShapes, "tests/metafile/emfplus/data/shapes.png");
}

TEST(EmfPlusPlayer, SurvivesDamagedFiles) {
  // The count must pass 100, so refusing nearly all damaged input fails the test just as a crash
  // does.
  EXPECT_GT(support::CountPlayableDamaged(support::ReadFile(kShapes), 400), 100);
}

}  // namespace
}  // namespace korvo::metafile
