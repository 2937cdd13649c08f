#pragma once

#include <array>
#include <vector>

#include "scanner/linear/matching/linear_symbology.h"

namespace korvo::scanner {

// The patterns of one part of a symbol as ink, 0 to 1, blurred by the same amount and sampled in
// steps of half a module, with a margin on both sides for what blur carries there.
struct BlurredPart {
  static constexpr int kStepsOfModule = 2;
  static constexpr int kMargin = 2 * kStepsOfModule;
  static constexpr int kLanes = 16;  // patterns that are worked on at once

  int count = 0, length = 0, stride = 0;
  std::vector<float> rows;     // pattern after pattern; the last is the mean of all
  std::vector<float> columns;  // the same, step after step
  std::vector<float> squares;  // of each pattern's steps

  const float* Ink(int pattern) const { return &rows[(pattern < 0 ? count : pattern) * length]; }
};

// From sharp to hardly legible, in modules.
inline constexpr std::array kBlurs = {0.3f, 0.45f, 0.6f, 0.75f, 0.9f, 1.1f};
using PartInAllBlurs = std::array<BlurredPart, kBlurs.size()>;
// Drawn once for each part, which must live on.
const PartInAllBlurs& DrawingsOf(const SymbolCharacterMatcher& part);

// One part of a symbol and the step where it begins.
struct SymbolSlot {
  const SymbolCharacterMatcher* part = nullptr;
  const PartInAllBlurs* drawings = nullptr;
  int firstStep = 0;
  bool isData = false;
};

// A symbol of so many characters, part by part.
struct SymbolLayout {
  std::vector<SymbolSlot> slots;
  int steps = 0, elements = 0;

  void Append(const SymbolCharacterMatcher& part, bool isData);
  float Modules() const { return static_cast<float>(steps) / BlurredPart::kStepsOfModule; }

  // All that a symbology's symbols may have, the shortest first. They are worked out once for each
  // family.
  using List = std::vector<SymbolLayout>;
  static const List& AllOf(const MultiWidthSymbology& symbology);
  static const List& AllOf(const EanUpcSymbology& symbology);
};

}  // namespace korvo::scanner
