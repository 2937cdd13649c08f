#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

namespace korvo::symbology {

// The modules of a QR Code: rows from the top, bit c of a row is its column c, set where dark.
using QrRow = std::bitset<177>;
using QrMatrix = std::vector<QrRow>;

// What all symbols of a version have in common (ISO/IEC 18004, clauses 6.3 and 7.7).
struct QrLayout {
  explicit QrLayout(int version);
  // Made once for each version. Throws BarcodeException where there is no such version.
  static const QrLayout& Of(int version);

  int size;
  // Finder, separator, timing and alignment patterns, version information and the dark module;
  // light where format information and data belong.
  QrMatrix functionPatterns;
  // Set where a module belongs to the data, the remainder bits included.
  QrMatrix dataModules;
  // The data modules in the order in which the codewords' bits fill them, the highest bit of the
  // first codeword first.
  struct Module {
    uint8_t row, column;
  };
  std::vector<Module> dataOrder;

 private:
  void PlaceFinderPattern(int left, int top);
  void PlaceAlignmentPatterns(int version);
  void PlaceTimingPatterns();
  void PlaceFormatInfoAreas();
  void PlaceVersionInfo(int version);
  void OrderDataModules();
  void Place(int column, int row, bool dark);
};

}  // namespace korvo::symbology
