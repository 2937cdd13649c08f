#include "scanner/postal/bar_row_walker.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>
#include <span>

namespace korvo::scanner {
namespace {

constexpr float kLeastInk = 0.3f;  // of black: fine bars are grey

// The part of the row that all its bars share: there they are dark, above and below only some are.
class CommonZone {
 public:
  CommonZone() = default;
  // So many steps to both sides of the middle.
  explicit CommonZone(int reach) : first_(-std::min(reach, BarColumn::kReach)), last_(-first_) {}

  // The darkest ink there. Fine bars are longer than dots.
  float Darkest(const BarColumn& ink) const {
    float most = 0;
    for (int i = first_; i <= last_; ++i) most = std::max(most, ink.MeanAround(i));
    return most;
  }
  void Add(const BarColumn& ink) {
    // Not beyond paper, for there may be text above and a frame below, both darker than fine bars.
    int middle = (first_ + last_) / 2;
    for (int i = first_; i <= last_ && ink.At(middle) < kLeastInk; ++i) {
      if (ink.At(i) > ink.At(middle) + kLeastInk) middle = i;
    }
    int first = middle, last = middle;
    while (first > first_ && ink.At(first - 1) >= kLeastInk) --first;
    while (last < last_ && ink.At(last + 1) >= kLeastInk) ++last;
    first_ = first;
    last_ = last;
  }
  int MiddleStep() const { return (first_ + last_) / 2; }
  // In distances from bar to bar.
  double Middle() const { return (first_ + last_) / 2.0 / BarColumn::kSteps; }
  int Reach() const { return (last_ - first_ + 1) / 2; }
  // For columns that lie so many steps lower.
  void Raise(int steps) {
    first_ -= steps;
    last_ -= steps;
  }

 private:
  int first_ = -BarColumn::kReach, last_ = BarColumn::kReach;
};

// How light the latest bars of a row are, and the gaps between them: what is white may be none of
// their paper, which may lie in a shadow or under the grid of a display.
class LatestBars {
 public:
  // Of ink and paper.
  explicit LatestBars(float contrast) : leastContrast_(kBlurred * contrast) {}

  // Whether it is about as light where a bar is expected as in the gaps, and half way to the next
  // one, too.
  bool EndAt(float light, float gap) const {
    constexpr float kMostOff = 0.3f;
    const float contrast = gap_ - bar_, most = kMostOff * contrast;
    return contrast > leastContrast_ && light > gap_ - most && gap - light < most;
  }
  void Add(float light, float gap) {
    bar_ += (light - bar_) / 2;
    gap_ += (gap - gap_) / 2;
  }

 private:
  static constexpr float kBlurred = 0.3f;  // what remains of the contrast

  const float leastContrast_;
  float bar_ = 255, gap_ = 0;
};

class RowWalker {
 public:
  RowWalker(const GreyPlane& plane, const BarRowSeed& seed, float leastContrast)
      : plane_(plane),
        leastContrast_(leastContrast),
        step_((seed.last - seed.first) * (1.0 / (BarRowSeed::kBars - 1))),
        down_(Across(step_)),
        start_(seed.first + step_ * (BarRowSeed::kBars / 2)) {}

  std::vector<WalkedBar> Walk() {
    if (!MeasureLight() || !Straighten()) return {};
    std::vector<WalkedBar> after = RowWalker(*this).Follow(1);
    if (after.empty()) return {};
    std::vector<WalkedBar> bars = Follow(-1);
    if (bars.empty()) return {};
    std::ranges::reverse(bars);
    bars.pop_back();
    bars.insert(bars.end(), after.begin(), after.end());
    return bars;
  }

 private:
  float Contrast() const { return std::max(white_ - black_, kLeastBarContrast / 2.f); }

