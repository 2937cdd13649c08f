#pragma once

namespace korvo::scanner {

class ScanContext;

// Of what lines and recognizers made of one place one result stays, and results that are hardly
// symbols go. Nobody else decides that.
struct LinearResultRefiner {
  static void Process(ScanContext& context);
  // In the order that callers know, in whatever order it was quickest to look: family by family,
  // linear symbols place by place and there type by type.
  static void Arrange(ScanContext& context);
  // The last step of a scan: which way a Patch Code is read depends on where on the page it stands.
  static void OrientPatchCodes(ScanContext& context);
};

}  // namespace korvo::scanner
