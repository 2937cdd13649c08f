/*
 * Turns a font, or a family name and a style, into the typeface that text is drawn with. Faces
 * come from the shared FontSystem and are opened by TypefaceFactory; either step may yield
 * nothing, and then the next choice is tried.
 */
#include "text/font_resolver.h"

#include "common/errors.h"
#include "text/font_family_registry.h"
#include "text/font_system.h"
#include "text/typeface_factory.h"

namespace korvo::text {
namespace {

std::shared_ptr<const raster::Typeface> OpenInstalled(TextView familyName, int style) {
  const auto face = FontSystem::Instance().FindFace(familyName, style);
  return face ? TypefaceFactory::GetTypeface(*face) : nullptr;
}

}  // namespace

// The font's own face comes first; its family name is looked up again only when that face gives no
// typeface.
std::shared_ptr<const raster::Typeface> FontResolver::GetTypeface(const Font& font) {
  auto typeface = TypefaceFactory::GetTypeface(font.Face());
  if (!typeface) typeface = CreateTypeface(font.FamilyName(), font.Style());
  if (!typeface) {
    throw InvalidOperationException("The font '" + ToUtf8(font.FamilyName()) +
                                    "' cannot be drawn, and no other is installed.");
  }
  return typeface;
}

std::shared_ptr<const raster::Typeface> FontResolver::GetTypefaceWith(char32_t codePoint,
                                                                      const Font& font) {
  const auto face = FontSystem::Instance().FindFaceWith(codePoint, font.Face());
  auto typeface = face ? TypefaceFactory::GetTypeface(*face) : nullptr;
  // Glyph 0 is the one for missing characters, so a typeface that maps the character to it is no
  // help.
  return typeface && typeface->GlyphOf(codePoint) != 0 ? typeface : nullptr;
}

std::shared_ptr<const raster::Typeface> FontResolver::CreateTypeface(TextView familyName,
                                                                     int style) {
  // The default family is tried both when no face was found and when the found one gave no
  // typeface.
  auto typeface = OpenInstalled(familyName, style);
  return typeface ? typeface : OpenInstalled(kDefaultFamilyName, style);
}

}  // namespace korvo::text
