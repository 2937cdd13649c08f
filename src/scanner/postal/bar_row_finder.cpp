#include "scanner/postal/bar_row_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/block_threshold.h"
#include "scanner/postal/bar_row.h"

namespace korvo::scanner {
namespace {

// Watches the dark runs of a line for bars at equal distances.
class SeedChain {
 public:
  // True when this run completes a seed.
  bool Add(int start, int end) {
    const double centre = (start + end) / 2.0, width = end - start, pitch = centre - centre_;
    const bool isPitch = pitch >= kLeastBarPitch && pitch <= kMostBarPitch;
    const bool follows = bars_ > 0 && isPitch && width < 0.85 * pitch &&
                         std::abs(width - width_) <= 0.3 * pitch + 0.4 &&
                         (bars_ == 1 || std::abs(pitch - pitch_) <= 0.2 * pitch_ + 0.6);
    if (follows) {
      // The mean of the chain, so that rounding does not add up.
      pitch_ = bars_ == 1 ? pitch : (centre - first_) / bars_;
      ++bars_;
    } else {
      const bool startsPair = bars_ > 0 && isPitch;
      first_ = startsPair ? centre_ : centre;
      pitch_ = pitch;
      bars_ = startsPair ? 2 : 1;
    }
    centre_ = centre;
    width_ = width;
    return follows && bars_ == BarRowSeed::kBars;
  }
  double First() const { return first_; }
  double Last() const { return centre_; }

 private:
  int bars_ = 0;
  double first_ = 0, centre_ = 0, width_ = 0, pitch_ = 0;
};

// The part of the line through `p` that lies inside the image, as distances from p.
std::pair<double, double> ClipToImage(PointD p, PointD direction, int width, int height) {
  double first = -1e9, last = 1e9;
  const auto clip = [&](double position, double step, int size) {
    if (std::abs(step) < 1e-9) {
      if (position < 0.25 || position > size - 0.25) last = -1e9;
      return;
    }
    // Half a pixel inside, so that rounded steps stay there.
    const double a = (0.5 - position) / step, b = (size - 0.5 - position) / step;
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
  };
  clip(p.x, direction.x, width);
  clip(p.y, direction.y, height);
  return {first, last};
}

// Pixels darker than their neighbours along the line, and black ones, unless they are no ink at
// all.
KORVO_VECTORIZED void FindBarsInRow(const uint8_t* pixels,
                                    const std::array<std::ptrdiff_t, 4>& neighbours,
                                    const uint8_t* __restrict ink, const uint8_t* __restrict black,
                                    uint8_t* __restrict bars, int count) {
  const uint8_t *a = pixels + neighbours[0], *b = pixels + neighbours[1];
  const uint8_t *c = pixels + neighbours[2], *d = pixels + neighbours[3];
  for (int i = 0; i < count; ++i) {
    const auto around = static_cast<uint16_t>(a[i] + b[i] + c[i] + d[i]);
    const uint8_t isGap = static_cast<uint16_t>(4 * pixels[i]) >= around ? 255 : 0;
    bars[i] = ink[i] | (isGap & black[i]);
  }
}

}  // namespace

BarRowFinder::BarRowFinder(const GrayImage& image)
    : image_(image),
      ink_(GrayFilters::BlockThreshold(image, 0.7f)),
      black_(GrayFilters::BlockThreshold(image, 0.15f)),
      bars_(black_) {}

// Blur makes gaps nearly as dark as the bars around them, but still lighter.
void BarRowFinder::FindBars(PointD along) {
  constexpr int kReach = 2;
  const int width = image_.Width();
  std::array<std::ptrdiff_t, 2 * kReach> neighbours;
  for (int i = 0; i < kReach; ++i) {
    const auto offset = std::lround(along.y * (i + 1)) * width + std::lround(along.x * (i + 1));
    neighbours[2 * i] = offset;
    neighbours[2 * i + 1] = -offset;
  }
  for (int y = kReach; y < image_.Height() - kReach; ++y) {
    FindBarsInRow(image_.Row(y) + kReach, neighbours, ink_.Row(y) + kReach, black_.Row(y) + kReach,
                  bars_.Row(y) + kReach, width - 2 * kReach);
  }
}

std::vector<BarRowSeed> BarRowFinder::FindSeeds(double degrees, int spacing) {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  FindBars({c, s});
  const int width = bars_.Width(), height = bars_.Height();
  const uint8_t* const pixels = bars_.Row(0);
  const double reach = std::abs(s) * width / 2 + std::abs(c) * height / 2;
  std::vector<BarRowSeed> seeds;
  for (double offset = -reach + 0.5; offset < reach; offset += spacing) {
    const PointD middle{width / 2.0 - s * offset, height / 2.0 + c * offset};
    const auto [first, last] = ClipToImage(middle, {c, s}, width, height);
    const int length = ToInt(last - first);
    if (length < BarRowSeed::kBars * kLeastBarPitch) continue;
    const PointD begin{middle.x + c * first, middle.y + s * first};
    // Fixed-point steps along a line that lies inside the image, its last pixel left out.
    constexpr int kShift = 16, kOne = 1 << kShift;
    int32_t x = ToInt(begin.x * kOne), y = ToInt(begin.y * kOne);
    const int32_t dx = ToInt(c * kOne), dy = ToInt(s * kOne);
    SeedChain chain;
    int start = 0;
    bool wasDark = false;
    for (int i = 0; i < length; ++i, x += dx, y += dy) {
      const bool isDark = pixels[(y >> kShift) * width + (x >> kShift)] == 0;
      if (isDark == wasDark) continue;
      wasDark = isDark;
      if (isDark) {
        start = i;
      } else if (chain.Add(start, i)) {
        seeds.push_back({{begin.x + c * chain.First(), begin.y + s * chain.First()},
                         {begin.x + c * chain.Last(), begin.y + s * chain.Last()}});
      }
    }
  }
  return seeds;
}

}  // namespace korvo::scanner
