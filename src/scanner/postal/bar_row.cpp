#include "scanner/postal/bar_row.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>
#include <utility>

#include "common/numbers.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {
namespace {

// Where a bar ends, to a part of a pixel: about so many times `down` below its middle, where a
// walker saw it, whose steps are longer.
double EndNear(const GreyPlane& plane, const WalkedBar& bar, double end) {
  constexpr double kReach = 0.4;  // to both sides, in distances from bar to bar
  const double centre = (bar.top + bar.foot) / 2, sign = end < centre ? -1 : 1;
  const double step = sign / Length(bar.down);
  const auto light = [&](double place) { return plane.At(bar.middle + bar.down * place); };
  const float middle = (light(centre) + light(end + sign * kReach)) / 2;
  double place = end - sign * std::min(kReach, std::abs(end - centre));
  float here = light(place);
  for (; sign * place < sign * end + kReach; place += step) {
    const float next = light(place + step);
    if (here < middle && next >= middle) return place + step * (middle - here) / (next - here);
    here = next;
  }
  return end;
}

// Where the bars of a row stand. From aside, the next one is ever nearer, they get shorter, and
// lean more and more; on bent paper the row bends, too.
class RowCourse {
 public:
  RowCourse(const GreyPlane& plane, const std::vector<WalkedBar>& bars)
      : last_(static_cast<double>(bars.size()) - 1),
        first_(bars.front().middle),
        along_(Unit(bars.back().middle - first_)) {
    LeastSquares<3> way;
    for (size_t i = 0; i < bars.size(); ++i) {
      const double t = static_cast<double>(i) / last_;
      way.Add({1, t, t * t}, Dot(bars[i].middle - first_, along_));
    }
    way_ = way.Solve();
    FitLean(plane, bars);
    std::vector<WalkedBar> ends = bars;
    for (size_t i = 0; i < bars.size(); ++i) {
      ends[i].top = EndNear(plane, bars[i], bars[i].top);
      ends[i].foot = EndNear(plane, bars[i], bars[i].foot);
    }
    FitEnds(ends);
  }

  // How far all bars reach from the middle.
  double Common() const { return common_; }
  // The number of the last bar; the first is 0.
  double Last() const { return last_; }
  PointD At(double bar) const {
    const double t = bar / last_;
    return first_ + along_ * (way_[0] + t * (way_[1] + t * way_[2])) + Across(along_) * DriftAt(t) +
           DownAt(bar) * middle_;
  }
  // Along the bar. All bars of one kind are so many times as long.
  PointD DownAt(double bar) const {
    const double t = bar / last_;
    return Unit(Across(along_) + along_ * (lean_[0] + t * lean_[1])) * UnitAt(t);
  }

 private:
  double DriftAt(double t) const { return t * (drift_[0] + t * drift_[1]); }
  // Bars that are farther away are smaller. So are the distances between them, and that twice: the
  // camera looks along the row more there.
  double UnitAt(double t) const {
    const double mean = way_[1] + way_[2], here = std::max(way_[1] + 2 * t * way_[2], mean / 4);
    return std::sqrt(here * mean) / last_;
  }

  void FitLean(const GreyPlane& plane, const std::vector<WalkedBar>& bars) {
    constexpr int kBars = BarRowSeed::kBars;
    LeastSquares<2> fit;
    for (size_t i = 0; i + kBars <= bars.size(); i += kBars) {
      const WalkedBar& first = bars[i];
      const PointD step = (bars[i + kBars - 1].middle - first.middle) * (1.0 / (kBars - 1));
      const auto lean = FindLean(plane, first.middle, step, first.down);
      if (!lean) continue;
      const PointD down = first.down + step * lean->tilt;
      const double t = (static_cast<double>(i) + (kBars - 1) / 2.0) / last_;
      fit.Add({1, t}, Dot(down, along_) / Dot(down, Across(along_)), lean->standing);
    }
    lean_ = fit.Solve();
  }

