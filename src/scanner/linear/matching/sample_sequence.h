#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace korvo::scanner {

// Grey values across the bars, to be measured between pixels. Beyond its ends the line goes on as
// it ends.
class SampleSequence {
 public:
  explicit SampleSequence(std::span<const uint8_t> samples) : sums_{0} {
    if (samples.empty()) return;
    padded_.assign(kPadding, samples.front());
    padded_.insert(padded_.end(), samples.begin(), samples.end());
    padded_.insert(padded_.end(), kPadding, samples.back());
    for (const uint8_t sample : samples) sums_.push_back(sums_.back() + sample);
  }

  size_t Size() const { return sums_.size() - 1; }

  // The light between two places in pixels, on average.
  float Mean(double from, double to) const {
    return static_cast<float>((SumBefore(to) - SumBefore(from)) / (to - from));
  }

  // At one place, on the curve through the pixels' middles.
  float Interpolate(double at) const {
    const double last = static_cast<double>(padded_.size()) - kPadding;
    const auto place = static_cast<float>(std::clamp(at + kPadding, 1.0, last));
    const int i = static_cast<int>(place);
    const float t = place - static_cast<float>(i);
    const float *s = &padded_[i], a = s[-1], b = s[0], c = s[1], d = s[2];
    return b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2;
  }

 private:
  double SumBefore(double at) const {
    const auto last = static_cast<double>(Size());
    if (at <= 0) return at * sums_[1];
    if (at >= last) return sums_.back() + (at - last) * (sums_.back() - sums_[Size() - 1]);
    const auto whole = static_cast<size_t>(at);
    return sums_[whole] + (at - static_cast<double>(whole)) * (sums_[whole + 1] - sums_[whole]);
  }

  static constexpr int kPadding = 3;  // samples that repeat the first and the last
  std::vector<float> padded_;
  std::vector<double> sums_;  // of all samples before each
};

}  // namespace korvo::scanner
