/*
 * Finds the shortest bit sequence for a text by dynamic programming. For each place in the text
 * and each mode, states_ keeps the cheapest way to get there, with its last step. Encode goes
 * through the places from left to right and offers byte runs, latches and characters to those
 * states. ToBitArray then follows the steps back from the cheapest end and writes them out in
 * forward order.
 */
#include "generator/matrix/aztec_high_level_encoder.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>

namespace korvo::generator {
namespace {

using symbology::AztecCodeBits;
using symbology::AztecLatch;
using symbology::AztecMode;
using symbology::AztecShiftCode;
using symbology::kAztecLatches;
using symbology::kAztecModes;

// The modes that have a code for bytes.
constexpr AztecMode kRunModes[] = {AztecMode::Upper, AztecMode::Lower, AztecMode::Mixed};

// Must follow the order of the values in AztecMode: ToBitArray uses the index of a state to get
// its mode.
constexpr AztecMode kModes[kAztecModes] = {AztecMode::Upper, AztecMode::Lower, AztecMode::Digit,
                                           AztecMode::Mixed, AztecMode::Punct};

// By mode and byte.
constexpr auto kCodes = [] {
  std::array<std::array<uint8_t, 256>, kAztecModes> codes{};
  for (int mode = 0; mode < kAztecModes; ++mode) {
    const TextView characters = symbology::kAztecCharacters[mode];
    for (size_t code = 1; code < characters.size(); ++code) {
      // Entries of 0 are skipped, so byte 0 has no code in any mode and can only be written in a
      // byte run.
      if (characters[code] != 0) codes[mode][characters[code]] = static_cast<uint8_t>(code);
    }
  }
  return codes;
}();

// 0 where the mode does not have the character, which no mode uses for one.
int CodeOf(char16_t byte, AztecMode mode) { return kCodes[static_cast<size_t>(mode)][byte & 0xFF]; }

// Of the two characters that `text` begins with; 0 where they have none together.
int PairCode(TextView text) {
  // The pairs end with a space or a line feed, so other places need no search.
  if (text.size() < 2 || (text[1] != u' ' && text[1] != u'\n')) return 0;
  const auto pair = std::ranges::find(symbology::kAztecPairs, text.substr(0, 2));
  if (pair == std::end(symbology::kAztecPairs)) return 0;
  return symbology::kFirstAztecPairCode + static_cast<int>(pair - symbology::kAztecPairs);
}

}  // namespace

AztecBitArray AztecHighLevelEncoder::Encode(TextView text) {
  AztecHighLevelEncoder encoder(text);
  const int end = static_cast<int>(text.size());
  for (int place = 0; place <= end; ++place) {
    // Runs that end here come first, because latches may start from the state they reach.
    // Characters come last, as they build on the final bit counts of this place.
    encoder.EndBinaryShiftsAt(place);
    encoder.LatchAt(place);
    if (place < end) encoder.AppendCharactersAt(place);
  }
  return encoder.ToBitArray();
}

AztecHighLevelEncoder::AztecHighLevelEncoder(TextView text) : text_(text) {
  // Half the maximum, so that the cost of a step can be added to an unreached state without
  // overflow.
  constexpr int kUnreached = std::numeric_limits<int>::max() / 2;
  states_.resize(text.size() + 1);
  for (auto& states : states_) states.fill({kUnreached, State::kLatch, Mode::Upper, 0});
  // A symbol begins in upper mode; this is the only state that needs no step.
  At(0, Mode::Upper).bitCount = 0;
}

void AztecHighLevelEncoder::Offer(int place, Mode mode, const State& state) {
  if (state.bitCount < At(place, mode).bitCount) At(place, mode) = state;
}

void AztecHighLevelEncoder::LatchAt(int place) {
  for (const AztecLatch& latch : kAztecLatches) {
    // A latch is written in the mode it leaves, so that mode's code length is its price.
    const int bitCount = At(place, latch.from).bitCount + AztecCodeBits(latch.from);
    Offer(place, latch.to, {bitCount, State::kLatch, latch.from, place});
  }
}

void AztecHighLevelEncoder::AppendCharactersAt(int place) {
  for (const Mode mode : kModes) {
    if (CodeOf(text_[place], mode) > 0) AppendCode(place, 1, mode);
  }
  if (PairCode(text_.substr(place)) > 0) AppendCode(place, 2, Mode::Punct);
}

void AztecHighLevelEncoder::AppendCode(int place, int length, Mode mode) {
  for (const Mode from : kModes) {
    // Without a shift code from this mode, the character can only be reached by a latch.
    if (from != mode && AztecShiftCode(from, mode) < 0) continue;
    // After a shift the character takes 5 bits, since shifts lead only to upper and punctuation.
    // From digit mode, with its codes of 4 bits, that makes 9. The mode afterwards is still
    // `from`.
    const int bitCount = At(place, from).bitCount + AztecCodeBits(from) + (from == mode ? 0 : 5);
    Offer(place + length, from, {bitCount, State::kCharacter, mode, place});
  }
}

void AztecHighLevelEncoder::EndBinaryShiftsAt(int place) {
  for (const Mode mode : kRunModes) {
    EndBinaryShift(place, mode, kShortRun, shortRunStarts_[static_cast<size_t>(mode)]);
    EndBinaryShift(place, mode, kLongRun, longRunStarts_[static_cast<size_t>(mode)]);
  }
}

void AztecHighLevelEncoder::EndBinaryShift(int place, Mode mode, const Run& run, int& start) {
  // The latest place where a run of the least length can begin: for a run ending at 40 it is 39
  // for the short form and 8 for the long one.
  const int newest = place - run.shortest;
  if (newest < 0) return;
  const auto bitsWithRunFrom = [&](int begin) {
    // The shift code, the length and 8 bits a byte: three bytes in the short form cost 5 + 5 + 24
    // = 34 bits.
    return At(begin, mode).bitCount + 5 + run.lengthBits + 8 * (place - begin);
  };
  const auto improve = [&](int begin) {
    // One more byte adds 8 bits to both sides, so the better start stays the better one at later
    // places and need not be searched for again. On a tie the later start wins, as it stays within
    // the longest run for longer.
    if (bitsWithRunFrom(begin) <= bitsWithRunFrom(start)) start = begin;
  };
  // The best run neither begins nor ends with a character that the mode has a code for.
  if (CodeOf(text_[newest], mode) == 0) improve(newest);
  // Returns only after the start was updated, which later places need even if no run ends here.
  if (CodeOf(text_[place - 1], mode) > 0) return;
  // The best start has fallen out of reach, so all those in reach are compared anew. For a short
  // run ending at 40 with its start at 5, these are 9 to 39.
  if (place - start > run.longest) {
    start = place - run.longest;
    for (int begin = start + 1; begin <= newest; ++begin) improve(begin);
  }
  Offer(place, mode, {bitsWithRunFrom(start), State::kBinaryShift, mode, start});
}

AztecBitArray AztecHighLevelEncoder::ToBitArray() {
  const auto& ends = states_.back();
  const auto shortest = std::ranges::min_element(ends, {}, &State::bitCount);
  int place = static_cast<int>(text_.size());
  Mode mode = kModes[shortest - ends.begin()];
  AztecBitArray bits;
  bits.Reserve(shortest->bitCount);
  bits.endsBeforeBytes = std::ranges::find(kRunModes, mode) != std::end(kRunModes);
  std::vector<std::pair<int, Mode>> steps;
  steps.reserve(text_.size() + 1);
  // Ends at the one state without a step. Each step costs bits, so latches cannot lead back in a
  // circle.
  while (place > 0 || mode != Mode::Upper) {
    steps.emplace_back(place, mode);
    const State& state = At(place, mode);
    place = state.previous;
    // Only a latch changes the mode. For a character, `other` may be a mode shifted to for that
    // character alone.
    if (state.step == State::kLatch) mode = state.other;
  }
  for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
    AppendStep(step->first, step->second, bits);
  }
  return bits;
}

