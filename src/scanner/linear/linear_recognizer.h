#pragma once

#include "scanner/decode_result.h"

namespace korvo::scanner {

class ScanContext;

// What all lines of a scan read, equal readings of one symbol counted together.
class ReadTypeResultGroups {
 public:
  void Add(DecodeResult result);
  // Type by type, in the order in which they were first read.
  DecodeResultList Take();

 private:
  std::vector<std::pair<BarCodeReadType, DecodeResultList>> groups_;
};

// Reads the linear symbols of an image.
struct LinearRecognizer {
  static void Process(ScanContext& context);
  static DecodeResultList Recognize(ScanContext& context);
};

}  // namespace korvo::scanner
