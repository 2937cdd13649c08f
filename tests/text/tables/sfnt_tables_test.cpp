/*
 * Feeds hand-built tables to the font readers and compares what they make of them. Words turns
 * numbers into bytes, Cmap sets the table's header before a subtable, and Codes reads the whole
 * back as pairs. Sound tables must give exact pairs and broken ones must throw; the last test
 * looks up Unicode range bits without a table.
 */
#include "text/tables/sfnt_tables.h"

#include <gtest/gtest.h>

#include <initializer_list>

#include "common/errors.h"
#include "text/sfnt_font_parser.h"
#include "text/tables/cmap_table.h"

namespace korvo::text {
namespace {

std::vector<uint8_t> Words(std::initializer_list<int> words) {
  std::vector<uint8_t> bytes;
  for (const int word : words) {
    // High byte first, as fonts store it; anything above 16 bits is lost, so a longer number takes
    // two words.
    bytes.push_back(static_cast<uint8_t>(word >> 8));
    bytes.push_back(static_cast<uint8_t>(word));
  }
  return bytes;
}

// A cmap table with one subtable for Windows.
std::vector<uint8_t> Cmap(int encoding, const std::vector<uint8_t>& subtable) {
  // The offset 12 is the length of these six words, behind which the subtable begins.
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
  // Range two has offset 6: three words on from its own slot stands glyph 7, and its delta 2 makes
  // that 9. The listed 0 stays 0 without the delta. An offset of 0xFFFF maps its range to 0, and
  // 0xFFFF plus delta 1 wraps round to 0.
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
  // Here the group ends before it starts, and the next table announces two groups but has room for
  // one.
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
  // Bit 59 is bit 27 of the second word, as 59 = 32 + 27.
  EXPECT_TRUE((UnicodeRange{{0, 1u << 27, 0, 0}}).Contains(0x4E00));
  EXPECT_FALSE((UnicodeRange{{0, 1u << 27, 0, 0}}).Contains('A'));
}

}  // namespace
}  // namespace korvo::text
