#pragma once

#include <array>
#include <cstdint>

namespace korvo::text {

// Bidirectional classes (Unicode Standard Annex 9), as byte 0 of a character's properties holds
// them.
enum class BidiClass : uint8_t {
  L,
  R,
  AL,
  EN,
  ES,
  ET,
  AN,
  CS,
  NSM,
  BN,
  B,
  S,
  WS,
  ON,
  PDF,
  LRE,
  LRO,
  RLE,
  RLO
};

// Properties of all characters up to U+FFFF, one word each. From the lowest byte up: bidirectional
// class, general category, combining class, and how a compatibility decomposition is formatted.
struct BidiCharTable {
  static const std::array<uint32_t, 0x10000>& Properties();
  static BidiClass ClassOf(char16_t c) { return static_cast<BidiClass>(Properties()[c] & 0xFF); }
};

}  // namespace korvo::text
