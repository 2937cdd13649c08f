#pragma once

#include <cstdint>
#include <random>

namespace korvo::bench {

// The same throws for the same seed.
class Dice {
 public:
  explicit Dice(uint32_t seed) : engine_(seed) {}
  double Next(double low, double high) { return low + (high - low) * (engine_() / 4294967296.0); }
  bool Once(int in) { return engine_() % in == 0; }
  uint32_t Seed() { return engine_(); }
  std::mt19937& Engine() { return engine_; }

 private:
  std::mt19937 engine_;
};

}  // namespace korvo::bench
