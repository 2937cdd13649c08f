#pragma once

#include "common/text.h"

// What symbol characters mean in Code 128 (ISO/IEC 15417) and in Code 16K (EN 12323), which has the
// same values and adds a pad and shifts over several characters.
namespace korvo::scanner {

enum class Code128Set { A, B, C };
using Code16KCodeSet = Code128Set;

// What a value does in one code set.
struct Code16KValueEntry {
  // Function 4 adds 128 to the next character. Functions 2 and 3 speak to the reading device; they
  // and the pad mean nothing to the text.
  enum Action { Data, Latch, Shift, Fnc1, Fnc4, Nothing };

  Action action = Data;
  Code128Set set = Code128Set::A;  // where a latch or a shift leads
  int count = 0;                   // of the values that are shifted
};

namespace Code16KValueTable {

// Throws ScanException for a value above 106.
const Code16KValueEntry& Lookup(int value, Code128Set set);

}  // namespace Code16KValueTable

// Turns values into text. FNC1 stands in it as symbology/function_characters.h has it.
class Code128Values {
 public:
  explicit Code128Values(Code128Set set) : set_(set) {}

  // Reads the next `count` values in another set.
  void Shift(Code128Set set, int count);
  Text Decode(TextView values);

  // A character, or two digits in set C.
  static Text ValueToText(int value, Code128Set set);

 private:
  void Take(int value);
  void TakeFnc4();
  void Extend(char16_t& c);

  Code128Set set_, shiftSet_ = Code128Set::A;
  int shifted_ = 0;  // values left in `shiftSet_`
  bool extendNext_ = false, extended_ = false;
  Text text_;
};

}  // namespace korvo::scanner
