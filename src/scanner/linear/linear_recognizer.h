#pragma once

#include "scanner/context/decode_result.h"

namespace korvo::scanner {

class ScanContext;

// Reads the linear symbols of an image.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  // All that its lines read and nothing speaks against: often several readings of one symbol, of
  // which LinearResultRefiner leaves one.
  static DecodeResultList Recognize(ScanContext& context);
};

}  // namespace korvo::scanner
