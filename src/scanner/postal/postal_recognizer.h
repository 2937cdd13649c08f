#pragma once

namespace korvo::scanner {

class ScanContext;

class ScanContext;

// Reads the codes that posts print on letters, at any angle.
//
// BarRowFinder finds small bars beside each other, BarRowWalker goes from one to the next, however
// the row bends, and BarRowReader tells their heights, which the decoders of all posts try. Larger
// bars are seen in smaller copies of the picture.
struct PostalRecognizer {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
