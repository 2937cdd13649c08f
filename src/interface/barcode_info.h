#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/geometry.h"
#include "interface/object.h"
#include "scanner/scanner_engine.h"
#include "symbology/types.h"

namespace korvo::interface {

// One symbol that a scan found, as callers see it.
struct BarcodeInfo {
  static BarcodeInfo FromResult(const scanner::ScanResultRecord& record);

  BarCodeReadType readType{};
  Text dataString;
  Text checkSum;  // the check characters
  std::optional<std::vector<Point>> cornerPoints;
  std::vector<uint8_t> dataBytes;
  float confidence = 0;

  // The four corners; nothing where the reader reported none. Throws for fewer than four.
  std::optional<std::vector<Point>> Vertexes() const;
  // The text, the read type and the corners; throws without corners.
  Text ToString() const;
};

template <>
const Members& MembersOf<BarcodeInfo>();
template <>
const Members& MembersOf<std::vector<Point>>();

}  // namespace korvo::interface
