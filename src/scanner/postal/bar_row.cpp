#include "scanner/postal/bar_row.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "common/numbers.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

constexpr size_t kMostBars = 260;
constexpr double kLongestBar = 7;  // in pitches; those of linear codes go on and on
constexpr double kLeastContrast = 16;

PointD operator+(PointD a, PointD b) { return {a.x + b.x, a.y + b.y}; }
PointD operator-(PointD a, PointD b) { return {a.x - b.x, a.y - b.y}; }
PointD operator*(PointD a, double factor) { return {a.x * factor, a.y * factor}; }
double Dot(PointD a, PointD b) { return a.x * b.x + a.y * b.y; }
double Length(PointD a) { return std::hypot(a.x, a.y); }
PointD Unit(PointD a) { return a * (1 / Length(a)); }
// A quarter turn clockwise: from along the row to down the bars.
PointD Across(PointD a) { return {-a.y, a.x}; }

// How far the bar reaches from the middle, in pixels.
struct Bar {
  PointD middle;
  double up = 0, down = 0;
};

// The line through the middles of all bars.
class RowCourse {
 public:
  explicit RowCourse(const std::vector<Bar>& bars)
      : first_(bars.front().middle), along_(Unit(bars.back().middle - first_)) {
    const double last = static_cast<double>(bars.size()) - 1;
    LeastSquares<3> way;
    for (size_t i = 0; i < bars.size(); ++i) {
      const double t = static_cast<double>(i) / last;
      way.Add({1, t, t * t}, Dot(bars[i].middle - first_, along_));
    }
    way_ = way.Solve();
    FitEnds(bars);
  }

  // From 0 at the first bar to 1 at the last.
  PointD At(double t) const {
    return first_ + along_ * (way_[0] + t * (way_[1] + t * way_[2])) +
           Across(along_) * (drift_[0] + t * (drift_[1] + t * drift_[2]));
  }

 private:
  // The bars' tops stand on two parallel lines, and so do their feet.
  void FitEnds(const std::vector<Bar>& bars) {
    constexpr int kRounds = 3;
    std::vector<std::array<double, 2>> ends;  // tops and feet
    std::array<double, 4> levels{1e9, -1e9, 1e9, -1e9};
    for (const Bar& bar : bars) {
      const double middle = Dot(bar.middle - first_, Across(along_));
      ends.push_back({middle - bar.up, middle + bar.down});
      levels = {std::min(levels[0], -bar.up), std::max(levels[1], -bar.up),
                std::min(levels[2], bar.down), std::max(levels[3], bar.down)};
    }
    const double last = static_cast<double>(bars.size()) - 1;
    for (int round = 0; round < kRounds; ++round) {
      LeastSquares<6> fit;
      for (size_t i = 0; i < bars.size(); ++i) {
        const double t = static_cast<double>(i) / last;
        const double drift = round > 0 ? t * (drift_[1] + t * drift_[2])
                                       : Dot(bars[i].middle - first_, Across(along_));
        for (int end : {0, 1}) {
          const double height = ends[i][end] - drift;
          const int level = 2 * end + (std::abs(height - levels[2 * end]) >
                                       std::abs(height - levels[2 * end + 1]));
          std::array<double, 6> bases{t, t * t};
          bases[2 + level] = 1;
          fit.Add(bases, ends[i][end]);
        }
      }
      const auto solution = fit.Solve();
      std::copy_n(solution.begin() + 2, 4, levels.begin());
      drift_ = {(levels[1] + levels[2]) / 2, solution[0], solution[1]};
    }
  }

  PointD first_, along_;
  std::array<double, 3> way_, drift_{};
};

class RowTracer {
 public:
  RowTracer(const GrayImage& image, const BarRowSeed& seed)
      : image_(image), step_((seed.last - seed.first) * (1.0 / (BarRowSeed::kBars - 1))) {
    start_ = seed.first + step_ * (BarRowSeed::kBars / 2);
  }

  BarRow Trace() {
    if (!MeasureLight() || !Straighten()) return {};
    const PointD step = step_;
    const Light light = light_;
    std::vector<Bar> bars = Walk(1);
    if (bars.empty()) return {};
    step_ = step;
    light_ = light;
    std::vector<Bar> before = Walk(-1);
    if (before.empty()) return {};
    std::ranges::reverse(before);
    before.pop_back();
    before.insert(before.end(), bars.begin(), bars.end());
    return Measure(before);
  }

 private:
  struct Light {
    double black = 0, white = 0;
  };

  double Pitch() const { return Length(step_); }

