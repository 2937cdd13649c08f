/*
 * Writes reduced fonts and has FreeType and fontconfig judge them against the originals. A
 * subsetter first receives the default glyph and the wanted characters, handing out a glyph number
 * for each, and then writes the font to a stream. TrueType glyphs are numbered anew, while the CFF
 * font keeps its numbers and empties what nobody asked for. The full variant takes a single face
 * out of a collection. The last tests cover checksums, repeated tables and the size limits of
 * character maps.
 */
#include "extras/text/font_subsetter.h"

#include <ft2build.h>
#include <gtest/gtest.h>

#include <cstdio>

// Behind the others: it declares a type that they define.
#include <fontconfig/fontconfig.h>

#include "common/errors.h"
#include "common/stream_bytes.h"
#include "extras/text/sfnt_writer.h"
#include "extras/text/table_subsets.h"
#include "text/font_family_registry.h"
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace korvo::text {
namespace {

using Bytes = std::vector<uint8_t>;

// A font as FreeType and fontconfig see it.
class Judge {
 public:
  // FreeType reads the font in place, so the bytes are kept in font_, and face_ points into them.
  explicit Judge(Bytes font, int index = 0) : font_(std::move(font)) {
    FT_Init_FreeType(&library_);
    FT_New_Memory_Face(library_, font_.data(), static_cast<FT_Long>(font_.size()), index, &face_);
  }
  ~Judge() { FT_Done_FreeType(library_); }

  bool IsOpen() const { return face_ != nullptr; }
  int GlyphCount() const { return static_cast<int>(face_->num_glyphs); }
  // FreeType answers 0 for a character the font does not map, which matches the default glyph.
  int GlyphOf(char32_t code) { return static_cast<int>(FT_Get_Char_Index(face_, code)); }
  std::string NameOf(int glyph) {
    char name[64] = "";
    FT_Get_Glyph_Name(face_, glyph, name, sizeof name);
    return name;
  }
  // Its points, and its advance behind them.
  std::vector<long> Outline(int glyph) {
    if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_SCALE) != 0) return {-1};
    std::vector<long> values;
    const FT_Outline& outline = face_->glyph->outline;
    for (int i = 0; i < outline.n_points; ++i) {
      values.insert(values.end(), {outline.points[i].x, outline.points[i].y});
    }
    values.push_back(face_->glyph->advance.x);
    return values;
  }

 private:
  Bytes font_;
  FT_Library library_ = nullptr;
  FT_Face face_ = nullptr;
};

// As fc-scan tells it, which reads files alone.
std::string FamilyName(const Bytes& font) {
  const std::string path = testing::TempDir() + "korvo-subset.font";
  // The temporary stream ends with this statement, so the file is complete before fontconfig opens
  // it by its path.
  FileStream(path).Write(font);
  int count = 0;
  FcPattern* pattern =
      FcFreeTypeQuery(reinterpret_cast<const FcChar8*>(path.c_str()), 0, nullptr, &count);
  FcChar8* family = nullptr;
  if (pattern) FcPatternGetString(pattern, FC_FAMILY, 0, &family);
  // The string belongs to the pattern, so it must be copied before the pattern is destroyed.
  const std::string name = family ? reinterpret_cast<const char*>(family) : "";
  if (pattern) FcPatternDestroy(pattern);
  std::remove(path.c_str());
  return name;
}

std::shared_ptr<const FontFace> FaceOf(TextView family) {
  return FontFamilyRegistry().GetFamily(family, kRegular);
}

Bytes Written(const FontSubsetter& subsetter) {
  MemoryStream stream;
  subsetter.WriteTo(stream);
  return StreamBytes::ReadAll(stream);
}

Judge Original(const FontFace& face) {
  // The result is built directly in the caller's variable. A copied Judge would share the library
  // and release it twice.
  return Judge(StreamBytes::ReadAll(*face.fontFile->OpenRead()), face.faceIndex);
}

// Accented letters are composed of others; the last character is in no font.
constexpr char32_t kText[] = U"B\u00C4A\u1EA4g \u01C4B\U0010FFFD";