  // The bars' tops stand on two lines that run as the row does, and so do their feet.
  void FitEnds(const std::vector<WalkedBar>& bars) {
    std::vector<std::array<double, 2>> ends;  // tops and feet
    std::array<double, 4> levels{1e9, -1e9, 1e9, -1e9};
    const auto across = [&](PointD p) { return Dot(p, Across(along_)); };
    for (const WalkedBar& bar : bars) {
      const double middle = across(bar.middle - first_), down = across(bar.down);
      const double unit = UnitAt(static_cast<double>(ends.size()) / last_);
      const double top = bar.top * down, foot = bar.foot * down;
      ends.push_back({middle + top, middle + foot});
      levels = {std::min(levels[0], top / unit), std::max(levels[1], top / unit),
                std::min(levels[2], foot / unit), std::max(levels[3], foot / unit)};
    }
    // Nearer ones are one level, roughly measured: taken for two, they would bend the row.
    constexpr double kLeastApart = 0.4;  // by sharp
    for (int round = 0; round < 3; ++round) {
      const std::array areTwo{levels[1] - levels[0] >= kLeastApart,
                              levels[3] - levels[2] >= kLeastApart};
      LeastSquares<6> fit;
      for (size_t i = 0; i < bars.size(); ++i) {
        const double t = static_cast<double>(i) / last_, unit = UnitAt(t);
        const double drift = round > 0 ? DriftAt(t) : across(bars[i].middle - first_);
        for (int end : {0, 1}) {
          const double height = (ends[i][end] - drift) / unit;
          const int level = 2 * end + (areTwo[end] && std::abs(height - levels[2 * end]) >
                                                          std::abs(height - levels[2 * end + 1]));
          std::array<double, 6> bases{t, t * t};
          bases[2 + level] = unit;
          fit.Add(bases, ends[i][end]);
        }
      }
      const auto solution = fit.Solve();
      std::copy_n(solution.begin() + 2, 4, levels.begin());
      for (int end : {0, 1}) {
        if (!areTwo[end]) levels[2 * end + 1] = levels[2 * end];
      }
      drift_ = {solution[0], solution[1]};
    }
    middle_ = (levels[1] + levels[2]) / 2;
    common_ = (levels[2] - levels[1]) / 2;
  }

  const double last_;
  const PointD first_, along_;
  std::array<double, 3> way_;
  std::array<double, 2> lean_{}, drift_;
  // Of what all bars share: its middle, so many units below, and how far it reaches to both sides.
  double middle_, common_;
};

// Greys along the bars, each against the paper and the ink nearby.
class RowPicture {
 public:
  // `grey` has one bar after the other.
  explicit RowPicture(std::vector<BarColumn> grey) : ink_(std::move(grey)) {
    ToInk();
    for (int step = -kReach; step <= kReach; ++step) {
      float sum = 0, squares = 0;
      for (const BarColumn& column : ink_) {
        sum += column.At(step);
        squares += column.At(step) * column.At(step);
      }
      const float count = static_cast<float>(ink_.size()), mean = sum / count;
      mean_.At(step) = mean;
      swing_.At(step) = std::sqrt(std::max(0.f, squares / count - mean * mean));
    }
  }

  BarRow::Ends MeasureEnds() const { return {MeasureEnd(-1), MeasureEnd(1)}; }

 private:
  static constexpr int kReach = BarColumn::kReach;