  // Between four pixels; (0.5, 0.5) is the middle of the first one.
  double GreyAt(PointD p) const {
    const double x = std::clamp(p.x - 0.5, 0.0, image_.Width() - 1.001);
    const double y = std::clamp(p.y - 0.5, 0.0, image_.Height() - 1.001);
    const int column = static_cast<int>(x), row = static_cast<int>(y);
    const uint8_t *upper = image_.Row(row) + column, *lower = upper + image_.Width();
    const double a = x - column, b = y - row;
    return (upper[0] * (1 - a) + upper[1] * a) * (1 - b) + (lower[0] * (1 - a) + lower[1] * a) * b;
  }
  double InkAt(PointD p) const {
    return (light_.white - GreyAt(p)) / (light_.white - light_.black);
  }

  bool IsBar(PointD p) const { return InkAt(p) >= 0.5; }

  // Of the bars and the paper around the seed.
  bool MeasureLight() {
    const PointD down = Across(step_);
    light_ = {255, 0};
    for (double i = -BarRowSeed::kBars / 2.0; i <= BarRowSeed::kBars / 2.0; i += 0.5) {
      for (double height = -3; height <= 3; height += 0.5) {
        const double grey = GreyAt(start_ + step_ * i + down * height);
        light_.black = std::min(light_.black, grey);
        light_.white = std::max(light_.white, grey);
      }
    }
    return light_.white - light_.black >= kLeastContrast;
  }

  // The line that met the bars may have crossed them aslant. They stand out best from the gaps
  // when looked at along their own direction.
  bool Straighten() {
    constexpr int kTilts = 3;
    constexpr double kTilt = 0.07;
    std::array<double, 2 * kTilts + 1> contrasts{};
    const PointD crossing = step_;
    const auto tilted = [&](double tilt) { return Unit(Across(crossing) + crossing * tilt); };
    for (int i = -kTilts; i <= kTilts; ++i) {
      const PointD down = tilted(i * kTilt) * Pitch();
      for (int bar = -BarRowSeed::kBars / 2; bar < BarRowSeed::kBars / 2; ++bar) {
        for (const double height : {-1.6, -1.2, -0.8, -0.4, 0.4, 0.8, 1.2, 1.6}) {
          const PointD p = start_ + crossing * bar + down * height;
          contrasts[i + kTilts] +=
              GreyAt(p - crossing * 0.5) + GreyAt(p + crossing * 0.5) - 2 * GreyAt(p);
        }
      }
    }
    const auto best = std::ranges::max_element(contrasts);
    if (*best <= 0) return false;
    double tilt = static_cast<double>(best - contrasts.begin()) - kTilts;
    if (best != contrasts.begin() && best + 1 != contrasts.end()) {
      const double before = best[-1], after = best[1];
      tilt += (after - before) / 2 / std::max(2 * *best - before - after, 1e-9);
    }
    const PointD down = tilted(tilt * kTilt);
    const PointD along{down.y, -down.x};
    step_ = along * (crossing.x * along.x + crossing.y * along.y);
    // To the middle of what the bars have in common.
    common_ = {start_, 1e9, 1e9};
    for (int bar = -BarRowSeed::kBars / 2; bar < BarRowSeed::kBars / 2; ++bar) {
      const Bar one = FollowBar(start_ + crossing * bar);
      if (one.up + one.down > kLongestBar * Pitch()) return false;
      common_ = {start_, std::min(common_.up, one.up), std::min(common_.down, one.down)};
    }
    start_ = start_ + down * ((common_.down - common_.up) / 2);
    common_.up = common_.down = (common_.down + common_.up) / 2;
    return true;
  }

  // Up and down to where it ends.
  Bar FollowBar(PointD middle) const {
    const PointD down = Across(Unit(step_));
    const double most = kLongestBar * Pitch(), stride = std::max(0.5, Pitch() / 16);
    const auto reach = [&](double sign) {
      double length = 0;
      while (length <= most && InkAt(middle + down * (sign * (length + stride))) > 0.5) {
        length += stride;
      }
      return length;
    };
    return {middle, reach(-1), reach(1)};
  }

  // Sideways to the middle of the bar near `p`; less than nothing is known where it does not stand
  // out from its neighbours.
  std::optional<double> Offset(PointD p) const {
    constexpr int kSteps = 5;  // on each side, up to half a pitch
    constexpr double kLeastSwing = 0.04;
    const PointD down = Across(step_);
    std::array<double, 2 * kSteps + 1> ink;
    for (int i = -kSteps; i <= kSteps; ++i) {
      const PointD q = p + step_ * (0.5 * i / kSteps);
      ink[i + kSteps] = (InkAt(q - down * 0.25) + InkAt(q) + InkAt(q + down * 0.25)) / 3;
    }
    const auto [least, most] = std::ranges::minmax(ink);
    if (most - least < kLeastSwing) return std::nullopt;
    double sum = 0, moment = 0;
    for (int i = -kSteps; i <= kSteps; ++i) {
      const double weight = std::max(0.0, ink[i + kSteps] - (least + most) / 2);
      sum += weight;
      moment += weight * i;
    }
    return moment / sum * 0.5 / kSteps;
  }

