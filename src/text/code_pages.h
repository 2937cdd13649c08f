#pragma once

#include <string_view>

#include "common/text.h"

namespace korvo::text {

struct CodePages {
  // The Windows ANSI code page that goes with the process's locale, e.g. 1252 for German.
  static int CurrentAnsiCodePage();
  // The same for a locale named like "zh_TW" or "de-AT.UTF-8".
  static int AnsiCodePageOf(std::string_view locale);
};

}  // namespace korvo::text
