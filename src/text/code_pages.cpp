#include "text/code_pages.h"

#include <unicode/uloc.h>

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

constexpr char16_t kWindows1252High[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

int PageOf(const std::string& name) {
  for (const LocalePage& page : kLocalePages) {
    if (page.locales.find(" " + name + " ") != std::string_view::npos) return page.codePage;
  }
  return 0;
}

}  // namespace

int CodePages::CurrentAnsiCodePage() { return AnsiCodePageOf(uloc_getDefault()); }

int CodePages::AnsiCodePageOf(std::string_view locale) {
  std::string name(locale.substr(0, locale.find_first_of(".@")));
  for (char& c : name) c = c == '_' ? '-' : c;
  if (const int page = PageOf(name)) return page;
  const int page = PageOf(name.substr(0, name.find('-')));
  return page ? page : 1252;
}

char16_t CodePages::DecodeWindows1252(uint8_t byte) {
  return byte >= 0x80 && byte < 0xA0 ? kWindows1252High[byte - 0x80] : byte;
}

}  // namespace korvo::text
