/*
 * Plays WMF files made record by record and checks the resulting bitmaps pixel by pixel. The Wmf
 * class appends records with their fields in file order, where y mostly precedes x, and Expect
 * loads the finished bytes and compares colours. As objects get their handles by order of
 * creation, a test must keep count of what it creates. Further tests cover damaged records, files
 * without a size, whole pictures from disk, and an EMF carried in comments.
 */
#include <gtest/gtest.h>

#include "drawing/image.h"
#include "metafile/playback/metafile_header.h"
#include "metafile/wmf/wmf_record_type.h"
#include "tests/metafile/metafile_files.h"
#include "tests/metafile/whole_files.h"

namespace korvo::metafile {
namespace {

using support::kBlack;
using support::kNothing;
using support::kWhite;
using support::WmfFile;
using Type = WmfRecordType;

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

// 100 x 100 pixels, with a black brush (handle 0) and no pen (handle 1) selected. Two more handles
// are free.
class Wmf : public WmfFile {
 public:
  explicit Wmf(const WmfFile& headers = WmfFile::Placeable({100, 100})) : WmfFile(headers) {
    // The order gives the brush handle 0 and the pen handle 1, so the first object a test creates
    // gets 2. Pen style 5 draws nothing.
    Brush(0).Select(0).Play(Type::kCreatePenIndirect, {5, 0, 0, 0, 0}).Select(1);
  }

  Wmf& Play(Type type, std::initializer_list<int64_t> fields = {}) {
    Add(static_cast<int>(type), fields);
    return *this;
  }
  // The colour is 0xBBGGRR.
  Wmf& Brush(int64_t color) {
    // The colour is split into two 16-bit fields, the lower first: 0xFF becomes {0xFF, 0}, which
    // is red.
    return Play(Type::kCreateBrushIndirect, {0, color & 0xFFFF, color >> 16, 0});
  }
  Wmf& Select(int64_t handle) { return Play(Type::kSelectObject, {handle}); }
  Wmf& Fill(int left, int top, int right, int bottom) {
    return Play(Type::kRectangle, {bottom, right, top, left});
  }
  // Of one rectangle.
  Wmf& Region(int left, int top, int right, int bottom) {
    // After the bounds comes one scan: the number of its edges, top, bottom, the edges left and
    // right, and the number once more.
    return Play(Type::kCreateRegion,
                {0, 6, 0, 0, 0, 1, 2, left, top, right, bottom, 2, top, bottom, left, right, 2});
  }