  // Of the bars and the paper around the seed. False where they hardly differ, or where it is dark
  // above and below as well, as it is among letters and in other codes.
  bool MeasureLight() {
    // Few bars reach as far as the nearer line, and no more than the tall ones of codes with two
    // heights, on one side, as far as the other. There may be a text or a frame instead.
    constexpr double kNear = 1.5, kFar = 3.2;          // by sharp
    constexpr float kPaper = 0.75f, kTallBars = 0.4f;  // by postal_sheets
    LightAt(0);
    const auto lightOn = [&](int side) {
      const float near = LightAt(side * kNear);
      return near > kPaper ? near : std::max(near, LightAt(side * kFar));
    };
    const float above = lightOn(-1);
    if (above < kTallBars) return false;
    const float below = lightOn(1);
    return below > kTallBars && std::max(above, below) > kPaper &&
           white_ - black_ >= leastContrast_;
  }

  // So far below the seed, 0 where all is as dark as ink, 1 where all is paper.
  float LightAt(double height) {
    constexpr int kHalfSteps = 2 * BarRowSeed::kBars + 1;  // across all bars of the seed
    const PointD first = start_ - step_ * (BarRowSeed::kBars / 2.0) + down_ * height;
    const auto line = plane_.Line<kHalfSteps>(first, step_ * 0.5);
    const auto [least, most] = std::ranges::minmax(line);
    black_ = std::min(black_, least);
    white_ = std::max(white_, most);
    const float mean = std::accumulate(line.begin(), line.end(), 0.f) / kHalfSteps;
    return (mean - black_) / std::max(white_ - black_, 1.f);
  }

  // Runs of whole pixels told roughly where the bars are.
  void CentreBars() {
    double shift = 0;
    for (int bar = -BarRowSeed::kBars / 2; bar < BarRowSeed::kBars / 2; ++bar) {
      shift += FindNearest(start_ + step_ * bar, 0.2).offset / BarRowSeed::kBars;
    }
    start_ = start_ + step_ * shift;
  }

  // Turns into the row's direction and finds what the bars of the seed share. False where these are
  // no bars of a row.
  bool Straighten() {
    CentreBars();
    const PointD first = start_ - step_ * (BarRowSeed::kBars / 2.0);
    const auto lean = FindLean(plane_, first, step_, down_);
    // Bars that lean farther are seen better by lines at another angle, or are stripes.
    if (!lean || lean->standing < 0.9f * Contrast()) return false;
    // The line that met the bars may have crossed them aslant.
    const PointD crossing = step_, bars = Unit(Across(step_) + step_ * lean->tilt);
    down_ = bars * Dot(crossing, {bars.y, -bars.x});
    std::array<BarEnds, BarRowSeed::kBars> ends;
    int crowded = 0;
    for (int bar = 0; bar < BarRowSeed::kBars; ++bar) {
      const auto ink = InkAt(start_ + crossing * (bar - BarRowSeed::kBars / 2));
      if (!ink) return false;
      crowded += !StandsAlone(*ink);
      if (crowded > 2) return false;
      zone_.Add(*ink);
      ends[bar] = EndsOf(*ink);
    }
    step_ = crossing + down_ * Slope(ends, -Dot(crossing, down_) / Dot(down_, down_));
    // From the middle of what they share both ends of all bars can be seen.
    const int lower = zone_.MiddleStep();
    start_ = start_ + down_ * (1.0 * lower / BarColumn::kSteps);
    zone_.Raise(lower);
    MeasureTurn();
    return true;
  }

  // Where a row is seen from aside its bars lean more and more, by as much from each to the next.
  void MeasureTurn() {
    constexpr int kBars = BarRowSeed::kBars;
    const PointD first = start_ - step_ * (kBars / 2.0) + down_ * zone_.Middle();
    const auto before = FindLean(plane_, first - step_ * kBars, step_, down_);
    const auto after = FindLean(plane_, first + step_ * kBars, step_, down_);
    if (before && after) turn_ = (after->tilt - before->tilt) / (2 * kBars);
  }

  using BarEnds = std::array<double, 2>;
  BarEnds EndsOf(const BarColumn& ink) const {
    return {ink.End(-1, zone_.MiddleStep()), ink.End(1, zone_.MiddleStep())};
  }