void AztecHighLevelEncoder::AppendStep(int place, Mode mode, AztecBitArray& bits) {
  const State& state = At(place, mode);
  const int length = place - state.previous;
  switch (state.step) {
    case State::kLatch:
      for (const AztecLatch& latch : kAztecLatches) {
        if (latch.from != state.other || latch.to != mode) continue;
        bits.AppendBits(latch.code, AztecCodeBits(latch.from));
      }
      return;
    case State::kCharacter:
      // The shift code has the length of the mode that stays, the character after it that of its
      // own mode.
      if (state.other != mode)
        bits.AppendBits(AztecShiftCode(mode, state.other), AztecCodeBits(mode));
      bits.AppendBits(length == 1 ? CodeOf(text_[state.previous], state.other)
                                  : PairCode(text_.substr(state.previous)),
                      AztecCodeBits(state.other));
      return;
    case State::kBinaryShift:
      bits.AppendBits(symbology::kAztecBinaryShift, 5);
      if (length <= kShortRun.longest) {
        bits.AppendBits(length, kShortRun.lengthBits);
      } else {
        // The value is at most 2047, so the first five of the 16 bits are zero, which tells a
        // reader that a long length follows. Forty bytes are written as 9.
        bits.AppendBits(length - kShortRun.longest, kLongRun.lengthBits);
      }
      for (const char16_t byte : text_.substr(state.previous, length)) bits.AppendBits(byte, 8);
  }
}

}  // namespace korvo::generator
