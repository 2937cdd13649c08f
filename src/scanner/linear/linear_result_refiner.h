#pragma once

#include "scanner/context/decode_result.h"

namespace korvo::scanner {

class ScanContext;

// The last step of a scan: of what several recognizers made of one place one result stays, and
// results that are hardly symbols go.
struct LinearResultRefiner {
  static void Process(ScanContext& context);
};

// What one symbol may be read as at the same time.
namespace RefinerTypeRules {

// Whether `b` tells more about the symbol than `a`.
bool PreferSecond(const DecodeResult& a, const DecodeResult& b);

}  // namespace RefinerTypeRules
}  // namespace korvo::scanner
