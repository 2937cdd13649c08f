#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace korvo::scanner {

// How a level of Data Matrix ECC 000-140 protects its data (ISO/IEC 16022:2000, annexes D and E):
// each step takes some bits and gives more, which depend on those of the steps before, too.
struct ConvolutionalCode {
  std::string_view pattern;  // what the bits of such a symbol begin with
  int inputs, outputs;       // bits in each step; ECC 000 has no such code
  int memory;                // steps whose input counts
  int penalty;               // for a wrong bit, where a right one counts 1
  // For each output, which of the last steps' bits are added up, the newest first: those of the
  // first input, then those of the next.
  std::array<std::string_view, 4> generators;

  // ECC 000, 050, 080, 100 and 140.
  static std::span<const ConvolutionalCode> All();

  std::vector<uint8_t> Encode(std::span<const uint8_t> bits) const;
  // The bits that would have given these, or most of them. None where that cannot be found out in
  // reasonable time.
  std::optional<std::vector<uint8_t>> Decode(std::span<const uint8_t> received) const;
};

}  // namespace korvo::scanner