  void Expect(std::initializer_list<support::Pixel> pixels) const {
    support::ExpectPixels(GetBytes(), pixels);
  }
};

TEST(WmfPlayer, DrawsLinesAndShapes) {
  // (51, 55) lies between the two triangles and stays empty only if they are kept apart. (30, 95)
  // lies on the second line, which starts where the first ended.
  Wmf()
      .Fill(10, 10, 20, 90)
      .Play(Type::kPolygon, {4, 30, 10, 40, 10, 40, 90, 30, 90})
      .Play(Type::kPolyPolygon, {2, 3, 3, 50, 10, 60, 10, 50, 50, 50, 60, 60, 60, 50, 90})
      .Play(Type::kEllipse, {30, 90, 10, 70})
      .Play(Type::kRoundRect, {20, 20, 60, 90, 40, 70})
      .Play(Type::kSetPixel, {0xFF, 0, 70, 70})
      .Play(Type::kPatBlt, {0x21, 0xF0, 10, 10, 80, 70})
      .Play(Type::kPatBlt, {0x62, 0xFF, 10, 10, 80, 80})
      .Play(Type::kCreatePenIndirect, {0, 2, 0, 0, 0xFF})
      .Select(2)
      .Play(Type::kMoveTo, {95, 10})
      .Play(Type::kLineTo, {95, 20})
      .Play(Type::kLineTo, {95, 40})
      .Expect({{15, 50, kBlack},
               {35, 50, kBlack},
               {51, 20, kBlack},
               {51, 55, kNothing},
               {51, 70, kBlack},
               {80, 20, kBlack},
               {71, 11, kNothing},
               {80, 50, kBlack},
               {71, 41, kNothing},
               {70, 70, kRed},
               {75, 85, kBlack},
               {85, 85, kWhite},
               {30, 95, kBlue}});
}

TEST(WmfPlayer, TurnsArcsCounterClockwiseOnThePage) {
  // The window is as high as the pie's box and has the same sign, so both rounds must give the
  // same pixels.
  for (const int bottom : {100, -100}) {
    // From the right over the top and the left to the bottom, whichever way y grows.
    Wmf()
        .Play(Type::kSetWindowExt, {bottom, 100})
        .Play(Type::kPie, {bottom, 50, bottom / 2, 100, bottom, 100, 0, 0})
        .Expect({{70, 30, kBlack}, {30, 30, kBlack}, {30, 70, kBlack}, {70, 70, kNothing}});
  }
}

TEST(WmfPlayer, GivesEveryNewObjectTheLowestFreeHandle) {
  // The palette gets handle 2, and once it is deleted the red brush takes its place. Selecting 3,
  // where no whole brush was made, leaves the black one in use.
  Wmf()
      .Play(Type::kCreatePalette, {0x300, 0})
      .Play(Type::kCreateBrushIndirect, {0})  // cut short
      .Play(Type::kDeleteObject, {2})
      .Brush(0xFF)
      .Select(3)
      .Fill(0, 0, 10, 10)
      .Select(2)
      .Fill(20, 0, 30, 10)
      .Expect({{5, 5, kBlack}, {25, 5, kRed}});
  // Two handles are free, so the third brush has none and the file does not load.
  EXPECT_THROW(drawing::Bitmap::FromBytes(Wmf().Brush(1).Brush(2).Brush(3).GetBytes()),
               ArgumentException);
}

TEST(WmfPlayer, ClipsUntilTheClipIsTakenAwayOrRestored) {
  // A region handle of 0 takes the clip away, although handle 0 is a brush here. After the save,
  // columns 50 to 60 are kept, rows 0 to 5 cut out, and the rest moved 10 to the right; restoring
  // lifts all of this.
  Wmf()
      .Region(10, 10, 20, 20)
      .Play(Type::kSelectClipRegion, {2})
      .Fill(0, 0, 100, 15)
      .Play(Type::kSelectClipRegion, {0})
      .Fill(30, 0, 40, 10)
      .Play(Type::kSaveDc)
      .Play(Type::kIntersectClipRect, {100, 60, 0, 50})
      .Play(Type::kExcludeClipRect, {5, 100, 0, 0})
      .Play(Type::kOffsetClipRegion, {0, 10})
      .Fill(0, 0, 100, 100)
      .Play(Type::kRestoreDc, {-1})
      .Fill(90, 0, 100, 10)
      .Expect({{5, 5, kNothing},
               {15, 12, kBlack},
               {15, 18, kNothing},
               {35, 5, kBlack},
               {55, 50, kNothing},
               {65, 50, kBlack},
               {65, 2, kNothing},
               {95, 5, kBlack}});
}

TEST(WmfPlayer, FillsAndFramesRegions) {
  // Region 2 is painted with the selected black brush and framed 4 wide with the red one, handle
  // 3. Once it is deleted, the second region gets 2 again.
  Wmf()
      .Region(10, 10, 40, 40)
      .Brush(0xFF)
      .Play(Type::kPaintRegion, {2})
      .Play(Type::kFrameRegion, {2, 3, 4, 4})
      .Play(Type::kDeleteObject, {2})
      .Region(60, 10, 90, 40)
      .Play(Type::kFillRegion, {2, 3})
      .Expect({{25, 25, kBlack}, {10, 25, kRed}, {75, 25, kRed}, {50, 25, kNothing}});
  // Handle 0 holds a brush, and painting it as a region makes the whole file fail.
  EXPECT_THROW(drawing::Bitmap::FromBytes(Wmf().Play(Type::kPaintRegion, {0}).GetBytes()),
               ArgumentException);
}

TEST(WmfPlayer, FailsToLoadWhereShortRecordsDrawALongRegionTooOften) {
  // One painting covers 600,000 rectangles. The records that ask for it are tiny, so the work has
  // to be limited by what they draw and not by their length.
  constexpr int kScans = 1000, kRectangles = 600;
  std::vector<uint8_t> region;
  BinaryWriter writer(region);
  for (const int field : {0, 6, 0, 0, 0, kScans, 0, 0, 0, 0, 0}) writer.WriteUInt16(field);
  for (int i = 0; i < kScans; ++i) {
    for (const int field : {2 * kRectangles, i, i + 1}) writer.WriteUInt16(field);
    // Writes 1200 edges, 0 to 1199, and then 1200, which is also the count that closes the scan.
    for (int x = 0; x <= 2 * kRectangles; ++x) writer.WriteUInt16(x);
  }
  Wmf file;
  // Brush style 1 is hollow, so the limit has to hold even where nothing would be seen.
  file.Play(Type::kCreateBrushIndirect, {1, 0, 0, 0}).Select(2);
  file.AddBytes(static_cast<int>(Type::kCreateRegion), region);
  file.Play(Type::kPaintRegion, {3}).Play(Type::kPaintRegion, {3});
  EXPECT_THROW(drawing::Bitmap::FromBytes(file.GetBytes()), ArgumentException);
}

TEST(WmfPlayer, SkipsDamagedRecordsAndEndsWhereNoneFollows) {
  // The first rectangle lacks a field and the polygons count -1. Each of these records is passed
  // over, and the whole rectangle after them is still drawn.
  Wmf()
      .Play(Type::kRectangle, {100, 100, 0})
      .Play(Type::kPolygon, {-1, 0, 0, 100, 0, 100, 100})
      .Play(Type::kPolyPolygon, {-1, 3, 3})
      .Play(static_cast<Type>(0x0922), {1, 2, 3})
      .Fill(10, 10, 20, 20)
      .Expect({{5, 5, kNothing}, {15, 15, kBlack}});
  std::vector<uint8_t> file = Wmf().Fill(10, 10, 20, 20).Fill(0, 0, 100, 100).GetBytes();
  // Eight bytes less reach into the record of the last rectangle; the one before it is whole and
  // stays.
  file.resize(file.size() - 8);
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file);
  EXPECT_EQ(picture.GetPixel(15, 15), kBlack);
  EXPECT_EQ(picture.GetPixel(50, 50), kNothing);
}

// The red of a text's box, ten pixels a character. Letters are as red as what they stand on.
std::string RedTenths(const Wmf& file, int y) {
  const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file.GetBytes());
  std::string row;
  // Looks at the middle of each ten pixels, so the string has ten marks and a small error at a
  // box's edge changes none.
  for (int x = 5; x < 100; x += 10) row += picture.GetPixel(x, y) == kRed ? '#' : '.';
  return row;
}