TEST(FontSubsetter, WritesTrueTypeFontsOfSomeGlyphs) {
  for (const TextView family : {u"DejaVu Sans", u"Liberation Serif"}) {
    const auto face = FaceOf(family);
    TrueTypeFontSubsetter subsetter(face);
    subsetter.AddDefaultGlyph();
    std::map<char32_t, int> glyphs;
    // The view leaves out the terminating zero of the array, which would otherwise be mapped as a
    // character.
    for (const char32_t c : std::u32string_view(kText)) glyphs[c] = subsetter.MapCodePoint(c);
    // Numbers follow the order of first use: the default glyph is 0, B is 1, the accented A is 2
    // and the plain A is 3. B comes twice and its later result overwrites the earlier one, so 1
    // also shows that numbers are reused.
    EXPECT_EQ(glyphs[U'B'], 1);
    EXPECT_EQ(glyphs[U'A'], 3);
    EXPECT_EQ(glyphs[U'\U0010FFFD'], 0);
    EXPECT_EQ(subsetter.GetGlyphOutlines().at(1).figures.size(), 3U);  // the B has two holes

    // One subsetter writes both variants, so writing the first must leave its glyph numbers as
    // they were.
    for (const bool forDocuments : {false, true}) {
      subsetter.forDocuments = forDocuments;
      const Bytes font = Written(subsetter);
      Judge subset(font), original = Original(*face);
      ASSERT_TRUE(subset.IsOpen());
      EXPECT_EQ(FamilyName(font), ToUtf8(family));
      // The text asks for at most eight glyphs with the default one; the rest is room for the
      // parts of accented letters.
      EXPECT_LT(subset.GlyphCount(), 20);
      for (const auto& [code, glyph] : glyphs) {
        EXPECT_EQ(subset.GlyphOf(code), glyph);
        const int before = original.GlyphOf(code);
        // FreeType assembles composed letters while loading, so equal outlines also show that
        // references to their parts were renumbered correctly.
        EXPECT_EQ(subset.Outline(glyph), original.Outline(before)) << std::hex << uint32_t{code};
        EXPECT_EQ(subset.NameOf(glyph), original.NameOf(before));
      }
    }
  }
}

TEST(FontSubsetter, WritesPostScriptFontsOfSomeGlyphs) {
  const auto face = FaceOf(u"Noto Sans CJK JP");
  CffFontSubsetter subsetter(face);
  subsetter.AddDefaultGlyph();
  const int glyph = subsetter.MapCodePoint(U'\u65E5');
  const Bytes font = Written(subsetter);
  Judge subset(font), original = Original(*face);
  ASSERT_TRUE(subset.IsOpen());
  EXPECT_EQ(FamilyName(font), "Noto Sans CJK JP");
  EXPECT_EQ(subset.GlyphOf(U'\u65E5'), glyph);
  // The same number is used on both sides because this subsetter does not renumber.
  EXPECT_EQ(subset.Outline(glyph), original.Outline(glyph));
  // More than 20 values mean at least ten points and the advance, so two empty outlines cannot
  // pass as equal.
  EXPECT_GT(subset.Outline(glyph).size(), 20U);
  EXPECT_EQ(subset.Outline(original.GlyphOf(U'\u672C')).size(), 1U);  // nobody asked for it
}

TEST(FontSubsetter, TakesAFaceOutOfItsCollection) {
  const auto face = FaceOf(u"Noto Sans CJK JP");
  ASSERT_TRUE(face->fromCollection);
  Judge whole(Written(FullFontSubsetter(face))), original = Original(*face);
  ASSERT_TRUE(whole.IsOpen());
  EXPECT_EQ(whole.GlyphCount(), original.GlyphCount());
  EXPECT_EQ(whole.Outline(1000), original.Outline(1000));

  const auto single = FaceOf(u"DejaVu Sans");
  // A font that is not in a collection is passed on byte for byte.
  EXPECT_EQ(Written(FullFontSubsetter(single)),
            StreamBytes::ReadAll(*single->fontFile->OpenRead()));
}

TEST(SfntWriter, SumsTablesAndKeepsThemApart) {
  // The last word is filled up with zeros: 0x01020304 + 0x05000000.
  EXPECT_EQ(SfntWriter::ComputeChecksum(Bytes{1, 2, 3, 4, 5}), 0x06020304U);
  SfntWriter writer;
  writer.AddTable("cmap", {1});
  EXPECT_THROW(writer.AddTable("cmap", {2}), ArgumentException);
}

TEST(TableSubsets, RefuseMapsThatAreTooLong) {
  std::map<char32_t, int> codes;
  for (char32_t code = 0; code < 9000; ++code) codes[code] = 1;
  // Each code takes a segment of 8 bytes, so 9000 need 72000, more than the 16-bit length of
  // format 4 can hold.
  EXPECT_THROW(WriteCmap({3, 1, 4, {}}, codes), InvalidOperationException);
  // 12 bytes lead to the map, 16 are its header and each code takes a group of 12.
  EXPECT_EQ(WriteCmap({3, 10, 12, {}}, codes).size(), 12 + 16 + 12 * 9000U);
  // 16 fixed bytes and three segments of 8: one for each code, even though they are neighbours,
  // and the closing one.
  EXPECT_EQ(WriteCmap({3, 1, 4, {}}, {{0x41, 3}, {0x42, 4}}).size(), 12 + 40U);
}

}  // namespace
}  // namespace korvo::text
