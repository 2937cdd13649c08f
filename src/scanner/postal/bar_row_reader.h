#pragma once

#include <optional>

#include "scanner/context/decode_result.h"
#include "scanner/postal/bar_row.h"

namespace korvo::scanner {

// What a row says, if it is a code that was asked for.
std::optional<DecodeResult> ReadBarRow(const BarRow& row, BarCodeReadType asked);

}  // namespace korvo::scanner
