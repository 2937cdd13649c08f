#pragma once

namespace korvo::scanner {

class GrayImage;
class ScanContext;

struct LinearResultRefiner {
  // Settles the results of all recognizers: of what they made of one place one stays, and what is
  // hardly a symbol goes, as judgement.h decides. `uncovered` is the image as it was before readers
  // covered in it what they had read.
  static void Process(ScanContext& context, const GrayImage& uncovered);
  // In the order that callers know, in whatever order it was quickest to look: family by family,
  // linear symbols place by place and there type by type.
  static void Arrange(ScanContext& context);
  // The last step of a scan: which way a Patch Code is read depends on where on the page it stands.
  static void OrientPatchCodes(ScanContext& context);
};

}  // namespace korvo::scanner
