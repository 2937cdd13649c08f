/*
 * Calculates check codewords as the remainder of a polynomial division, in prime and binary fields
 * alike. Encode fetches the generator for the number of check codewords, stored as logarithms and
 * built under a lock when first needed, then divides within the caller's buffer.
 */
#include "symbology/reed_solomon_encoder.h"

#include <algorithm>

namespace korvo::symbology {

std::vector<int> ReedSolomonEncoder::Generator(int degree) const {
  std::vector<int> generator{1};
  for (int i = 0; i < degree; ++i) {
    const int root = field_.Exp(firstRoot_ + i);
    generator.push_back(0);
    // Multiplies by (x - root) in place; going from the end, it still reads the old value of the
    // coefficient before.
    for (size_t j = generator.size() - 1; j > 0; --j) {
      generator[j] = field_.Subtract(generator[j], field_.Multiply(generator[j - 1], root));
    }
  }
  return generator;
}

const std::vector<uint16_t>& ReedSolomonEncoder::GeneratorLogs(int degree) const {
  const std::lock_guard lock(mutex_);
  std::vector<uint16_t>& logs = generators_[degree];
  if (logs.empty()) {
    for (const int coefficient : Generator(degree)) {
      logs.push_back(static_cast<uint16_t>(field_.Log(coefficient)));
    }
    // The leading coefficient is always 1, and the shift in Encode accounts for it; what stays
    // matches the check codewords one to one.
    logs.erase(logs.begin());
  }
  return logs;
}

void ReedSolomonEncoder::Encode(std::span<const uint16_t> data, std::span<uint16_t> check) const {
  if (check.empty()) return;
  const std::vector<uint16_t>& generator = GeneratorLogs(static_cast<int>(check.size()));
  std::ranges::fill(check, uint16_t{0});
  // `check` is the remainder so far, the highest degree first.
  const auto divide = [&](auto subtract) {
    const size_t last = check.size() - 1;
    for (const uint16_t codeword : data) {
      const int factor = field_.Add(check[0], codeword);
      // Zero has no logarithm, and subtracting nothing leaves just the shift.
      if (factor == 0) {
        std::shift_left(check.begin(), check.end(), 1);
        check[last] = 0;
        continue;
      }
      // Adding logarithms multiplies. The sum is not reduced, so the powers must run on past one
      // full cycle.
      const uint16_t* products = field_.Powers() + field_.Log(factor);
      const uint16_t* logs = generator.data();
      uint16_t* remainder = check.data();
      for (size_t i = 0; i < last; ++i) {
        remainder[i] = subtract(remainder[i + 1], products[logs[i]]);
      }
      remainder[last] = subtract(0, products[logs[last]]);
    }
    // The negated remainder makes data and check together divisible by the generator; with XOR
    // this changes nothing.
    for (uint16_t& codeword : check) codeword = subtract(0, codeword);
  };
  if (field_.IsPrime()) {
    divide([this](int a, int b) { return static_cast<uint16_t>(field_.Subtract(a, b)); });
  } else {
    divide([](int a, int b) { return static_cast<uint16_t>(a ^ b); });
  }
}

}  // namespace korvo::symbology