  // Upwards with -1, downwards with 1.
  BarRow::End MeasureEnd(int sign) const {
    constexpr float kLeastSwing = 0.2f, kPaper = 0.12f;  // by sharp
    BarRow::End end;
    int best = 0;
    for (int i = 1; i <= kReach; ++i) {
      const float swing = swing_.At(sign * i), most = swing_.At(sign * best);
      if (swing > most) best = i;
      if (most > kLeastSwing && swing < most / 2) break;
      if (mean_.At(sign * i) < kPaper) break;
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
    const float half = mean_.At(sign * best) / 2;
    int reach = best;
    while (reach < kReach && mean_.At(sign * (reach + 1)) > half) ++reach;
    end.begin = static_cast<double>(first) / BarColumn::kSteps;
    end.reach = static_cast<double>(reach) / BarColumn::kSteps;
    return end;
  }

  // From grey, by the light around each bar: its own middle is black, the lightest is paper.
  void ToInk() {
    constexpr int kAround = 4;  // bars to each side, in about the same light
    std::vector<std::array<float, 2>> light;
    for (BarColumn column : ink_) {
      const float black = (column.At(-1) + column.At(0) + column.At(1)) / 3;
      // Not the very lightest: that is noise.
      const auto white = column.values.end() - 5;
      std::ranges::nth_element(column.values, white);
      light.push_back({black, *white});
    }
    const int count = static_cast<int>(ink_.size());
    for (int i = 0; i < count; ++i) {
      const int first = std::max(0, i - kAround), last = std::min(count - 1, i + kAround);
      float black = 0, white = 0;
      for (int j = first; j <= last; ++j) {
        black += light[j][0] / static_cast<float>(last - first + 1);
        white += light[j][1] / static_cast<float>(last - first + 1);
      }
      // Fine bars are grey, each as it lies between the pixels; but single ones are noisy, too.
      const float contrast = std::max(white - (light[i][0] + black) / 2, 1.f);
      for (float& value : ink_[i].values) value = (white - value) / contrast;
    }
  }

  std::vector<BarColumn> ink_;
  BarColumn mean_, swing_;
};

// As light as without shadows whose edges run along the row: at each height the lightest of a few
// bars nearby shows the paper, unless all of them are black there.
std::vector<BarColumn> WithoutShadows(const std::vector<BarColumn>& grey) {
  constexpr int kAround = 4;             // bars to each side
  constexpr float kDarkestPaper = 0.2f;  // of the lightest
  const int count = static_cast<int>(grey.size());
  std::vector<BarColumn> even = grey;
  for (int i = 0; i < count; ++i) {
    const int first = std::max(0, i - kAround), last = std::min(count - 1, i + kAround);
    BarColumn paper = grey[first];
    for (int j = first + 1; j <= last; ++j) paper.TakeLighter(grey[j]);
    const float black = grey[i].MeanAround(0);
    const float contrast = std::ranges::max(paper.values) - black;
    for (int step = -BarColumn::kReach; step <= BarColumn::kReach; ++step) {
      const float here = paper.At(step) - black;
      if (here <= kDarkestPaper * contrast) continue;
      even[i].At(step) = black + (grey[i].At(step) - black) * contrast / here;
    }
  }
  return even;
}

// 100 where all bars stand at equal distances. The first and the last may be worn.
double PitchRegularity(const std::vector<WalkedBar>& bars) {
  std::vector<double> pitches;
  for (size_t i = 2; i + 1 < bars.size(); ++i) {
    pitches.push_back(Length(bars[i].middle - bars[i - 1].middle));
  }
  const double sum = std::accumulate(pitches.begin(), pitches.end(), 0.0);
  const double mean = sum / static_cast<double>(pitches.size());
  double deviation = 0;
  for (const double pitch : pitches) deviation += std::abs(pitch - mean);
  return std::max(0.0, 1 - deviation / sum) * 100;
}

std::array<Point, 4> SymbolBox(const RowCourse& course, BarRow::Reach reach) {
  const auto corner = [&](double bar, double height) {
    const PointD p = course.At(bar) + course.DownAt(bar) * height;
    return Point{ToInt(std::round(p.x)), ToInt(std::round(p.y))};
  };
  constexpr double kHalfBar = 0.25;  // of the way to the next one
  const double first = -kHalfBar, last = course.Last() + kHalfBar;
  return {corner(first, -reach.up), corner(last, -reach.up), corner(last, reach.down),
          corner(first, reach.down)};
}

// What stands where a row ends: before the first bar or behind the last.
class RowEnd {
 public:
  // `side` leads away from the row, -1 or 1.
  RowEnd(const GreyPlane& plane, const RowCourse& course, std::span<const float> lights,
         BarRow::Reach reach, int side)
      : plane_(plane), course_(course), up_(reach.up), down_(reach.down), side_(side) {
    black_ = std::min(LightAt(0, 0), LightAt(-1, 0));
    const auto [darker, lighter] =
        std::minmax({LightAt(-0.5, -up_ - kBeyond), LightAt(-0.5, down_ + kBeyond)});
    paper_ = lighter;
    // As light as the lightest of a few gaps, which blur makes darker.
    constexpr int kGaps = 6;
    commonPaper_ = darker;
    for (int i = 0; i < kGaps; ++i) commonPaper_ = std::max(commonPaper_, LightAt(-0.5 - i, 0));
    // What covers bars and gaps is no paper.
    constexpr float kCovered = 0.8f;
    commonPaper_ = ToInk(commonPaper_) < kCovered ? std::min(commonPaper_, paper_) : paper_;
    const size_t others = lights.size() - 1;
    width_ = ToInk(side < 0 ? lights.front() : lights.back());
    least_ = ToInk(std::ranges::max(side < 0 ? lights.last(others) : lights.first(others)));
  }

