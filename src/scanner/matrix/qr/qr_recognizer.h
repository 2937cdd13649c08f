#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the QR Codes and Micro QR Codes of an image.
struct QrRecognizer {
  static void Process(ScanContext& context);
  // Looks for blurred and tiny ones where nobody read anything.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
