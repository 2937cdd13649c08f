#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <random>

namespace korvo::interface {

// Equal floats hash alike: both zeros, and every NaN.
inline uint64_t HashedBits(float value) {
  if (std::isnan(value)) return 0x7F800000;
  return std::bit_cast<uint32_t>(value == 0 ? 0.0F : value);
}
inline uint64_t HashedBits(int64_t value) { return static_cast<uint64_t>(value); }
inline uint64_t HashedBits(int32_t value) { return static_cast<uint32_t>(value); }

// A hash code for callers' tables. It differs from process to process, so that nobody stores it.
template <typename... Fields>
int32_t HashCode(Fields... fields) {
  static const uint64_t seed = std::random_device()();
  uint64_t hash = seed;
  for (const uint64_t bits : {HashedBits(fields)...}) {
    hash = (hash ^ bits) * 0x9E3779B97F4A7C15;  // Fibonacci hashing
    hash ^= hash >> 32;
  }
  return static_cast<int32_t>(hash);
}

}  // namespace korvo::interface
