/*
 * Adds the redundancy of a convolutional code to bits, or searches for the bits behind received
 * ones. Both ways step an Encoder, which leaves the registers to its caller, so that a search can
 * go on from any earlier step. Decode() grows a tree of possible inputs, best score first, until
 * one path covers all steps or the tree has too many nodes. A code without inputs hands the bits
 * back unchanged.
 */
#include "scanner/matrix/data_matrix/ecc000140_convolution.h"

#include <algorithm>
#include <bit>
#include <queue>

namespace korvo::scanner {
namespace {

constexpr ConvolutionalCode kCodes[] = {
    {"0111111", 0, 0, 0, 0, {}},
    {"0111000000000111000",
     3,
     4,
     4,
     31,
     {"100000010111", "001111010000", "011101001100", "110011101101"}},
    {"0111000000111000111",
     2,
     3,
     12,
     16,
     {"110111110010000100010001", "010111001110100100101100", "100001110000111010010101"}},
    {"0111000000111111111", 1, 2, 16, 8, {"1010011111100001", "1101101000010111"}},
    {"0111000111000111111",
     1,
     4,
     14,
     4,
     {"10001001001011", "10011001111101", "11101101010111", "11101101011111"}},
};

// Runs one code from step to step.
class Encoder {
 public:
  explicit Encoder(const ConvolutionalCode& code) : code_(code) {
    for (int i = 0; i < code.outputs; ++i) {
      // Bit b of a mask is character b of the generator, which is the order Next() keeps the
      // registers in.
      for (size_t bit = 0; bit < code.generators[i].size(); ++bit) {
        masks_[i] |= static_cast<uint32_t>(code.generators[i][bit] == '1') << bit;
      }
    }
    for (int i = 0; i < code.inputs; ++i) newest_ |= 1u << (i * code.memory);
  }

  // What is remembered after a step: a register for each input, its newest bit lowest.
  uint32_t Next(uint32_t registers, int input) const {
    const uint32_t all = (1ull << (code_.inputs * code_.memory)) - 1;
    // The shift carries the oldest bit of one register into the newest place of the next: with a
    // memory of 4, bit 3 moves to bit 4. It must go before the new input is set there.
    registers = (registers << 1 & all) & ~newest_;
    for (int i = 0; i < code_.inputs; ++i) {
      registers |= static_cast<uint32_t>(input >> (code_.inputs - 1 - i) & 1) << (i * code_.memory);
    }
    return registers;
  }
  int Output(uint32_t registers, int i) const { return std::popcount(registers & masks_[i]) & 1; }

 private:
  const ConvolutionalCode& code_;
  std::array<uint32_t, 4> masks_{};
  uint32_t newest_ = 0;
};

}  // namespace

std::span<const ConvolutionalCode> ConvolutionalCode::All() { return kCodes; }

std::vector<uint8_t> ConvolutionalCode::Encode(std::span<const uint8_t> bits) const {
  if (inputs == 0) return {bits.begin(), bits.end()};
  const Encoder encoder(*this);
  std::vector<uint8_t> result;
  uint32_t registers = 0;
  for (size_t i = 0; i < bits.size(); i += inputs) {
    int input = 0;
    // Zeros fill up the last step: 5 bits at 2 inputs make 3 steps.
    for (size_t j = i; j < i + inputs; ++j) input = input << 1 | (j < bits.size() && bits[j]);
    registers = encoder.Next(registers, input);
    for (int output = 0; output < outputs; ++output) {
      result.push_back(static_cast<uint8_t>(encoder.Output(registers, output)));
    }
  }
  return result;
}

// Goes on from whatever agrees best so far, weighing length against errors.
std::optional<std::vector<uint8_t>> ConvolutionalCode::Decode(
    std::span<const uint8_t> received) const {
  if (inputs == 0) return std::vector<uint8_t>(received.begin(), received.end());
  constexpr size_t kMostNodes = 200'000;  // then too much is wrong
  struct Node {
    uint32_t registers;
    int parent, depth, input;
  };
  const Encoder encoder(*this);
  const int steps = static_cast<int>(received.size()) / outputs;
  std::vector<Node> nodes = {{0, 0, 0, 0}};
  std::priority_queue<std::pair<int, int>> open;  // score and node
  open.push({0, 0});
  while (nodes.size() < kMostNodes) {
    const auto [score, at] = open.top();
    open.pop();
    // A copy, as push_back() below may move the nodes.
    const Node node = nodes[at];
    if (node.depth == steps) {
      std::vector<uint8_t> bits(steps * inputs);
      // Node 0 is the root and has no input. A node of depth 2 with 3 inputs fills bits 3 to 5,
      // its lowest bit last.
      for (int i = at; i > 0; i = nodes[i].parent) {
        for (int j = 0; j < inputs; ++j) {
          bits[nodes[i].depth * inputs - 1 - j] = nodes[i].input >> j & 1;
        }
      }
      return bits;
    }
    for (int input = 0; input < 1 << inputs; ++input) {
      const uint32_t registers = encoder.Next(node.registers, input);
      int next = score;
      for (int i = 0; i < outputs; ++i) {
        const bool isRight = encoder.Output(registers, i) == received[node.depth * outputs + i];
        // With 4 outputs and a penalty of 31, one wrong bit makes a step worth 3 - 31 = -28, as
        // much as seven faultless steps gain.
        next += isRight ? 1 : -penalty;
      }
      open.push({next, static_cast<int>(nodes.size())});
      nodes.push_back({registers, at, node.depth + 1, input});
    }
  }
  return std::nullopt;
}

}  // namespace korvo::scanner
