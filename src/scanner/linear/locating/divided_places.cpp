#include "scanner/linear/locating/divided_places.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/likeness.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

// Two places whose bars run the same way, measured along and across those of the first.
class Neighbours {
 public:
  static constexpr double kWidestGap = 24;  // along the bars, in pixels

  Neighbours(const GrayImage& image, const BarPlace& a, const BarPlace& b)
      : image_(image), a_(a), b_(OrientedBox::Fit(std::array{b.Middle()}, a.angle)) {
    b_.alongMin -= b.Length() / 2, b_.alongMax += b.Length() / 2;
    b_.acrossMin -= b.Width() / 2, b_.acrossMax += b.Width() / 2;
  }

  // Whether the bars of one place go on in the other. Labels above each other have other bars.
  bool ShareBars() const {
    const double from = std::max(a_.acrossMin, b_.acrossMin);
    const double to = std::min(a_.acrossMax, b_.acrossMax);
    if (to - from < 0.85 * std::max(a_.Width(), b_.Width())) return false;
    if (std::max(a_.alongMin, b_.alongMin) - std::min(a_.alongMax, b_.alongMax) > kWidestGap) {
      return false;
    }
    const auto sample = [&](const OrientedBox& place) {
      return Sample((place.alongMin + place.alongMax) / 2, from, to);
    };
    return Likeness(sample(a_), sample(b_)) > 0.8f;
  }

  // Whether more bars stand between them, so narrow that blur makes an even grey of them. It ends
  // where the other bars do. Paper does not, and neither does the table that two labels lie on.
  bool ShareGrey() const {
    const double first = std::max(a_.alongMin, b_.alongMin);
    const double last = std::min(a_.alongMax, b_.alongMax);
    // Guards are longer.
    if (last - first < 0.7 * std::max(a_.Length(), b_.Length())) return false;
    double from = std::min(a_.acrossMax, b_.acrossMax), to = std::max(a_.acrossMin, b_.acrossMin);
    if (to < from - kBeyond || to - from > last - first) return false;
    if (to - from >= kBeyond) return IsGrey(from, to, first, last);
    // Where the grey ends above or below it is no longer even, and the places may touch there. The
    // widest spaces may lie beside it.
    const double middle = (from + to) / 2;
    return std::ranges::any_of(std::array{0., -0.5, 0.5, -1., 1.}, [&](double aside) {
      const double begin = middle + (aside - 0.5) * kBeyond;
      return IsGrey(begin, begin + kBeyond, first, last);
    });
  }

 private:
  static constexpr double kBeyond = 16;  // pixels: past what blur leaves of the bars' ends

  // Whether there is no white between these places across, but above or below the bars.
  bool IsGrey(double from, double to, double first, double last) const {
    const auto lightest = [&](double along) {
      return std::ranges::max(Sample(along, from, to)) / 256;
    };
    // Guards and texts may go on at one end.
    const float grey =
        std::max(lightest(first + (last - first) / 3), lightest(last - (last - first) / 3));
    return grey + 20 < std::max(lightest(first - kBeyond), lightest(last + kBeyond));
  }

  std::vector<float> Sample(double along, double from, double to) const {
    std::vector<int32_t> sums(ToInt(to - from) + 1);
    AddSamples(image_, a_.At(along, from), a_.At(along, to), sums);
    return {sums.begin(), sums.end()};
  }

  const GrayImage& image_;
  const OrientedBox a_;
  OrientedBox b_;
};

}  // namespace

void UniteDivided(const GrayImage& image, std::vector<BarPlace>& places) {
  constexpr size_t kMost = 1000;  // of thousands, the others are scraps
  std::vector<Point> middles;
  for (const BarPlace& place : places) middles.push_back(place.Middle());
  const auto areNear = [&](size_t i, size_t k) {
    const BarPlace &a = places[i], &b = places[k];
    const int way =
        std::max(std::abs(middles[i].x - middles[k].x), std::abs(middles[i].y - middles[k].y));
    return way < (a.Length() + a.Width() + b.Length() + b.Width()) / 2 + Neighbours::kWidestGap;
  };
  const auto belongTogether = [&](size_t i, size_t k) {
    if (!areNear(i, k)) return false;
    if (Geometry::AngleDifference(places[i].angle, places[k].angle) > 0.1) return false;
    const Neighbours neighbours(image, places[i], places[k]);
    return neighbours.ShareBars() || neighbours.ShareGrey();
  };
  for (size_t i = 0; i < std::min(places.size(), kMost); ++i) {
    for (size_t k = i + 1; k < std::min(places.size(), kMost);) {
      if (!belongTogether(i, k)) {
        ++k;
        continue;
      }
      const auto corners = places[k].Corners();
      places[i].Unite(OrientedBox::Fit(corners, places[i].angle));
      middles[i] = places[i].Middle();
      places.erase(places.begin() + k);
      middles.erase(middles.begin() + k);
      k = i + 1;
    }
  }
}

}  // namespace korvo::scanner
