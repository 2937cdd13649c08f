#include "scanner/postal/bar_row.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>
#include <optional>

#include "common/numbers.h"

namespace korvo::scanner {
namespace {

using PointD = BasicPoint<double>;

constexpr int kSeedBars = 6, kMostBars = 260;
constexpr double kLeastPitch = 2, kMostPitch = 80;
constexpr double kLongestBar = 7;  // in pitches; those of linear codes go on and on

PointD operator+(PointD a, PointD b) { return {a.x + b.x, a.y + b.y}; }
PointD operator-(PointD a, PointD b) { return {a.x - b.x, a.y - b.y}; }
PointD operator*(PointD a, double factor) { return {a.x * factor, a.y * factor}; }
double Dot(PointD a, PointD b) { return a.x * b.x + a.y * b.y; }
double Length(PointD a) { return std::hypot(a.x, a.y); }
PointD Unit(PointD a) { return a * (1 / Length(a)); }
// A quarter turn clockwise: from along the row to down the bars.
PointD Across(PointD a) { return {-a.y, a.x}; }

// Watches the dark runs of a line for bars at equal distances.
class SeedChain {
 public:
  // True when this run completes a seed.
  bool Add(int start, int end) {
    const double centre = (start + end) / 2.0, width = end - start, pitch = centre - centre_;
    const bool follows = bars_ > 0 && pitch >= kLeastPitch && pitch <= kMostPitch &&
                         width < 0.85 * pitch && std::abs(width - width_) <= 0.3 * pitch &&
                         (bars_ == 1 || std::abs(pitch - pitch_) <= 0.2 * pitch_ + 0.6);
    if (follows) {
      // The mean of the chain, so that rounding does not add up.
      pitch_ = bars_ == 1 ? pitch : (centre - first_) / bars_;
      ++bars_;
    } else {
      const bool startsPair = bars_ > 0 && pitch >= kLeastPitch && pitch <= kMostPitch;
      first_ = startsPair ? centre_ : centre;
      pitch_ = pitch;
      bars_ = startsPair ? 2 : 1;
    }
    centre_ = centre;
    width_ = width;
    return follows && bars_ == kSeedBars;
  }
  double First() const { return first_; }
  double Last() const { return centre_; }

 private:
  int bars_ = 0;
  double first_ = 0, centre_ = 0, width_ = 0, pitch_ = 0;
};

// Follows one row. `along_` runs along it, `down_` down its bars; the middle of the row is the
// middle of what all bars have in common.
class RowTracer {
 public:
  RowTracer(const GrayImage& binary, const BarRowSeed& seed) : binary_(binary) {
    const PointD step = (seed.last - seed.first) * (1.0 / (seed.bars - 1));
    pitch_ = Length(step);
    along_ = Unit(step);
    down_ = Across(along_);
    Straighten(seed.first, step, seed.bars);
    pitch_ = std::abs(Dot(step, along_));
    start_ = seed.first + step * (seed.bars / 2);
  }

  BarRow Trace() {
    const auto middle = Recentre(start_);
    if (!middle || hasLongBars_) return {};
    const PointD along = along_;
    const double pitch = pitch_;
    std::vector<Bar> bars = Walk(*middle, 1);
    along_ = along;
    down_ = Across(along_);
    pitch_ = pitch;
    std::vector<Bar> before = Walk(*middle, -1);
    if (before.empty() || bars.empty()) return {};
    std::reverse(before.begin(), before.end());
    before.pop_back();
    before.insert(before.end(), bars.begin(), bars.end());
    return Measure(before);
  }

 private:
  struct Bar {
    PointD middle, top, bottom;
  };

  bool IsDark(PointD p) const {
    if (!(p.x >= 0 && p.y >= 0 && p.x < binary_.Width() && p.y < binary_.Height())) return false;
    return binary_.Row(static_cast<int>(p.y))[static_cast<int>(p.x)] == 0;
  }