  // Shadows fall across long rows.
  void AdaptLight(const Bar& bar) {
    constexpr double kShare = 0.2;
    const PointD down = Across(step_);
    const double margin = 0.6 * Pitch();
    const double above = GreyAt(bar.middle - Unit(down) * (bar.up + margin));
    const double below = GreyAt(bar.middle + Unit(down) * (bar.down + margin));
    light_.white += kShare * (std::max(above, below) - light_.white);
    light_.black += kShare * (GreyAt(bar.middle) - light_.black);
    light_.white = std::max(light_.white, light_.black + kLeastContrast / 2);
  }

  // Every code has tall and short bars among this many; textures have not.
  static constexpr size_t kTellingBars = 12;
  bool HeightsVary(const std::vector<Bar>& bars) const {
    const auto height = [](const Bar& bar) { return bar.up + bar.down; };
    const auto [least, most] = std::ranges::minmax(bars, {}, height);
    return height(most) - height(least) > 0.6 * Pitch();
  }

  // From the start on, in one direction. Nothing where these are no bars of a postal code.
  std::vector<Bar> Walk(int sign) {
    constexpr size_t kWindow = 16;
    constexpr int kMostUnclear = 4;  // in a row
    std::vector<Bar> bars;
    PointD middle = start_;
    int unclear = 0;
    while (bars.size() < kMostBars) {
      const auto offset = Offset(middle);
      unclear = offset ? 0 : unclear + 1;
      if (unclear > kMostUnclear) break;
      if (offset) middle = middle + step_ * *offset;
      if (!IsBar(middle)) {
        // Perhaps the first bars only share more than all do, and this is a shorter one.
        const PointD aside = Across(Unit(step_)) * (0.7 * common_.up);
        if (bars.size() >= kWindow) break;
        if (IsBar(middle + aside)) {
          middle = middle + aside;
        } else if (IsBar(middle - aside)) {
          middle = middle - aside;
        } else {
          break;
        }
      }
      const Bar bar = FollowBar(middle);
      if (bar.up + bar.down > kLongestBar * Pitch()) return {};
      bars.push_back(bar);
      AdaptLight(bar);
      if (bars.size() == kTellingBars && !HeightsVary(bars)) return {};
      // What the last bars have in common tells where the row runs.
      double up = 1e9, down = 1e9;
      if (bars.size() < kWindow) up = common_.up, down = common_.down;
      for (size_t i = bars.size() - std::min(bars.size(), kWindow); i < bars.size(); ++i) {
        up = std::min(up, bars[i].up);
        down = std::min(down, bars[i].down);
      }
      middle = middle + Across(Unit(step_)) * ((down - up) * 0.25);
      if (bars.size() > kWindow) {
        const PointD way = middle - bars[bars.size() - 1 - kWindow].middle;
        step_ = step_ * 0.9 + way * (sign * 0.1 / kWindow);
      }
      middle = middle + step_ * sign;
    }
    if (unclear > 0 && !bars.empty())
      bars.resize(bars.size() - std::min<size_t>(bars.size() - 1, unclear - 1));
    return bars;
  }

  BarRow Measure(const std::vector<Bar>& bars) const;

  const GrayImage& image_;
  PointD step_;   // from one bar to the next
  PointD start_;  // in the middle of a bar
  Bar common_;    // what the bars of the seed share
  Light light_;
};

// Greys along the bars, each against the paper and the ink nearby.
class RowPicture {
 public:
  static constexpr int kSteps = 4;  // for each pitch
  static constexpr int kReach = static_cast<int>(kLongestBar * 0.75 * kSteps);