  // Some of the other bars may be a pixel narrower than the rest.
  bool IsLastBarNarrow() const { return width_ < 0.65 * least_; }

  // Of its last bars: 0 where they are black, 1 where they are as light as paper.
  float Paleness() const { return black_ / std::max(commonPaper_, 1.f); }

  // The picture may end there, or before the bar does.
  bool MayGoOn() const { return IsLastBarNarrow() || !plane_.Contains(PlaceAt(1).middle); }

  // Nobody cut the row there. A drawing may end a pixel too early.
  bool IsWhole() const {
    constexpr double kPixel = 1.1;  // and what measuring may add
    const double missing = (least_ - width_) * Length(course_.At(1) - course_.At(0));
    return IsPaperBeside() && (!IsLastBarNarrow() || missing < kPixel);
  }

  // Where the row goes on behind a gap that somebody tore into it: so many bars farther stands the
  // last one, as far away as the shortest code is shorter than the longest. Else 0.
  int BarBehindGap() const {
    constexpr int kFarthest = 30, kPaper = 2, kParts = 10;  // parts of the way to the next bar
    constexpr int kEnd = kParts * (kFarthest + kPaper);
    constexpr int kWidest = 7, kMostAside = 2;  // parts, of a bar and from where it should be
    int last = 0, others = 0, gaps = 0;
    for (int part = kParts * 3 / 2; part < kEnd; ++part) {
      const int first = part;
      while (part < kEnd && IsInkOfBarsAt(part / (1.0 * kParts))) ++part;
      if (part == first) continue;
      const int centre = (first + part - 1) / 2, bar = (centre + kParts / 2) / kParts;
      const bool isBar = part - first <= kWidest && std::abs(centre - bar * kParts) <= kMostAside &&
                         EndsAsBarsDo(bar);
      gaps += bar > last + 1;
      last = isBar ? bar : 0;
      others += !isBar;
      // What covers the bars of the gap may be one thing that is no bar. More of them are a text,
      // and more gaps another code that stands higher or lower: only its longer bars reach here.
      if (others > 1 || gaps > 2) return 0;
    }
    return last <= kFarthest ? last : 0;
  }

 private:
  static constexpr double kBeyond = 0.8;  // the ends of the bars, in distances from bar to bar
  static constexpr float kInk = 0.4f;     // darker than this, 1 being black

  // What reaches farther than bars do is no bar.
  bool IsStrokeAt(double away) const {
    return ToInk(LightAt(away, -up_ - kBeyond)) > kInk &&
           ToInk(LightAt(away, down_ + kBeyond)) > kInk;
  }

  bool IsInkOfBarsAt(double away) const { return IsAnyInkAt(away) && !IsStrokeAt(away); }

  // What reaches farther is a letter or another code's. So far away the row may have drifted a
  // little.
  bool EndsAsBarsDo(int away) const {
    constexpr double kNear = 0.6, kFar = 1.2;  // beyond the ends of the bars
    const auto isInk = [&](double height) { return ToInk(LightAt(away, height)) > kInk; };
    return !isInk(-up_ - kFar) && !isInk(down_ + kFar) &&
           !(isInk(-up_ - kNear) && isInk(down_ + kNear));
  }

  // A stroke may cover some bars.
  bool IsPaperBeside() const {
    // The edges of the last bar and of what follows take 1.2 pixels.
    const double edge = 1.2 / Length(course_.At(1) - course_.At(0));
    const double first = 0.5 + edge, last = 3.25 - edge;
    int stroke = 0;
    for (double away = first; away < last; away += 0.1) {
      if (InkAt(away) <= kInk) {
        stroke = 0;
        continue;
      }
      if (!IsStrokeAt(away) || ++stroke > 6) return false;
    }
    return true;
  }

  // So many bars away from the last one.
  struct Place {
    PointD middle, down;
  };
  Place PlaceAt(double away) const {
    const double bar = (side_ < 0 ? 0 : course_.Last()) + side_ * away;
    return {course_.At(bar), course_.DownAt(bar)};
  }
  // So far below the middle.
  float LightAt(const Place& place, double height) const {
    return plane_.At(place.middle + place.down * height);
  }
  float LightAt(double away, double height) const { return LightAt(PlaceAt(away), height); }
  // 0 on paper, 1 in a bar.
  float ToInk(float light) const { return (paper_ - light) / std::max(paper_ - black_, 1.f); }
  // Where all bars are black.
  float InkAt(double away) const {
    const Place place = PlaceAt(away);
    const float light = LightAt(place, -0.2) + LightAt(place, 0) + LightAt(place, 0.2);
    return (commonPaper_ - light / 3) / std::max(commonPaper_ - black_, 1.f);
  }

