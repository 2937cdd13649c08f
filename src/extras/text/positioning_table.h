#pragma once

#include <variant>

#include "extras/text/layout_table.h"

namespace korvo::text {

// How a glyph is moved and how its advance changes, in design units.
struct ValueRecord {
  int16_t xPlacement = 0, yPlacement = 0, xAdvance = 0, yAdvance = 0;
};

struct AnchorTable {
  int16_t x = 0, y = 0;
};

struct SingleAdjustment {
  CoverageTable coverage;
  std::vector<ValueRecord> values;  // one for all glyphs, or one for each
};

// Kerning, by pairs of glyphs or of classes.
class PairAdjustment {
 public:
  static PairAdjustment Read(LayoutReader& reader, size_t position, uint16_t format);
  // How much wider the first glyph is before the second; 0 for other pairs.
  int GetPairAdjustment(uint16_t first, uint16_t second) const;

 private:
  struct Pair {
    uint16_t second;
    int16_t advance;
  };

  CoverageTable coverage_;
  std::vector<std::vector<Pair>> pairSets_;
  ClassDefTable firstClasses_, secondClasses_;
  size_t secondClassCount_ = 0;
  std::vector<int16_t> advances_;  // row by row, a row for each class of first glyphs
};

// Marks on base glyphs and on other marks.
struct MarkAttachment {
  CoverageTable marks, bases;
  std::vector<uint16_t> markClasses;
  std::vector<AnchorTable> markAnchors;
  std::vector<std::optional<AnchorTable>> baseAnchors;  // for each base one of each class
};

using PositioningSubtable = std::variant<UnsupportedSubtable, SingleAdjustment, PairAdjustment,
                                         MarkAttachment, ContextSubtable>;
using PositioningLookup = LayoutLookup<PositioningSubtable>;

// GPOS. Only its kerning is used.
class OpenTypePositioningTable : public LayoutTable {
 public:
  // What comes behind damage in the table is lost; what was read before stays.
  static OpenTypePositioningTable Read(std::span<const uint8_t> table);

  const std::vector<PositioningLookup>& Lookups() const { return lookups_; }
  // The first adjustment that is not 0, whatever feature it belongs to.
  int GetPairAdjustment(uint16_t first, uint16_t second) const;

 private:
  std::vector<PositioningLookup> lookups_;
};

}  // namespace korvo::text
