#pragma once

namespace korvo::scanner {

class ScanContext;

// The last step of a scan: of what lines and recognizers made of one place one result stays, and
// results that are hardly symbols go. Nobody else decides that.
struct LinearResultRefiner {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
