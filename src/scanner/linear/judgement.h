#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/context/scan_context.h"
#include "scanner/linear/locating/result_places.h"

// What decides whether the text of a linear or postal symbol is told. judgement.cpp tells it from
// top to bottom: what a result brings as evidence, how much of it is asked for, and who wins where
// two share a place. What that depends on the symbology stands in the rows of reader_registry.cpp.
namespace korvo::scanner {

// Whether a check character was right, or several lines read the same. Symbols of few bars are
// found in others, too, and prove nothing.
bool IsSure(const DecodeResult& symbol);
// Whether enough lines read a symbol that no check character proves. Parts of symbols may read as
// short texts.
bool IsClearlyRead(const DecodeResult& symbol);

// Leaves the linear results that are worth telling. What no check character proves its own bars
// must: how they were read and what the picture shows around them, whatever else was read nearby.
void DropDoubtful(ScanContext& context, DecodeResultList& results);
// Leaves those whose text itself speaks for them, and those of few bars that are none of another
// symbol's. All recognizers are through by then.
void DropUnlikely(ScanContext& context);
// Which of two results stays that may be one symbol.
Stays SettlePlace(const DecodeResult& a, const DecodeResult& b);

}  // namespace korvo::scanner
