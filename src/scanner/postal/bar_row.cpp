#include "scanner/postal/bar_row.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/postal/bar_row_walker.h"
#include "scanner/postal/postal_decoders.h"

namespace korvo::scanner {
namespace {

// The line through the middles of all bars.
class RowCourse {
 public:
  explicit RowCourse(const std::vector<WalkedBar>& bars)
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
  void FitEnds(const std::vector<WalkedBar>& bars) {
    constexpr int kRounds = 3;
    const double last = static_cast<double>(bars.size()) - 1;
    const double pitch = Length(bars.back().middle - first_) / last;
    std::vector<std::array<double, 2>> ends;  // tops and feet
    std::array<double, 4> levels{1e9, -1e9, 1e9, -1e9};
    for (const WalkedBar& bar : bars) {
      const double middle = Dot(bar.middle - first_, Across(along_));
      const double top = bar.ink.End(-1) * pitch, foot = bar.ink.End(1) * pitch;
      ends.push_back({middle + top, middle + foot});
      levels = {std::min(levels[0], top), std::max(levels[1], top), std::min(levels[2], foot),
                std::max(levels[3], foot)};
    }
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

// Greys along the bars, each against the paper and the ink nearby.
class RowPicture {
 public:
  // `grey` has one bar after the other.
  explicit RowPicture(std::vector<BarColumn> grey) : ink_(std::move(grey)) {
    constexpr int kAround = 4;
    std::vector<std::pair<float, float>> light;
    for (const auto& column : ink_) {
      const float black = (column.At(-1) + column.At(0) + column.At(1)) / 3;
      light.emplace_back(black, *std::ranges::max_element(column.values));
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
      for (float& value : ink_[i].values) value = (white - value) / (white - black);
    }
    for (int step = -kReach; step <= kReach; ++step) {
      float sum = 0, squares = 0;
      for (const auto& column : ink_) {
        sum += column.At(step);
        squares += column.At(step) * column.At(step);
      }
      const float mean = sum / count;
      mean_.At(step) = mean;
      swing_.At(step) = std::sqrt(std::max(0.f, squares / count - mean * mean));
    }
  }

  // Upwards with -1, downwards with 1. Gives how far bars reach, in steps.
  int MeasureEnd(int sign, BarRow::End& end) const {
    constexpr float kLeastSwing = 0.2f;
    int best = 0;
    for (int i = 1; i <= kReach; ++i) {
      const float swing = swing_.At(sign * i), most = swing_.At(sign * best);
      if (swing > most) best = i;
      if (most > kLeastSwing && swing < most / 2) break;
      if (mean_.At(sign * i) < 0.05f) break;
    }
    const float most = swing_.At(sign * best);
    end.varies = best > 0 && most > kLeastSwing;
    int first = best, last = best;
    while (first > 1 && swing_.At(sign * (first - 1)) > 0.75f * most) --first;
    while (last < kReach && swing_.At(sign * (last + 1)) > 0.75f * most) ++last;
    for (const auto& column : ink_) {
      float sum = 0;
      for (int i = first; i <= last; ++i) sum += column.At(sign * i);
      end.ink.push_back(sum / static_cast<float>(last - first + 1));
    }
    const float half = (end.varies ? mean_.At(sign * best) : 1.f) / 2;
    int reach = end.varies ? best : 0;
    while (reach < kReach && mean_.At(sign * (reach + 1)) > half) ++reach;
    return reach;
  }

 private:
  static constexpr int kReach = BarColumn::kReach;

  std::vector<BarColumn> ink_;
  BarColumn mean_, swing_;
};

BarRow Measure(const GreyPlane& plane, const std::vector<WalkedBar>& bars) {
  BarRow row;
  const double last = static_cast<double>(bars.size()) - 1;
  const RowCourse course(bars);
  const auto place = [&](double i) { return course.At(i / last); };
  const auto downAt = [&](double i) { return Across(place(i + 0.5) - place(i - 0.5)); };

  std::vector<BarColumn> grey;
  double deviation = 0;
  for (size_t i = 0; i < bars.size(); ++i) {
    const PointD middle = place(static_cast<double>(i)), down = downAt(static_cast<double>(i));
    const PointD side = Across(down) * 0.12;
    grey.push_back(plane.Column(middle, down));
    const BarColumn left = plane.Column(middle + side, down);
    const BarColumn right = plane.Column(middle - side, down);
    for (int step = 0; step < BarColumn::kSize; ++step) {
      grey[i].values[step] = (grey[i].values[step] + left.values[step] + right.values[step]) / 3;
    }
    deviation += Length(bars[i].middle - middle);
  }
  const RowPicture picture(std::move(grey));
  const double up = static_cast<double>(picture.MeasureEnd(-1, row.up)) / BarColumn::kSteps;
  const double down = static_cast<double>(picture.MeasureEnd(1, row.down)) / BarColumn::kSteps;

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
  const GreyPlane plane(image);
  const std::vector<WalkedBar> bars = WalkBarRow(plane, seed);
  return IsPostalLength(bars.size()) ? Measure(plane, bars) : BarRow();
}

}  // namespace korvo::scanner
