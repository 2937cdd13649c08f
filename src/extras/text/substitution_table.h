#pragma once

#include <variant>

#include "extras/text/layout_table.h"

namespace korvo::text {

struct SingleSubstitution {
  CoverageTable coverage;
  uint16_t delta = 0;                 // added to the glyph, or:
  std::vector<uint16_t> substitutes;  // one for each
};

// One glyph becomes several, or one of several.
struct SetSubstitution {
  CoverageTable coverage;
  std::vector<std::vector<uint16_t>> sets;
  bool isAlternate = false;
};

struct Ligature {
  uint16_t glyph;
  std::vector<uint16_t> components;  // behind the first
};

struct LigatureSubstitution {
  CoverageTable coverage;
  std::vector<std::vector<Ligature>> sets;
};

using SubstitutionSubtable = std::variant<UnsupportedSubtable, SingleSubstitution, SetSubstitution,
                                          LigatureSubstitution, ContextSubtable>;
using SubstitutionLookup = LayoutLookup<SubstitutionSubtable>;

// GSUB. Texts are drawn without substitutions; the table tells what a font could do.
class OpenTypeSubstitutionTable : public LayoutTable {
 public:
  // What comes behind damage in the table is lost; what was read before stays.
  static OpenTypeSubstitutionTable Read(std::span<const uint8_t> table);

  const std::vector<SubstitutionLookup>& Lookups() const { return lookups_; }

 private:
  std::vector<SubstitutionLookup> lookups_;
};

}  // namespace korvo::text
