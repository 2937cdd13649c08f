#pragma once

#include <unicode/ubidi.h>
#include <unicode/uscript.h>

#include <memory>
#include <vector>

#include "common/text.h"
#include "text/font.h"
#include "text/placed_line.h"

namespace korvo::text {

// A text of scripts whose letters depend on each other or run from right to left; see Paragraph.
class ShapedText {
 public:
  static bool IsNeededFor(TextView text);

  ShapedText(Text text, const Font& font, UBiDiLevel direction);

  PlacedLine Line(size_t first, size_t end) const;

 private:
  // Characters that are drawn in one go: of one script, which is USCRIPT_COMMON for those that are
  // set as typed, and from one typeface.
  struct Item {
    size_t start, end;
    const raster::Typeface* typeface;
    UScriptCode script;
    bool isSpace;
    UScriptCode neighbour = USCRIPT_COMMON;  // of the letters around signs that have none
  };
  struct Closer {
    void operator()(UBiDi* order) const { ubidi_close(order); }
  };
  using Order = std::unique_ptr<UBiDi, Closer>;

  static Order NewOrder();
  Item ReadItem(size_t start);
  const raster::Typeface* Choose(std::u32string_view letter);
  const raster::Typeface* Keep(std::shared_ptr<const raster::Typeface> typeface);
  void FindNeighbours();
  void PlaceRun(size_t start, size_t end, bool isRightToLeft, PlacedLine& line) const;

  const Text text_;
  const Font font_;
  Order order_;
  std::vector<std::shared_ptr<const raster::Typeface>> typefaces_;
  std::vector<Item> items_;
};

}  // namespace korvo::text
