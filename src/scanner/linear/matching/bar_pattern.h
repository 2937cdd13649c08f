#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "common/text.h"
#include "symbology/element_patterns.h"

namespace korvo::scanner {

// The bars and spaces of one character, the first element first, and the code that a reader gets
// for it: a symbol character value or the character itself, as the symbology likes.
struct BarPattern {
  symbology::Widths widths = 0;
  uint16_t character = 0;

  bool operator==(const BarPattern&) const = default;
};

// The patterns of one part of a symbol; all have the same number of elements. Every search takes
// the first match.
class BarPatternList : public std::vector<BarPattern> {
 public:
  using std::vector<BarPattern>::vector;
  // The characters count up from `firstCharacter`.
  explicit BarPatternList(std::span<const symbology::Widths> widths, uint16_t firstCharacter = 0);
  // The characters are those of `alphabet`, which may be longer.
  BarPatternList(std::span<const symbology::Widths> widths, TextView alphabet);

  int ElementCount() const { return empty() ? 0 : symbology::ElementCount(front().widths); }
  bool Contains(symbology::Widths widths) const { return Find(widths).has_value(); }
  std::optional<uint16_t> Find(symbology::Widths widths) const;
  std::optional<symbology::Widths> FindByCharacter(uint16_t character) const;
};

}  // namespace korvo::scanner
