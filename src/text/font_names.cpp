/*
 * Sorts well-known family names into serif, sans serif and monospace, and uses that kind to find
 * an installed font that looks like a missing one. A lookup goes from the trimmed name to its
 * kind, from the kind to a short list of families, and from there to the registry that the caller
 * passes in. Two helpers tidy names on their own: one strips blanks and leading at signs, the
 * other swaps old bitmap font names for newer ones. The tables are constant, so nothing here holds
 * state.
 */
#include "text/font_names.h"

#include "common/string_compare.h"

namespace korvo::text {
namespace {

struct KnownFamily {
  TextView name;
  FamilyKind kind;
};

// As fontconfig's 45-latin.conf files them, and the families that stand in for them.
constexpr KnownFamily kFamilies[] = {
    {u"Bitstream Vera Serif", FamilyKind::kSerif},
    {u"Cambria", FamilyKind::kSerif},
    {u"Constantia", FamilyKind::kSerif},
    {u"DejaVu Serif", FamilyKind::kSerif},
    {u"Elephant", FamilyKind::kSerif},
    {u"Garamond", FamilyKind::kSerif},
    {u"Georgia", FamilyKind::kSerif},
    {u"Liberation Serif", FamilyKind::kSerif},
    {u"Luxi Serif", FamilyKind::kSerif},
    {u"MS Serif", FamilyKind::kSerif},
    {u"Nimbus Roman No9 L", FamilyKind::kSerif},
    {u"Nimbus Roman", FamilyKind::kSerif},
    {u"Noto Serif", FamilyKind::kSerif},
    {u"Palatino Linotype", FamilyKind::kSerif},
    {u"Thorndale AMT", FamilyKind::kSerif},
    {u"Thorndale", FamilyKind::kSerif},
    {u"Times New Roman", FamilyKind::kSerif},
    {u"Times", FamilyKind::kSerif},
    {u"Albany AMT", FamilyKind::kSansSerif},
    {u"Albany", FamilyKind::kSansSerif},
    {u"Arial Unicode MS", FamilyKind::kSansSerif},
    {u"Arial", FamilyKind::kSansSerif},
    {u"Bitstream Vera Sans", FamilyKind::kSansSerif},
    {u"Britannic", FamilyKind::kSansSerif},
    {u"Calibri", FamilyKind::kSansSerif},
    {u"Candara", FamilyKind::kSansSerif},
    {u"Century Gothic", FamilyKind::kSansSerif},
    {u"Corbel", FamilyKind::kSansSerif},
    {u"DejaVu Sans", FamilyKind::kSansSerif},
    {u"Haettenschweiler", FamilyKind::kSansSerif},
    {u"Helvetica", FamilyKind::kSansSerif},
    {u"Liberation Sans", FamilyKind::kSansSerif},
    {u"Luxi Sans", FamilyKind::kSansSerif},
    {u"MS Sans Serif", FamilyKind::kSansSerif},
    {u"Nimbus Sans L", FamilyKind::kSansSerif},
    {u"Nimbus Sans", FamilyKind::kSansSerif},
    {u"Noto Sans", FamilyKind::kSansSerif},
    {u"Tahoma", FamilyKind::kSansSerif},
    {u"Trebuchet MS", FamilyKind::kSansSerif},
    {u"Twentieth Century", FamilyKind::kSansSerif},
    {u"Verdana", FamilyKind::kSansSerif},
    {u"Andale Mono", FamilyKind::kMonospace},
    {u"Bitstream Vera Sans Mono", FamilyKind::kMonospace},
    {u"Consolas", FamilyKind::kMonospace},
    {u"Courier New", FamilyKind::kMonospace},
    {u"Courier Std", FamilyKind::kMonospace},
    {u"Courier", FamilyKind::kMonospace},
    {u"Cumberland AMT", FamilyKind::kMonospace},
    {u"Cumberland", FamilyKind::kMonospace},
    {u"DejaVu Sans Mono", FamilyKind::kMonospace},
    {u"Fixedsys", FamilyKind::kMonospace},
    {u"Inconsolata", FamilyKind::kMonospace},
    {u"Liberation Mono", FamilyKind::kMonospace},
    {u"Luxi Mono", FamilyKind::kMonospace},
    {u"Nimbus Mono L", FamilyKind::kMonospace},
    {u"Nimbus Mono PS", FamilyKind::kMonospace},
    {u"Nimbus Mono", FamilyKind::kMonospace},
    {u"Noto Sans Mono", FamilyKind::kMonospace},
    {u"Terminal", FamilyKind::kMonospace},
};

// Both views point at string literals, so a family taken from here stays valid for the whole run.
struct CanonicalName {
  TextView name, family;
};

constexpr CanonicalName kCanonicalNames[] = {
    {u"Helv", u"Arial"},          {u"MS Sans Serif", u"Arial"},
    {u"MS Shell Dlg", u"Arial"},  {u"Tms Rmn", u"Times New Roman"},
    {u"Courier", u"Courier New"}, {u"Fixedsys", u"DejaVu Sans Mono"},
};

// The one that is as wide as most first.
std::vector<TextView> FamiliesOfKind(FamilyKind kind) {
  // The order of each list is the order of trial in Lookup. These families are in kFamilies as
  // well, so a missing Noto Sans is itself replaced by Liberation Sans or DejaVu Sans.
  switch (kind) {
    case FamilyKind::kSerif:
      return {u"Liberation Serif", u"DejaVu Serif", u"Noto Serif"};
    case FamilyKind::kSansSerif:
      return {u"Liberation Sans", u"DejaVu Sans", u"Noto Sans"};
    case FamilyKind::kMonospace:
      return {u"Liberation Mono", u"DejaVu Sans Mono", u"Noto Sans Mono"};
    case FamilyKind::kUnknown:
      break;
  }
  return {};
}

}  // namespace

// Compares whole names, not beginnings, so "Courier" and "Courier New" need an entry each, and the
// order of the table does not matter. A name with a style in it, such as "Arial Bold", is unknown.
FamilyKind KindOfFamily(TextView familyName) {
  for (const KnownFamily& family : kFamilies) {
    if (StringCompare::EqualsIgnoreCase(family.name, familyName)) return family.kind;
  }
  return FamilyKind::kUnknown;
}

// For " Georgia " the trimmed name is of the serif kind, so Liberation Serif, DejaVu Serif and
// Noto Serif are tried in turn, and the first that the registry finds is returned. The style is
// passed on unchanged.
std::shared_ptr<const FontFace> FontSubstitutionTable::Lookup(TextView familyName, int style,
                                                              FontFamilyRegistry& registry) {
  const FamilyKind kind = KindOfFamily(FontNameTables::Trim(familyName));
  for (const TextView substitute : FamiliesOfKind(kind)) {
    if (auto face = registry.FindFamily(substitute, style)) return face;
  }
  return nullptr;
}

// The result is a view into the caller's characters, so it must not outlive them. Blanks go first,
// since an at sign is only seen at the very front: "  @Arial " becomes "@Arial" and then "Arial".
// A name of nothing but blanks ends up empty.
TextView FontNameTables::Trim(TextView familyName) {
  while (!familyName.empty() && StringCompare::IsBlank(familyName.front())) {
    familyName.remove_prefix(1);
  }
  while (!familyName.empty() && StringCompare::IsBlank(familyName.back())) {
    familyName.remove_suffix(1);
  }
  while (!familyName.empty() && familyName.front() == '@') familyName.remove_prefix(1);
  return familyName;
}

// The comparison is exact, unlike that of KindOfFamily: "Helv" gives "Arial", while "HELV" comes
// back as it is. One pass is enough, because no replacement is itself a name to be replaced.
TextView FontNameTables::Canonicalize(TextView familyName) {
  for (const CanonicalName& entry : kCanonicalNames) {
    if (entry.name == familyName) return entry.family;
  }
  return familyName;
}

}  // namespace korvo::text
