#include "text/font_resolver.h"

#include <gtest/gtest.h>

#include "text/code_points.h"

namespace korvo::text {
namespace {

TEST(FontResolver, FindsFacesByNameAndStyle) {
  const auto sans = FontResolver::CreateTypeface(u"Liberation Sans", kRegular);
  const auto bold = FontResolver::CreateTypeface(u"Liberation Sans", kBold);
  ASSERT_TRUE(sans && bold);
  EXPECT_NE(sans, bold);
  EXPECT_EQ(FontResolver::CreateTypeface(u"No Such Font", kRegular)->FamilyName(), "DejaVu Sans");
}

TEST(FontResolver, OtherFacesLendMissingCharacters) {
  const auto font = Font::FromFamily(u"Liberation Sans", kRegular, 10);
  // Han, Bengali, a sign of maths, and hieroglyphs, for which there is no rule.
  for (const char32_t codePoint : {U'中', U'ক', U'∯', U'𓀀'}) {
    const auto typeface = FontResolver::GetTypefaceWith(codePoint, font);
    ASSERT_TRUE(typeface) << ToUtf8(CodePoints::ToString(codePoint));
    EXPECT_NE(typeface->GlyphOf(codePoint), 0u);
  }
  EXPECT_FALSE(FontResolver::GetTypefaceWith(0x10FFFE, font));
  // Many faces have nothing but an empty glyph for the byte that the euro sign is in Windows-1252.
  const auto thai = Font::FromFamily(u"Noto Sans Thai", kRegular, 10);
  for (const char32_t codePoint : {U'€', U'–', U'“', U'…'}) {
    EXPECT_TRUE(FontResolver::GetTypefaceWith(codePoint, thai))
        << ToUtf8(CodePoints::ToString(codePoint));
  }
}

}  // namespace
}  // namespace korvo::text
