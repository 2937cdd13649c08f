/*
 * Turns symbol character values into text with a small state machine. Decode hands the values one
 * at a time to Take, which picks the set in force, looks up what the value does there, and appends
 * text, changes the set or notes an FNC4. Set, shift and FNC4 state outlast a call to Decode, so
 * each symbol needs a decoder of its own.
 */
#include "scanner/linear/readers/code128_values.h"

#include <iterator>
#include <string>
#include <utility>

#include "scanner/context/decode_result.h"
#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

using enum Code128Set;
using Entry = Code16KValueEntry;

constexpr int kFirstFunction = 96;

constexpr Entry kData, kFnc1{Entry::Fnc1}, kFnc4{Entry::Fnc4};
constexpr Entry kFnc2{Entry::Nothing}, kFnc3{Entry::Nothing}, kPad{Entry::Nothing};
constexpr Entry kToA{Entry::Latch, A}, kToB{Entry::Latch, B}, kToC{Entry::Latch, C};
constexpr Entry ShiftTo(Code128Set set, int count) { return {Entry::Shift, set, count}; }

// The values from kFirstFunction on in sets A, B and C. Code 128 ends with FNC1.
constexpr Entry kFunctions[][3] = {
    {kFnc3, kFnc3, kData},
    {kFnc2, kFnc2, kData},
    {ShiftTo(B, 1), ShiftTo(A, 1), kData},
    {kToC, kToC, kData},
    {kToB, kFnc4, kToB},
    {kFnc4, kToA, kToA},
    {kFnc1, kFnc1, kFnc1},
    {kPad, kPad, kPad},
    {ShiftTo(B, 2), ShiftTo(A, 2), ShiftTo(B, 1)},
    {ShiftTo(C, 2), ShiftTo(C, 2), ShiftTo(B, 2)},
    {ShiftTo(C, 3), ShiftTo(C, 3), ShiftTo(B, 3)},
};

}  // namespace

// Columns follow the order of Code128Set. 99 in set A is row 3, a latch to C; in set C it is the
// digits "99".
const Code16KValueEntry& Code16KValueTable::Lookup(int value, Code128Set set) {
  if (value < kFirstFunction) return kData;
  if (value >= kFirstFunction + std::ssize(kFunctions)) {
    throw ScanException("No symbol character has the value " + std::to_string(value) + ".");
  }
  return kFunctions[value - kFirstFunction][static_cast<int>(set)];
}

// In set A 33 is "A" and 65 the control character U+0001; in set B 65 is "a".
Text Code128Values::ValueToText(int value, Code128Set set) {
  const auto character = [](int code) { return static_cast<char16_t>(code); };
  if (set == C) return {character(u'0' + value / 10), character(u'0' + value % 10)};
  return Text(1, character(set == A && value >= 64 ? value - 64 : value + 32));
}

void Code128Values::Shift(Code128Set set, int count) {
  shiftSet_ = set;
  shifted_ = count;
}

Text Code128Values::Decode(TextView values) {
  for (const int value : values) Take(value);
  return std::move(text_);
}

void Code128Values::Take(int value) {
  const Code128Set set = shifted_ > 0 ? shiftSet_ : set_;
  // Counted down before the action, so that a shift met here keeps its full count for the values
  // behind it.
  if (shifted_ > 0) --shifted_;
  const Entry& entry = Code16KValueTable::Lookup(value, set);
  switch (entry.action) {
    case Entry::Data:
      text_ += ValueToText(value, set);
      // Digit pairs leave a pending FNC4 waiting for the next character of set A or B.
      if (set != C) Extend(text_.back());
      return;
    case Entry::Latch:
      set_ = entry.set;
      return;
    case Entry::Shift:
      return Shift(entry.set, entry.count);
    case Entry::Fnc1:
      text_ += symbology::kFnc1;
      return;
    case Entry::Fnc4:
      return TakeFnc4();
    case Entry::Nothing:
      return;
  }
}

// One FNC4 adds 128 to the next character, two in a row to all that follow; then one takes it back
// for the next character, and two for good.
void Code128Values::TakeFnc4() {
  // Must look at extendNext_ before it flips: only a second FNC4 with no character between finds
  // it set.
  if (extendNext_) extended_ = !extended_;
  extendNext_ = !extendNext_;
}

void Code128Values::Extend(char16_t& c) {
  // Both flags together cancel out, which gives a plain character amid extended ones.
  if (extended_ != extendNext_) c += 128;
  extendNext_ = false;
}

}  // namespace korvo::scanner