  // How far the row runs down from bar to bar, by the two heights at which its bars end both ways.
  // It does so where these stand at right angles to it, or nearly: a camera may look from aside.
  static double Slope(std::span<const BarEnds> bars, double upright) {
    constexpr int kSteps = 6;  // to each side
    double best = upright, leastCost = std::numeric_limits<double>::max();
    for (int i = -kSteps; i <= kSteps; ++i) {
      const double slope = upright + i * 0.04;
      double cost = std::abs(i) * 0.2;
      for (const int end : {0, 1}) {
        std::array<double, BarRowSeed::kBars> heights;
        for (size_t bar = 0; bar < bars.size(); ++bar) {
          heights[bar] = bars[bar][end] - slope * static_cast<double>(bar);
        }
        const auto [high, low] = std::ranges::minmax(heights);
        for (const double height : heights) cost += std::min(height - high, low - height);
      }
      if (cost >= leastCost) continue;
      leastCost = cost;
      best = slope;
    }
    return best;
  }

  // Whether there is paper above and below, as there is not around the bars of letters and of
  // matrix codes.
  static bool StandsAlone(const BarColumn& ink) {
    constexpr int kPaper = BarColumn::kSteps / 2;  // half as much as to the next bar
    for (const int sign : {-1, 1}) {
      const int end = ink.LastStep(sign, 0);
      for (int i = 1; i <= kPaper && std::abs(end + sign * i) < BarColumn::kReach; ++i) {
        if (ink.At(end + sign * i) > BarColumn::kHalf) return false;
      }
    }
    return true;
  }

  // Nothing for a bar without an end, which belongs to another kind of code. Shadows fall across
  // long rows: the paper beyond the ends of each bar tells how light it is there.
  std::optional<BarColumn> InkAt(PointD middle) {
    BarColumn column = plane_.Column(middle, down_);
    column.CutToPaper();
    const float lightest = *std::ranges::max_element(column.values);
    if (lightest < (black_ + white_) / 2) return std::nullopt;
    white_ += (lightest - white_) / 2;
    ToInk(column);
    for (const int sign : {-1, 1}) {
      const bool hasEnd = std::abs(column.LastStep(sign, 0)) + 1 < BarColumn::kReach;
      if (!hasEnd) CutAtEdge(column, middle, sign);
    }
    return column;
  }

  void ToInk(BarColumn& light) const {
    for (float& value : light.values) value = (white_ - value) / Contrast();
  }

  // Of bars that reach the edge of a label, what is as dark beside them is what it lies on.
  void CutAtEdge(BarColumn& ink, PointD middle, int sign) const {
    constexpr float kAsDark = 0.8f;
    BarColumn beside = plane_.Column(middle + step_ * 0.5, down_);
    ToInk(beside);
    for (int i = sign * BarColumn::kReach; i != 0; i -= sign) {
      if (ink.At(i) < kLeastInk || beside.At(i) < kAsDark * ink.At(i)) return;
      ink.At(i) = 0;
    }
  }

  struct NearestBar {
    double offset = 0;  // of its middle along the row, as a part of a step
    float swing = 0;    // between it and the gaps, in levels of grey
    float gap = 0;      // how light it is half way to the next bars, on the darker side
  };

