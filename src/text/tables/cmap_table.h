#pragma once

#include <cstdint>
#include <vector>

#include "common/binary_reader.h"

namespace korvo::text {

struct MappedCode {
  char32_t code;
  uint32_t glyph;
};

// The one subtable of a font's character map that the library uses: all of Unicode if the font has
// it, else Windows symbols, else the basic plane.
struct CmapTable {
  int platform = 0, encoding = 0, format = 0;
  std::vector<MappedCode> codes;  // ascending, each code once

  // Throws where the font has none of these, and for a subtable that points outside itself.
  static CmapTable Read(BigEndianBinaryReader reader);

  bool IsSymbolEncoded() const { return platform == 3 && encoding == 0; }
};

}  // namespace korvo::text
