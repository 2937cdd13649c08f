#pragma once

#include <cstdint>

namespace korvo::text {

// What tells how the bytes of a text are encoded.
struct EncodingTables {
  static constexpr uint8_t Utf7Bom[] = {0x2B, 0x2F, 0x76, 0x38, 0x2D};
  static constexpr uint8_t Utf8Bom[] = {0xEF, 0xBB, 0xBF};
  static constexpr uint8_t Utf16LeBom[] = {0xFF, 0xFE};
  static constexpr uint8_t Utf16BeBom[] = {0xFE, 0xFF};
  static constexpr uint8_t Utf32LeBom[] = {0xFF, 0xFE, 0x00, 0x00};
  static constexpr uint8_t Utf32BeBom[] = {0x00, 0x00, 0xFE, 0xFF};

  // The Windows code page of a font's character set, as metafiles name it.
  static int MapCodePage(int charset, int defaultCodePage);
};

}  // namespace korvo::text
