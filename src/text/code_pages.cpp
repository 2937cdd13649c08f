/*
 * Finds the Windows ANSI code page for a locale by looking its name up in a small table, with 1252
 * for whatever is not listed, an empty name included. The user's locale comes from ICU, or from
 * the environment where ICU names none.
 */
#include "text/code_pages.h"

#include <unicode/locid.h>

#include <cstdlib>

namespace korvo::text {
namespace {

struct LocalePage {
  std::string_view locales;  // names between blanks
  int codePage;
};

// Longer names stand before the bare language.
constexpr LocalePage kLocalePages[] = {
    {" cs hu pl ro hr sk sl sq ", 1250},
    {" ru uk be bg mk sr kk ky mn ", 1251},
    {" el ", 1253},
    {" tr az ", 1254},
    {" he iw ", 1255},
    {" ar fa ur ", 1256},
    {" et lv lt ", 1257},
    {" vi ", 1258},
    {" th ", 874},
    {" ja ", 932},
    {" zh zh-CN zh-SG ", 936},
    {" ko ", 949},
    {" zh-TW zh-HK ", 950},
};

int PageOf(const std::string& name) {
  for (const LocalePage& page : kLocalePages) {
    // The blanks around the name make only whole names match, so "z" does not find "zh".
    if (page.locales.find(" " + name + " ") != std::string_view::npos) return page.codePage;
  }
  return 0;
}

}  // namespace

std::string UsersLocale() {
  const std::string locale = icu::Locale::getDefault().getName();
  if (!locale.empty()) return locale;
  // ICU stops at a variable that is set, but empty: as good as not set.
  for (const char* name : {"LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(name);
    if (value && *value) return icu::Locale::createCanonical(value).getName();
  }
  return {};
}

int CodePages::CurrentAnsiCodePage() { return AnsiCodePageOf(UsersLocale()); }

int CodePages::AnsiCodePageOf(std::string_view locale) {
  // Cuts off encoding and modifier: "de-AT.UTF-8" becomes "de-AT".
  std::string name(locale.substr(0, locale.find_first_of(".@")));
  for (char& c : name) c = c == '_' ? '-' : c;
  // The full name goes first, since "zh-TW" means 950 while its language "zh" alone would give
  // 936.
  if (const int page = PageOf(name)) return page;
  const int page = PageOf(name.substr(0, name.find('-')));
  return page ? page : 1252;
}

}  // namespace korvo::text
