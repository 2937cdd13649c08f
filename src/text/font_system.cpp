/*
 * Answers font lookups for all threads through one registry, guarded by one mutex. The public
 * methods take the lock and the private ones expect it to be held; as the mutex is not recursive,
 * private methods must not call public ones.
 */
#include "text/font_system.h"

#include <unicode/uchar.h>

#include "common/limits.h"
#include "text/fallback_font_table.h"
#include "text/font_names.h"
#include "text/installed_fonts.h"

namespace korvo::text {

FontSystem& FontSystem::Instance() {
  static FontSystem system;
  return system;
}

std::shared_ptr<const FontFace> FontSystem::Find(TextView familyName, int style) {
  if (auto face = registry_.FindFamily(familyName, style)) return face;
  return FontSubstitutionTable::Lookup(familyName, style, registry_);
}

std::shared_ptr<const FontFace> FontSystem::FindFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  return Find(familyName, style);
}

std::shared_ptr<const FontFace> FontSystem::GetFace(TextView familyName, int style) {
  const std::lock_guard lock(mutex_);
  // A look-alike of the wanted family goes before the default: a missing Georgia gets an installed
  // serif face rather than DejaVu Sans.
  for (const TextView candidate : {familyName, kDefaultFamilyName}) {
    if (auto face = Find(candidate, style)) return face;
  }
  return registry_.GetFamily(familyName, style);
}

std::shared_ptr<const FontFace> FontSystem::FindFaceWith(char32_t codePoint,
                                                         const FontFace& current) {
  const bool hasSerifs = FallbackFontTable::IsPreferredFamily(current.familyName);
  FacesByCharacter& known = knownCharacters_[hasSerifs ? 1 : 0];
  const std::lock_guard lock(mutex_);
  // Null is remembered too, so a character that no font has is searched for only once while there
  // is room. When the map is full, new characters are still looked up, just not kept.
  if (const auto found = known.find(codePoint); found != known.end()) return found->second;
  auto face = FindOfScript(codePoint, current);
  if (!face) face = FindAnyFaceWith(codePoint);
  if (known.size() < limits::kMaxFallbackCharacters) known[codePoint] = face;
  return face;
}

std::shared_ptr<const FontFace> FontSystem::FindOfScript(char32_t codePoint,
                                                         const FontFace& current) {
  for (const Text& name : FallbackFontTable::CandidateFamilies(current, codePoint)) {
    auto face = Find(name, kRegular);
    // Find may return a look-alike of the candidate, and a family need not cover its whole script,
    // so the face itself is asked.
    if (face && face->Draws(codePoint)) return face;
  }
  return nullptr;
}

std::shared_ptr<const FontFace> FontSystem::FindAnyFaceWith(char32_t codePoint) {
  // Spares the reading of every font file for a code point that has no character.
  if (u_charType(static_cast<UChar32>(codePoint)) == U_UNASSIGNED) return nullptr;
  for (const FontFaceRecord& record : InstalledFonts::System()->Records()) {
    // The declared ranges only narrow the choice; Draws decides.
    if (!record.unicodeRanges.Contains(codePoint)) continue;
    auto face = registry_.FindFamily(record.familyName, kRegular);
    if (face && face->Draws(codePoint)) return face;
  }
  return nullptr;
}

}  // namespace korvo::text
