#include "scanner/linear/matching/whole_line.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/matching/region_scan_line.h"

namespace korvo::scanner {
namespace {

constexpr int kPerPixel = 2;         // samples
constexpr double kMargin = 20;       // pixels on both sides of the bars
constexpr double kOuterPart = 0.15;  // of their height, where they may end or other things begin
constexpr int kMostLines = 64;
// The blur that sharpening takes away, in pixels, and how often it does so.
constexpr double kBlur = 0.8;
constexpr int kTimes = 2;

using Greys = std::vector<float>;

Greys Mean(const GrayImage& image, const std::array<PointD, 4>& corners) {
  const double length = (Length(corners[1] - corners[0]) + Length(corners[2] - corners[3])) / 2;
  const double height = (Length(corners[3] - corners[0]) + Length(corners[2] - corners[1])) / 2;
  std::vector<int32_t> sums(ToInt(length * kPerPixel) + 1);
  const int lines = std::clamp(ToInt((1 - 2 * kOuterPart) * height), 1, kMostLines);
  for (int i = 0; i < lines; ++i) {
    const double down = kOuterPart + (1 - 2 * kOuterPart) * (i + 0.5) / lines;
    AddSamples(image, Between(corners[0], corners[3], down), Between(corners[1], corners[2], down),
               sums);
  }
  Greys greys(sums.size());
  std::ranges::transform(sums, greys.begin(), [&](int32_t sum) {
    return static_cast<float>(sum) / (256 * static_cast<float>(lines));
  });
  return greys;
}

constexpr int kReach = 5;  // samples that blur spreads to
using Kernel = std::array<float, 2 * kReach + 1>;

// What each of them gets, 1 in all.
Kernel BlurKernel() {
  constexpr double kSigma = kBlur * kPerPixel;
  Kernel kernel;
  for (int i = -kReach; i <= kReach; ++i) {
    kernel[i + kReach] = static_cast<float>(std::exp(-i * i / (2 * kSigma * kSigma)));
  }
  const float all = std::accumulate(kernel.begin(), kernel.end(), 0.0F);
  for (float& part : kernel) part /= all;
  return kernel;
}

// Adds what blurring takes away, again and again.
Greys Sharpen(const Greys& seen) {
  static const Kernel kernel = BlurKernel();
  const int last = static_cast<int>(seen.size()) - 1;
  Greys sharp = seen;
  for (int time = 0; time < kTimes; ++time) {
    Greys next = sharp;
    for (int i = 0; i <= last; ++i) {
      float blurred = 0;
      for (int k = -kReach; k <= kReach; ++k) {
        blurred += kernel[k + kReach] * sharp[std::clamp(i + k, 0, last)];
      }
      next[i] = std::clamp(sharp[i] + seen[i] - blurred, 0.0F, 255.0F);
    }
    sharp = std::move(next);
  }
  return sharp;
}

std::array<PointD, 4> WithMargins(std::span<const Point> bars, double from, double to) {
  const auto at = [&](int end, int other, double down) {
    const auto between = [&](int upper) {
      return Between(ToDouble(bars[upper]), ToDouble(bars[3 - upper]), down);
    };
    const PointD outermost = between(end), inwards = between(other) - outermost;
    // Bars that run together end in one point.
    return outermost - inwards * (kMargin / std::max(Length(inwards), 1.0));
  };
  return {at(0, 1, from), at(1, 0, from), at(1, 0, to), at(0, 1, to)};
}

}  // namespace

WholeLine::WholeLine(ScanContext& context, std::span<const Point> bars, double from, double to)
    : ScanLine(context, WithMargins(bars, from, to), false, kPerPixel) {
  const Greys greys = Sharpen(Mean(context.Gray(), Corners()));
  samples_.resize(greys.size());
  std::ranges::transform(greys, samples_.begin(),
                         [](float grey) { return static_cast<uint8_t>(grey + 0.5F); });
  constexpr double kNoise = 2;  // that is left
  SetRuns(RegionScanLine::BuildRuns(samples_, kNoise, RegionScanLine::kClear));
}

}  // namespace korvo::scanner
