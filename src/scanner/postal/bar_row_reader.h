#pragma once

#include <optional>

#include "scanner/context/decode_result.h"
#include "scanner/postal/bar_row.h"

namespace korvo::scanner {

struct RowReading {
  std::optional<DecodeResult> result;
  // It says something, but seems to be the rest of a longer code. Seen a little less well it may
  // seem whole.
  bool isPart = false;
};

// What a row says, if it is a code that was asked for.
RowReading ReadBarRow(const BarRow& row, BarCodeReadType asked);

}  // namespace korvo::scanner
