#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/linear/matching/run_width_normalizer.h"
#include "scanner/linear/matching/scan_line.h"
#include "scanner/linear/matching/symbol_layout.h"

namespace korvo::scanner {

// The symbols of a line that are too blurred for their runs to be measured, by its grey values: at
// every place between two quiet zones where one of `layouts` fits. Their text is that of
// LinearScanEngine::Scan. For `leastLead` see ProfileDecoder::Reading.
DecodeResultList ScanProfile(ScanLine& line, const SymbologyRules& rules,
                             const SymbolLayout::List& layouts, float leastLead = 0);
// The same where the layouts depend on the picture.
DecodeResultList ScanProfile(ScanLine& line, const SymbologyRules& rules,
                             const RunWidthNormalizer& normalizer, float leastLead = 0);

}  // namespace korvo::scanner
