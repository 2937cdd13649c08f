#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads upright Code 16K symbols as the stacks that they are: a few lines that show a whole row
// tell where all rows run, and what is hard to see on a line of its own is read there. Those that
// are turned or blurred are left to the linear readers.
struct Code16KRecognizer {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
