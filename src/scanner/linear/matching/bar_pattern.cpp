/*
 * Fills lists that pair the widths of bars and spaces with characters, and searches them from
 * either side. Both searches go through the list in order.
 */
#include "scanner/linear/matching/bar_pattern.h"

#include <algorithm>

namespace korvo::scanner {

// Counting goes on in the parameter itself: three patterns from 10 on get 10, 11 and 12.
BarPatternList::BarPatternList(std::span<const symbology::Widths> widths, uint16_t firstCharacter) {
  for (const symbology::Widths pattern : widths) push_back({pattern, firstCharacter++});
}

BarPatternList::BarPatternList(std::span<const symbology::Widths> widths, TextView alphabet) {
  for (size_t i = 0; i < widths.size(); ++i) push_back({widths[i], alphabet.at(i)});
}

// No match is an ordinary answer, given as an empty optional.
std::optional<uint16_t> BarPatternList::Find(symbology::Widths widths) const {
  const auto found = std::ranges::find(*this, widths, &BarPattern::widths);
  if (found == end()) return std::nullopt;
  return found->character;
}

std::optional<symbology::Widths> BarPatternList::FindByCharacter(uint16_t character) const {
  const auto found = std::ranges::find(*this, character, &BarPattern::character);
  if (found == end()) return std::nullopt;
  return found->widths;
}

}  // namespace korvo::scanner
