#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the codes that posts print on letters, at any angle.
//
// BarRowFinder finds small bars beside each other, WalkBarRow() goes from one to the next, however
// the row bends, MeasureBarRow() tells how far each reaches, and ReadBarRow() tries the decoders of
// all posts on their heights. Larger bars are seen in smaller copies of the picture.
struct PostalRecognizer {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
