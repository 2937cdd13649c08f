#pragma once

#include <memory>
#include <optional>

#include "extras/text/cff_font.h"
#include "extras/text/more_sfnt_tables.h"
#include "extras/text/positioning_table.h"
#include "text/font_face.h"

// What stands in a face's file and no drawn text needs.
namespace korvo::text {

// The table of PostScript outlines; null for a face with TrueType outlines.
std::unique_ptr<CffFont> ReadCffFont(const FontFace& face);

// How much farther apart two characters of a face stand than their advances say, in design units. A
// font whose kerning is broken has none.
class PairKerning {
 public:
  explicit PairKerning(std::shared_ptr<const FontFace> face);
  int Between(char32_t first, char32_t second, bool usePositioningTable = true) const;

 private:
  std::shared_ptr<const FontFace> face_;
  std::optional<KernTable> pairs_;
  std::optional<OpenTypePositioningTable> positioning_;
};

}  // namespace korvo::text
