#include "scanner/linear/matching/region_scan_line.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "scanner/linear/matching/drawn_runs.h"
#include "scanner/linear/matching/strip_lines.h"

namespace korvo::scanner {
namespace {

// The value below which this share of all counted ones lies, between two levels.
double Quantile(std::span<const int> counts, double share) {
  const double wanted = share * std::accumulate(counts.begin(), counts.end(), 0);
  size_t level = 0;
  double below = 0;
  while (level + 1 < counts.size() && below + counts[level] < wanted) below += counts[level++];
  return static_cast<double>(level) + (counts[level] > 0 ? (wanted - below) / counts[level] : 0);
}

// The standard deviation of the noise in a single line, by its bends where nothing else bends it.
// Of those that noise makes, a sixth are below a fifth of their standard deviation, and that is
// 2.45 times the noise.
double NoiseOf(std::span<const uint8_t> samples) {
  std::array<int, 64> counts{};
  for (size_t i = 1; i + 1 < samples.size(); i += 3) {
    ++counts[std::min(std::abs(samples[i - 1] - 2 * samples[i] + samples[i + 1]), 63)];
  }
  return std::max(Quantile(counts, 1 / 6.0) - 0.5, 0.0) * 5 / 2.45;
}

// The standard deviation of what the mean of a strip's lines still has of noise, by the differences
// between the odd and the even ones. They have twice as much; half of them are below 0.6745 of it.
double NoiseOf(const std::array<int, 256>& differences) {
  return Quantile(differences, 0.5) / 8 / 0.6745 / 2;
}

// To the grey of the paper between the bars. Where blur leaves none of it there, to what the edge
// of the first bar rises to.
template <typename Iterator>
void DarkenMargin(Iterator begin, Iterator bars, uint8_t paper) {
  constexpr int kNext = 3;  // pixels, for noise interrupts the rise
  Iterator edge = bars;
  while (edge - begin > kNext && *std::max_element(edge - kNext, edge) > *edge) --edge;
  paper = std::max(paper, *edge);
  std::transform(begin, bars, begin, [&](uint8_t grey) { return std::min(grey, paper); });
}

// Empty where the margins leave nothing.
std::span<uint8_t> BetweenMargins(std::span<uint8_t> samples, std::array<double, 2> margins) {
  const int before = ToInt(margins[0]), behind = ToInt(margins[1]);
  const int bars = static_cast<int>(samples.size()) - before - behind;
  return bars > 0 ? samples.subspan(before, bars) : std::span<uint8_t>();
}

void DarkenMargins(std::span<uint8_t> samples, std::array<double, 2> margins) {
  const std::span<const uint8_t> bars = BetweenMargins(samples, margins);
  if (bars.empty()) return;
  const uint8_t paper = std::ranges::max(bars);
  DarkenMargin(samples.begin(), samples.begin() + ToInt(margins[0]), paper);
  DarkenMargin(samples.rbegin(), samples.rbegin() + ToInt(margins[1]), paper);
}

// Whether the line that runs midway between two corners comes to the image's border there.
bool IsAtBorder(const GrayImage& image, PointD a, PointD b) {
  const PointD middle = Between(a, b, 0.5);
  return middle.x < 1.5 || middle.y < 1.5 || middle.x > image.Width() - 1.5 ||
         middle.y > image.Height() - 1.5;
}

// Or nearly so. The edges of turned bars that a computer drew without greys have steps.
bool IsAlongPixels(const std::array<PointD, 4>& corners) {
  constexpr double kMostTurn = 0.02;  // pixels aside for each along the line
  const PointD way = corners[1] - corners[0];
  const auto [less, more] = std::minmax({std::abs(way.x), std::abs(way.y)});
  return less <= kMostTurn * more;
}

// What comes first, a rise or a fall by `contrast`, tells a bar at the line's beginning from paper,
// which may lie in a shadow.
bool BeginsDark(std::span<const uint8_t> samples, int contrast) {
  int least = 255, greatest = 0;
  for (const int sample : samples) {
    least = std::min(least, sample);
    greatest = std::max(greatest, sample);
    if (greatest - least >= contrast) return sample == greatest;
  }
  return false;
}

// Where the paper beside a bar begins, coming from the bar's darkest sample. That is the crest at
// `light`, but for a glare further away: the paper before it is darker, and evenly so for a while.
int LightBeside(std::span<const uint8_t> samples, int dark, int light) {
  const int step = light > dark ? 1 : -1, way = std::abs(light - dark);
  const auto rise = [&](int i) { return samples[dark + i * step] - samples[dark]; };
  for (int i = 1; 6 * i < way && 3 * rise(i) < 2 * rise(way); ++i) {
    const auto isEven = [&](int times) {
      return 4 * std::abs(rise(times * i) - rise(i)) < rise(i);
    };
    if (8 * rise(i) > rise(way) && isEven(2) && isEven(4) && isEven(6)) return dark + 2 * i * step;
  }
  return light;
}

// Where the samples pass halfway from the crest at `from` to the trough at `to`, or back.
int EdgeBetween(std::span<const uint8_t> samples, int from, int to) {
  const bool falling = samples[from] > samples[to];
  if (falling) {
    from = LightBeside(samples, to, from);
  } else {
    to = LightBeside(samples, from, to);
  }
  const int level = samples[from] + samples[to];  // doubled
  int i = from;
  while (falling ? 2 * samples[i + 1] > level : 2 * samples[i + 1] < level) ++i;
  constexpr int kUnit = ScanLine::kPartsOfPixel;
  return i * kUnit + kUnit / 2 +
         (level - 2 * samples[i]) * kUnit / (2 * (samples[i + 1] - samples[i]));
}

}  // namespace

RunLengthList RegionScanLine::BuildRuns(std::span<const uint8_t> samples, double noise,
                                        double leastContrast) {
  // How many times as fast as on a shade the grey changes at the edge of a bar.
  constexpr int kSteepness = 6;  // by photographs
  if (samples.empty()) return {0};
  const auto [least, greatest] = std::ranges::minmax(samples);
  const int floor =
      std::clamp(ToInt(30 * leastContrast * noise), 8, std::max((greatest - least) / 4, 8));
  int amplitude = greatest - least;
  RunLengthList runs;
  bool dark = BeginsDark(samples, std::max(floor, ToInt(amplitude * leastContrast)));
  if (dark) runs.push_back(0);

  // The grey leaves a run at `departure`, passes an edge, and comes into the next at `arrival`.
  // `turn` is where it would leave that one, too; that counts once it has come back far enough.
  int departure = -1, arrival = 0, turn = 0;
  int edge = 0, edgeWidth = static_cast<int>(samples.size());
  const auto endRun = [&] {
    if (departure < 0) return;
    const int next = EdgeBetween(samples, departure, arrival);
    runs.push_back(next - edge);
    edge = next;
    amplitude = std::abs(samples[arrival] - samples[departure]);
    edgeWidth = arrival - departure;
  };
  const auto isSteep = [&](int change, int distance) {
    return kSteepness * change * edgeWidth > amplitude * distance;
  };
  const int count = static_cast<int>(samples.size());
  for (int i = 1; i < count; ++i) {
    const int sign = dark ? -1 : 1;
    if (isSteep(sign * (samples[i] - samples[arrival]), i - arrival)) arrival = i;
    const int back = sign * (samples[turn] - samples[i]);
    if (!isSteep(back, i - turn)) {
      turn = i;
      continue;
    }
    const int far = ToInt(amplitude * leastContrast) - (i - turn) / 2;
    if (back < std::max({floor, amplitude / 12, far})) continue;
    endRun();
    departure = turn;
    arrival = turn = i;
    dark = !dark;
  }
  endRun();
  runs.push_back(count * ScanLine::kPartsOfPixel - edge);
  if (dark) runs.push_back(0);
  return runs;
}

bool RegionScanLine::IsFine() const {
  constexpr double kMeanRun = 4;  // in pixels; elements are two modules wide on average
  const auto count = std::ssize(GetRuns()) - 2;
  return count >= 15 && !IsWholePixels() &&
         Offset(static_cast<int>(count) + 1) - Offset(1) < kMeanRun * kPartsOfPixel * count;
}

RegionScanLine::RegionScanLine(ScanContext& context, const std::array<PointD, 4>& corners,
                               double leastContrast, bool isBlurred, std::array<double, 2> margins)
    : ScanLine(context, corners, isBlurred),
      leastContrast_(leastContrast),
      isAlongPixels_(IsAlongPixels(corners)) {
  const StripLines lines(context.Gray(), corners);
  samples_ = lines.Mean();
  DarkenMargins(samples_, margins);
  beginsAtBorder_ = IsAtBorder(context.Gray(), corners[0], corners[3]);
  endsAtBorder_ = IsAtBorder(context.Gray(), corners[1], corners[2]);
  const auto differences = lines.Differences();
  noise_ = lines.AreMany() ? NoiseOf(differences) : NoiseOf(samples_);
  // A good part of what a computer drew has no noise at all.
  constexpr int kSame = 3;  // one of so many; by sharp
  if (kSame * differences[0] >= std::ssize(samples_)) {
    if (isAlongPixels_ && differences[0] < std::ssize(samples_)) {
      samples_ = lines.Median();
      DarkenMargins(samples_, margins);
    }
    auto drawn = MeasureDrawnRuns(samples_, BetweenMargins(samples_, margins));
    isDrawn_ = drawn.has_value();
    if (isDrawn_) SetRuns(std::move(*drawn));
    constexpr int kLeastContrast = 32;  // grey levels
    const auto [darkest, lightest] = std::ranges::minmax(samples_);
    if (isAlongPixels_ && lightest - darkest >= kLeastContrast) {
      movedInk_ = lines.MovedInk(lightest - darkest);
    }
  }
  if (!isDrawn_) SetRuns(BuildRuns(samples_, noise_, leastContrast_));
}

void RegionScanLine::RoundToPixels() {
  constexpr int kMostOff = kPartsOfPixel / 5;  // by sharp
  const auto round = [](int run) {
    return (run + kPartsOfPixel / 2) / kPartsOfPixel * kPartsOfPixel;
  };
  const auto isNear = [&](int run) { return std::abs(run - round(run)) <= kMostOff; };
  RunLengthList runs = GetRuns();
  if (isAlongPixels_ || runs.size() < kStretch || !HaveStretch(runs, runs.size(), isNear)) return;
  std::ranges::transform(runs, runs.begin(), round);
  ChangeRuns(std::move(runs));
}

bool RegionScanLine::GoesOn(int run) const {
  constexpr int kMost = kPartsOfPixel / 8;  // what rounding may leave; by sharp
  const auto movedUntil = [&](int i) {
    return movedInk_[(Offset(i) + Offset(i + 1)) / 2 / kPartsOfPixel];
  };
  return std::abs(movedUntil(run) - movedUntil(run - 1)) <= kMost;
}

bool RegionScanLine::AreBars(int firstRun, int lastRun) const {
  if (movedInk_.empty()) return true;
  for (int run = firstRun; run <= lastRun + 1; ++run) {
    if (!GoesOn(run)) return false;
  }
  return true;
}

bool RegionScanLine::HasManyBars() const {
  constexpr int kFewest = 12;  // the least symbol of many bars has two edges more
  constexpr int kOthers = 4;   // specks may hide one edge of so many
  if (movedInk_.empty()) return true;
  int others = 0;
  for (int run = 1; run < std::ssize(GetRuns()); ++run) {
    others += !GoesOn(run);
    if (run > kFewest) others -= !GoesOn(run - kFewest);
    if (run >= kFewest && kOthers * others <= kFewest) return true;
  }
  return false;
}

void RegionScanLine::MeasureEdges() {
  if (!std::exchange(isDrawn_, false)) return;
  ChangeRuns(BuildRuns(Samples(), noise_, leastContrast_));
}

}  // namespace korvo::scanner
