#pragma once

#include <vector>

#include "common/geometry.h"
#include "scanner/context/scan_context.h"
#include "scanner/stacked/pdf417_reader.h"

namespace korvo::scanner::StackedReader {

// The PDF417 and MicroPDF417 symbols of an image, each once.
std::vector<StackedSymbol> ReadAll(const ScanContext& context, bool pdf417, bool micro);

// Those in a part of it that are harder to find: turned symbols of few rows, and MicroPDF417
// symbols whose bars cannot be told apart one by one. This takes longer.
std::vector<StackedSymbol> ReadHard(const Rectangle& place, ScanContext& context, bool pdf417,
                                    bool micro);

}  // namespace korvo::scanner::StackedReader
