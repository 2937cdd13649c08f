#pragma once

#include "scanner/context/decode_result.h"

namespace korvo::scanner {

class ScanContext;

// Reads the codes that posts print on letters, at any angle.
struct PostalRecognizer {
  static void Process(ScanContext& context);
  static DecodeResultList Run(ScanContext& context);
};

}  // namespace korvo::scanner
