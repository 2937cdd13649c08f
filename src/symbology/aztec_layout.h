#pragma once

#include <cstdint>
#include <vector>

namespace korvo::symbology {

// Which module of an Aztec Code symbol is what (ISO/IEC 24778, clause 7). Modules are numbered
// row * size + column.
struct AztecLayout {
  AztecLayout(bool compact, int layers);
  // Made once for each kind of symbol. `layers` is 1 to 4 where compact, else 1 to 32.
  static const AztecLayout& Of(bool compact, int layers);
  static int SizeOf(bool compact, int layers);

  int size;  // modules along one side; there is no quiet zone
  // Dark in every symbol of the kind: rings and orientation marks of the core, and the reference
  // grid. A module may stand here twice.
  std::vector<uint16_t> darkModules;
  // One for each bit of the mode message, and of the data codewords with their error correction.
  std::vector<uint16_t> modeMessageModules, dataModules;

 private:
  uint16_t Number(int column, int row) const { return static_cast<uint16_t>(row * size + column); }
  void PlaceReferenceGrid();
  void PlaceBullseye(int radius);
  void PlaceModeMessage(bool compact);
  void PlaceData(bool compact, int layers);
};

}  // namespace korvo::symbology
