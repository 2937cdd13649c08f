#pragma once

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "symbology/aztec_tables.h"

namespace korvo::scanner {

// Reads the data bits of an Aztec symbol (ISO/IEC 24778): codes of five modes, some of which change
// the mode, for good or for one character.
class AztecBitStreamDecoder {
 public:
  // One byte of 0 or 1 for each bit.
  explicit AztecBitStreamDecoder(std::vector<uint8_t> bits) : bits_(std::move(bits)) {}

  // What the symbol says. Throws IndexOutOfRangeException where the bits are not what a writer
  // makes.
  EciBytes Decode();

 private:
  using Mode = symbology::AztecMode;

  bool Has(int bits) const { return bits <= static_cast<int>(bits_.size()) - position_; }
  int Read(int bits);
  void Add(std::string_view bytes) { text_.Add(eci_, bytes); }

  bool ApplyLatchOrShift(int code);
  void AddCharacter(int code);
  void ReadBinaryShift();
  void ReadFlag();

  std::vector<uint8_t> bits_;
  int position_ = 0;
  // The mode of the next code, and of those after its character.
  Mode mode_ = Mode::Upper, latched_ = Mode::Upper;
  int eci_ = EciBytes::kNoEci;
  EciBytes text_;
};

}  // namespace korvo::scanner
