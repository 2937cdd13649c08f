#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the PDF417, MicroPDF417 and Code 16K symbols of an image, truncated and Macro ones too.
//
// EdgeLines goes across the image in several directions, GuardFinder puts together what looks like
// start and stop patterns there, and Pdf417Reader reads the row indicators between two of them,
// which tell the symbol's size and where its rows run. CodewordReader compares every codeword with
// all 929 as blur of that degree would show them. Where a truncated or damaged symbol has only one
// guard, or its rows are not straight, CodewordTrail goes from codeword to codeword. MicroPDF417
// symbols are found by their row addresses and read by CodewordReader, too. Code16KStacks looks for
// whole rows on the same lines.
struct StackedRecognizer {
  static void Process(ScanContext& context);

  // Looks once more, and harder, for symbols that are left, where something is as dark as a symbol:
  // turned ones, those of few rows, and MicroPDF417 symbols whose bars cannot be told apart one by
  // one.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
