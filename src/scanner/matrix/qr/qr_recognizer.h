#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the QR Codes and Micro QR Codes of an image.
//
// QrFinderClusterer finds the squares in their corners, QrFinderPatternFinder puts three of them
// together, and QrModuleEstimate counts the modules between. QrEdgeRefiner lays a ModuleGrid on
// what every symbol has in the same place, and lets it bend with the paper. GridSampler reads the
// modules, QrDecoder what they say. Micro QR Codes join at the grid. Where the modules say nothing,
// QrDrawnReader draws them. Those that are separate dots are mixed with the paper between them
// first.
struct QrRecognizer {
  static void Process(ScanContext& context);
  // Looks for blurred and tiny ones where nobody read anything.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