TEST(WmfPlayer, SpacesTextsAsTheRecordSays) {
  constexpr int kShiftJis = 128, kNoBox = 0, kOpaque = 2, kClipped = 4, kRightToLeft = 0x80,
                kWithDy = 0x2000;
  // Two characters share a field, the first in the low byte. The ideograph is the bytes 0x93 and
  // 0xFA.
  constexpr int kAb = 'a' | 'b' << 8, kC = 'c', kIdeograph = 0xFA93;
  // Texts start at 20, so advances of 20 and 30 redden 20 to 70, five marks. Three bytes are
  // padded to two fields. Advances count per byte: the ideograph gets 20 + 20. With kWithDy each
  // advance is followed by one for y, and kClipped cuts the text at 40. An empty text still fills
  // its opaque box.
  struct Case {
    int charset;
    std::initializer_list<int64_t> record;
    const char* row;
  } cases[] = {// y, x, bytes, options, the text, advances
               {0, {10, 20, 2, kNoBox, kAb, 20, 30}, "..#####..."},
               {0, {10, 20, 3, kNoBox, kAb, kC, 20, 10, 10}, "..####...."},
               {0, {10, 20, 2, kRightToLeft, kAb, 20, 30}, "..#####..."},
               {0, {10, 20, 2, kWithDy, kAb, 20, 0, 10, 0}, "..###....."},
               {kShiftJis, {10, 20, 4, kNoBox, kIdeograph, kAb, 20, 20, 10, 10}, "..######.."},
               {0, {10, 20, 2, kClipped, 0, 0, 40, 100, kAb, 20, 30}, "..##......"},
               {0, {10, 20, 0, kOpaque, 50, 0, 80, 100}, ".....###.."}};
  for (const auto& [charset, record, row] : cases) {
    Wmf file;
    // The character set is the high byte of its field.
    file.Play(Type::kCreateFontIndirect, {-30, 0, 0, 0, 400, 0, charset << 8, 0, 0, 0x41, 0})
        .Select(2)
        .Play(Type::kSetTextColor, {0xFF, 0})
        .Play(Type::kSetBkColor, {0xFF, 0})
        .Play(Type::kExtTextOut, record);
    EXPECT_EQ(RedTenths(file, 20), row);
  }
}

