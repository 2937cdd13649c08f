/*
 * Reads the tables of two installed TrueType fonts and compares them with FreeType: glyph names,
 * kerning pairs and glyph offsets. FreeType opens the same file by itself, so the two readings are
 * independent. The font paths are fixed, and a font missing there fails the test.
 */
#include "extras/text/more_sfnt_tables.h"

#include <ft2build.h>
#include <gtest/gtest.h>

#include "common/stream.h"
#include "text/sfnt_font_parser.h"

#include FT_FREETYPE_H

namespace korvo::text {
namespace {

TEST(MoreSfntTables, AgreeWithFreeType) {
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
    const auto post = PostTableWithNames::Read(BigEndianBinaryReader(postBytes));
    ASSERT_EQ(post.nameIndexes.size(), static_cast<size_t>(judge->num_glyphs));
    for (FT_UInt glyph = 0; glyph < post.nameIndexes.size(); ++glyph) {
      const int index = post.nameIndexes[glyph];
      // Indexes below 258 stand for the standard names, which customNames does not hold. Index 260
      // is therefore customNames[2].
      if (index < 258) continue;
      char name[100];
      FT_Get_Glyph_Name(judge, glyph, name, sizeof name);
      ASSERT_EQ(post.customNames.at(static_cast<size_t>(index - 258)), name);
    }

    const auto kernBytes = directory.ReadTableBytes("kern");
    const KernTable kern = KernTable::Read(BigEndianBinaryReader(kernBytes));
    int pairs = 0;
    // The range also takes in the six signs between Z and a, 58 characters in all.
    for (FT_ULong left = 'A'; left <= 'z'; ++left) {
      for (FT_ULong right = 'A'; right <= 'z'; ++right) {
        const FT_UInt a = FT_Get_Char_Index(judge, left), b = FT_Get_Char_Index(judge, right);
        FT_Vector kerning;
        // Unscaled kerning comes in font units, the same as the values in the table.
        FT_Get_Kerning(judge, a, b, FT_KERNING_UNSCALED, &kerning);
        ASSERT_EQ(kern.GetKerning(static_cast<uint16_t>(a), static_cast<uint16_t>(b)), kerning.x);
        pairs += kerning.x != 0;
      }
    }
    // Makes sure that the comparison met real kerning, not only zeros on both sides.
    EXPECT_GT(pairs, 50);

    const auto headBytes = directory.ReadTableBytes("head");
    const auto locaBytes = directory.ReadTableBytes("loca");
    const HeadTable head = HeadTable::Read(BigEndianBinaryReader(headBytes));
    // The head table has to be read first, because it tells whether the offsets are stored in the
    // short form.
    const LocaTable loca =
        LocaTable::Read(BigEndianBinaryReader(locaBytes), head.indexToLocFormat == 0);
    // The additional offset marks the end of the last glyph. It should equal the size of the glyf
    // table, give or take a few bytes of padding.
    EXPECT_EQ(loca.offsets.size(), static_cast<size_t>(judge->num_glyphs) + 1);
    EXPECT_NEAR(loca.offsets.back(), directory.ReadTableBytes("glyf").size(), 4);
    FT_Done_Face(judge);
  }
  FT_Done_FreeType(library);
}

}  // namespace
}  // namespace korvo::text
