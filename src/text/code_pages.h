#pragma once

#include <string_view>

#include "common/text.h"

namespace korvo::text {

struct CodePages {
  // The Windows ANSI code page that goes with the process's locale, e.g. 1252 for German.
  static int CurrentAnsiCodePage();
  // The same for a locale named like "zh_TW" or "de-AT.UTF-8".
  static int AnsiCodePageOf(std::string_view locale);

  // The character of one Windows-1252 byte; the five bytes without one stand for themselves.
  static char16_t DecodeWindows1252(uint8_t byte);
};

}  // namespace korvo::text
