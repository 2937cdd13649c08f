#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "scanner/coding/bits.h"
#include "scanner/coding/eci_bytes.h"

namespace korvo::scanner {

// What the data of a QR Code has said so far.
struct QrDecodeState {
  // Adds the bytes of a segment that is read.
  void FlushSegment(std::string_view segment) { bytes.Add(eci, segment); }

  EciBytes bytes;
  int eci = EciBytes::kNoEci;  // the character set of the bytes that follow
  bool fnc1 = false;           // the text follows GS1's rules or those of an industry
  // Structured append: count, place and parity, or 0.
  std::array<int32_t, 3> appendFields{};
};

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

  // Throws UnreadableException where the data is not what a writer makes.
  void Run();

  const QrDecodeState& State() const { return state_; }
  // Whether the data ends as the standard has it: what is left after the text is padding.
  bool EndsWithPadding() const;

 private:
  // Reads one segment.
  using QrModeHandler = void (QrModeMachine::*)();
  // By mode indicator; none where that stands for no mode.
  using QrModeHandlerMap = std::array<QrModeHandler, 16>;
  static const QrModeHandlerMap kQrModeDispatcher, kMicroQrModeDispatcher;

  int Remaining() const { return dataBits_ - 8 * bits_.Position() - bits_.BitOffset(); }
  int Take(int bits);

  // The handler of the next segment; none at the end.
  QrModeHandler QrModeIndicatorReader();
  QrModeHandler MicroQrModeIndicatorReader();

  enum CountedMode { kNumeric, kAlphanumeric, kByte, kKanji };
  int TakeCharCount(CountedMode mode);
  void NumericSegment();
  void AlphanumericSegment();
  void ByteSegment();
  void KanjiSegment();
  void StructuredAppendSegment();
  void EciSegment();
  void Fnc1FirstSegment();
  void Fnc1SecondSegment();

  Symbol symbol_;
  BitStream bits_;
  int dataBits_;
  QrDecodeState state_;
};

}  // namespace korvo::scanner
