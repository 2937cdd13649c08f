#pragma once

#include <random>
#include <string>
#include <vector>

#include "common/text.h"

namespace korvo {

// Characters from `first` to `last`, in random order.
template <typename Char>
std::basic_string<Char> RandomText(std::mt19937& random, size_t length, Char first, Char last) {
  std::basic_string<Char> text(length, first);
  for (Char& c : text) c = static_cast<Char>(first + random() % (last - first + 1));
  return text;
}

// Those of `alphabet`.
inline Text RandomText(std::mt19937& random, size_t length, TextView alphabet) {
  Text text(length, u'\0');
  for (char16_t& c : text) c = alphabet[random() % alphabet.size()];
  return text;
}
inline std::string RandomText(std::mt19937& random, size_t length, std::string_view alphabet) {
  std::string text(length, '\0');
  for (char& c : text) c = alphabet[random() % alphabet.size()];
  return text;
}

// With a random length.
inline Text RandomText(std::mt19937& random, size_t least, size_t most, TextView alphabet) {
  return RandomText(random, least + random() % (most - least + 1), alphabet);
}
inline std::string RandomText(std::mt19937& random, size_t least, size_t most,
                              std::string_view alphabet) {
  return RandomText(random, least + random() % (most - least + 1), alphabet);
}

// What a reader without a hint of the character set is to find in a symbol: ISO/IEC 8859-1 where
// that has all characters, else UTF-8.
inline std::vector<uint8_t> ExpectedBytes(const Text& text) {
  std::vector<uint8_t> bytes;
  for (const char16_t c : text) {
    if (c > 0xFF) {
      const std::string utf8 = ToUtf8(text);
      return {utf8.begin(), utf8.end()};
    }
    bytes.push_back(static_cast<uint8_t>(c));
  }
  return bytes;
}

// Digits, capitals, mixed, Latin-1, Cyrillic and Chinese texts.
inline std::vector<Text> TextsOfAllKinds(std::mt19937& random, size_t length) {
  return {RandomText(random, length, u'0', u'9'),
          RandomText(random, length, u'A', u'Z'),
          RandomText(random, length, u' ', u'~'),
          RandomText(random, length, u' ', u'\u00FF'),
          RandomText(random, length, u'\u0400', u'\u044F'),
          RandomText(random, length, u'\u4E00', u'\u9FA5')};
}

}  // namespace korvo
