#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "common/stream.h"

namespace korvo::text {

// Makes a font file of tables (ISO/IEC 14496-22).
class SfntWriter {
 public:
  explicit SfntWriter(uint32_t version = 0x00010000) : version_(version) {}

  // ArgumentException for a tag that is there already.
  void AddTable(const std::string& tag, std::vector<uint8_t> bytes);
  // At the stream's position.
  void WriteTo(Stream& stream) const;

  // The sum of its big-endian words, as if zeros filled up the last one.
  static uint32_t ComputeChecksum(std::span<const uint8_t> table);

 private:
  uint32_t version_;
  std::map<std::string, std::vector<uint8_t>> tables_;
};

}  // namespace korvo::text
