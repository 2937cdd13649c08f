#pragma once

#include "common/text.h"

namespace korvo::scanner {

struct Gs1Text {
  Text text;
  bool isGs1 = false;
};

// Turns the GS1 data of a symbol into element strings as people write them, "(01)04012345123456".
namespace Gs1ElementParser {

// `data` begins with kFnc1, and so does whatever follows an element of variable length. Other data
// comes back unchanged, and so does data that ends within an element. From the first identifier on
// that does not exist the text goes on as it stands. All these are no GS1 data.
Gs1Text Parse(const Text& data);

}  // namespace Gs1ElementParser

// How callers see kFnc1: a leading one as the symbology's mark for it, a later one as U+001D.
Text ShowFnc1(Text text, TextView mark);

}  // namespace korvo::scanner
