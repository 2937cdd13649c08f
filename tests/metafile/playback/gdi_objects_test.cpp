/*
 * Checks the objects that metafile records create: their handles, and the pens, fonts and
 * characters that come of them. The records are built in memory as runs of 32-bit fields, read
 * through a MetafileReader, and turned by ReadEmf or ReadEmfExt into objects whose CreatePen or
 * CreateFont gives what is drawn with. Handle tables and text decoders are tried directly, without
 * a record.
 */
#include "metafile/playback/gdi_objects.h"

#include <gtest/gtest.h>

#include "common/binary_writer.h"
#include "metafile/playback/device_context_state.h"

namespace korvo::metafile {
namespace {

using drawing::ArgbColor;

std::vector<uint8_t> Longs(std::initializer_list<int64_t> values) {
  std::vector<uint8_t> bytes;
  BinaryWriter writer(bytes);
  for (const int64_t value : values) writer.WriteUInt32(static_cast<uint32_t>(value));
  return bytes;
}

// The fields are the handle, the style, the width as a point whose y stays 0, and the colour.
std::shared_ptr<LogPenObject> EmfPen(uint32_t style, int width) {
  const auto bytes = Longs({1, style, width, 0, 0x0000FF});
  MetafileReader reader(bytes);
  return LogPenObject::ReadEmf(reader);
}

TEST(GdiObjectTable, GivesWmfObjectsTheLowestFreeHandle) {
  GdiObjectTable table = GdiObjectTable::ForWmf(2);
  const auto add = [&] {
    auto object = std::make_shared<PaletteObject>();
    table.Add(object);
    return object->handleIndex;
  };
  EXPECT_EQ(add(), 0u);
  EXPECT_EQ(add(), 1u);
  EXPECT_THROW(add(), InvalidOperationException);
  table.Delete(0);
  // Neither a second deletion nor one of a handle beyond the table may free anything more: one
  // slot is open afterwards, so the next object gets 0 and the one after it throws.
  table.Delete(0);
  table.Delete(7);
  EXPECT_EQ(add(), 0u);
  EXPECT_THROW(add(), InvalidOperationException);
}

TEST(GdiObjectTable, KeepsTheStockObjectsOfEmfFiles) {
  GdiObjectTable table = GdiObjectTable::ForEmf(FindInstalledFont);
  // Deleting a stock handle has no effect; the same handle is looked up again at the end.
  table.Delete(0x80000004);
  const GdiObjectKind kinds[] = {GdiObjectKind::kBrush, GdiObjectKind::kPen, GdiObjectKind::kFont,
                                 GdiObjectKind::kPalette, GdiObjectKind::kDcColor};
  // Each number is added to 0x80000000, which marks stock handles: 17 becomes 0x80000011 and has
  // to be a font.
  const uint32_t lastHandles[] = {5, 9, 17, 15, 19};
  for (size_t i = 0; i < std::size(kinds); ++i) {
    const auto object = table.Find(0x80000000 + lastHandles[i]);
    ASSERT_TRUE(object) << lastHandles[i];
    EXPECT_EQ(object->Kind(), kinds[i]) << lastHandles[i];
  }
  EXPECT_TRUE(table.Find(0x80000004));
  EXPECT_FALSE(table.Find(1));
}

TEST(LogPenObject, BecomesAPenOfItsStyle) {
  using drawing::PenLineCap;
  using drawing::PenLineJoin;
  // A style is a sum of digits. In 0x1101 the 1 is a dashed line, 0x100 a square cap and 0x1000 a
  // bevel join; 0x2202 is a dotted line with 0x200, a flat cap, and 0x2000, a miter join.
  struct Case {
    uint32_t style;
    PenLineCap cap;
    PenLineJoin join;
    std::vector<float> dashes;
  } cases[] = {{0, PenLineCap::kRound, PenLineJoin::kRound, {}},
               {0x1101, PenLineCap::kSquare, PenLineJoin::kBevel, {3, 1}},
               {0x2202, PenLineCap::kFlat, PenLineJoin::kMiter, {1, 1}}};
  for (const auto& [style, cap, join, dashes] : cases) {
    const scene::SharedPen pen = EmfPen(style, -3)->CreatePen(drawing::colors::kWhite);
    EXPECT_EQ(pen->startCap, cap);
    EXPECT_EQ(pen->lineJoin, join);
    EXPECT_EQ(pen->GetDashPattern(), dashes);
    EXPECT_EQ(pen->width, 1);
  }
  // Style 5 is the pen that draws nothing, which is told by a null pointer and not by an
  // exception.
  EXPECT_EQ(EmfPen(5, 1)->CreatePen({}), nullptr);
  EXPECT_THROW(EmfPen(0x300, 1)->CreatePen({}), InvalidOperationException);
  EXPECT_THROW(EmfPen(0x3000, 1)->CreatePen({}), InvalidOperationException);
}

TEST(LogPenObject, MeasuresItsOwnDashesInWidths) {
  // The pen is 2 wide and its two dash lengths, 6 and 2, are divided by that width, which gives 3
  // and 1.
  const auto bytes = Longs({1, 0, 0, 0, 0, 7, 2, 0, 0x0000FF, 0, 2, 6, 2});
  MetafileReader reader(bytes);
  const auto pen = LogPenObject::ReadEmfExt(reader)->CreatePen({});
  EXPECT_EQ(pen->GetDashPattern(), (std::vector<float>{3, 1}));
  // 0x40000000 lengths of four bytes make 2^32 bytes, which is 0 in 32 bits, so a size check in
  // that type would let the count through.
  const auto cutShort = Longs({1, 0, 0, 0, 0, 7, 2, 0, 0x0000FF, 0, 0x40000000, 6, 2});
  MetafileReader hostile(cutShort);
  EXPECT_THROW(LogPenObject::ReadEmfExt(hostile), IOException);
}

TEST(LogFontObject, TakesItsSizeFromLinesOrLetters) {
  // A negative height is the size of the letters, a positive one the height of a line, and 0
  // stands for a size of 12. A width of 30 stretches the average letter to 30.
  for (const auto& [height, wide] : {std::pair{-20, 0}, {20, 0}, {0, 0}, {-20, 30}}) {
    auto bytes = Longs({1, height, wide, 900, 0, 700, 0x01000000});
    // The name starts at byte 32: seven fields take 28 bytes, and four zero bytes follow.
    bytes.resize(32);
    for (const char c : std::string("DejaVu Sans")) {
      bytes.push_back(static_cast<uint8_t>(c));
      bytes.push_back(0);
    }
    MetafileReader reader(bytes);
    const auto object = LogFontObject::ReadEmf(reader, FindInstalledFont);
    const scene::SharedFont font = object->CreateFont();
    EXPECT_EQ(font->FamilyName(), u"DejaVu Sans");
    EXPECT_EQ(font->Style(), text::kBold);
    const float line = font->GetMeasurer().Ascent() + font->GetMeasurer().Descent();
    EXPECT_NEAR(height > 0 ? line : font->Size(), height == 0 ? 12 : 20, 0.01);
    const float average = font->FontUnitsToSize(font->Face().averageCharWidth);
    EXPECT_NEAR(object->GetWidthScale(*font) * average, wide == 0 ? average : 30, 0.01);
  }
}

TEST(LogFontObject, AsksForWhatTheOldBitmapFontsAreCalledToday) {
  static Text asked;
  const auto ask = [](TextView name, int style) {
    asked = name;
    return FindInstalledFont(name, style);
  };
  EXPECT_EQ(LogFontObject(ask, u"Tms Rmn").CreateFont()->FamilyName(), u"Liberation Serif");
  EXPECT_EQ(asked, u"Times New Roman");
}

TEST(TextDecoder, ReadsBytesByTheirCharacterSet) {
  struct Case {
    int charset;
    std::vector<uint8_t> bytes;
    Text text;
  } cases[] = {{2, {0x41, 0xB7}, u"\uF041\uF0B7"},
               {204, {0xC0, 0xE1}, u"\u0410\u0431"},
               {134, {0xC4, 0xE3, 'a'}, u"\u4F60a"},
               {134, {0xC4}, u"\u00C4"},
               {130, {0xE9}, u"\u00E9"},
               {99, {0xE9}, u"\u00E9"}};
  for (const auto& [charset, bytes, text] : cases) {
    EXPECT_EQ(TextDecoder(charset).Decode(bytes), text) << charset;
  }
  EXPECT_EQ(TextDecoder(134).ByteCount(U'\u4F60'), 2);
  EXPECT_EQ(TextDecoder(134).ByteCount(U'a'), 1);
  EXPECT_EQ(TextDecoder(2).ByteCount(0xF041), 1);
}

}  // namespace
}  // namespace korvo::metafile
