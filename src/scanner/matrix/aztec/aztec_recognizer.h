#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the Aztec symbols of an image.
//
// AztecDetector finds the rings in their middle, AztecSymbolCandidate reads what these tell about
// the rest, and AztecReader lets the grid grow outwards from there, fitted at each step to what was
// just read. Where blur leaves no modules to judge one by one, ModuleDrawing draws them.
struct AztecRecognizer {
  static void Process(ScanContext& context);
  // Looks for blurred and tiny ones where nobody read anything.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
