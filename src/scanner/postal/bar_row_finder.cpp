#include "scanner/postal/bar_row_finder.h"

#include <algorithm>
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

// Grey values, but 0 for black ones and 255 for paper.
KORVO_VECTORIZED void KeepInk(const uint8_t* __restrict grey, const uint8_t* __restrict black,
                              uint8_t* __restrict ink, int count) {
  for (int i = 0; i < count; ++i) ink[i] |= grey[i] & black[i];
}

// Blur makes gaps nearly as dark as the bars around them, but still lighter: dark (0) is what is
// darker than its neighbours, or black. The line has `kReach` more values at both ends.
constexpr int kReach = 2;
KORVO_VECTORIZED void FindBars(const uint8_t* __restrict ink, uint8_t* __restrict bars, int count) {
  for (int i = 0; i < count; ++i) {
    const uint16_t around = ink[i] + ink[i + 1] + ink[i + 3] + ink[i + 4];
    const uint16_t own = ink[i + kReach] * 4;
    bars[i] = own >= around && own > 0 ? 255 : 0;
  }
}

}  // namespace

BarRowFinder::BarRowFinder(const GrayImage& image) {
  const GrayFilters::BlockContrast contrast(image);
  const GrayImage black = contrast.Threshold(0.15f);
  ink_ = contrast.Threshold(0.7f);
  for (int y = 0; y < image.Height(); ++y) {
    KeepInk(image.Row(y), black.Row(y), ink_.Row(y), image.Width());
  }
}

std::vector<BarRowSeed> BarRowFinder::FindSeeds(double degrees, int spacing) const {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const int width = ink_.Width(), height = ink_.Height();
  const double reach = std::abs(s) * width / 2 + std::abs(c) * height / 2;
  std::vector<uint8_t> ink, bars;
  std::vector<BarRowSeed> seeds;
  for (double offset = -reach + 0.5; offset < reach; offset += spacing) {
    const PointD middle{width / 2.0 - s * offset, height / 2.0 + c * offset};
    const auto [first, last] = ClipToImage(middle, {c, s}, width, height);
    // The last pixel is left out: fixed-point steps are rounded.
    const int length = ToInt(last - first);
    if (length < BarRowSeed::kBars * kLeastBarPitch) continue;
    const PointD begin{middle.x + c * first, middle.y + s * first};
    ink.assign(length + 2 * kReach, 255);
    TakeLine(begin, {c, s}, {ink.data() + kReach, static_cast<size_t>(length)});
    bars.resize(length);
    FindBars(ink.data(), bars.data(), length);
    SeedChain chain;
    int start = 0;
    for (auto at = bars.begin();;) {
      at = std::find(at, bars.end(), 0);
      start = static_cast<int>(at - bars.begin());
      at = std::find(at, bars.end(), 255);
      if (at == bars.end()) break;
      if (!chain.Add(start, static_cast<int>(at - bars.begin()))) continue;
      seeds.push_back({{begin.x + c * chain.First(), begin.y + s * chain.First()},
                       {begin.x + c * chain.Last(), begin.y + s * chain.Last()}});
    }
  }
  return seeds;
}

void BarRowFinder::TakeLine(PointD begin, PointD along, std::span<uint8_t> line) const {
  constexpr int kShift = 16;
  constexpr double kOne = 1 << kShift;
  const uint8_t* const pixels = ink_.Row(0);
  const int64_t width = ink_.Width();
  int64_t x = std::llround(begin.x * kOne), y = std::llround(begin.y * kOne);
  const int64_t dx = std::llround(along.x * kOne), dy = std::llround(along.y * kOne);
  for (uint8_t& value : line) {
    value = pixels[(y >> kShift) * width + (x >> kShift)];
    x += dx;
    y += dy;
  }
}

}  // namespace korvo::scanner
