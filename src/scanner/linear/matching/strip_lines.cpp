/*
 * Samples up to five lines along a strip and keeps only two sums of them, one of the even lines
 * and one of the odd. The constructor fixes the counts and fills both sums, and the mean, the
 * differences and the moved ink are then worked out from these without another look at the image.
 * The median can't be had from sums, so it samples each line again, and the image must still be
 * there for it.
 */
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
  // Both sums hold 256 for each level of grey and line, so this brings them back to levels. Three
  // lines of grey 100 add up to 76800, and 76800 / 768 is 100.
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
  // Dividing by 32 instead of 256 leaves eighths: means that are 2 levels apart give 16. Each
  // group has its own divisor, since with three or five lines the even ones are one more.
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

// The sum of these parts of the one lines less that of the others, up to each sample.
KORVO_VECTORIZED std::vector<int> DifferenceUpTo(const Sums& a, float partA, const Sums& b,
                                                 float partB) {
  // One entry more than there are samples: the first stays 0, and entry k + 1 includes sample k.
  std::vector<int> differences(a.size() + 1);
  float sum = 0;
  InBlocks(a.size(), [&](size_t first, auto samples) {
    const int32_t *ofA = &a[first], *ofB = &b[first];
    float block[kVectorizedBlock];
    for (size_t i = 0; i < samples; ++i) {
      block[i] = static_cast<float>(ofA[i]) * partA - static_cast<float>(ofB[i]) * partB;
    }
    // Kept out of the loop above, as each step here needs the one before. The sum itself stays a
    // float and only the stored values are cut to whole numbers, so what is cut off does not add
    // up along the line.
    for (size_t i = 0; i < samples; ++i) {
      sum += block[i];
      differences[first + i + 1] = static_cast<int>(sum);
    }
  });
  return differences;
}

}  // namespace

StripLines::StripLines(const GrayImage& image, const std::array<PointD, 4>& corners)
    : image_(image), corners_(corners) {
  const double height = std::min(Length(corners[3] - corners[0]), Length(corners[2] - corners[1]));
  const int count = std::clamp(ToInt(height / 2), 1, 5);
  const double length = std::max(Length(corners[1] - corners[0]), Length(corners[2] - corners[3]));
  // The cap keeps corners far outside the image from asking for huge sums: an image of 640 by 480
  // gets at most 2241 samples.
  const int size = ToInt(std::round(std::min(length, 2.0 * (image.Width() + image.Height())))) + 1;
  // A single line counts as even. The odd sums then are all 0 but still of full size, so the mean
  // needs no special case. Both counts must be set before the first line is added, because its
  // place depends on them.
  even_ = {Sums(size), (count + 1) / 2};
  odd_ = {Sums(size), count / 2};
  for (int i = 0; i < count; ++i) AddLine(i, i % 2 == 0 ? even_.sums : odd_.sums);
}

void StripLines::AddLine(int i, Sums& sums) const {
  // In the middle of equal bands, so that no line runs on the border of the strip: five lines lie
  // at 0.1, 0.3, 0.5, 0.7 and 0.9 of the way across.
  const double across = (i + 0.5) / (even_.count + odd_.count);
  AddSamples(image_, Between(corners_[0], corners_[3], across),
             Between(corners_[1], corners_[2], across), sums);
}

std::vector<uint8_t> StripLines::Median() const {
  const int count = even_.count + odd_.count;
  std::vector<Sums> lines(count, Sums(even_.sums.size()));
  for (int i = 0; i < count; ++i) AddLine(i, lines[i]);
  std::vector<uint8_t> median(even_.sums.size());
  std::vector<int32_t> greys(count);
  for (size_t k = 0; k < median.size(); ++k) {
    for (int i = 0; i < count; ++i) greys[i] = lines[i][k];
    // For an even count this takes the upper of the two middle greys, the third smallest of four.
    std::ranges::nth_element(greys, greys.begin() + count / 2);
    median[k] = static_cast<uint8_t>((greys[count / 2] + 128) / 256);
  }
  return median;
}

std::vector<uint8_t> StripLines::Mean() const {
  return MeanOf(even_.sums, odd_.sums, even_.count + odd_.count);
}

std::array<int, 256> StripLines::Differences() const {
  // With no odd line all samples count as equal: the first entry gets their number and the others
  // are 0. Going on would divide by an odd count of 0.
  if (!AreMany()) return {static_cast<int>(even_.sums.size())};
  std::array<int, 256> counts{};
  for (const uint8_t off : DifferencesOf(even_.sums, even_.count, odd_.sums, odd_.count)) {
    ++counts[off];
  }
  return counts;
}

std::vector<int> StripLines::MovedInk(int contrast) const {
  if (!AreMany()) return {};
  // A sample where the two means differ by just `contrast` adds one whole pixel's parts. The
  // contrast divides here, so it must not be 0.
  const float part = ScanLineBase::kPartsOfPixel / (256 * static_cast<float>(contrast));
  // Ink is dark and so has low greys: the odd lines come first to make the result grow where the
  // even ones are darker.
  return DifferenceUpTo(odd_.sums, part / static_cast<float>(odd_.count), even_.sums,
                        part / static_cast<float>(even_.count));
}

}  // namespace korvo::scanner
