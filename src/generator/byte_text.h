#pragma once

#include "common/text.h"

namespace korvo::generator {

// The bytes that a symbol holds for a text, one character each: ISO/IEC 8859-1 where that has all
// of its characters, else UTF-8.
Text ToLatin1OrUtf8(const Text& text);

}  // namespace korvo::generator
