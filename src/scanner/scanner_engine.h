#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "common/stream.h"
#include "common/text.h"
#include "drawing/image.h"
#include "scanner/context/decode_result.h"
#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// One symbol that a scan found.
struct ScanResultRecord {
  explicit ScanResultRecord(const DecodeResult& result);

  Text text;
  Text checkText;              // the check characters, where the reader tells them
  std::vector<Point> corners;  // empty where the reader told none
  std::vector<uint8_t> bytes;  // of the symbol, or else the low bytes of the text
  BarCodeReadType readType;
  float confidence;
  float angle;
  int voteCount;
  std::array<int32_t, 3> macroFields, appendFields;
};

// Loads an image and looks for symbols in it. Types that are none stand for all supported ones.
class ScannerEngine {
 public:
  // Throws ArgumentException for a path without a file, and for a file that holds no image.
  ScannerEngine(const std::string& path,
                BarCodeReadType types = BarCodeReadType::AllSupportedTypes);
  // From the start of the stream.
  ScannerEngine(Stream& stream, BarCodeReadType types = BarCodeReadType::AllSupportedTypes);

  // Scans in the caller's thread. Throws ArgumentException where a damaged file shows no symbol.
  std::vector<ScanResultRecord> Run();

 private:
  ScannerEngine(raster::GrayPixels picture, BarCodeReadType types);

  bool isCut_;  // the file ended before its picture
  ScanContext context_;
};

}  // namespace korvo::scanner
