#pragma once

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// Whether a symbology's check character is part of it or up to the writer.
enum class CheckCharacter { Optional, Required };

// Moves the last character from the text to the check text. False, and the candidate as it was,
// where it is not the one that its read type asks for.
bool VerifyCheckCharacter(DecodeResult& candidate);

// Whether the check character is right, which then moves to the check text; or the scan does not
// verify such check characters.
bool IsChecked(const ScanLine& line, DecodeResult& candidate, CheckCharacter check);
DecodeResultList KeepChecked(const ScanLine& line, DecodeResultList candidates,
                             CheckCharacter check);

}  // namespace korvo::scanner
