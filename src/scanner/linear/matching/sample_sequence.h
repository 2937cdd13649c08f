#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace korvo::scanner {

// Grey values across the bars, to be measured between pixels. Beyond its ends the line goes on as
// it ends.
class SampleSequence {
 public:
  explicit SampleSequence(std::span<const uint8_t> samples) : size_(samples.size()) {
    if (samples.empty()) return;
    padded_.assign(kPadding, samples.front());
    padded_.insert(padded_.end(), samples.begin(), samples.end());
    padded_.insert(padded_.end(), kPadding, samples.back());
    sums_.reserve(size_);
    int32_t sum = 0;
    for (const uint8_t sample : samples) sums_.push_back(std::exchange(sum, sum + sample));
  }

  size_t Size() const { return size_; }
  // One after the other, with kPadding more before and behind that repeat the first and the last.
  static constexpr int kPadding = 3;
  const float* Padded() const { return padded_.data(); }
  // Of all samples before each.
  const int32_t* Sums() const { return sums_.data(); }

  // At one place, on the curve through the pixels' middles.
  float Interpolate(double at) const {
    const double last = static_cast<double>(size_ + kPadding);
    const auto place = static_cast<float>(std::max(1.0, std::min(at + kPadding, last)));
    const int i = static_cast<int>(place);
    const float* from = &padded_[i - 1];
    return Curve(from[0], from[1], from[2], from[3], place - static_cast<float>(i));
  }
  // The curve through four values, at a part of the way from the second to the third.
  static float Curve(float a, float b, float c, float d, float t) {
    return b + t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))) / 2;
  }

 private:
  size_t size_;
  std::vector<float> padded_;
  std::vector<int32_t> sums_;
};

}  // namespace korvo::scanner
