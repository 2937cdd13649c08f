/*
 * Reads Codabar by handing the engine for lines one symbology, which is built on the first call
 * and then shared.
 */
#include "scanner/linear/readers/codabar_reader.h"

#include "scanner/linear/matching/linear_scan_engine.h"

namespace korvo::scanner {

const TwoWidthSymbology& CodabarSymbology::Instance() {
  constexpr size_t kDataCharacters = 16;  // the others begin and end symbols
  static const std::span<const symbology::Widths> patterns(symbology::kCodabar);
  // The first pattern after the data characters reads as A, the next as B and so on. Start and
  // stop take the same list.
  static const BarPatternList letters(patterns.subspan(kDataCharacters), u'A');
  static const TwoWidthSymbology symbology(
      {.readType = BarCodeReadType::Codabar, .quietZoneRatio = 6, .gapAfter = 1}, letters, letters,
      BarPatternList(patterns.first(kDataCharacters), symbology::kCodabarAlphabet));
  return symbology;
}

DecodeResultList CodabarReader::Read(ScanLine& line) {
  return LinearScanEngine::Scan(line, CodabarSymbology::Instance());
}

}  // namespace korvo::scanner