  // At either end of the bars or between: of some only the tips may be left.
  bool IsAnyInkAt(double away) const {
    constexpr double kTip = 0.2, kAside = 0.1;  // from the end inwards, and around that
    const Place place = PlaceAt(away);
    for (const double height : {kTip - up_, 0.0, down_ - kTip}) {
      const float light = LightAt(place, height - kAside) + LightAt(place, height) +
                          LightAt(place, height + kAside);
      if (ToInk(light / 3) > 0.5f) return true;
    }
    return false;
  }

  const GreyPlane& plane_;
  const RowCourse& course_;
  const double up_, down_;
  const int side_;
  float black_, paper_;
  float commonPaper_;  // where all bars are black: there may be a shadow
  // Of the last bar, and the least of the others: as parts of the way from bar to bar.
  double width_, least_;
};

// The light on the way past each bar, where all of them are black: the wider, the less.
std::vector<float> LightsOf(const GreyPlane& plane, const RowCourse& course) {
  constexpr int kParts = 10;  // of the way from bar to bar
  std::vector<float> lights(ToInt(course.Last()) + 1);
  for (size_t bar = 0; bar < lights.size(); ++bar) {
    for (int part = 0; part < kParts; ++part) {
      const double place = static_cast<double>(bar) + (part + 0.5) / kParts - 0.5;
      const PointD middle = course.At(place), aside = course.DownAt(place) * 0.2;
      lights[bar] += plane.At(middle - aside) + plane.At(middle) + plane.At(middle + aside);
    }
    lights[bar] /= 3 * kParts;
  }
  return lights;
}

BarRow::Surroundings LookAround(const GreyPlane& plane, const RowCourse& course,
                                BarRow::Reach reach) {
  const std::vector<float> lights = LightsOf(plane, course);
  WorkLimit::Count(200 * std::ssize(lights));
  const RowEnd first(plane, course, lights, reach, -1), last(plane, course, lights, reach, 1);
  // Light that is reflected may have taken more bars than those that it made pale.
  constexpr float kPale = 0.7f;  // of the way to paper
  const auto [dark, pale] = std::minmax({first.Paleness(), last.Paleness()});
  const bool fades = pale - dark > kPale * (1 - dark);
  if (fades || !first.IsWhole() || !last.IsWhole()) return {.isWhole = false};
  return {.mayGoOn = first.MayGoOn() || last.MayGoOn(),
          .before = first.BarBehindGap(),
          .behind = last.BarBehindGap()};
}

}  // namespace

BarRow::Ends BarRow::MeasureEnds() const { return RowPicture(grey).MeasureEnds(); }

BarRow::Ends BarRow::MeasureShadedEnds() const {
  return RowPicture(WithoutShadows(grey)).MeasureEnds();
}

BarRow MeasureBarRow(const GreyPlane& plane, const std::vector<WalkedBar>& bars) {
  constexpr double kAside = 0.12;  // as far as every bar is black; by sharp
  const RowCourse course(plane, bars);
  BarRow row;
  row.grey.reserve(bars.size());
  for (size_t i = 0; i < bars.size(); ++i) {
    const auto bar = static_cast<double>(i);
    const PointD middle = course.At(bar), down = course.DownAt(bar);
    const PointD side = (course.At(bar + kAside) - course.At(bar - kAside)) * 0.5;
    BarColumn& column = row.grey.emplace_back(plane.Column(middle, down));
    const BarColumn left = plane.Column(middle + side, down);
    const BarColumn right = plane.Column(middle - side, down);
    for (int step = 0; step < BarColumn::kSize; ++step) {
      column.values[step] = (column.values[step] + left.values[step] + right.values[step]) / 3;
    }
  }
  row.common = course.Common();
  row.corners = [course](BarRow::Reach reach) { return SymbolBox(course, reach); };
  row.lookAround = [&plane, course](BarRow::Reach reach) {
    return LookAround(plane, course, reach);
  };
  row.regularity = PitchRegularity(bars);
  const PointD way = course.At(course.Last()) - course.At(0);
  row.angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi;
  return row;
}

}  // namespace korvo::scanner
