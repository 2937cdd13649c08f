#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "common/errors.h"

namespace korvo::values::regex {

// When a search has to end.
class Deadline {
 public:
  // In so many ticks of 100 ns; -1 and below: never.
  explicit Deadline(int64_t ticks) {
    if (ticks >= 0) time_ = Clock::now() + std::chrono::nanoseconds(100 * ticks);
  }

  // Throws where the time is over. To be called at every step: it seldom looks at the clock.
  void Check() {
    if (++steps_ % kStepsBetweenClocks != 0 || !time_ || Clock::now() <= *time_) return;
    throw InvalidOperationException("RegexMatchTimeoutException_Occurred");
  }
  int64_t Steps() const { return steps_; }

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr int64_t kStepsBetweenClocks = 4096;

  std::optional<Clock::time_point> time_;
  int64_t steps_ = 0;
};

}  // namespace korvo::values::regex