TEST(WmfPlayer, FindsThePointBehindATextOfOddLength) {
  // One letter takes a whole field, so y = 10 and x = 50 follow the padding. The red box starts at
  // 50.
  const std::string row = RedTenths(Wmf()
                                        .Play(Type::kSetTextColor, {0xFF, 0})
                                        .Play(Type::kSetBkColor, {0xFF, 0})
                                        .Play(Type::kTextOut, {1, 'W', 10, 50}),
                                    15);
  EXPECT_EQ(row, ".....#....");
}

TEST(WmfPlayer, DrawsImagesByTheirRasterOperation) {
  constexpr uint32_t kSrcCopy = 0x00CC0020, kSrcAnd = 0x008800C6, kSrcPaint = 0x00EE0086,
                     kPatCopy = 0x00F00021, kBlackness = 0x42, kWhiteness = 0x00FF0062,
                     kKeep = 0x00AA0029;
  // Picture and brush are both blue. The image is one row of eight pixels, four white and four
  // black, drawn from 10 to 90, so its halves meet at 50.
  struct Case {
    uint32_t operation;
    uint32_t left, right;  // of an image that is white and black, on blue
  } cases[] = {{kSrcCopy, kWhite, kBlack},   {kSrcAnd, kBlue, kBlack},
               {kSrcPaint, kWhite, kBlue},   {kPatCopy, kBlue, kBlue},
               {kBlackness, kBlack, kBlack}, {kWhiteness, kWhite, kWhite},
               {kKeep, kBlue, kBlue}};
  for (const auto& [operation, left, right] : cases) {
    const int low = operation & 0xFFFF, high = operation >> 16;
    Wmf()
        .Brush(0xFF0000)
        .Select(2)
        .Fill(0, 0, 100, 100)
        .Play(Type::kStretchDib,
              {low, high, 0, 1, 8, 0, 0,  40,   80,   10, 10,                 // fields
               40,  0,    8, 0, 1, 0, 1,  1,    0,    0,  0,  0, 0, 0, 0, 0,  // header
               0,   0,    0, 0, 0, 0, -1, 0xFF, 0xF0, 0})
        .Expect({{20, 30, left}, {80, 30, right}, {5, 5, kBlue}});
  }
}

TEST(WmfPlayer, DrawsTwoColouredImagesInTheColoursOfTexts) {
  // The left four pixels are black in the image's palette and take the text colour, red; the white
  // ones take the background colour, blue. The last two records have no image but an unused field
  // before the size, and fill with the brush.
  Wmf()
      .Play(Type::kSetTextColor, {0xFF, 0})
      .Play(Type::kSetBkColor, {0, 0xFF})
      .Play(Type::kDibBitBlt,
            {0x20, 0xCC, 0, 0, 1,  8,    10, 10,                             // fields
             40,   0,    8, 0, 1,  0,    1,  1,  0,    0, 0, 0, 0, 0, 0, 0,  // header
             0,    0,    0, 0, -1, 0xFF, 0,  0,  0xF0, 0})
      .Play(Type::kDibBitBlt, {0x21, 0xF0, 0, 0, 0, 20, 20, 40, 40})
      .Play(Type::kDibStretchBlt, {0x21, 0xF0, 0, 0, 0, 0, 0, 20, 20, 70, 70})
      .Expect({{11, 10, kRed}, {16, 10, kBlue}, {50, 50, kBlack}, {80, 80, kBlack}});
}

TEST(WmfPlayer, MeasuresFilesWhoseHeaderTellsNoSize) {
  const auto bounds = [](const WmfFile& file) {
    return MetafileHeaderReader(file.GetBytes()).Bounds();
  };
  const Wmf plain(WmfFile::Plain());
  EXPECT_EQ(bounds(plain), (Rectangle{0, 0, 1280, 1024}));
  // The first window extent decides, without its sign and with height before width; the second is
  // ignored.
  EXPECT_EQ(bounds(Wmf(plain)
                       .Play(Type::kSetWindowExt, {100, -200})
                       .Play(Type::kSetWindowExt, {7, 7})
                       .Fill(0, 0, 300, 300)),
            (Rectangle{0, 0, 200, 100}));
  // Without a window the drawn area counts. The pixel at (39, 59) takes a full unit, which puts
  // the edges at 40 and 60.
  EXPECT_EQ(bounds(Wmf(plain).Fill(-10, 20, 30, 40).Play(Type::kSetPixel, {0, 0, 59, 39})),
            (Rectangle{-10, 20, 50, 40}));
  // In map mode 1 the window extent is no measure, and the rectangle decides.
  EXPECT_EQ(bounds(Wmf(plain)
                       .Play(Type::kSetMapMode, {1})
                       .Play(Type::kSetWindowExt, {1, 1})
                       .Fill(0, 0, 300, 200)),
            (Rectangle{0, 0, 300, 200}));
  // The upper half of a circle, whose arc ends in directions far away.
  EXPECT_EQ(bounds(Wmf(plain).Play(Type::kArc, {50, -900, 50, 900, 100, 100, 0, 0})),
            (Rectangle{0, 0, 100, 50}));
}

