#include "scanner/postal/bar_row_finder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>
#include <optional>
#include <span>

#include "common/numbers.h"
#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

// Watches the dark runs of a line for bars at equal distances. Counts in twentieths of a pixel.
class SeedChain {
 public:
  // Places on the line: the outer two of the bars in the middle of a chain, where those of a row
  // that is seen from aside lean least.
  struct Seed {
    double first, last;
  };

  explicit SeedChain(double leastPitch) : leastPitch_(static_cast<int>(leastPitch * kPixel)) {}

  // Gives the seed of a chain that ends before this run.
  std::optional<Seed> Add(int start, int end) {
    const int centre = (start + end) * (kPixel / 2), width = (end - start) * kPixel;
    const int pitch = centre - centres_[bars_ - 1], change = std::abs(pitch - pitch_);
    const bool follows = change <= pitch_ / 5 + kPixel * 3 / 5 && 20 * width < 17 * pitch &&
                         std::abs(width - width_) <= pitch * 3 / 10 + kPixel * 2 / 5;
    width_ = width;
    if (follows && bars_ < kMostBars) {
      // The mean of the chain, so that rounding does not add up.
      pitch_ = (centre - centres_[0]) / bars_;
      centres_[bars_++] = centre;
      return std::nullopt;
    }
    const auto seed = End();
    const bool startsPair = pitch >= leastPitch_ && pitch <= kMostBarPitch * kPixel;
    centres_[0] = startsPair ? centre - pitch : centre;
    centres_[1] = centre;
    pitch_ = startsPair ? pitch : kNone;
    bars_ = startsPair ? 2 : 1;
    return seed;
  }
  // The line ends.
  std::optional<Seed> End() const {
    if (bars_ < BarRowSeed::kBars) return std::nullopt;
    // All of the chain tell the pitch, so that rounding adds up to less.
    const int first = (bars_ - BarRowSeed::kBars) / 2, last = first + BarRowSeed::kBars - 1;
    const double middle = (centres_[first] + centres_[last]) / 2.0;
    const double half =
        (centres_[bars_ - 1] - centres_[0]) * (BarRowSeed::kBars - 1) / 2.0 / (bars_ - 1);
    return Seed{(middle - half) / kPixel, (middle + half) / kPixel};
  }

 private:
  static constexpr int kPixel = 20, kNone = -1000000, kMostBars = 100;

  const int leastPitch_;
  int bars_ = 1, width_ = 0, pitch_ = kNone;
  std::array<int, kMostBars> centres_{kNone};
};

// The part of the line through `p` that lies inside the area, as distances from p.
std::pair<double, double> ClipToArea(PointD p, PointD direction, const Rectangle& area) {
  double first = -1e9, last = 1e9;
  const auto clip = [&](double position, double step, int size) {
    if (std::abs(step) < 1e-9) {
      if (position < 0.25 || position > size - 0.25) last = -1e9;
      return;
    }
    // A little inside, so that rounded steps stay there.
    const double a = (1.5 - position) / step, b = (size - 1.5 - position) / step;
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
  };
  clip(p.x - area.x, direction.x, area.width);
  clip(p.y - area.y, direction.y, area.height);
  return {first, last};
}

// Whether there can be any ink.
KORVO_VECTORIZED bool HasContrast(const uint8_t* __restrict grey, size_t count) {
  uint8_t least = 255, most = 0;
  for (size_t i = 0; i < count; ++i) {
    least = std::min(least, grey[i]);
    most = std::max(most, grey[i]);
  }
  return most - least >= kLeastBarContrast;
}

// Grey values, but 0 for black ones and 255 for paper. `darkest` of each column becomes darker.
KORVO_VECTORIZED void KeepInk(const uint8_t* __restrict grey, const uint8_t* __restrict black,
                              uint8_t* __restrict ink, uint8_t* __restrict darkest, int count) {
  for (int i = 0; i < count; ++i) {
    ink[i] |= grey[i] & black[i];
    darkest[i] = std::min(darkest[i], ink[i]);
  }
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

// The standard deviation of the noise in an image, by how much neighbouring pixels bend at places
// all over it, across or down: edges bend them in one direction only. Even in a picture full of
// bars a sixth of the places has no edge; of what noise makes there, a sixth is below 0.27 times
// the noise.
double NoiseOf(const GrayImage& image) {
  constexpr int kPlaces = 1000;
  constexpr double kSixth = 0.27;
  std::vector<int> bends;
  const auto pixels = image.Data();
  const size_t width = image.Width(), step = std::max<size_t>(pixels.size() / kPlaces, 1) | 1;
  for (size_t i = width; i + width < pixels.size(); i += step) {
    const int twice = 2 * pixels[i];
    bends.push_back(std::min(std::abs(pixels[i - 1] - twice + pixels[i + 1]),
                             std::abs(pixels[i - width] - twice + pixels[i + width])));
  }
  if (bends.empty()) return 0;
  const auto sixth = bends.begin() + static_cast<std::ptrdiff_t>(bends.size() / 6);
  std::ranges::nth_element(bends, sixth);
  return *sixth / kSixth;
}

// Calls visit(place, isDark) wherever the line turns dark (0) or light (255); it begins light.
// Looks at eight pixels at once and leaves out a rest.
constexpr size_t kBlock = sizeof(uint64_t);
template <typename Visit>
void ForEachEdge(std::span<const uint8_t> line, Visit visit) {
  uint64_t before = 255;  // the last pixel
  bool isDark = false;
  for (size_t i = 0; i + kBlock <= line.size(); i += kBlock) {
    uint64_t pixels;
    std::memcpy(&pixels, &line[i], sizeof(pixels));
    uint64_t edges = pixels ^ (pixels << 8 | before);
    before = pixels >> 56;
    while (edges != 0) {
      const int bit = std::countr_zero(edges);
      edges &= ~(uint64_t{255} << bit);
      isDark = !isDark;
      visit(static_cast<int>(i) + bit / 8, isDark);
    }
  }
}

}  // namespace

