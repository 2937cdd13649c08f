#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "common/text.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// What a QR Code or Micro QR Code says.
struct QrContent {
  Text text;
  // What the text was made of, byte for byte as the symbol holds it.
  std::vector<uint8_t> bytes;
  bool micro = false;
  bool mirrored = false;  // rows and columns were exchanged
  int version = 0;        // 1 to 40, of Micro QR 1 to 4
  // Structured append: the symbols that belong together, this one's place (from 0), and the parity
  // that all of them share. 0 for a symbol that stands alone.
  std::array<int32_t, 3> appendFields{};
};

// Reads symbols from their modules.
namespace QrDecoder {

// One pixel for each module, without the quiet zone: dark is below 128, light from there on. The
// further from it, the plainer the module is; 128 is one that nobody could see. None where the
// modules hold no text that can be relied on.
std::optional<QrContent> Decode(const GrayImage& modules);

}  // namespace QrDecoder
}  // namespace korvo::scanner
