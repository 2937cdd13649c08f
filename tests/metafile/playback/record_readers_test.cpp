/*
 * Checks how the fields of single records are read, by MetafileReader for EMF and by
 * WmfRecordReader for WMF. Shorts and Longs lay numbers out with the low byte first, and a reader
 * then takes them from the front. Counts that the record cannot hold have to end in an
 * IOException.
 */
#include <gtest/gtest.h>

#include "metafile/playback/metafile_reader.h"
#include "metafile/playback/wmf_record_reader.h"

namespace korvo::metafile {
namespace {

std::vector<uint8_t> Shorts(std::initializer_list<int> values) {
  std::vector<uint8_t> bytes;
  for (const int value : values) {
    bytes.push_back(static_cast<uint8_t>(value));
    bytes.push_back(static_cast<uint8_t>(value >> 8));
  }
  return bytes;
}

std::vector<uint8_t> Longs(std::initializer_list<uint32_t> values) {
  std::vector<uint8_t> bytes;
  for (const uint32_t value : values) {
    for (int shift = 0; shift < 32; shift += 8)
      bytes.push_back(static_cast<uint8_t>(value >> shift));
  }
  return bytes;
}

TEST(MetafileReader, ReadsRectanglesWhicheverCornerComesFirst) {
  // The third rectangle runs from the lowest to the highest 32-bit number; its corners are held to
  // -1e9 and 1e9, which makes it 2e9 wide.
  const auto bytes = Longs({10, 20, 4, 8, 4, 8, 10, 20, 0x80000000, 0, 0x7FFFFFFF, 0});
  MetafileReader reader(bytes);
  EXPECT_EQ(reader.ReadRectL(), (RectangleF{4, 8, 6, 12}));
  EXPECT_EQ(reader.ReadRectL(), (RectangleF{4, 8, 6, 12}));
  EXPECT_EQ(reader.ReadRectL(), (RectangleF{-1e9f, 0, 2e9f, 0}));
}

TEST(MetafileReader, ReadsColoursInBothOrders) {
  // The same bytes are kept as they are in the first order. In the second, red is the lowest byte,
  // 0x10, and the top byte gives way to full opacity.
  const auto bytes = Longs({0x40302010, 0x40302010});
  MetafileReader reader(bytes);
  EXPECT_EQ(reader.ReadArgbColor(), drawing::ArgbColor(0x40302010));
  EXPECT_EQ(reader.ReadRgbColor(), drawing::ArgbColor(0xFF102030));
}

TEST(MetafileReader, EndsTextsWithTheRecord) {
  const auto bytes = Shorts({'A', 0, 0xD83D, 0xDE00, 0xDC00, 'B'});
  // Eleven bytes leave half of the B. That half and the surrogate without a partner each become
  // U+FFFD, while the pair before them stays one character.
  const auto cutShort = std::span(bytes).first(11);
  MetafileReader reader(cutShort);
  EXPECT_EQ(reader.ReadUnicodeString(1'000'000'000'000), Text(u"A\0\U0001F600\uFFFD\uFFFD", 6));
  reader.SetPosition(0);
  EXPECT_THROW(reader.ReadUnicodeString(-1), IOException);
}

TEST(MetafileReader, RefusesCountsBeyondTheRecordBeforeAllocating) {
  // Counts of 0x7FFFFFFF and 0xFFFFFFFF overrun the record with their own table. With 3 the table
  // fits, but its second polygon asks for 0x10000000 points.
  for (const uint32_t polygons : {0x7FFFFFFFu, 0xFFFFFFFFu, 3u}) {
    const auto bytes = Longs({polygons, 0, 1, 0x10000000, 0, 0});
    EXPECT_THROW(MetafileReader(bytes).ReadPolyPointLArrays(), IOException) << polygons;
    EXPECT_THROW(MetafileReader(bytes).ReadPolyPointSArrays(), IOException) << polygons;
  }
  EXPECT_THROW(MetafileReader(Longs({1, 2, 3})).ReadPointLArray(2), IOException);
  const auto negative = Longs({1, 0, 0xFFFFFFFF, 0, 0});
  EXPECT_THROW(MetafileReader(negative).ReadPolyPointLArrays(), IOException);
}

TEST(MetafileReader, RefusesNumbersThatAreNotFinite) {
  for (const uint32_t number : {0x7FC00000u, 0x7F800000u, 0xFF800000u}) {
    // The sixth number is the last of a transform and also the y of a third point, so both calls
    // must read as far as the bad one.
    const auto bytes = Longs({0, 0, 0, 0, 0, number});
    EXPECT_THROW(MetafileReader(bytes).ReadXForm(), IOException);
    EXPECT_THROW(MetafileReader(bytes).ReadPointFArray(3), IOException);
  }
}

TEST(WmfRecordReader, ReadsParametersInReverse) {
  // ReadRect16 takes bottom, right, top and left: 5 to 30 across and 10 to 20 down. ReadRectLTRB
  // takes the same numbers forwards and keeps negative sizes. ReadBlitRect starts with height and
  // width.
  const auto bytes = Shorts({20, 30, 10, 5});
  EXPECT_EQ(WmfRecordReader(bytes).ReadRect16(), (RectangleF{5, 10, 25, 10}));
  EXPECT_EQ(WmfRecordReader(bytes).ReadRectLTRB(), (RectangleF{20, 30, -10, -25}));
  EXPECT_EQ(WmfRecordReader(bytes).ReadBlitRect(), (RectangleF{5, 10, 30, 20}));
  EXPECT_EQ(WmfRecordReader(bytes).ReadPoint16(), (PointF{30, 20}));
  EXPECT_EQ(WmfRecordReader(bytes).ReadPoints16(2)[1], (PointF{10, 5}));
}

TEST(WmfRecordReader, ReadsPolygonsWithinTheirRecord) {
  // Two polygons of 1 and 2 points: the counts come first, then all the points, each with x before
  // y.
  const auto polygons = WmfRecordReader(Shorts({2, 1, 2, 1, -1, 3, 4, 5, 6})).ReadPolyPolygon();
  EXPECT_EQ(polygons, (std::vector<std::vector<PointF>>{{{1, -1}}, {{3, 4}, {5, 6}}}));
  EXPECT_THROW(WmfRecordReader(Shorts({1, -1, 0, 0})).ReadPolyPolygon(), IOException);
  EXPECT_THROW(WmfRecordReader(Shorts({-1, 0, 0})).ReadPolyPolygon(), IOException);
}

TEST(ScaleFactors, ScaleEachSide) {
  EXPECT_EQ(MetafileReader(Longs({2, 1, 3, 1})).ReadScaleFactors().Apply({10, 10}),
            (SizeF{20, 30}));
  // WMF puts y first and the denominator before the numerator: 100 * 3 / 4 = 75 and 50 * 1 / 2 =
  // 25.
  const ScaleFactors factors = WmfRecordReader(Shorts({2, 1, 4, 3})).ReadScaleFactors();
  EXPECT_EQ(factors.Apply({100, 50}), (SizeF{75, 25}));
  EXPECT_THROW((ScaleFactors{1, 1, 0, 1}).Apply({1, 1}), InvalidOperationException);
}

}  // namespace
}  // namespace korvo::metafile
