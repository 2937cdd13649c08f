#pragma once

#include <string>
#include <string_view>

#include "common/text.h"

namespace korvo::text {

// The locale of the machine's user as ICU names it, like "de_AT". Empty where none is set.
std::string UsersLocale();

struct CodePages {
  // The Windows ANSI code page that goes with that locale, e.g. 1252 for German.
  static int CurrentAnsiCodePage();
  // The same for a locale named like "zh_TW" or "de-AT.UTF-8".
  static int AnsiCodePageOf(std::string_view locale);
};

}  // namespace korvo::text