BarRowFinder::BarRowFinder(const ImageView& view, double leastPitch) : leastPitch_(leastPitch) {
  const GrayImage& image = view.Image();
  if (!HasContrast(image.Data().data(), image.Data().size())) return;
  constexpr float kNoises = 4;
  leastContrast_ = std::max(leastContrast_, kNoises * static_cast<float>(NoiseOf(image)));
  const GrayFilters::BlockContrast& contrast = view.Contrast();
  ink_ = contrast.Threshold(0.7f);
  const auto isInk = [](uint8_t value) { return value != 255; };
  const auto ink = ink_.Data();
  const auto first = std::ranges::find_if(ink, isInk);
  if (first == ink.end()) return;
  const GrayImage black = contrast.Threshold(0.15f);
  std::vector<uint8_t> darkest(image.Width(), 255);
  const int top = static_cast<int>((first - ink.begin()) / image.Width());
  for (int y = top; y < image.Height(); ++y) {
    KeepInk(image.Row(y), black.Row(y), ink_.Row(y), darkest.data(), image.Width());
  }
  const auto left = std::ranges::find_if(darkest, isInk) - darkest.begin();
  const auto right = std::find_if(darkest.rbegin(), darkest.rend(), isInk).base() - darkest.begin();
  inked_ = {static_cast<int>(left), top, static_cast<int>(right - left), image.Height() - top};
}

// How far each pixel of a line lies behind the first one in memory: the same for all lines.
std::vector<int32_t> BarRowFinder::StepsAlong(PointD along) const {
  std::vector<int32_t> steps(inked_.width + inked_.height);
  for (size_t i = 0; i < steps.size(); ++i) {
    const auto x = static_cast<int32_t>(std::lround(along.x * static_cast<double>(i)));
    const auto y = static_cast<int32_t>(std::lround(along.y * static_cast<double>(i)));
    steps[i] = y * ink_.Width() + x;
  }
  return steps;
}

std::vector<BarRowSeed> BarRowFinder::FindSeeds(double degrees, int spacing) const {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  const int width = inked_.width, height = inked_.height;
  const double reach = std::abs(s) * width / 2 + std::abs(c) * height / 2;
  const std::vector<int32_t> steps = StepsAlong({c, s});
  std::vector<uint8_t> ink(steps.size() + 2 * kReach, 255), bars(steps.size() + kBlock);
  std::vector<BarRowSeed> seeds;
  for (double offset = -reach + 0.5; offset < reach; offset += spacing) {
    const PointD middle{inked_.x + width / 2.0 - s * offset, inked_.y + height / 2.0 + c * offset};
    const auto [first, last] = ClipToArea(middle, {c, s}, inked_);
    const int length = ToInt(last - first);
    if (length < BarRowSeed::kBars * leastPitch_) continue;
    const int x = static_cast<int>(middle.x + c * first);
    const int y = static_cast<int>(middle.y + s * first);
    const uint8_t* const pixels = ink_.Row(y) + x;
    if (s == 0) {
      std::copy_n(pixels, length, ink.data() + kReach);
    } else {
      for (int i = 0; i < length; ++i) ink[i + kReach] = pixels[steps[i]];
    }
    std::fill_n(ink.data() + kReach + length, kReach, uint8_t{255});
    FindBars(ink.data(), bars.data(), length);
    std::fill_n(bars.data() + length, kBlock, uint8_t{255});
    // Pixels have their middles half way to the next.
    const auto at = [&](double place) {
      return PointD{x + 0.5 + c * (place - 0.5), y + 0.5 + s * (place - 0.5)};
    };
    SeedChain chain(leastPitch_);
    int start = 0;
    const auto keep = [&](const std::optional<SeedChain::Seed>& seed) {
      if (seed) seeds.push_back({at(seed->first), at(seed->last)});
    };
    ForEachEdge({bars.data(), length + kBlock}, [&](int place, bool isDark) {
      if (isDark) {
        start = place;
      } else {
        keep(chain.Add(start, place));
      }
    });
    keep(chain.End());
  }
  return seeds;
}

}  // namespace korvo::scanner
