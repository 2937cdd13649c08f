#pragma once

#include "common/text.h"

namespace korvo::scanner {

enum class Code128Set { A, B, C };

// Turns symbol character values into text, for Code 128 (ISO/IEC 15417, 4.3) and Code 16K (EN
// 12323), which adds a pad and shifts over several characters. FNC1 stands in the text as
// symbology/function_characters.h has it; FNC2 and FNC3 speak to the reading device and disappear.
class Code128Values {
 public:
  explicit Code128Values(Code128Set set) : set_(set) {}

  // Reads the next `count` values in another set.
  void Shift(Code128Set set, int count);
  Text Decode(TextView values);

 private:
  void Take(int value);
  void TakePair(int value);
  void TakeLongShift(int value, Code128Set set);
  void TakeFnc4();
  void Append(char16_t c);

  Code128Set set_, shiftSet_ = Code128Set::A;
  int shifted_ = 0;  // values left in `shiftSet_`
  bool extendNext_ = false, extended_ = false;
  Text text_;
};

}  // namespace korvo::scanner
