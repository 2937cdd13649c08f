#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the Aztec symbols of an image.
struct AztecRecognizer {
  static void Process(ScanContext& context);
  // Looks for blurred and tiny ones where nobody read anything.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
