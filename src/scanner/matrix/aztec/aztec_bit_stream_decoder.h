#pragma once

#include <cstdint>
#include <string>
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

  // What the symbol says. Throws UnreadableException where the bits are not what a writer
  // makes.
  EciBytes Decode();

 private:
  using Mode = symbology::AztecMode;

  bool Has(int bits) const { return bits <= static_cast<int>(bits_.size()) - position_; }
  int Read(int bits);
  void Add(std::string_view bytes);

  // Several symbols that hold a text together say so before it.
  bool IsOneOfSeveral() const;
  // What follows so much of it is text.
  void EndHeader(size_t length);

  bool ApplyLatchOrShift(int code);
  void AddCharacter(int code);
  void ReadBinaryShift();
  void ReadFlag();

  std::vector<uint8_t> bits_;
  int position_ = 0;
  // The mode of the next code, and of those after its character. A shift ends in the mode that it
  // began in, even where only another shift had led there.
  Mode mode_ = Mode::Upper, latched_ = Mode::Upper;
  int eci_ = EciBytes::kNoEci;
  bool isHeader_ = false;
  std::string header_;
  EciBytes text_;
};

}  // namespace korvo::scanner
