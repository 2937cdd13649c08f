#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the Aztec symbols of an image.
struct AztecRecognizer {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
