/*
 * Reads the CFF tables of installed fonts, cuts them down to some glyphs, writes them back and
 * lets FreeType compare the outlines before and after. Other tests feed in damaged tables, which
 * may be refused only with the library's own exceptions, and check the byte forms of numbers in a
 * dictionary. Tests that need a font's CFF table pass over fonts that are not installed.
 */
#include "extras/text/cff_font.h"

#include <ft2build.h>
#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"
#include "extras/text/face_tables.h"
#include "text/font_family_registry.h"
#include "text/sfnt_font_parser.h"
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace korvo::text {
namespace {

// The CFF table of an installed font; empty where it is not installed.
std::vector<uint8_t> CffTable(TextView family) {
  FontFamilyRegistry registry;
  const auto face = registry.GetFamily(family, kRegular);
  // The registry can answer with another family, so the name is compared as well.
  if (!face || face->familyName != family || !face->hasCffOutlines) return {};
  const auto stream = face->fontFile->OpenRead();
  SfntTableDirectory directory(*stream);
  directory.SelectFace(face->faceIndex);
  return directory.ReadTableBytes("CFF ");
}

// Opens a bare CFF table as a font.
class FreeTypeFace {
 public:
  // FreeType reads the table in place and does not copy it, so the vector has to outlive this
  // object. If opening fails, face_ stays null.
  explicit FreeTypeFace(const std::vector<uint8_t>& table) {
    FT_Init_FreeType(&library_);
    FT_New_Memory_Face(library_, table.data(), static_cast<FT_Long>(table.size()), 0, &face_);
  }
  // Closing the library also releases the face opened from it.
  ~FreeTypeFace() { FT_Done_FreeType(library_); }

  bool IsOpen() const { return face_ != nullptr; }
  // Its points, and its advance behind them.
  std::vector<long> Glyph(int glyph) {
    // Unscaled loading gives whole font units without hinting, so outlines can be compared
    // exactly.
    if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_SCALE) != 0) return {-1};
    std::vector<long> values;
    const FT_Outline& outline = face_->glyph->outline;
    for (int i = 0; i < outline.n_points; ++i) {
      values.push_back(outline.points[i].x);
      values.push_back(outline.points[i].y);
    }
    values.push_back(face_->glyph->advance.x);
    return values;
  }

 private:
  FT_Library library_ = nullptr;
  FT_Face face_ = nullptr;
};

// One font that names its glyphs and one that numbers them.
constexpr TextView kFamilies[] = {u"Nimbus Sans", u"Noto Sans CJK JP"};

TEST(CffFont, KeepsTheOutlinesOfASubset) {
  for (const TextView family : kFamilies) {
    const std::vector<uint8_t> table = CffTable(family);
    if (table.empty()) continue;
    const auto font = CffFont::Read(table);
    const int count = font->GlyphCount();
    std::vector<int> kept;
    // Takes about a hundred glyphs at most: 1000 glyphs give a step of 11 and 91 kept ones,
    // starting with glyph 0.
    for (int glyph = 0; glyph < count; glyph += 1 + count / 100) kept.push_back(glyph);
    // The glyphs keep their numbers, which is why both faces are asked for the same number below.
    // The others lose only their outlines.
    font->SubsetCharStrings(kept);
    const std::vector<uint8_t> subset = font->ToBytes();
    EXPECT_LT(subset.size(), table.size() / 2);

    FreeTypeFace before(table), after(subset);
    ASSERT_TRUE(after.IsOpen()) << ToUtf8(family);
    for (const int glyph : kept) EXPECT_EQ(after.Glyph(glyph), before.Glyph(glyph)) << glyph;
    EXPECT_EQ(after.Glyph(kept[1] + 1).size(), 1U);  // emptied
    // What was written reads back the same.
    EXPECT_EQ(CffFont::Read(subset)->ToBytes(), subset);
  }
}

TEST(CffFont, BelongsToItsFace) {
  FontFamilyRegistry registry;
  EXPECT_EQ(ReadCffFont(*registry.GetFamily(u"DejaVu Sans", kRegular)), nullptr);
  const auto face = registry.GetFamily(u"Noto Sans CJK JP", kRegular);
  if (!face->hasCffOutlines) GTEST_SKIP();
  const auto font = ReadCffFont(*face);
  EXPECT_TRUE(font->IsCid());
  EXPECT_EQ(font->GlyphCount(), face->glyphMap->GlyphCount());
  EXPECT_EQ(font->Charset().size(), static_cast<size_t>(font->GlyphCount()));
}

TEST(CffFont, RefusesDamage) {
  std::vector<uint8_t> table = CffTable(kFamilies[0]);
  if (table.empty()) GTEST_SKIP();
  // The fixed seed repeats the same damage on every run.
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    std::vector<uint8_t> damaged = table;
    // Odd rounds damage only the first 600 bytes, where the structures that lead to the rest are;
    // even rounds hit any place.
    for (int k = 0; k < 4; ++k) damaged[random() % (i % 2 ? 600 : damaged.size())] = random();
    if (i % 5 == 0) damaged.resize(random() % damaged.size());
    try {
      const auto font = CffFont::Read(damaged);
      font->SubsetCharStrings(std::vector<int>{0, 3});
      font->ToBytes();
    } catch (const Exception&) {
    }
  }
}

TEST(CffDict, EncodesNumbersInTheirShortestForm) {
  // The cases sit at the borders between forms: 1131 still fits two bytes, 1132 needs three, and
  // 40000 exceeds a signed 16-bit number and needs five. Fractions are written as decimal digits,
  // two to a byte.
  const struct {
    CffOperand value;
    std::vector<uint8_t> bytes;
  } cases[] = {{0, {139}},
               {1131, {0xFA, 0xFF}},
               {-1131, {0xFE, 0xFF}},
               {1132, {0x1C, 0x04, 0x6C}},
               {40000, {0x1D, 0x00, 0x00, 0x9C, 0x40}},
               {0.5, {0x1E, 0x0A, 0x5F}},
               {-2.25, {0x1E, 0xE2, 0xA2, 0x5F}},
               {1e-20, {0x1E, 0x1C, 0x20, 0xFF}}};
  for (const auto& c : cases) {
    CffDict dict;
    dict.Set(0, {c.value});
    std::vector<uint8_t> bytes = c.bytes;
    // Operands come before their operator, so the bytes end with operator 0.
    bytes.push_back(0);
    EXPECT_EQ(CffDictCodec::Encode(dict), bytes);
    EXPECT_EQ(CffDictCodec::Parse(bytes).Operators().at(0)[0], c.value);
  }
  // Operator 0 appears twice here, and a second entry is refused.
  EXPECT_THROW(CffDictCodec::Parse(std::vector<uint8_t>{139, 0, 139, 0}),
               InvalidOperationException);
  // 29 announces a number of four bytes, but only two follow.
  EXPECT_THROW(CffDictCodec::Parse(std::vector<uint8_t>{29, 0, 0}), InvalidOperationException);
}

}  // namespace
}  // namespace korvo::text
