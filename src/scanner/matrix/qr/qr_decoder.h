#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "common/text.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

struct QrSymbol {
  enum Kind { QrCodeSymbol, MicroQrSymbol };

  Kind kind = QrCodeSymbol;
  Text text;
  // What the text was made of, byte for byte as the symbol holds it.
  std::vector<uint8_t> bytes;
  int version = 0;        // 1 to 40, of Micro QR 1 to 4
  bool mirrored = false;  // rows and columns were exchanged
  // Structured append: the symbols that belong together, this one's place (from 0), and the parity
  // that all of them share. 0 for a symbol that stands alone.
  std::array<int32_t, 3> appendFields{};
  // Clockwise round the symbol, unless it is mirrored, from the corner between its finder patterns,
  // or the one with the finder pattern of a Micro QR Code.
  PointQuad corners{};

  // From the corners of its modules as the image shows them, clockwise from the same one.
  void PlaceAt(PointQuad seen) {
    if (mirrored) std::swap(seen[1], seen[3]);
    corners = seen;
  }
};

// Reads symbols from their modules.
namespace QrDecoder {

// One pixel for each module, without the quiet zone: dark is below 128, light from there on. The
// further from it, the plainer the module is; 128 is one that nobody could see. None where the
// modules hold no text that can be relied on: where they could be corrected, `why` then tells what
// is wrong with their data. Where the symbol is only the caller knows.
std::optional<QrSymbol> Decode(const GrayImage& modules, std::string* why = nullptr);

}  // namespace QrDecoder
}  // namespace korvo::scanner
