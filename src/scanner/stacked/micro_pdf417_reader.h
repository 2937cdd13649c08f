#pragma once

#include <span>
#include <vector>

#include "scanner/stacked/pdf417_reader.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// Reads MicroPDF417 symbols between their row addresses.
namespace MicroPdf417Reader {

// The frames are what may hold one.
std::vector<StackedSymbol> ReadAll(const ScanContext& context, std::span<const SymbolFrame> frames);

}  // namespace MicroPdf417Reader
}  // namespace korvo::scanner
