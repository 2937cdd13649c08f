#pragma once

namespace korvo::scanner {

class ScanContext;

// Reads the Data Matrix symbols of an image. Where only GS1 Data Matrix was asked for, GS1 data
// comes as people write it: "(01)04012345123456".
struct DataMatrixRecognizer {
  static void Process(ScanContext& context);
};

}  // namespace korvo::scanner
