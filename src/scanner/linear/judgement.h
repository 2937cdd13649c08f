#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/context/scan_context.h"

// What decides whether the text of a linear or postal symbol is told. judgement.cpp tells it from
// top to bottom: what a result brings as evidence, and how much of it is asked for. What that
// depends on the symbology stands in the rows of reader_registry.cpp.
namespace korvo::scanner {

// Whether a check character was right, or several lines read the same.
bool IsConfirmed(const DecodeResult& result);
// The same of symbols that prove anything by it: those of few bars are found in others, too.
bool IsSure(const DecodeResult& result);
// Whether parts of other symbols read as such texts.
bool IsShort(const DecodeResult& result);
// Whether enough lines read a symbol that no check character proves. Parts of symbols may read as
// short texts.
bool IsClearlyRead(const DecodeResult& symbol);

// Leaves the linear results that are worth telling. What no check character proves its own bars
// must: how they were read and what the picture shows around them, whatever else was read nearby.
void DropDoubtful(ScanContext& context, DecodeResultList& results);
// Leaves those whose text itself speaks for them, and those of few bars that are none of another
// symbol's. All recognizers are through by then.
void DropUnlikely(ScanContext& context);

}  // namespace korvo::scanner
