#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "scanner/coding/reed_solomon_decoder.h"

namespace korvo::scanner {

// Codewords of a byte each, in the order in which they stand in a symbol.
struct Codewords {
  std::vector<uint8_t> values;
  // How plain the least plain module of each was, from 0 to 128.
  std::vector<uint8_t> certainties;
};

// Puts modules together, the highest bit first.
class CodewordCollector {
 public:
  void Add(uint8_t module) {
    value_ = static_cast<uint8_t>(value_ << 1 | (module < 128));
    certainty_ = std::min(certainty_, std::abs(2 * module - 255) / 2);
    if (++bits_ == 8) Finish();
  }
  // Ends a codeword early; the bits that it has are its highest.
  void Finish() {
    if (bits_ == 0) return;
    codewords_.values.push_back(static_cast<uint8_t>(value_ << (8 - bits_)));
    codewords_.certainties.push_back(static_cast<uint8_t>(certainty_));
    bits_ = value_ = 0;
    certainty_ = 128;
  }
  Codewords Take() { return std::move(codewords_); }

 private:
  Codewords codewords_;
  uint8_t value_ = 0;
  int certainty_ = 128, bits_ = 0;
};

// Codewords that share their check words, which come last.
struct CodewordBlock {
  std::vector<int> values;
  std::vector<uint8_t> certainties;

  void Add(const Codewords& codewords, size_t i) {
    values.push_back(codewords.values[i]);
    certainties.push_back(codewords.certainties[i]);
  }

  // Corrects the block in place and tells how many errors it had; none where there are too many.
  std::optional<int> Correct(const ReedSolomonDecoder& decoder, int checkWords);
  // The same by leaving out what was hardest to see, more or less of it. Under a logo or a stain
  // most of that is wrong, and what is known to be wrong takes half as many check words.
  bool CorrectDoubtful(const ReedSolomonDecoder& decoder, int checkWords);

 private:
  std::optional<std::vector<int>> Decode(const ReedSolomonDecoder& decoder, int checkWords,
                                         std::span<const int> unread = {}) const;
};

}  // namespace korvo::scanner
