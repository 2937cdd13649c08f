#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "common/text.h"
#include "symbology/aztec_tables.h"

namespace korvo::generator {

// Bits in the order in which a symbol holds them.
class AztecBitArray {
 public:
  // The lowest `count` bits of `value`, highest first.
  void AppendBits(int value, int count) {
    for (int bit = count - 1; bit >= 0; --bit) bits_.push_back(value >> bit & 1);
  }
  void Reserve(int bits) { bits_.reserve(bits); }
  size_t Size() const { return bits_.size(); }
  bool operator[](size_t index) const { return bits_[index]; }

  // Whether a run of bytes could follow: the text ends in a mode that has a code for it.
  bool endsBeforeBytes = false;

 private:
  std::vector<uint8_t> bits_;  // one each
};

// Turns bytes into the fewest data bits of an Aztec symbol (ISO/IEC 24778, clause 8): the shortest
// way from the start of the text to its end, where every place in the text can be reached in each
// of the five modes.
class AztecHighLevelEncoder {
 public:
  // Every character of `text` stands for a byte.
  static AztecBitArray Encode(TextView text);

 private:
  using Mode = symbology::AztecMode;

  // The shortest way to have written the text up to some place and then be in some mode, by its
  // last step.
  struct State {
    int bitCount;
    enum Step : uint8_t { kLatch, kCharacter, kBinaryShift } step;
    Mode other;    // that a latch comes from, or that the character is of
    int previous;  // the place before the step
  };

  // Bytes in binary shift tell their number in 5 or in 16 bits.
  struct Run {
    int shortest, longest;
    int lengthBits;
  };
  static constexpr Run kShortRun{1, 31, 5};
  static constexpr Run kLongRun{32, 31 + 2047, 16};

  explicit AztecHighLevelEncoder(TextView text);

  State& At(int place, Mode mode) { return states_[place][static_cast<size_t>(mode)]; }
  // Takes a step unless a way as short is known.
  void Offer(int place, Mode mode, const State& state);

  void EndBinaryShiftsAt(int place);
  void EndBinaryShift(int place, Mode mode, const Run& run, int& start);
  void LatchAt(int place);
  void AppendCharactersAt(int place);
  void AppendCode(int place, int length, Mode mode);

  AztecBitArray ToBitArray();
  void AppendStep(int place, Mode mode, AztecBitArray& bits);

  TextView text_;
  std::vector<std::array<State, symbology::kAztecModes>> states_;
  // The best places to begin runs that reach to the current place, by mode.
  std::array<int, symbology::kAztecModes> shortRunStarts_{}, longRunStarts_{};
};

}  // namespace korvo::generator
