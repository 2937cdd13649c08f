#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "scanner/coding/eci_bytes.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {

struct Pdf417Text {
  EciBytes text;
  // Segment index, file ID and segment count of a Macro PDF417 symbol; -1 where there is none, or
  // one that 32 bits do not hold.
  std::array<int32_t, 3> macroFields{-1, -1, -1};
};

// Turns the data codewords of a PDF417 or MicroPDF417 symbol into text.
class Pdf417HighLevelDecoder {
 public:
  // `data` has neither the symbol's length nor its check codewords.
  static Pdf417Text Decode(std::span<const int> data);

 private:
  using Codeword = symbology::Pdf417Codeword;
  enum SubMode { kAlpha, kLower, kMixed, kPunctuation };

  explicit Pdf417HighLevelDecoder(std::span<const int> data) : data_(data) {}

  void Run();
  void Latch(int codeword);
  // What codewords of 900 and more say, where they end no mode.
  void Obey(int codeword);
  // The codewords up to the next one of 900 or more.
  std::span<const int> TakeStretch();
  int Take() { return data_.empty() ? 0 : TakeSome(1)[0]; }
  // Fewer where fewer are left.
  std::span<const int> TakeSome(size_t count);

  void AddByte(int byte);
  void AddText(std::span<const int> codewords);
  void AddTextValue(int value);
  void AddBytes(std::span<const int> codewords);
  void AddDigits(std::span<const int> codewords);
  void ReadMacroBlock();

  std::span<const int> data_;  // what is left of them
  Pdf417Text result_;
  int eci_ = EciBytes::kNoEci;
  int mode_ = Codeword::kTextLatch;
  SubMode latched_ = kAlpha, current_ = kAlpha;  // they differ for one value behind a shift
};

}  // namespace korvo::scanner