  // How far the dark goes on from `p`, in half pixels, at most half a pitch.
  double DarkReach(PointD p, PointD direction) const {
    double reach = 0;
    while (reach < pitch_ / 2 && IsDark(p + direction * (reach + 0.5))) reach += 0.5;
    return reach;
  }

  // The middle of the bar that stands near `p`; nothing where there is none or they run together.
  std::optional<PointD> Recentre(PointD p) const {
    for (double shift = 0; shift <= 0.35 * pitch_; shift += 0.5) {
      for (const double side : {shift, -shift}) {
        const PointD q = p + along_ * side;
        if (!IsDark(q)) continue;
        const double after = DarkReach(q, along_), before = DarkReach(q, along_ * -1);
        if (after + before > 0.85 * pitch_) return std::nullopt;
        return q + along_ * ((after - before) / 2);
      }
    }
    return std::nullopt;
  }

  // The end of the bar through `p`, which leans: it is followed along its middle.
  PointD EndOf(PointD p, double sign) const {
    for (double length = 0; length < kLongestBar * pitch_; length += 1) {
      if (!IsDark(p + down_ * (0.5 * sign))) break;
      PointD next = p + down_ * sign;
      if (!IsDark(next)) return p + down_ * (0.5 * sign);
      const double after = DarkReach(next, along_), before = DarkReach(next, along_ * -1);
      p = next + along_ * std::clamp((after - before) / 2, -1.0, 1.0);
    }
    return p;
  }

  // Takes the direction of the bars from how the seed's bars lean; long ones tell it better.
  void Straighten(PointD first, PointD step, int bars) {
    PointD sum{};
    for (int i = 0; i < bars; ++i) {
      const auto middle = Recentre(first + step * i);
      if (!middle) continue;
      const PointD lean = EndOf(*middle, 1) - EndOf(*middle, -1);
      hasLongBars_ = Length(lean) > kLongestBar * pitch_;
      if (hasLongBars_) return;  // no row of a postal code
      sum = sum + lean * Length(lean);
    }
    if (Length(sum) < 9) return;
    down_ = Unit(sum);
    along_ = {down_.y, -down_.x};
  }

  // Every code has tall and short bars among this many; textures have not.
  static constexpr size_t kTellingBars = 12;
  bool HeightsVary(const std::vector<Bar>& bars) const {
    double least = 1e9, most = 0;
    for (const Bar& bar : bars) {
      const double height = Length(bar.bottom - bar.top);
      least = std::min(least, height);
      most = std::max(most, height);
    }
    return most - least > 0.6 * pitch_;
  }

  // From the bar at `middle` on, in one direction.
  std::vector<Bar> Walk(PointD middle, int sign) {
    constexpr size_t kWindow = 8;
    std::vector<Bar> bars;
    while (bars.size() < kMostBars) {
      const Bar bar{middle, EndOf(middle, -1), EndOf(middle, 1)};
      if (Length(bar.bottom - bar.top) > kLongestBar * pitch_) return {};
      bars.push_back(bar);
      if (bars.size() == kTellingBars && !HeightsVary(bars)) return {};
      // What the last bars have in common tells where the row runs.
      double up = 1e9, down = 1e9;
      for (size_t i = bars.size() - std::min(bars.size(), kWindow); i < bars.size(); ++i) {
        up = std::min(up, Dot(bars[i].middle - bars[i].top, down_));
        down = std::min(down, Dot(bars[i].bottom - bars[i].middle, down_));
      }
      middle = middle + down_ * std::clamp((down - up) * 0.2, -0.5, 0.5);
      if (bars.size() > kWindow) {
        const PointD way = middle - bars[bars.size() - 1 - kWindow].middle;
        along_ = Unit(along_ * 3 + Unit(way) * sign);
        down_ = Across(along_);
        pitch_ = 0.8 * pitch_ + 0.2 * Length(way) / kWindow;
      }
      const auto next = Recentre(middle + along_ * (pitch_ * sign));
      if (!next) break;
      middle = *next;
    }
    return bars;
  }

