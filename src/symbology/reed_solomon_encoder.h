#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <span>
#include <vector>

#include "symbology/galois_field.h"

namespace korvo::symbology {

// Computes check codewords over one field, which outlives it. Generator polynomials are made once
// for each number of check codewords and kept, so a symbology holds one encoder for good:
//
//   static const ReedSolomonEncoder encoder(QrField(), 0);
//   encoder.Encode(dataOfTheBlock, checkOfTheBlock);
//
// Threads may share it.
class ReedSolomonEncoder {
 public:
  // The generators' roots are consecutive powers of the field's generator element from `firstRoot`:
  // 0 for QR Code, 1 for Data Matrix, Aztec and PDF417.
  ReedSolomonEncoder(const GaloisField& field, int firstRoot)
      : field_(field), firstRoot_(firstRoot) {}

  // Fills all of `check`, so that the codewords of `data` followed by it are a multiple of the
  // generator. Codewords are below the field's size, and fewer than that in all.
  void Encode(std::span<const uint16_t> data, std::span<uint16_t> check) const;

  // From the highest degree down, beginning with 1.
  std::vector<int> Generator(int degree) const;

 private:
  const std::vector<uint16_t>& GeneratorLogs(int degree) const;

  const GaloisField& field_;
  const int firstRoot_;
  mutable std::mutex mutex_;
  // Logarithms of the coefficients behind the leading 1. None of them is 0, as every multiple of
  // the generator has more nonzero coefficients than its degree.
  mutable std::map<int, std::vector<uint16_t>> generators_;
};

}  // namespace korvo::symbology
