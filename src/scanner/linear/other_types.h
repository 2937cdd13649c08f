#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// Leaves out the texts whose bars are a symbol of a type that the scan doesn't ask for, or a part
// of one. Where it asks for all types, SettlePlace() sees both.
void DropOtherTypes(ScanContext& context, DecodeResultList& results);

}  // namespace korvo::scanner