  BarRow Measure(const std::vector<Bar>& bars) const {
    const double count = static_cast<double>(bars.size());
    BarRow row;
    if (bars.size() < kSeedBars) return row;
    // The straight line through all middles.
    PointD centre{};
    for (const Bar& bar : bars) centre = centre + bar.middle * (1 / count);
    double xx = 0, xy = 0, yy = 0;
    for (const Bar& bar : bars) {
      const PointD d = bar.middle - centre;
      xx += d.x * d.x;
      xy += d.x * d.y;
      yy += d.y * d.y;
    }
    const double angle = std::atan2(2 * xy, xx - yy) / 2;
    PointD along{std::cos(angle), std::sin(angle)};
    if (Dot(along, bars.back().middle - bars.front().middle) < 0) along = along * -1;
    const PointD down = Across(along);

    double mostUp = 0, mostDown = 0, deviation = 0;
    const double length = Dot(bars.back().middle - bars.front().middle, along);
    row.pitch = length / (count - 1);
    for (size_t i = 0; i < bars.size(); ++i) {
      row.bars.push_back({Dot(centre - bars[i].top, down), Dot(bars[i].bottom - centre, down)});
      mostUp = std::max(mostUp, row.bars.back().up);
      mostDown = std::max(mostDown, row.bars.back().down);
      if (i > 0) {
        deviation += std::abs(Dot(bars[i].middle - bars[i - 1].middle, along) - row.pitch);
      }
    }
    row.regularity = std::max(0.0, 1 - deviation / length) * 100;
    row.angle = std::atan2(along.y, along.x) * 180 / std::numbers::pi;
    const PointD first =
        centre + along * (Dot(bars.front().middle - centre, along) - row.pitch / 4);
    const PointD last = centre + along * (Dot(bars.back().middle - centre, along) + row.pitch / 4);
    const auto round = [](PointD p) {
      return Point{ToInt(std::floor(p.x)), ToInt(std::floor(p.y))};
    };
    row.corners = {round(first - down * mostUp), round(last - down * mostUp),
                   round(last + down * mostDown), round(first + down * mostDown)};
    return row;
  }

  const GrayImage& binary_;
  PointD along_, down_, start_;
  double pitch_ = 0;
  bool hasLongBars_ = false;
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

}  // namespace

std::vector<BarRowSeed> BarRowFinder::FindSeeds(double degrees, int spacing) const {
  const double angle = degrees * std::numbers::pi / 180;
  const PointD along{std::cos(angle), std::sin(angle)}, down = Across(along);
  const int width = binary_.Width(), height = binary_.Height();
  const uint8_t* const pixels = binary_.Row(0);
  const PointD centre{width / 2.0, height / 2.0};
  const double reach = std::abs(down.x) * width / 2 + std::abs(down.y) * height / 2;
  std::vector<BarRowSeed> seeds;
  for (double offset = -reach + 0.5; offset < reach; offset += spacing) {
    const PointD middle = centre + down * offset;
    const auto [first, last] = ClipToImage(middle, along, width, height);
    const int length = ToInt(last - first);
    if (length < kSeedBars * kLeastPitch) continue;
    const PointD begin = middle + along * first;
    // Fixed-point steps along a line that lies inside the image, its last pixel left out.
    constexpr int kShift = 16, kOne = 1 << kShift;
    int32_t x = ToInt(begin.x * kOne), y = ToInt(begin.y * kOne);
    const int32_t dx = ToInt(along.x * kOne), dy = ToInt(along.y * kOne);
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
        seeds.push_back({begin + along * chain.First(), begin + along * chain.Last(), kSeedBars});
      }
    }
  }
  return seeds;
}

BarRow BarRowFinder::Follow(const BarRowSeed& seed) const {
  return RowTracer(binary_, seed).Trace();
}

}  // namespace korvo::scanner
