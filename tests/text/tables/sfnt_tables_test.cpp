#include "text/tables/sfnt_tables.h"

#include <ft2build.h>
#include <gtest/gtest.h>

#include <initializer_list>

#include "common/errors.h"
#include "text/sfnt_font_parser.h"
#include "text/tables/cmap_table.h"

#include FT_FREETYPE_H

namespace korvo::text {
namespace {

std::vector<uint8_t> Words(std::initializer_list<int> words) {
  std::vector<uint8_t> bytes;
  for (const int word : words) {
    bytes.push_back(static_cast<uint8_t>(word >> 8));
    bytes.push_back(static_cast<uint8_t>(word));
  }
  return bytes;
}

// The tables that only some users of a font read, judged by FreeType.
TEST(SfntTables, AgreeWithFreeType) {
  FT_Library library = nullptr;
  ASSERT_EQ(FT_Init_FreeType(&library), 0);
  for (const std::string path :
       {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
        "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf"}) {
    FT_Face judge = nullptr;
    ASSERT_EQ(FT_New_Face(library, path.c_str(), 0, &judge), 0);
    FileStream stream(path, FileAccess::Read);
    SfntTableDirectory directory(stream);
    directory.SelectFace(0);

    const auto postBytes = directory.ReadTableBytes("post");
    const PostTable post = PostTable::Read(BigEndianBinaryReader(postBytes));
    ASSERT_EQ(post.nameIndexes.size(), static_cast<size_t>(judge->num_glyphs));
    for (FT_UInt glyph = 0; glyph < post.nameIndexes.size(); ++glyph) {
      const int index = post.nameIndexes[glyph];
      if (index < 258) continue;
      char name[100];
      FT_Get_Glyph_Name(judge, glyph, name, sizeof name);
      ASSERT_EQ(post.customNames.at(static_cast<size_t>(index - 258)), name);
    }

    const auto kernBytes = directory.ReadTableBytes("kern");
    const KernTable kern = KernTable::Read(BigEndianBinaryReader(kernBytes));
    int pairs = 0;
    for (FT_ULong left = 'A'; left <= 'z'; ++left) {
      for (FT_ULong right = 'A'; right <= 'z'; ++right) {
        const FT_UInt a = FT_Get_Char_Index(judge, left), b = FT_Get_Char_Index(judge, right);
        FT_Vector kerning;
        FT_Get_Kerning(judge, a, b, FT_KERNING_UNSCALED, &kerning);
        ASSERT_EQ(kern.GetKerning(static_cast<uint16_t>(a), static_cast<uint16_t>(b)), kerning.x);
        pairs += kerning.x != 0;
      }
    }
    EXPECT_GT(pairs, 50);

    const auto headBytes = directory.ReadTableBytes("head");
    const auto locaBytes = directory.ReadTableBytes("loca");
    const HeadTable head = HeadTable::Read(BigEndianBinaryReader(headBytes));
    const LocaTable loca =
        LocaTable::Read(BigEndianBinaryReader(locaBytes), head.indexToLocFormat == 0);
    EXPECT_EQ(loca.offsets.size(), static_cast<size_t>(judge->num_glyphs) + 1);
    EXPECT_NEAR(loca.offsets.back(), directory.ReadTableBytes("glyf").size(), 4);
    FT_Done_Face(judge);
  }
  FT_Done_FreeType(library);
}

// A cmap table with one subtable for Windows.
std::vector<uint8_t> Cmap(int encoding, const std::vector<uint8_t>& subtable) {
  std::vector<uint8_t> table = Words({0, 1, 3, encoding, 0, 12});
  table.insert(table.end(), subtable.begin(), subtable.end());
  return table;
}

std::vector<std::pair<int, int>> Codes(const std::vector<uint8_t>& table) {
  std::vector<std::pair<int, int>> codes;
  for (const MappedCode& mapped : CmapTable::Read(BigEndianBinaryReader(table)).codes) {
    codes.emplace_back(mapped.code, mapped.glyph);
  }
  return codes;
}

TEST(SfntTables, Format4MapsCodesByRangeAndByList) {
  const auto table = [](int thirdRangeOffset) {
    return Cmap(1, Words({4,    52,     0,    8,      0, 0,    0,  // header
                          0x43, 0x51,   0x61, 0xFFFF, 0, 0x41, 0x50,
                          0x60, 0xFFFF,  // ends, starts
                          1,    2,      0,    1,      0, 6,    thirdRangeOffset,
                          0,           // deltas, offsets
                          7,    0}));  // glyphs
  };
  EXPECT_EQ(Codes(table(0xFFFF)), (std::vector<std::pair<int, int>>{{0x41, 0x42},
                                                                    {0x42, 0x43},
                                                                    {0x43, 0x44},
                                                                    {0x50, 9},
                                                                    {0x51, 0},
                                                                    {0x60, 0},
                                                                    {0x61, 0},
                                                                    {0xFFFF, 0}}));
  EXPECT_THROW(Codes(table(2)), IndexOutOfRangeException);    // before the list
  EXPECT_THROW(Codes(table(100)), IndexOutOfRangeException);  // behind it
}

TEST(SfntTables, Format12GroupsMustBeSound) {
  const auto table = [](int groups, int first, int last) {
    return Cmap(10, Words({12, 0, 0, 28, 0, 0, 0, groups, 1, first, 1, last, 0, 5}));
  };
  EXPECT_EQ(Codes(table(1, 0xF600, 0xF601)),
            (std::vector<std::pair<int, int>>{{0xFFFF, 0}, {0x1F600, 5}, {0x1F601, 6}}));
  EXPECT_THROW(Codes(table(1, 2, 1)), InvalidOperationException);
  EXPECT_THROW(Codes(table(2, 1, 2)), InvalidOperationException);
}

TEST(SfntTables, UnicodeRangesFollowTheBlocks) {
  const struct {
    char32_t codePoint;
    int bit;
  } cases[] = {{0x41, 0},    {0x04FF, 9},    {0x0800, -1},  {0x4E00, 59},
               {0xD800, 57}, {0x1F010, 122}, {0xE01EF, 91}, {0x10FFFF, -1}};
  for (const auto& c : cases)
    EXPECT_EQ(UnicodeRange::BitOf(c.codePoint), c.bit) << uint32_t{c.codePoint};
  EXPECT_TRUE((UnicodeRange{{0, 1u << 27, 0, 0}}).Contains(0x4E00));
  EXPECT_FALSE((UnicodeRange{{0, 1u << 27, 0, 0}}).Contains('A'));
}

}  // namespace
}  // namespace korvo::text
