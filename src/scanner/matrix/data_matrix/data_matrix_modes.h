#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "scanner/coding/bits.h"
#include "scanner/coding/eci_bytes.h"

namespace korvo::scanner {

// Reads the data codewords of a Data Matrix ECC 200 symbol (ISO/IEC 16022, clause 5.2): they change
// between encodations, and each of these says where it ends.
class DataMatrixModeDispatcher {
 public:
  explicit DataMatrixModeDispatcher(std::vector<uint8_t> codewords) : data_(std::move(codewords)) {}

  // What the symbol says, with kFnc1 for FNC1. Throws UnreadableException where the codewords
  // are not what a writer makes.
  EciBytes Decode();

 private:
  enum Mode { kAscii, kC40, kText, kX12, kEdifact, kBase256, kEnd };
  // Reads on until the mode changes, and tells the next one.
  using DataMatrixModeHandler = Mode (DataMatrixModeDispatcher::*)();
  static const std::array<DataMatrixModeHandler, kEnd> kModeHandlers;

  Mode DecodeAscii();
  Mode DecodeC40();
  Mode DecodeText();
  Mode DecodeX12();
  Mode DecodeEdifact();
  Mode DecodeBase256();

  // Three values for every two codewords, until a codeword ends the mode or none but one is left.
  template <typename Take>
  Mode DecodeTriplets(Take take);
  struct TripletSets;
  Mode DecodeTriplets(const TripletSets& sets);

  int Next() { return static_cast<int>(data_.ReadBits(8)); }
  void Add(int byte);
  void AddMacro(const char* format);
  int ReadEci();
  // What an algorithm of the standard makes of a codeword so that long runs of bytes look random.
  int Unrandomize255(int codeword, int position) const;

  BitStream data_;
  EciBytes text_;
  int eci_ = EciBytes::kNoEci;
  bool hasMacro_ = false;
};

}  // namespace korvo::scanner
