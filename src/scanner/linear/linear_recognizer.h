#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/linear/locating/result_places.h"

namespace korvo::scanner {

class ScanContext;

// Reads the linear symbols of an image.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  static DecodeResultList Recognize(ScanContext& context);

  // These make one right result for each symbol of all that the lines read, in this order.

  // Puts Code 16K symbols in the place of their rows, which those of one place in the image make
  // together. Rows without a symbol disappear.
  static void AssembleCode16K(DecodeResultList& results);
  // Noise now and then looks like Code 128 with several control characters.
  static void DropNoisyCode128(DecodeResultList& results);
  // A line across a damaged symbol may take some of its bars for a whole one.
  static void ResolveHalfLengthDuplicates(DecodeResultList& results);
  // Removes what looks poor and was read on one line only.
  static void SelectPerLine(DecodeResultList& results);
  // Any few bars make a Pharmacode.
  static void DropPharmacodeAmongOthers(DecodeResultList& results);
  // Of two texts of one type in one place that stays which more lines read.
  static void ResolveStripOverlaps(DecodeResultList& results);
  static Stays BestOfReadType(const DecodeResult& a, const DecodeResult& b);
  // Bars are of one symbology only, unless its types are related: those the refiner knows.
  static void ResolveOverlaps(DecodeResultList& results);
};

}  // namespace korvo::scanner
