#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/text.h"

namespace korvo::scanner {

// Gathers what a symbol says, byte for byte, and turns it into text once all of it is there: only
// the whole of them tells the character set of bytes whose symbol names none.
class EciBytes {
 public:
  static constexpr int kNoEci = -1;

  // `eci` is the character set that the symbol names for these bytes, or kNoEci.
  void Add(int eci, std::string_view bytes);
  // A function character (symbology/function_characters.h): part of the text, but made of no byte.
  void AddFunction(char16_t character);

  Text GetText() const;
  // As the symbol holds them.
  std::vector<uint8_t> GetBytes() const;

 private:
  // Bytes that share a character set, or a function character.
  struct Piece {
    int eci;
    std::string bytes;
    char16_t function = 0;
  };
  std::vector<Piece> pieces_;
};

}  // namespace korvo::scanner
