#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"
#include "scanner/stacked/pattern_matcher.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// How dark the modules of a row are, wherever they begin: the line is sampled several times a
// module, and any stretch of it has its mean.
class ModuleLine {
 public:
  // From module `first` on; both may be fractions.
  ModuleLine(double first, double modules)
      : first_(first), sums_(static_cast<size_t>(std::ceil(modules * kSamples)) + 1) {}

  // Adds a line across the image, of which place(module) tells where it runs.
  template <typename Place>
  void Add(const GrayImage& image, Place place) {
    WorkLimit::Count(6 * std::ssize(sums_));
    float sum = 0;
    for (size_t i = 1; i < sums_.size(); ++i) {
      sum += 255 - image.Bilinear(place(first_ + (i - 0.5) / kSamples));
      sums_[i] += sum;
    }
  }

  // Takes a share of another line away, which is as long.
  void Subtract(const ModuleLine& other, float share) {
    for (size_t i = 0; i < sums_.size(); ++i) sums_[i] -= share * other.sums_[i];
  }

  // Of `count` modules from `from` on, each so wide.
  Modules Read(double from, int count, double width = 1) const {
    Modules modules;
    float before = SumAt(from);
    for (int i = 0; i < count; ++i) {
      const float next = SumAt(from + (i + 1) * width);
      modules[i] = next - before;
      before = next;
    }
    return modules;
  }

 private:
  static constexpr int kSamples = 4;  // of each module

  float SumAt(double module) const {
    const double place = std::clamp((module - first_) * kSamples, 0.0, sums_.size() - 1.001);
    const size_t i = static_cast<size_t>(place);
    return sums_[i] + static_cast<float>(place - i) * (sums_[i + 1] - sums_[i]);
  }

  double first_;
  std::vector<float> sums_;  // up to each sample
};

// The same for `count` modules from `from` on, where it is known where they begin: two at a time.
inline Modules ReadModules(const GrayImage& image, const FrameLine& line, double from, int count) {
  const FourSampler sampler(image);
  const PointD way = line.to - line.from;
  Modules modules;
  WorkLimit::Count(14 * count);
  for (int i = 0; i < count; i += 2) {
    const double first = from + i, second = from + (i + 1);
    const FourDoubles places =
        FourDoubles{first, first, second, second} + FourDoubles{0.25, 0.75, 0.25, 0.75};
    const FourDoubles part = line.bend * places / (line.modules + (line.bend - 1) * places);
    const FourFloats light =
        sampler.Bilinear({__builtin_convertvector(line.from.x + way.x * part, FourFloats),
                          __builtin_convertvector(line.from.y + way.y * part, FourFloats)});
    const FourFloats dark = 255 - light;
    modules[i] = dark[0] + dark[1];
    modules[i + 1] = dark[2] + dark[3];
  }
  return modules;
}

}  // namespace korvo::scanner
