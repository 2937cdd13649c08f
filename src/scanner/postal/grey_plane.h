#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/line_sampler.h"
#include "scanner/imaging/vectors.h"

// Measuring grey pictures at any place and in any direction.
namespace korvo::scanner {

// The light along one bar of a row, from far above it to far below, in quarters of the distance
// to the next bar.
struct BarColumn {
  static constexpr int kSteps = 4;   // to the next bar
  static constexpr int kReach = 21;  // steps up and down, past the ends of any code
  static constexpr int kSize = 2 * kReach + 1;
  static constexpr float kHalf = 0.5f;  // of black
  std::array<float, kSize> values;

  // Downwards from the middle of the row.
  float& At(int step) { return values[kReach + step]; }
  float At(int step) const { return values[kReach + step]; }
  // Of three steps.
  float MeanAround(int step) const {
    const int inside = std::clamp(step, 1 - kReach, kReach - 1);
    return (At(inside - 1) + At(inside) + At(inside + 1)) / 3;
  }

  void TakeLighter(const BarColumn& other) {
    for (int i = 0; i < kSize; ++i) values[i] = std::max(values[i], other.values[i]);
  }

  // Takes out what is no longer than a step: dots on the paper, and lines across the bars.
  void DropSpecks() {
    const auto light = values;
    for (int i = 1; i + 1 < kSize; ++i) {
      const float before = light[i - 1], after = light[i + 1];
      values[i] = std::max(std::min(before, after), std::min(std::max(before, after), light[i]));
    }
  }

  // Takes what is lighter than the paper for paper: a grey label may end beside the bars. The other
  // side tells how light it is, unless it has nothing but ink there. Noise makes less difference.
  void CutToPaper() {
    const float above = *std::max_element(values.begin(), values.begin() + kReach);
    const float below = *std::max_element(values.end() - kReach, values.end());
    const auto [paper, lightest] = std::pair(std::min(above, below), std::max(above, below));
    const float darkest = *std::ranges::min_element(values);
    const float share = (paper - darkest) / std::max(lightest - darkest, 1.f);
    if (share < 0.6f || share > 0.75f) return;
    for (float& value : values) value = std::min(value, paper);
  }

  // Of ink, 1 where it is black: the last step of the bar near that one, upwards with -1, downwards
  // with 1.
  int LastStep(int sign, int near) const {
    constexpr int kMostAside = 5;  // steps from there to the bar
    constexpr int kFarthest = kReach - 1 - kMostAside;
    int i = std::clamp(near, -kFarthest, kFarthest);
    for (int way = 1; way <= 2 * kMostAside && At(i) < kHalf; ++way) i += way % 2 ? way : -way;
    while (std::abs(i + sign) < kReach && At(i + sign) >= kHalf) i += sign;
    return i;
  }

  // Where exactly the bar ends, in distances from bar to bar below the middle.
  double End(int sign, int near) const {
    const int i = LastStep(sign, near);
    const float here = At(i), beyond = At(i + sign);
    const double part = here > kHalf && beyond < kHalf ? (here - kHalf) / (here - beyond) : 0;
    return (i + sign * part) / kSteps;
  }
};

class GreyPlane {
 public:
  // Measures nothing in an image of less than two by two pixels.
  explicit GreyPlane(const GrayImage& image);

  bool Contains(PointD p) const {
    return p.x >= 0 && p.y >= 0 && p.x <= image_.Width() && p.y <= image_.Height();
  }

  // Between four pixels. Around the image there is paper: bars that reach its edge end there.
  float At(PointD p) const {
    if (!IsInside(p)) return AtEdge(p);
    return image_.Bilinear(static_cast<float>(p.x), static_cast<float>(p.y));
  }

  // At equal distances on a line.
  template <size_t kCount>
  std::array<float, kCount> Line(PointD from, PointD step) const {
    WorkLimit::Count(5 * kCount);  // with what is done with them
    std::array<float, kCount> line;
    const PointD to = from + step * (kCount - 1.0);
    if (!IsInside(from) || !IsInside(to)) {
      for (size_t i = 0; i < kCount; ++i) line[i] = At(from + step * static_cast<double>(i));
      return line;
    }
    // The same in whole numbers.
    constexpr int kShift = 16;
    constexpr float kOne = 1 << kShift;
    const auto toFixed = [](double value) { return static_cast<int64_t>(value * kOne); };
    int64_t x = toFixed(ToMiddles(from.x)), y = toFixed(ToMiddles(from.y));
    const int64_t dx = toFixed(step.x), dy = toFixed(step.y);
    const int width = image_.Width();
    const uint8_t* pixels = image_.Data().data();
    for (float& value : line) {
      const uint8_t* p = pixels + (y >> kShift) * width + (x >> kShift);
      value = static_cast<float>(BetweenPixels(p, width, (x >> 8) & 255, (y >> 8) & 255)) / kOne;
      x += dx;
      y += dy;
    }
    return line;
  }

  // Of the bar through `middle`; `down` leads as far down as the next bar is away.
  BarColumn Column(PointD middle, PointD down) const {
    const PointD step = down * (1.0 / BarColumn::kSteps);
    BarColumn column{Line<BarColumn::kSize>(middle - step * BarColumn::kReach, step)};
    column.DropSpecks();
    return column;
  }

 private:
  // With four pixels around, and a little more for rounded steps.
  bool IsInside(PointD p) const {
    return p.x > 0.6 && p.y > 0.6 && p.x < image_.Width() - 0.6 && p.y < image_.Height() - 0.6;
  }

  float AtEdge(PointD p) const;
  // One outside the image is as light as the lightest one nearby.
  float PixelAt(int x, int y) const;

  const GrayImage& image_;
  struct Edges {
    GrayImage top, bottom, left, right;
  } paper_;
};

}  // namespace korvo::scanner
