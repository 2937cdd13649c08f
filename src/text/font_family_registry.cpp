/*
 * Finds the face for a family name and a style, with ever wider substitutes. FindCached loads a
 * family and remembers it; FindInstalled also tries the trimmed name, an alias and a shorter name;
 * GetFamily goes on to a fallback, the default family and at last whatever is installed, and
 * throws if there is nothing. GetInstance gives every thread a registry of its own, so the family
 * cache needs no lock.
 */
#include "text/font_family_registry.h"

#include <algorithm>
#include <exception>

#include "common/errors.h"
#include "common/limits.h"
#include "common/string_compare.h"
#include "text/font_names.h"
#include "text/installed_fonts.h"

namespace korvo::text {
namespace {

struct Alias {
  TextView name, installed;
};

// Fonts of equal widths, after fontconfig's table of metric aliases. In capitals, as FoldCase
// writes them.
constexpr Alias kAliases[] = {
    {u"ARIAL", u"Liberation Sans"},
    {u"HELVETICA", u"Liberation Sans"},
    {u"ARIMO", u"Liberation Sans"},
    {u"ALBANY", u"Liberation Sans"},
    {u"ALBANY AMT", u"Liberation Sans"},
    {u"NIMBUS SANS L", u"Nimbus Sans"},
    {u"TEX GYRE HEROS", u"Nimbus Sans"},
    {u"ARIAL NARROW", u"Liberation Sans Narrow"},
    {u"HELVETICA NARROW", u"Nimbus Sans Narrow"},
    {u"TEX GYRE HEROS CN", u"Nimbus Sans Narrow"},
    {u"TIMES NEW ROMAN", u"Liberation Serif"},
    {u"TIMES", u"Liberation Serif"},
    {u"TINOS", u"Liberation Serif"},
    {u"THORNDALE", u"Liberation Serif"},
    {u"THORNDALE AMT", u"Liberation Serif"},
    {u"NIMBUS ROMAN NO9 L", u"Nimbus Roman"},
    {u"TEX GYRE TERMES", u"Nimbus Roman"},
    {u"COURIER NEW", u"Liberation Mono"},
    {u"COURIER", u"Liberation Mono"},
    {u"COUSINE", u"Liberation Mono"},
    {u"CUMBERLAND", u"Liberation Mono"},
    {u"CUMBERLAND AMT", u"Liberation Mono"},
    {u"NIMBUS MONO L", u"Nimbus Mono PS"},
    {u"TEX GYRE CURSOR", u"Nimbus Mono PS"},
    {u"CALIBRI", u"Carlito"},
    {u"CAMBRIA", u"Caladea"},
    {u"GEORGIA", u"Gelasio"},
    {u"SYMBOL", u"Standard Symbols PS"},
    {u"AVANT GARDE", u"URW Gothic"},
    {u"ITC AVANT GARDE GOTHIC", u"URW Gothic"},
    {u"BOOKMAN", u"URW Bookman"},
    {u"ITC BOOKMAN", u"URW Bookman"},
    {u"BOOKMAN OLD STYLE", u"URW Bookman"},
    {u"ITC ZAPF CHANCERY", u"Z003"},
    {u"PALATINO", u"P052"},
    {u"PALATINO LINOTYPE", u"P052"},
    {u"NEW CENTURY SCHOOLBOOK", u"C059"},
    {u"CENTURY SCHOOLBOOK", u"C059"},
    {u"DEJAVU SANS", u"Noto Sans"},
};

// Folds the name first, because the table is in capitals: "Arial" finds "ARIAL" and gives
// Liberation Sans. A name without an alias gives an empty view, which FindCached takes as not
// found.
TextView AliasOf(TextView name) {
  const Text folded = StringCompare::FoldCase(name);
  for (const Alias& alias : kAliases) {
    if (alias.name == folded) return alias.installed;
  }
  return {};
}

// The name without its last word, which may be a style.
TextView ShorterName(TextView name) {
  // Where the default family is missing as well as its alias.
  if (name == kDefaultFamilyName) return u"Liberation Sans";
  // "Arial Bold" gives "Arial", and a single word gives nothing. Just one word is dropped, and the
  // rest is not looked up among the aliases.
  const size_t space = name.rfind(u' ');
  return space == TextView::npos ? TextView() : name.substr(0, space);
}

}  // namespace

// Keeps one face for each style. A later face of the same style takes the place of the earlier
// one, so the order of the sources decides which wins, while the position in the list stays that
// of the first.
FontFamily::FontFamily(std::vector<std::shared_ptr<const FontFace>> faces) {
  for (auto& face : faces) {
    const auto same = std::find_if(faces_.begin(), faces_.end(),
                                   [&](const auto& other) { return other->style == face->style; });
    if (same == faces_.end()) {
      faces_.push_back(std::move(face));
    } else {
      *same = std::move(face);
    }
  }
}

std::shared_ptr<const FontFace> FontFamily::Find(int style) const {
  for (const auto& face : faces_) {
    if (face->style == style) return face;
  }
  return nullptr;
}

std::shared_ptr<const FontFace> FontFamily::GetFace(int style) const {
  const int letters = style & (kBold | kItalic);  // lines are drawn with any face
  // From the exact style to the plainest. If bold italic is wanted and the family has regular and
  // italic, the exact style and bold fail and italic is taken. Bold goes before italic where both
  // exist.
  for (const int nearest : {style, letters, letters & ~kItalic, letters & ~kBold, int{kRegular}}) {
    if (auto face = Find(nearest)) return face;
  }
  // Null just for a family without faces; FindCached relies on that to tell unknown names.
  return faces_.empty() ? nullptr : faces_.front();
}

FontFamilyRegistry::FontFamilyRegistry() : fonts_(InstalledFonts::System()) {}

FontFamilyRegistry::FontFamilyRegistry(
    const std::vector<std::shared_ptr<const FontSource>>& sources)
    : fonts_(std::make_shared<InstalledFonts>(sources)) {}

// The registry belongs to the calling thread, so the reference must not be handed to another one.
FontFamilyRegistry& FontFamilyRegistry::GetInstance() {
  thread_local FontFamilyRegistry registry;
  // Lets FindFamily answer unknown names with the default family.
  registry.allowThreadDefault_ = true;
  return registry;
}

std::shared_ptr<const FontFace> FontFamilyRegistry::FindCached(TextView name, int style) {
  if (name.empty()) return nullptr;
  // Folded, so that "Arial" and "ARIAL" share one entry.
  const Text key = StringCompare::FoldCase(name);
  if (const auto known = familyCache_.find(key); known != familyCache_.end()) {
    // One entry serves all styles. An entry without faces gives null here, which spares another
    // load for a name known to be missing.
    return known->second->GetFace(style);
  }
  std::shared_ptr<const FontFamily> family;
  try {
    family = fonts_->LoadFamily(key);
  } catch (const std::exception&) {
    return nullptr;  // a broken face makes its family unknown; the next call tries again
  }
  auto face = family->GetFace(style);
  // Callers may ask for any number of names that do not exist.
  if (face || unknownNames_ < limits::kMaxUnknownFontNames) {
    // Families with a face are stored without limit. Missing names are stored until the limit is
    // reached; after that they are still looked up, but anew on each call.
    familyCache_.emplace(key, family);
    if (!face) ++unknownNames_;
  }
  return face;
}

// Takes the name as it is before any substitute, so an installed Arial wins over its alias.
// Without one, "Arial" has no face of its own and leads to Liberation Sans.
std::shared_ptr<const FontFace> FontFamilyRegistry::FindInstalled(TextView name, int style) {
  if (auto face = FindCached(name, style)) return face;
  const TextView trimmed = FontNameTables::Trim(name);
  for (const TextView candidate : {trimmed, AliasOf(trimmed), ShorterName(trimmed)}) {
    if (auto face = FindCached(candidate, style)) return face;
  }
  return nullptr;
}

// Unlike GetFamily, this can give null. The default is tried under its own name alone, without
// alias, and not for an empty name.
std::shared_ptr<const FontFace> FontFamilyRegistry::FindFamily(TextView name, int style) {
  auto face = FindInstalled(name, style);
  const bool takeDefault = !face && allowThreadDefault_ && !name.empty();
  return takeDefault ? FindCached(kDefaultFamilyName, style) : face;
}

std::shared_ptr<const FontFace> FontFamilyRegistry::GetFamily(TextView name, int style,
                                                              TextView fallbackName) {
  // All substitutes of one candidate go before the next candidate: for Calibri with the fallback
  // Arial, an installed Carlito is taken before Arial is tried. Empty candidates find nothing and
  // are passed over.
  for (const TextView candidate : {name, fallbackName, kDefaultFamilyName}) {
    if (auto face = FindInstalled(candidate, style)) return face;
  }
  if (auto face = GetFirstFamilyFace()) return face;
  throw InvalidOperationException("No font is installed that texts can be drawn in, neither '" +
                                  ToUtf8(name) +
                                  "' nor another. Install one, such as the package "
                                  "fonts-dejavu-core.");
}

// The last resort of GetFamily, which no longer heeds the style asked for. It goes through the
// records in order until one gives a face, so a family that cannot be loaded does not end the
// search; without records it gives null.
std::shared_ptr<const FontFace> FontFamilyRegistry::GetFirstFamilyFace() {
  for (const FontFaceRecord& record : fonts_->Records()) {
    if (auto face = FindFamily(record.familyName, kRegular)) return face;
  }
  return nullptr;
}

}  // namespace korvo::text
