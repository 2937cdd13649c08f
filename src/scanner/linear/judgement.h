#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// Whether enough lines read a symbol that no check character proves. Parts of symbols may read as
// short texts.
bool IsClearlyRead(const DecodeResult& symbol);

// Leaves the linear results that are worth telling. What no check character proves its own bars
// must: how they were read and what the picture shows around them, whatever else was read nearby.
void DropDoubtful(ScanContext& context, DecodeResultList& results);

}  // namespace korvo::scanner
