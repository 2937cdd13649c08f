/*
 * Turns symbol values into text one by one, keeping the code set, a countdown of shifted values
 * and the FNC4 flags as state. That state outlasts a call to Decode, so a shift may reach into the
 * next one.
 */
#include "scanner/linear/code128_values.h"

#include <utility>

#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

Code128Set Other(Code128Set set) { return set == Code128Set::A ? Code128Set::B : Code128Set::A; }

char16_t InSet(int value, Code128Set set) {
  return static_cast<char16_t>(set == Code128Set::A && value >= 64 ? value - 64 : value + 32);
}

}  // namespace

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
  // Counted down before the value is read, so FNC1 and pads use up a shift too, and a shift within
  // a shift replaces what was left of it.
  if (shifted_ > 0) --shifted_;
  if (value == 102) {
    text_ += symbology::kFnc1;
  } else if (value > 102) {
    TakeLongShift(value, set);
  } else if (set == Code128Set::C) {
    TakePair(value);
  } else if (value < 96) {
    Append(InSet(value, set));
  } else if (value == 98) {
    Shift(Other(set), 1);
  } else if (value == 99) {
    set_ = Code128Set::C;
  } else if (value == (set == Code128Set::A ? 101 : 100)) {
    TakeFnc4();
  } else if (value >= 100) {
    set_ = value == 100 ? Code128Set::B : Code128Set::A;
  }
}

void Code128Values::TakePair(int value) {
  if (value < 100) {
    text_ += static_cast<char16_t>(u'0' + value / 10);
    text_ += static_cast<char16_t>(u'0' + value % 10);
  } else {
    set_ = value == 100 ? Code128Set::B : Code128Set::A;
  }
}

// From set C, 104 to 106 shift one to three values to set B. From A or B, 104 shifts two values to
// the other of these, while 105 and 106 shift two and three to C.
void Code128Values::TakeLongShift(int value, Code128Set set) {
  if (value == 103) return;  // pad
  if (set == Code128Set::C) {
    Shift(Code128Set::B, value - 103);
  } else if (value == 104) {
    Shift(Other(set), 2);
  } else {
    Shift(Code128Set::C, value - 103);
  }
}

// One FNC4 adds 128 to the next character, two in a row to all that follow; then one takes it back
// for the next character, and two for good.
void Code128Values::TakeFnc4() {
  if (extendNext_) extended_ = !extended_;
  extendNext_ = !extendNext_;
}

void Code128Values::Append(char16_t c) {
  if (extended_ != extendNext_) c += 128;
  extendNext_ = false;
  text_ += c;
}

}  // namespace korvo::scanner
