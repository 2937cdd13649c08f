#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the Data Matrix symbols of an image. Where only GS1 Data Matrix was asked for, GS1 data
// comes as people write it: "(01)04012345123456".
//
// DataMatrixFinder follows edges of the black and white image until two of them meet in the corner
// of an L. DataMatrixTimingReader lays grids of all sizes between the L and the edges that face it;
// the one whose modules alternate there is fitted and sampled like that of a QR Code. What is too
// small, blurred or noisy for that is framed by DataMatrixFrame, and ModuleDrawing draws modules
// until they look like the picture. What is pale beside its surroundings, as on vials, is looked at
// again in a black and white picture of its own: LonePrints. Where modules are round dots, the L is
// found in a smaller picture, in which they have grown together.
struct DataMatrixRecognizer {
  static void Process(ScanContext& context);
  // For pictures that showed nothing to any reader.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
