#pragma once

#include <optional>

#include "scanner/context/decode_result.h"
#include "scanner/context/scan_settings.h"
#include "scanner/postal/bar_row.h"

namespace korvo::scanner {

// What a row says, if it is a code that the scan asks for.
std::optional<DecodeResult> ReadBarRow(const BarRow& row, const ScanSettings& settings);

}  // namespace korvo::scanner
