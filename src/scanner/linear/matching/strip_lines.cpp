#include "scanner/linear/matching/strip_lines.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {
namespace {

using Sums = StripLines::Sums;

// Of so many lines.
KORVO_VECTORIZED std::vector<uint8_t> MeanOf(const Sums& a, const Sums& b, int count) {
  std::vector<uint8_t> mean(a.size());
  const float part = 1 / (256 * static_cast<float>(count));
  InBlocks(mean.size(), [&](size_t first, auto samples) {
    const int32_t *ofA = &a[first], *ofB = &b[first];
    uint8_t block[kVectorizedBlock];
    for (size_t i = 0; i < samples; ++i) {
      const float grey = static_cast<float>(ofA[i] + ofB[i]) * part + 0.5f;
      block[i] = static_cast<uint8_t>(static_cast<int32_t>(grey));
    }
    std::copy_n(block, samples, &mean[first]);
  });
  return mean;
}

// Between the means of so many lines, in eighths of a level of grey and up to 255.
KORVO_VECTORIZED std::vector<uint8_t> DifferencesOf(const Sums& a, int countA, const Sums& b,
                                                    int countB) {
  std::vector<uint8_t> differences(a.size());
  const float partA = 1 / (32 * static_cast<float>(countA));
  const float partB = 1 / (32 * static_cast<float>(countB));
  InBlocks(differences.size(), [&](size_t first, auto samples) {
    const int32_t *ofA = &a[first], *ofB = &b[first];
    uint8_t block[kVectorizedBlock];
    for (size_t i = 0; i < samples; ++i) {
      const float off = static_cast<float>(ofA[i]) * partA - static_cast<float>(ofB[i]) * partB;
      block[i] = static_cast<uint8_t>(std::min(static_cast<int32_t>(std::abs(off)), 255));
    }
    std::copy_n(block, samples, &differences[first]);
  });
  return differences;
}

}  // namespace

StripLines::StripLines(const GrayImage& image, const std::array<PointD, 4>& corners) {
  const double height = std::min(Length(corners[3] - corners[0]), Length(corners[2] - corners[1]));
  const int count = std::clamp(ToInt(height / 2), 1, 5);
  const double length = std::max(Length(corners[1] - corners[0]), Length(corners[2] - corners[3]));
  const int size = ToInt(std::round(std::min(length, 2.0 * (image.Width() + image.Height())))) + 1;
  even_ = {Sums(size), (count + 1) / 2};
  odd_ = {Sums(size), count / 2};
  for (int i = 0; i < count; ++i) {
    const double across = (i + 0.5) / count;
    AddSamples(image, Between(corners[0], corners[3], across),
               Between(corners[1], corners[2], across), i % 2 == 0 ? even_.sums : odd_.sums);
  }
}

std::vector<uint8_t> StripLines::Mean() const {
  return MeanOf(even_.sums, odd_.sums, even_.count + odd_.count);
}

std::array<int, 256> StripLines::Differences() const {
  if (!AreMany()) return {static_cast<int>(even_.sums.size())};
  std::array<int, 256> counts{};
  for (const uint8_t off : DifferencesOf(even_.sums, even_.count, odd_.sums, odd_.count)) {
    ++counts[off];
  }
  return counts;
}

std::vector<int> StripLines::MovedInk() const {
  if (!AreMany()) return {};
  const std::vector<uint8_t> mean = Mean();
  const auto [darkest, lightest] = std::ranges::minmax(mean);
  const auto size = static_cast<int64_t>(mean.size());
  const int64_t ink = lightest * size - std::reduce(mean.begin(), mean.end(), int64_t{0});
  if (ink == 0) return {};
  const float width = static_cast<float>(ink) / static_cast<float>(lightest - darkest);
  // Of one sample, as a part of all their ink, times that in the strip.
  struct Share {
    float paper, part;
    float Of(int32_t sum) const { return (paper - static_cast<float>(sum)) * part; }
  };
  const auto shareOf = [&](const Lines& lines) {
    const int64_t paper = int64_t{256} * lines.count * lightest;
    const int64_t all =
        paper * size - std::reduce(lines.sums.begin(), lines.sums.end(), int64_t{0});
    return Share{static_cast<float>(paper), ScanLineBase::kPartsOfPixel * width /
                                                static_cast<float>(std::max<int64_t>(all, 1))};
  };
  const Share ofEven = shareOf(even_), ofOdd = shareOf(odd_);
  std::vector<int> moved{0};
  moved.reserve(mean.size() + 1);
  float sum = 0;
  for (size_t i = 0; i < mean.size(); ++i) {
    sum += ofEven.Of(even_.sums[i]) - ofOdd.Of(odd_.sums[i]);
    moved.push_back(static_cast<int>(sum));
  }
  return moved;
}

}  // namespace korvo::scanner
