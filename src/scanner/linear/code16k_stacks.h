#pragma once

#include "scanner/context/decode_result.h"

namespace korvo::scanner {

// Puts Code 16K symbols in the place of their rows, which stand below each other. Rows without a
// symbol disappear.
void AssembleCode16K(DecodeResultList& results);

}  // namespace korvo::scanner
