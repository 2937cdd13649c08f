/*
 * Checks the way from a family name and style to an installed face, and the widths and outlines
 * taken from that face. Font and FontSystem::GetFace replace an unknown family by a default one,
 * whereas FindFace returns null for it. The expected names and numbers hold for the DejaVu and
 * Liberation fonts, which must be installed.
 */
#include "text/font.h"

#include <gtest/gtest.h>

#include <limits>
#include <thread>

#include "common/errors.h"
#include "text/font_family_registry.h"
#include "text/font_names.h"
#include "text/font_system.h"
#include "text/typeface_factory.h"

namespace korvo::text {
namespace {

TEST(Font, NamesLeadToInstalledFaces) {
  // Spaces around the name, a leading @ and the case of letters do not matter. Underline and
  // strikeout do not influence the choice of face. A name may carry a style, and an unknown last
  // word is dropped.
  const struct {
    TextView name;
    int style;
    TextView fullName;
  } cases[] = {
      {u"DejaVu Sans", kRegular, u"DejaVu Sans"},
      {u"  @dejavu SANS ", kBold, u"DejaVu Sans Bold"},
      {u"Arial", kRegular, u"Liberation Sans"},
      {u"Times New Roman", kBold | kItalic, u"Liberation Serif Bold Italic"},
      {u"Courier New", kItalic | kUnderline, u"Liberation Mono Italic"},
      {u"Liberation Sans", kBold | kItalic | kUnderline | kStrikeout,
       u"Liberation Sans Bold Italic"},
      {u"Liberation Sans Bold", kRegular, u"Liberation Sans Bold"},
      {u"Liberation Sans Whatever", kRegular, u"Liberation Sans"},
      {u"No Such Font", kRegular, u"DejaVu Sans"},
      {u"", kRegular, u"DejaVu Sans"},
  };
  for (const auto& c : cases) {
    // Converted to UTF-8 so that a failure prints readable names.
    EXPECT_EQ(ToUtf8(Font::FromFamily(c.name, c.style, 10).Face().fullName), ToUtf8(c.fullName))
        << ToUtf8(c.name);
    EXPECT_EQ(FontSystem::Instance().GetFace(c.name, c.style)->fullName, c.fullName);
  }
  EXPECT_FALSE(FontSystem::Instance().FindFace(u"No Such Font", kRegular));
}

TEST(FontSystem, KnownFamiliesThatAreMissingGetSimilarFaces) {
  const struct {
    TextView name;
    int style;
    TextView fullName;
  } cases[] = {
      {u"Georgia", kRegular, u"Liberation Serif"},
      {u"@consolas ", kBold, u"Liberation Mono Bold"},
      {u"Tahoma", kItalic, u"Liberation Sans Italic"},
      {FontNameTables::Canonicalize(u"Tms Rmn"), kRegular, u"Liberation Serif"},
      {FontNameTables::Canonicalize(u"Fixedsys"), kRegular, u"DejaVu Sans Mono"},
  };
  for (const auto& c : cases) {
    const auto face = FontSystem::Instance().FindFace(c.name, c.style);
    ASSERT_TRUE(face) << ToUtf8(c.name);
    EXPECT_EQ(ToUtf8(face->fullName), ToUtf8(c.fullName)) << ToUtf8(c.name);
  }
  // Canonicalize heeds the case of letters: the lower case name comes back unchanged.
  EXPECT_EQ(FontNameTables::Canonicalize(u"tms rmn"), u"tms rmn");
  // Captions keep the default family.
  EXPECT_EQ(Font::FromFamily(u"Georgia", kRegular, 10).FamilyName(), u"DejaVu Sans");
}

TEST(Font, MeasuresWithTheWidthsOfItsFace) {
  // At size 20.48 one unit is 20.48 / 2048 = 0.01 wide, so 1401 + 1300 units make 27.01.
  const Font font = Font::FromFamily(u"DejaVu Sans", kRegular, 20.48F);
  // 'A' is 1401, 'b' 1300 and the default glyph 1229 units of 2048 wide.
  EXPECT_NEAR(font.MeasureString(u"Ab"), 27.01, 1e-4);
  // The code point has no glyph, so the default glyph is measured; size 2048 gives its width in
  // units.
  EXPECT_NEAR(font.GetMeasurer().MeasureChar(0x10FFFD, 2048), 1229, 1e-2);
  EXPECT_NEAR(font.Face().MeasureString(u"Ab", 2048), 2701, 1e-2);
  EXPECT_FLOAT_EQ(Font::FromFamily(u"DejaVu Sans", kRegular, 0).MeasureString(u"Ab"), 0);
  EXPECT_THROW(Font(kRegular, nullptr, 10), ArgumentNullException);
  EXPECT_THROW(Font::FromFamily(u"", kRegular, std::numeric_limits<float>::infinity()),
               ArgumentOutOfRangeException);
}

TEST(Font, MissingCharactersMayHaveOtherCodes) {
  const auto plain = Font::FromFamily(u"Liberation Sans", kRegular, 10);
  const CharToGlyphMap& map = *plain.Face().glyphMap;
  // The euro sign may also be sought under 0x80, its byte in Windows-1252.
  EXPECT_EQ(map.BuildCandidates(0x20AC), (std::vector<char32_t>{0x20AC, 0x80}));
  EXPECT_EQ(map.BuildCandidates(0x05D0), (std::vector<char32_t>{0x05D0}));
  // The functions for other alphabets and symbol fonts do know a second code, but this plain face
  // does not take it up as a candidate. For symbol fonts it is 0xF000 plus the character, so 'A'
  // gives 0xF041.
  EXPECT_EQ(Windows1255Alternates(0x05D0), 0xE0u);
  EXPECT_EQ(map.BuildCandidates('A'), (std::vector<char32_t>{'A'}));
  EXPECT_EQ(SymbolFontAlternates('A'), 0xF041u);
  ASSERT_TRUE(map.GetGlyph(0xF0B7));
  // The bullet is reached by its symbol font code as well as by its Unicode one.
  EXPECT_EQ(map.GetGlyph(0xF0B7)->glyphId, map.GetGlyph(0x2022)->glyphId);
  EXPECT_FALSE(map.GetGlyph(0x4E2D));
}

TEST(Font, OutlinesHaveItsSize) {
  // At size 2048 outline coordinates equal font units. The y axis points down from the baseline,
  // so the top of the H, 1493 units high, is at -1493.
  const Font font = Font::FromFamily(u"DejaVu Sans", kRegular, 2048);
  const auto outlines = TextPathBuilder::BuildGlyphOutlines(font, u"HH \U0001F600");
  // Outlines are kept by character: the second H adds nothing, while the space has an entry
  // without figures.
  ASSERT_EQ(outlines.size(), 3u);
  const RectangleF bounds = PathBoundsVisitor::Measure(outlines.at('H'));
  EXPECT_NEAR(bounds.y, -1493, 0.01);
  EXPECT_NEAR(bounds.Bottom(), 0, 0.01);
  EXPECT_TRUE(outlines.at(' ').figures.empty());
}

TEST(Font, ThreadsShareFaces) {
  const FontFace* faces[4] = {};
  std::vector<std::thread> threads;
  // The loop variable is a reference, so each thread writes to its own element of the array.
  for (const FontFace*& face : faces) {
    threads.emplace_back([&] {
      for (const TextView name : {u"Arial", u"Nonesuch", u"DejaVu Serif"}) {
        // The last name wins, so the threads end with the same family and must have the same
        // object, not equal copies.
        face = &Font::FromFamily(name, kBold, 10).Face();
      }
    });
  }
  // The joins must come before the comparison, which reads what the threads wrote.
  for (std::thread& thread : threads) thread.join();
  for (const FontFace* face : faces) EXPECT_EQ(face, faces[0]);
}

}  // namespace
}  // namespace korvo::text