  // Tells no offset where the bar does not stand out from its neighbours. Looks so far up and down,
  // too.
  NearestBar FindNearest(PointD p, double height) const {
    constexpr int kSteps = 5;  // on each side, up to half way to the next bar
    const PointD step = step_ * (0.5 / kSteps), down = down_ * height;
    std::array<float, 2 * kSteps + 1> grey{};
    const std::array middles = {p - down, p + down};
    const float leastSwing = 0.04f * Contrast() * middles.size();
    for (const PointD& middle : middles) {
      const auto line = plane_.Line<2 * kSteps + 1>(middle - step * kSteps, step);
      for (size_t i = 0; i < grey.size(); ++i) grey[i] += line[i];
    }
    const auto darkest = std::ranges::min_element(grey);
    const float least = *darkest, most = *std::ranges::max_element(grey);
    const float gap = std::min(grey.front(), grey.back()) / middles.size();
    // Beyond the end of the row only the last bar is near.
    const bool isAside = darkest == grey.begin() || darkest + 1 == grey.end();
    if (isAside || most - least < leastSwing) return {0, most - least, gap};
    // Its own ink alone: its neighbours may reach into the line, too.
    const float middle = (least + most) / 2;
    auto first = darkest, last = darkest;
    while (first != grey.begin() && first[-1] < middle) --first;
    while (last + 1 != grey.end() && last[1] < middle) ++last;
    double sum = 0, moment = 0;
    for (auto ink = first; ink <= last; ++ink) {
      sum += middle - *ink;
      moment += (middle - *ink) * static_cast<double>(ink - grey.begin() - kSteps);
    }
    return {moment / sum * 0.5 / kSteps, most - least, gap};
  }

  // Among so many bars every code has longer and shorter ones, but only of two lengths at each end.
  static constexpr size_t kStretch = 12;
  static bool HeightsVary(const std::vector<WalkedBar>& bars) {
    bool varies = false;
    for (const auto end : {&WalkedBar::top, &WalkedBar::foot}) {
      std::array<double, kStretch> ends;
      std::ranges::transform(bars, ends.begin(), end);
      std::ranges::sort(ends);
      // Dirt may make one bar longer or shorter, and what touches a few of them much longer.
      constexpr double kMost = 1;
      const double least = ends[1], most = ends[kStretch - 2];
      double deviation = 0;
      for (const double end : ends) {
        deviation += std::min({std::abs(end - least), std::abs(end - most), kMost});
      }
      if (deviation > 0.25 * kStretch) return false;
      varies |= ends.back() - ends.front() >= 0.4;
    }
    return varies;
  }

  // From the start on, in one direction. The walker ends up at the end of the row.
  std::vector<WalkedBar> Follow(int sign) {
    constexpr float kLeastMean = 0.4f;
    std::vector<WalkedBar> bars;
    LatestBars latest(Contrast());
    bool wasPaper = false;
    PointD middle = start_;
    while (bars.size() < kMostWalkedBars && plane_.Contains(middle)) {
      const PointD centre = middle + down_ * zone_.Middle();
      const NearestBar bar = FindNearest(centre, 0.5 * zone_.Reach() / BarColumn::kSteps);
      const double offset = ShareOf(bar) * bar.offset;
      const auto ink = InkAt(middle + step_ * bar.offset);
      middle = middle + step_ * (0.5 * offset);
      // More than a little of it would follow the pixels of small pictures instead of the bars.
      step_ = step_ * (1 + sign * 0.04 * offset);
      const float darkest = ink ? zone_.Darkest(*ink) : 0;
      if (darkest <= kLeastMean) break;
      const float light = white_ - darkest * Contrast();
      const bool isPaper = latest.EndAt(light, bar.gap);
      if (isPaper && wasPaper) {
        bars.pop_back();
        break;
      }
      wasPaper = isPaper;
      if (!isPaper) {
        latest.Add(light, bar.gap);
        zone_.Add(*ink);
      }
      black_ += (plane_.At(middle + down_ * zone_.Middle()) - black_) / 4;
      const auto [top, foot] = EndsOf(*ink);
      bars.push_back({middle, down_, top, foot});
      if (bars.size() == kStretch && !HeightsVary(bars)) return {};
      middle = middle + step_ * sign;
      down_ = down_ + step_ * (sign * turn_);
      if (bars.size() % BarRowSeed::kBars == 0) FollowLean(bars, sign);
      if (bars.size() % kStretch == 0 && !Realign(bars, sign, middle)) return {};
    }
    return bars;
  }