// The pictures show how an office program draws the files, which it made itself or another program.
TEST(WmfPlayer, DrawsWholePicturesAsOthersDo) {
  for (const std::string name : {"inkscape", "libreoffice"}) {
    // The path is relative, so the tests have to run from the directory that holds "tests".
    const std::string path = "tests/metafile/wmf/data/" + name;
    support::ExpectPicture(path + ".wmf", path + ".png");
    // Damaged files may fail with the library's own exceptions, but more than a quarter must still
    // draw.
    EXPECT_GT(support::CountPlayableDamaged(support::ReadFile(path + ".wmf"), 200), 50);
  }
}

// An EMF in two comments of a WMF.
struct EmbeddedEmf {
  // The defaults describe a sound file; each test case spoils one of them.
  int pieces = 2, type = 1, sizeLeftAtTheEnd = 0;
  bool isFirst = true;

  std::vector<uint8_t> GetBytes() const {
    support::EmfFile emf({50, 50});
    emf.Add(37, {0x80000004}).Add(43, {0, 0, 25, 50});  // its left half is black
    const std::vector<uint8_t> bytes = emf.GetBytes();
    // EMF sizes are multiples of four, so two equal pieces cover all bytes.
    const size_t length = bytes.size() / 2;
    WmfFile wmf = WmfFile::Placeable({100, 100});
    if (!isFirst) wmf.Add(0x103, {8});
    for (size_t start = 0; start < bytes.size(); start += length) {
      // Every piece tells how many bytes follow it, which has to be 0 for the last.
      const size_t left = start == length ? sizeLeftAtTheEnd : bytes.size() - start - length;
      std::vector<uint8_t> record;
      BinaryWriter writer(record);
      writer.WriteUInt16(15);
      // The 34 bytes are the fields between this length and the data: three of four bytes, one of
      // two, and five of four.
      writer.WriteUInt16(static_cast<uint32_t>(34 + length));
      for (const int field : {0x43464D57, type, 0x10000}) {
        writer.WriteUInt32(static_cast<uint32_t>(field));
      }
      writer.WriteUInt16(0);
      for (const size_t field :
           {size_t{0}, static_cast<size_t>(pieces), length, left, bytes.size()}) {
        writer.WriteUInt32(static_cast<uint32_t>(field));
      }
      writer.WriteBytes(std::span(bytes).subspan(start, length));
      wmf.AddBytes(0x626, record);
    }
    // A rectangle of the WMF itself, in the corner that the EMF leaves empty, shows which of the
    // two was played.
    return Wmf(wmf).Fill(90, 90, 100, 100).GetBytes();
  }
};

TEST(EmbeddedEmfExtractor, TakesAnEmfInPlaceOfTheRecordsWhereItIsWhole) {
  // The spoiled cases announce a third piece, have another type, claim a byte after the end, or
  // put a record before the first piece. For each the WMF's own records are played.
  const EmbeddedEmf cases[] = {
      {}, {.pieces = 3}, {.type = 2}, {.sizeLeftAtTheEnd = 1}, {.isFirst = false}};
  for (const EmbeddedEmf& file : cases) {
    // Tells the sound first case by its address, so the loop has to go by reference.
    const bool isWhole = &file == cases;
    const drawing::Bitmap picture = drawing::Bitmap::FromBytes(file.GetBytes());
    // The EMF is 50 wide and gets stretched over 100 pixels, so its black half reaches beyond
    // column 45.
    EXPECT_EQ(picture.GetPixel(45, 95), isWhole ? kBlack : kNothing);
    EXPECT_EQ(picture.GetPixel(95, 95), isWhole ? kNothing : kBlack);
  }
}

}  // namespace
}  // namespace korvo::metafile
