#pragma once

#include <string>
#include <string_view>

#include "common/text.h"

namespace korvo::text {

// Converts between the bytes of one code page and text. Made for a single text without a second
// thought: it holds no converter, only knows which.
class Encoding {
 public:
  // Both throw NotSupportedException where the page or name is not known. Of a name, only letters
  // and digits count, and capitals do not: "shift-jis" is "SHIFT_JIS".
  explicit Encoding(int codePage);
  explicit Encoding(std::string_view name);
  static bool IsKnown(int codePage);

  int CodePage() const;
  // As web pages and mails name it, e.g. "iso-8859-1".
  std::string_view Name() const;
  // For one UTF-16 unit; 1 tells an encoding of single bytes.
  int MaxBytesPerUnit() const;

  // Bytes that stand for no character become U+FFFD. A byte-order mark is a character like others.
  Text Decode(std::string_view bytes) const;
  // Characters that the encoding lacks, and unpaired surrogates, become `replacement`; "?" where it
  // lacks that, too.
  std::string Encode(TextView text, char16_t replacement) const;
  // With "?" for characters, and U+FFFD for unpaired surrogates.
  std::string Encode(TextView text) const;

  bool operator==(const Encoding&) const = default;

 private:
  const struct CodePageEntry* entry_;
};

}  // namespace korvo::text
