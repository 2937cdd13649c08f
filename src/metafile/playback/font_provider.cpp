/*
 * Finds the font faces for a playback, by name among the installed fonts or as one fixed face.
 */
#include "metafile/playback/font_provider.h"

#include "text/font_system.h"

namespace korvo::metafile {

std::shared_ptr<const text::FontFace> FindInstalledFont(TextView familyName, int style) {
  return text::FontSystem::Instance().FindFace(familyName, style);
}

std::shared_ptr<const text::FontFace> DefaultFontFamily(TextView, int) {
  // Looked up on the first call and kept for later ones.
  static const auto face = text::FontSystem::Instance().GetFace(u"Arial", text::kRegular);
  return face;
}

}  // namespace korvo::metafile
