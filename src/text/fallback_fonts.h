#pragma once

#include <memory>
#include <unordered_map>

#include "text/font.h"

namespace korvo::text {

// Finds fonts for characters that one lacks: as large, and of faces that look like it.
class FallbackFonts {
 public:
  explicit FallbackFonts(std::shared_ptr<const Font> font) : font_(std::move(font)) {}

  // The font itself for what it has, for blanks, and for what no installed face has.
  const std::shared_ptr<const Font>& FontOf(char32_t codePoint);

 private:
  std::shared_ptr<const Font> FindOther(char32_t codePoint);

  std::shared_ptr<const Font> font_;
  std::unordered_map<char32_t, std::shared_ptr<const Font>> fontsOfMissing_;
  std::unordered_map<const FontFace*, std::shared_ptr<const Font>> otherFonts_;
};

}  // namespace korvo::text
