#pragma once

#include <optional>
#include <span>

#include "common/text.h"
#include "scanner/linear/matching/module_place.h"
#include "scanner/linear/matching/symbol_layout.h"

namespace korvo::scanner {

// Reads symbols whose bars run into each other because the picture is blurred, small or noisy, so
// that they have no runs to measure any more. It draws the symbol as it would look in such a
// picture, character by character, and changes the drawing until both agree.
class ProfileDecoder {
 public:
  struct Reading {
    uint16_t start = 0, stop = 0;
    Text codes;        // of the data patterns
    float module = 0;  // in pixels
    float error = 0;   // what the drawing is off by, as a part of the contrast
    // How much worse the drawing gets with the next best character, in squared errors. Chance gives
    // values up to about 15.
    float lead = 0;
  };

  // Grey values across the bars.
  explicit ProfileDecoder(std::span<const uint8_t> samples) : line_(samples) {}
  const SampleSequence& Line() const { return line_; }

  // How much the picture looks like the start and the stop pattern of such a symbol at this place:
  // 1 is the same. It takes next to no time.
  float LikenessOfGuards(const SymbolLayout& layout, const ModulePlace& place) const;

  // The symbol whose bars lie about there. None where the drawing stays different, or does not tell
  // each character from all others.
  std::optional<Reading> Decode(const SymbolLayout& layout, const ModulePlace& place) const;

 private:
  // Of one guard, the first part of a symbol or the last.
  float LikenessOfGuard(const SymbolSlot& guard, bool isStart, const ModulePlace& place) const;
  // With one of kBlurs to begin with.
  std::optional<Reading> Read(const SymbolLayout& layout, const ModulePlace& place,
                              size_t blur) const;

  SampleSequence line_;
};

}  // namespace korvo::scanner
