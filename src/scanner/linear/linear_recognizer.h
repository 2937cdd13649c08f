#pragma once

#include "scanner/context/decode_result.h"

namespace korvo::scanner {

class ScanContext;

// Reads the linear symbols of an image.
//
// LinearRegionLocator finds places full of parallel edges, at any angle, and StripScanner lays
// strips across each, few at first and more where those disagree. Every strip becomes a
// RegionScanLine: its grey values, and the runs of light and dark in them. All readers see it from
// both ends and hand it to LinearScanEngine, which matches the runs with the patterns of their
// symbology. BarTracer follows what was read to the ends of its bars, so that further strips vote
// for the same symbol. `judgement.h` decides which texts are told.
//
// Where such strips read nothing and the bars are low, BarTracer finds their ends, too, and a
// WholeLine is the mean of all lines between. What is left gets the looks of a plan, `looks.h`, one
// after the other. Where narrow bars are too blurred or too thin to show their width, WeighRuns
// measures their ink; where blur leaves no runs at all, ProfileDecoder draws symbols until one
// looks like the picture.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  // All that its lines read and nothing speaks against: often several readings of one symbol, of
  // which LinearResultRefiner leaves one.
  static DecodeResultList Recognize(ScanContext& context);
};

}  // namespace korvo::scanner
