#pragma once

#include <optional>
#include <string>
#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "scanner/imaging/gray_image.h"
#include "symbology/aztec_layout.h"

namespace korvo::scanner {

// What the core of an Aztec symbol tells about it, and how to read the rest. Modules are one pixel
// each: dark is below 128, light from there on, and the further from it, the plainer they are.
struct AztecSymbolCandidate {
  // Modules along one side of the core, with the ring that holds the mode message.
  static constexpr int kCompactCore = 11, kFullCore = 15;

  bool isCompact = false;
  int rotation = 0;  // quarter turns clockwise from the symbol to the core as it was seen
  int layers = 0;
  int dataWords = 0;

  // `core` holds nothing but the core. None where that is not one of an Aztec symbol.
  static std::optional<AztecSymbolCandidate> Read(const GrayImage& core);

  const symbology::AztecLayout& Layout() const {
    return symbology::AztecLayout::Of(isCompact, layers);
  }
  // `modules` is the whole symbol, upright. None where it holds no text that can be relied on:
  // where it could be corrected, `why` then tells what is wrong with its data.
  std::optional<EciBytes> Decode(const GrayImage& modules, std::string* why = nullptr) const;
  // The bits of the corrected data codewords, without those that only keep a codeword from being
  // all dark or all light.
  std::optional<std::vector<uint8_t>> ReadDataBits(const GrayImage& modules) const;
};

}  // namespace korvo::scanner
