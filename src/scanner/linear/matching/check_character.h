#pragma once

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// Moves the last character from the text to the check text. False, and the candidate as it was,
// where it is not the one that its read type asks for.
bool VerifyCheckCharacter(DecodeResult& candidate);

// Those whose check character is right.
DecodeResultList KeepChecked(DecodeResultList candidates);

}  // namespace korvo::scanner
