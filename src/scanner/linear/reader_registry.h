#pragma once

#include <algorithm>
#include <iterator>
#include <optional>

#include "scanner/context/failures.h"
#include "scanner/context/work_limit.h"
#include "scanner/linear/matching/scan_line.h"
#include "symbology/types.h"

namespace korvo::scanner {

// Blurred symbols are sought kind by kind.
enum class Bars {
  EanUpc,         // a few whole modules each, quick to try
  Modules,        // whole modules
  NarrowAndWide,  // two widths, which make symbols of many things
  Few,            // not sought: blur makes them of anything
  Others,         // not sought: blur leaves too little of them
};

// How a symbol of a few bars, which are found anywhere, must stand apart from all else: in narrow
// elements. Letters are lower, lines on paper longer.
struct Clearance {
  double leastHeight, mostHeight, quietZone;
  // How much of the quiet zone is enough where the picture ends.
  double atBorder = quietZone;
};

// What symbols of a type are like, and what that says of texts that were read.
struct SymbolTraits {
  Bars bars = Bars::Modules;
  // Of a whole symbol, where its place holds all of them: wide elements may divide it.
  int fewestBars = 0;
  // Whether a check character tells a whole symbol from what is left of a damaged one.
  bool isProved = true;
  // Whether a character with one bar or space of another width is none.
  bool isSelfChecking = false;
  // How high a symbol is at least, in its widths, where words now and then have the right check
  // characters: of lower ones a single line proves nothing.
  double lowest = 0;
  // Parts of other symbols read as texts up to this length.
  size_t shortText = 0;
  // Parts of a symbol begin and end like a whole one, and read as texts up to this length.
  size_t textOfPart = 0;
  // Letters and patterns look like short symbols.
  bool isEverywhere = false;
  // Any few bars look like one.
  bool isOfFewBars = false;
  std::optional<Clearance> clearance = std::nullopt;
  // Whether an add-on may stand behind it, and whether it is one.
  bool hasAddOns = false, isAddOn = false;
  // All types of a family have the same bars, or are built on each other. It goes by one of them.
  BarCodeReadType family{};
};

// One type and who reads it on a line. Types that one reader tells apart stand next to each other.
struct ReaderPlugin {
  BarCodeReadType type{};
  DecodeResultList (*read)(ScanLine& line) = nullptr;
  SymbolTraits traits;
  // Types that tell less of the same bars.
  BarCodeReadType preferredOver{};
  // The type that puts a 0 before the same text.
  BarCodeReadType withoutZero{};

  void Decode(ScanLine& line, DecodeResultList& found) const {
    std::ranges::move(read(line), std::back_inserter(found));
  }
};

// The readers that one scan asks for.
class ReaderSet {
 public:
  void Add(const ReaderPlugin& plugin) { plugins_.Add(plugin); }
  bool IsEmpty() const { return plugins_.IsEmpty(); }
  DecodeResultList DecodeLine(ScanLine& line) const {
    DecodeResultList found;
    WorkLimit::Count(330 * std::ssize(line.GetRuns()));
    plugins_.DecodeAll(line, found);
    return found;
  }

 private:
  PluginComposite<ReaderPlugin> plugins_;
};

namespace ReaderRegistry {

// The row of one type; an empty one for types that are not linear.
const ReaderPlugin& PluginOf(BarCodeReadType type);
inline const SymbolTraits& TraitsOf(BarCodeReadType type) { return PluginOf(type).traits; }
// Whether both types have the same bars, or one is built on the other.
bool AreRelated(BarCodeReadType a, BarCodeReadType b);
// Of the symbols of any of these types.
int FewestBars(BarCodeReadType types);
// The readers of any of these types, or only of those with such bars.
ReaderSet CreateReaderSet(BarCodeReadType types, std::optional<Bars> bars = std::nullopt);

}  // namespace ReaderRegistry
}  // namespace korvo::scanner
