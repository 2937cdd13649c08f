#pragma once

#include "scanner/context/decode_result.h"

// What may be asked of a scan beside its types. Its readers know nothing of it.
namespace korvo::scanner {

// Takes the check characters off that are up to the writer, of Code 39 and the 2 of 5 family.
// Symbols that end in no such character go, and so does Codabar, which has none.
void VerifyOptionalChecks(DecodeResultList& results);

}  // namespace korvo::scanner
