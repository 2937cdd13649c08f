#include "scanner/linear/matching/strip_lines.h"

#include <algorithm>
#include <cmath>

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

KORVO_VECTORIZED int64_t SumOf(const Sums& sums) {
  int64_t all = 0;
  for (const int32_t sum : sums) all += sum;
  return all;
}

// How much more ink the one lines have than the others, up to each sample and in these parts of
// it. `paper` is what a line has where there is none.
KORVO_VECTORIZED std::vector<int> DifferenceUpTo(const Sums& a, float partA, const Sums& b,
                                                 float partB, float paper,
                                                 std::array<int, 2> counts) {
  std::vector<int> differences(a.size() + 1);
  const float none =
      paper * (static_cast<float>(counts[0]) * partA - static_cast<float>(counts[1]) * partB);
  float sum = 0;
  InBlocks(a.size(), [&](size_t first, auto samples) {
    const int32_t *ofA = &a[first], *ofB = &b[first];
    float block[kVectorizedBlock];
    for (size_t i = 0; i < samples; ++i) {
      block[i] = none - static_cast<float>(ofA[i]) * partA + static_cast<float>(ofB[i]) * partB;
    }
    for (size_t i = 0; i < samples; ++i) {
      sum += block[i];
      differences[first + i + 1] = static_cast<int>(sum);
    }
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

std::vector<int> StripLines::MovedInk(std::span<const uint8_t> mean) const {
  constexpr int kLeastContrast = 32;
  if (!AreMany()) return {};
  const auto [darkest, lightest] = std::ranges::minmax(mean);
  if (lightest - darkest < kLeastContrast) return {};
  const int64_t paper = int64_t{256} * lightest * std::ssize(mean);
  const int64_t ofEven = paper * even_.count - SumOf(even_.sums);
  const int64_t ofOdd = paper * odd_.count - SumOf(odd_.sums);
  // Lines that hardly have any can't be compared with others.
  constexpr int kMostTimes = 4;
  const auto [less, more] = std::minmax(ofEven, ofOdd);
  if (less <= 0 || more > kMostTimes * less) return {};
  const float width = static_cast<float>(ofEven + ofOdd) /
                      static_cast<float>(256 * (lightest - darkest) * (even_.count + odd_.count));
  const float ink = ScanLineBase::kPartsOfPixel * width;
  return DifferenceUpTo(even_.sums, ink / static_cast<float>(ofEven), odd_.sums,
                        ink / static_cast<float>(ofOdd), 256.f * lightest,
                        {even_.count, odd_.count});
}

}  // namespace korvo::scanner
