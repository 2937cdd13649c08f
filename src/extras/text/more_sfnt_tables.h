#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "text/tables/sfnt_tables.h"

// Tables that only the writing and measuring of fonts asks for.
namespace korvo::text {

struct HdmxRecord {
  uint8_t pixelSize, maxWidth;
  std::vector<uint8_t> widths;
};

struct HdmxTable {
  uint16_t version;
  std::vector<HdmxRecord> records;

  static HdmxTable Read(BigEndianBinaryReader reader, int numGlyphs);
};

// The horizontal kerning pairs of a kern table, in design units.
class KernTable {
 public:
  static KernTable Read(BigEndianBinaryReader reader);
  int GetKerning(uint16_t left, uint16_t right) const;  // 0 for other pairs

 private:
  std::unordered_map<uint32_t, int16_t> pairs_;
};

struct LocaTable {
  std::vector<uint32_t> offsets;  // into glyf, in bytes

  static LocaTable Read(BigEndianBinaryReader reader, bool shortOffsets);
};

struct PostTableWithNames : PostTable {
  // Version 2 only: an index below 258 is a standard Macintosh name, the others count from there
  // into `customNames`.
  std::vector<uint16_t> nameIndexes;
  std::vector<std::string> customNames;

  static PostTableWithNames Read(BigEndianBinaryReader reader);
};

}  // namespace korvo::text
