#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/gray_picture.h"

namespace korvo::peers {

// `symbology` is one of zint's BARCODE_ numbers; the options mean what its manual says.
struct ZintSettings {
  int symbology = 20;  // Code 128
  int option1 = -1, option2 = 0, option3 = 0;
  int inputMode = 1;  // UTF-8; 0 bytes, 2 GS1, 8 more for escapes
  float height = 0;   // in modules, for linear symbols
  int eci = 0;
  bool refusesWarnings = false;          // data that breaks the rules of its content, too
  int appendPlace = 0, appendCount = 0;  // structured append; places begin at 1
  std::string appendId = {};
};

// The module grid, row by row, true is dark; rows of linear symbols stand once. Throws
// std::runtime_error with zint's own words where it refuses the text.
std::vector<std::vector<bool>> ZintModules(const ZintSettings& settings, std::string_view text);

// The symbol with its quiet zones as an EMF file.
std::vector<uint8_t> ZintEmf(const ZintSettings& settings, std::string_view text);

// What belongs under the bars of a linear symbol: its text, check characters included.
std::string ZintPrintedText(const ZintSettings& settings, std::string_view text);

// The symbol with `quietZone` modules of white around it, `moduleSize` pixels a module: fractions
// give the grey edges that a camera or scanner gives. No text under the bars.
GrayPicture DrawZint(const ZintSettings& settings, std::string_view text, double moduleSize,
                     int quietZone = 10);

}  // namespace korvo::peers
