#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads Code 16K symbols as the stacks that they are: a few lines that show a whole row tell where
// all rows run, and what is hard to see on a line of its own is read there.
struct Code16KRecognizer {
  // Upright ones. Those that are turned or blurred are left to the linear readers.
  static void Process(ScanContext& context);

  // Turned ones that are left, where something is as dark as a symbol.
  static void ProcessHard(ScanContext& context);
};

}  // namespace korvo::scanner