  // `grey` has the values of one bar after the other, from top to bottom.
  explicit RowPicture(std::vector<std::array<float, 2 * kReach + 1>> grey) : ink_(std::move(grey)) {
    constexpr int kAround = 4;
    std::vector<std::pair<float, float>> light;
    for (const auto& column : ink_) {
      const float black = (column[kReach - 1] + column[kReach] + column[kReach + 1]) / 3;
      light.emplace_back(black, *std::ranges::max_element(column));
    }
    const int count = static_cast<int>(ink_.size());
    for (int i = 0; i < count; ++i) {
      float black = 0, white = 0;
      const int first = std::max(0, i - kAround), last = std::min(count - 1, i + kAround);
      for (int j = first; j <= last; ++j) {
        black += light[j].first;
        white += light[j].second;
      }
      const float around = static_cast<float>(last - first + 1);
      black /= around;
      white = std::max(white / around, black + 1);
      for (float& value : ink_[i]) value = (white - value) / (white - black);
    }
    for (int step = 0; step <= 2 * kReach; ++step) {
      float sum = 0, squares = 0;
      for (const auto& column : ink_) {
        sum += column[step];
        squares += column[step] * column[step];
      }
      const float mean = sum / count;
      mean_[step] = mean;
      swing_[step] = std::sqrt(std::max(0.f, squares / count - mean * mean));
    }
  }

  // Upwards with -1, downwards with 1. Gives how far bars reach, in steps.
  int MeasureEnd(int sign, BarRow::End& end) const {
    constexpr float kLeastSwing = 0.2f;
    int best = 0;
    for (int i = 1; i <= kReach; ++i) {
      const float swing = swing_[kReach + sign * i], most = swing_[kReach + sign * best];
      if (swing > most) best = i;
      if (most > kLeastSwing && swing < most / 2) break;
      if (mean_[kReach + sign * i] < 0.05f) break;
    }
    const float most = swing_[kReach + sign * best];
    end.varies = best > 0 && most > kLeastSwing;
    int first = best, last = best;
    while (first > 1 && swing_[kReach + sign * (first - 1)] > 0.75f * most) --first;
    while (last < kReach && swing_[kReach + sign * (last + 1)] > 0.75f * most) ++last;
    for (const auto& column : ink_) {
      float sum = 0;
      for (int i = first; i <= last; ++i) sum += column[kReach + sign * i];
      end.ink.push_back(sum / static_cast<float>(last - first + 1));
    }
    const float half = (end.varies ? mean_[kReach + sign * best] : 1.f) / 2;
    int reach = end.varies ? best : 0;
    while (reach < kReach && mean_[kReach + sign * (reach + 1)] > half) ++reach;
    return reach;
  }

 private:
  std::vector<std::array<float, 2 * kReach + 1>> ink_;
  std::array<float, 2 * kReach + 1> mean_, swing_;
};

BarRow RowTracer::Measure(const std::vector<Bar>& bars) const {
  BarRow row;
  if (bars.size() < kTellingBars) return row;
  const double last = static_cast<double>(bars.size()) - 1;
  const RowCourse course(bars);
  const auto place = [&](double i) { return course.At(i / last); };
  const auto downAt = [&](double i) { return Across(place(i + 0.5) - place(i - 0.5)); };

  std::vector<std::array<float, 2 * RowPicture::kReach + 1>> grey(bars.size());
  double deviation = 0;
  for (size_t i = 0; i < bars.size(); ++i) {
    const PointD middle = place(static_cast<double>(i)), down = downAt(static_cast<double>(i));
    const PointD side = Across(down) * 0.12;
    for (int step = -RowPicture::kReach; step <= RowPicture::kReach; ++step) {
      const PointD p = middle + down * (static_cast<double>(step) / RowPicture::kSteps);
      grey[i][step + RowPicture::kReach] =
          static_cast<float>((GreyAt(p - side) + GreyAt(p) + GreyAt(p + side)) / 3);
    }
    deviation += Length(bars[i].middle - middle);
  }
  const RowPicture picture(std::move(grey));
  const double up = static_cast<double>(picture.MeasureEnd(-1, row.up)) / RowPicture::kSteps;
  const double down = static_cast<double>(picture.MeasureEnd(1, row.down)) / RowPicture::kSteps;

  const PointD way = place(last) - place(0);
  row.pitch = Length(way) / last;
  row.regularity = std::max(0.0, 1 - deviation / Length(way)) * 100;
  row.angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi;
  const auto corner = [&](double i, double height) {
    const PointD p = place(i) + downAt(i) * height;
    return Point{ToInt(std::floor(p.x)), ToInt(std::floor(p.y))};
  };
  row.corners = {corner(-0.25, -up), corner(last + 0.25, -up), corner(last + 0.25, down),
                 corner(-0.25, down)};
  return row;
}

}  // namespace

BarRow TraceBarRow(const GrayImage& image, const BarRowSeed& seed) {
  if (image.Width() < 2 || image.Height() < 2) return {};
  return RowTracer(image, seed).Trace();
}

}  // namespace korvo::scanner
