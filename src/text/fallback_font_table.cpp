#include "text/fallback_font_table.h"

#include <unicode/uscript.h>

#include <algorithm>

#include "text/code_points.h"
#include "text/font_names.h"

namespace korvo::text {
namespace {

struct Script {
  UScriptCode code;

  explicit Script(char32_t codePoint) {
    const auto c = static_cast<UChar32>(codePoint);
    UErrorCode error = U_ZERO_ERROR;
    code = uscript_getScript(c, &error);
    // Some scripts have signs in common, such as the full stops of Hindi and Bengali.
    UScriptCode users[64] = {};
    if (IsNone() && uscript_getScriptExtensions(c, users, 64, &error) > 0) code = users[0];
    if (U_FAILURE(error)) code = USCRIPT_UNKNOWN;
  }

  // Of a character that belongs to no script.
  bool IsNone() const {
    return code == USCRIPT_COMMON || code == USCRIPT_INHERITED || code == USCRIPT_UNKNOWN;
  }
  bool IsEastAsian() const {
    return code == USCRIPT_HAN || code == USCRIPT_HIRAGANA || code == USCRIPT_KATAKANA ||
           code == USCRIPT_BOPOMOFO || code == USCRIPT_HANGUL;
  }
  Text Name() const {
    Text name = FromUtf8(uscript_getName(code));
    std::replace(name.begin(), name.end(), u'_', u' ');
    return name;
  }
};

}  // namespace

bool FallbackFontTable::IsPreferredFamily(TextView familyName) {
  return KindOfFamily(familyName) == FamilyKind::kSerif;
}

std::vector<Text> FallbackFontTable::CandidateFamilies(const FontFace& current,
                                                       char32_t codePoint) {
  std::vector<Text> kinds = {u"Noto Sans", u"Noto Serif"};
  if (IsPreferredFamily(current.familyName)) std::swap(kinds[0], kinds[1]);
  std::vector<Text> names;
  const auto add = [&](const Text& script) {
    for (const Text& kind : kinds) names.push_back(kind + u' ' + script);
  };

  const Script script(codePoint);
  const bool isWide = UnicodeScripts::IsWideCjk(codePoint) && script.code != USCRIPT_YI;
  if (script.IsEastAsian() || isWide) {
    add(u"CJK JP");
  } else if (script.IsNone()) {
    names = {u"Noto Sans Symbols", u"Noto Sans Symbols2", u"Noto Sans Math"};
  } else {
    Text name = script.Name();
    add(name);
    // The names of families have a limited length. So some leave the blanks out, and others shorten
    // words, which their faces' names do not.
    add(name + u" Regular");
    if (std::erase(name, u' ') != 0) add(name);
  }
  names.insert(names.end(), kinds.begin(), kinds.end());
  names.push_back(u"DejaVu Sans");
  return names;
}

}  // namespace korvo::text
