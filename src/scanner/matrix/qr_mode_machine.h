#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "common/text.h"
#include "scanner/coding/bits.h"

namespace korvo::scanner {

// Reads the data of a QR Code or Micro QR Code: segments that each begin with the mode in which
// they are written (ISO/IEC 18004, clause 7.4).
class QrModeMachine {
 public:
  struct Symbol {
    bool micro;
    int version;
  };

  // The first `dataBits` of the data codewords.
  QrModeMachine(Symbol symbol, std::vector<uint8_t> data, int dataBits);

  // Throws IndexOutOfRangeException where the data is not what a writer makes.
  void Run();

  Text GetText() const;
  // The characters as the symbol holds them, Kanji in Shift JIS.
  std::vector<uint8_t> GetBytes() const;
  // Structured append: count, place and parity, or 0.
  std::array<int32_t, 3> AppendFields() const { return appendFields_; }
  // Whether the data ends as the standard has it: what is left after the text is padding.
  bool EndsWithPadding() const;

 private:
  enum class Mode { End, Numeric, Alphanumeric, Byte, Kanji, Append, Eci, Fnc1First, Fnc1Second };

  int Remaining() const { return dataBits_ - 8 * bits_.Position() - bits_.BitOffset(); }
  int Take(int bits);
  int TakeCharCount(Mode mode);
  Mode ModeIndicator();
  Mode MicroModeIndicator();
  void Segment(Mode mode);

  void NumericSegment();
  void AlphanumericSegment();
  void ByteSegment();
  void KanjiSegment();
  void StructuredAppendSegment();
  void EciSegment();
  void Fnc1FirstSegment();
  void Fnc1SecondSegment();

  // Bytes that share a character set.
  struct Piece {
    int eci;  // kNoEci where the symbol names none
    std::string bytes;
  };
  static constexpr int kNoEci = -1;
  void Append(int eci, std::string_view bytes);

  Symbol symbol_;
  BitStream bits_;
  int dataBits_;
  int eci_ = kNoEci;
  bool fnc1_ = false;
  std::array<int32_t, 3> appendFields_{};
  std::vector<Piece> pieces_;
};

}  // namespace korvo::scanner