  // What the bars of the latest stretch share tells where the row has got to: their middles and
  // `next`, where the next bar is expected, move there. False where the row bends or falls over.
  bool Realign(std::vector<WalkedBar>& bars, int sign, PointD& next) {
    const size_t count = bars.size();
    for (WalkedBar& bar : std::span(bars).last(kStretch)) {
      bar.middle = bar.middle + bar.down * zone_.Middle();
      bar.top -= zone_.Middle();
      bar.foot -= zone_.Middle();
    }
    const auto middleBefore = [&](size_t end) {
      return (bars[end - kStretch / 2 - 1].middle + bars[end - kStretch / 2].middle) * 0.5;
    };
    const PointD here = middleBefore(count);
    if (count > kStretch) {
      const PointD step = (here - middleBefore(count - kStretch)) * (sign * 1.0 / kStretch);
      if (Length(step - step_) > 0.25 * Length(step_)) return false;
      step_ = step;
    }
    const PointD aside = Across(step_);
    // Nobody can read bars that lie down.
    if (Dot(down_, aside) < 0.5 * Dot(step_, step_)) return false;
    next = next - down_ * (Dot(next - here, aside) / Dot(down_, aside));
    zone_ = CommonZone(zone_.Reach() + 1);
    return true;
  }

  // Bars of one or two pixels melt into an even grey wherever they lie between the pixels: what
  // stands out less than the bars before it tells less about where it is.
  double ShareOf(const NearestBar& bar) {
    if (swing_ == 0) swing_ = bar.swing;
    const float share = std::min(1.f, bar.swing / std::max(swing_, 1.f));
    swing_ += (bar.swing - swing_) / 8;
    return share;
  }

  void FollowLean(const std::vector<WalkedBar>& bars, int sign) {
    constexpr int kBars = BarRowSeed::kBars;
    const WalkedBar& first = sign > 0 ? bars[bars.size() - kBars] : bars.back();
    const PointD down = bars[bars.size() - kBars / 2].down;
    const auto lean = FindLean(plane_, first.middle + down * zone_.Middle(), step_, down);
    if (lean) down_ = down_ + step_ * lean->tilt;
    down_ = Unit(down_) * Length(step_);
  }

  const GreyPlane& plane_;
  const float leastContrast_;
  PointD step_;      // from one bar to the next
  PointD down_;      // along the bars, as far
  PointD start_;     // in a bar
  double turn_ = 0;  // how much more each bar leans than the one before, as tilts are told
  CommonZone zone_;
  float black_ = 255, white_ = 0;
  float swing_ = 0;  // of the latest bars
};

}  // namespace

std::optional<BarLean> FindLean(const GreyPlane& plane, PointD first, PointD step, PointD down) {
  constexpr int kTilts = 3;       // to each side
  constexpr double kTilt = 0.14;  // from one to the next, as BarLean tells them
  std::array<float, 2 * kTilts + 1> contrasts{};
  for (int i = -kTilts; i <= kTilts; ++i) {
    for (const double height : {-1.5, -0.8, 0.8, 1.5}) {
      const PointD gap = first - step * 0.5 + (down + step * (i * kTilt)) * height;
      const auto line = plane.Line<2 * BarRowSeed::kBars>(gap, step * 0.5);
      for (size_t k = 0; k < line.size(); k += 2) contrasts[i + kTilts] += line[k] - line[k + 1];
    }
  }
  const auto best = std::ranges::max_element(contrasts);
  if (best == contrasts.begin() || best + 1 == contrasts.end()) return std::nullopt;
  const double bend = std::max(2 * *best - best[-1] - best[1], 1e-3f);
  const double tilt = static_cast<double>(best - contrasts.begin()) - kTilts;
  return BarLean{(tilt + (best[1] - best[-1]) / 2 / bend) * kTilt, *best};
}

std::vector<WalkedBar> WalkBarRow(const GreyPlane& plane, const BarRowSeed& seed,
                                  float leastContrast) {
  return RowWalker(plane, seed, leastContrast).Walk();
}

}  // namespace korvo::scanner
