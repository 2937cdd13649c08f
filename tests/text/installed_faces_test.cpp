/*
 * Holds the font parser against two other readers of the same files. Each face that the system
 * lists is opened by the parser and by FreeType, from the same path and index, and the two must
 * agree on PostScript name, style, advances and character map; fontconfig then supplies the sets
 * of names that must contain the parsed ones. The FreeType library is opened before the loop and
 * closed after it, each of its faces within one round.
 */
#include <gtest/gtest.h>
// After gtest, which needs all of struct stat.
#include <fontconfig/fontconfig.h>
#include <ft2build.h>

#include <algorithm>
#include <set>

#include "text/installed_fonts.h"

#include FT_FREETYPE_H
#include FT_ADVANCES_H

namespace korvo::text {
namespace {

std::string WithoutBlanks(std::string text) {
  std::erase_if(text, [](char c) { return c == ' '; });
  return text;
}

// What fontconfig lists as a face's family or full names, blanks aside.
std::set<std::string> NamesByFontconfig(const std::string& path, int index, const char* property) {
  std::set<std::string> names;
  int count = 0;
  FcPattern* pattern =
      FcFreeTypeQuery(reinterpret_cast<const FcChar8*>(path.c_str()), index, nullptr, &count);
  if (!pattern) return names;
  FcChar8* name = nullptr;
  // Names are numbered from 0, and the first number without a name ends the loop. The strings
  // belong to the pattern, so they are copied before it is destroyed.
  for (int i = 0; FcPatternGetString(pattern, property, i, &name) == FcResultMatch; ++i) {
    names.insert(WithoutBlanks(reinterpret_cast<const char*>(name)));
  }
  FcPatternDestroy(pattern);
  return names;
}

bool AdvancesAgree(const FontFace& face, FT_Face judge) {
  // Comes first so that every index below exists on both sides.
  if (face.glyphMap->GlyphCount() != judge->num_glyphs) return false;
  std::vector<FT_Fixed> advances(static_cast<size_t>(judge->num_glyphs));
  // Unscaled advances are in font units, and no size needs to be set on the judge.
  FT_Get_Advances(judge, 0, static_cast<FT_UInt>(judge->num_glyphs), FT_LOAD_NO_SCALE,
                  advances.data());
  for (int glyph = 0; glyph < judge->num_glyphs; ++glyph) {
    if (face.glyphMap->GetGlyphById(glyph).advanceWidth != advances[static_cast<size_t>(glyph)]) {
      return false;
    }
  }
  return true;
}

// Every character leads to the glyph that FreeType finds for it.
bool GlyphsAgree(const FontFace& face, FT_Face judge) {
  if (!judge->charmap || judge->charmap->encoding != FT_ENCODING_UNICODE) return true;
  FT_UInt glyph = 0;
  // FreeType reports the end of the map by glyph 0, so the glyph and not the code ends the loop.
  for (FT_ULong code = FT_Get_First_Char(judge, &glyph); glyph != 0;
       code = FT_Get_Next_Char(judge, code, &glyph)) {
    const auto found = face.glyphMap->GetGlyph(static_cast<char32_t>(code));
    if (!found || found->glyphId != static_cast<int>(glyph)) return false;
  }
  return true;
}

TEST(InstalledFaces, AgreeWithFreeTypeAndFontconfig) {
  FT_Library library = nullptr;
  ASSERT_EQ(FT_Init_FreeType(&library), 0);
  const auto fonts = InstalledFonts::System();
  EXPECT_GE(fonts->Records().size(), 10u);
  for (const FontFaceRecord& record : fonts->Records()) {
    const std::string path = dynamic_cast<const FontFileSource&>(*record.file).Path();
    SCOPED_TRACE(path + " " + std::to_string(record.faceIndex));
    FT_Face judge = nullptr;
    ASSERT_EQ(FT_New_Face(library, path.c_str(), record.faceIndex, &judge), 0);
    const auto face = SfntFontParser::LoadFace(record.file, record.faceIndex);

    const char* postScriptName = FT_Get_Postscript_Name(judge);
    EXPECT_EQ(ToUtf8(face->postScriptName), postScriptName ? postScriptName : "");
    // The two sides use different bits, so only whether they are set is compared.
    EXPECT_EQ((face->style & kBold) != 0, (judge->style_flags & FT_STYLE_FLAG_BOLD) != 0);
    EXPECT_EQ((face->style & kItalic) != 0, (judge->style_flags & FT_STYLE_FLAG_ITALIC) != 0);
    EXPECT_TRUE(AdvancesAgree(*face, judge));
    EXPECT_TRUE(GlyphsAgree(*face, judge));
    EXPECT_TRUE(NamesByFontconfig(path, record.faceIndex, FC_FAMILY)
                    .contains(WithoutBlanks(ToUtf8(face->familyName))))
        << ToUtf8(face->familyName);
    EXPECT_TRUE(NamesByFontconfig(path, record.faceIndex, FC_FULLNAME)
                    .contains(WithoutBlanks(ToUtf8(face->fullName))))
        << ToUtf8(face->fullName);
    FT_Done_Face(judge);
  }
  FT_Done_FreeType(library);
}

}  // namespace
}  // namespace korvo::text
