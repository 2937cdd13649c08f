#include "scanner/linear/scan_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "scanner/imaging/line_sampler.h"
#include "scanner/linear/linear_recognizer.h"

namespace korvo::scanner {
namespace {

constexpr int kMostSamplesAcross = 5;

PointD Between(PointD a, PointD b, double part) {
  return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

double Length(PointD a, PointD b) { return std::hypot(b.x - a.x, b.y - a.y); }

// The mean of a few lines along the strip, which quiets the noise of the image.
std::vector<uint8_t> SampleStrip(const GrayImage& image, const std::array<PointD, 4>& corners) {
  const double height = std::min(Length(corners[0], corners[3]), Length(corners[1], corners[2]));
  const int lines = std::clamp(ToInt(height / 2), 1, kMostSamplesAcross);
  const double length = std::max(Length(corners[0], corners[1]), Length(corners[3], corners[2]));
  const int count = ToInt(std::round(std::min(length, 2.0 * (image.Width() + image.Height())))) + 1;
  std::vector<int32_t> sums(count);
  for (int line = 0; line < lines; ++line) {
    const double across = (line + 0.5) / lines;
    AddSamples(image, Between(corners[0], corners[3], across),
               Between(corners[1], corners[2], across), sums);
  }
  std::vector<uint8_t> samples(count);
  std::ranges::transform(sums, samples.begin(), [&](int32_t sum) {
    return static_cast<uint8_t>((sum / lines + 128) >> 8);
  });
  return samples;
}

// Whether the line that runs midway between two corners comes to the image's border there.
bool IsAtBorder(const GrayImage& image, PointD a, PointD b) {
  const PointD middle = Between(a, b, 0.5);
  return middle.x < 1 || middle.y < 1 || middle.x > image.Width() - 2 ||
         middle.y > image.Height() - 2;
}

// The noise of the samples where nothing else changes them: the level below which a sixth of all
// bends stay is a fifth of the standard deviation of a bend, and that is 2.45 times the noise.
double Noise(std::span<const uint8_t> samples) {
  constexpr size_t kStep = 3;
  std::array<int, 64> counts{};
  int count = 0;
  for (size_t i = 1; i + 1 < samples.size(); i += kStep, ++count) {
    const int bend = std::abs(samples[i - 1] - 2 * samples[i] + samples[i + 1]);
    ++counts[std::min(bend, 63)];
  }
  int level = 0, below = 0;
  while (level < 63 && 6 * (below + counts[level]) < count) below += counts[level++];
  // Between two levels; each stands for the values that round to it.
  const double part = counts[level] > 0 ? (count / 6.0 - below) / counts[level] : 0;
  return (level == 0 ? part / 2 : level - 0.5 + part) * 5 / 2.45;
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

RunLengthList FindRuns(std::span<const uint8_t> samples, double leastContrast) {
  RunLengthList runs;
  if (samples.empty()) return {0};
  const auto [least, greatest] = std::ranges::minmax(samples);
  const double noise = 30 * leastContrast * Noise(samples);
  const int floor = std::clamp(ToInt(noise), 8, std::max((greatest - least) / 4, 8));
  int amplitude = greatest - least;
  bool dark = BeginsDark(samples, std::max(floor, ToInt(amplitude * leastContrast)));
  if (dark) runs.push_back(0);

  // The values go up and down between crests and troughs. A turn counts once they have come back
  // far enough from it.
  int edge = 0, before = -1, turn = 0;
  const auto endRun = [&] {
    if (before < 0) return;
    const int next = EdgeBetween(samples, before, turn);
    runs.push_back(next - edge);
    edge = next;
    amplitude = std::abs(samples[turn] - samples[before]);
  };
  const int count = static_cast<int>(samples.size());
  for (int i = 1; i < count; ++i) {
    const int back = dark ? samples[i] - samples[turn] : samples[turn] - samples[i];
    if (back <= 0) turn = i;
    if (back < std::max({floor, amplitude / 12, ToInt(amplitude * leastContrast) - (i - turn) / 2}))
      continue;
    endRun();
    before = turn;
    turn = i;
    dark = !dark;
  }
  endRun();
  runs.push_back(count * ScanLine::kPartsOfPixel - edge);
  if (dark) runs.push_back(0);
  return runs;
}

ScanLine::ScanLine(ScanContext& context, ReadTypeResultGroups& groups,
                   const std::array<PointD, 4>& corners, double leastContrast)
    : ScanLine(context, groups, corners, SampleStrip(context.Gray(), corners), leastContrast) {}

ScanLine::ScanLine(ScanContext& context, ReadTypeResultGroups& groups,
                   const std::array<PointD, 4>& corners, std::span<const uint8_t> samples,
                   double leastContrast)
    : context_(&context),
      groups_(&groups),
      corners_(corners),
      samples_(samples.begin(), samples.end()),
      beginsAtBorder_(IsAtBorder(context.Gray(), corners[0], corners[3])),
      endsAtBorder_(IsAtBorder(context.Gray(), corners[1], corners[2])) {
  SetRuns(FindRuns(samples, leastContrast));
}

void ScanLine::SetRuns(RunLengthList runs) {
  runs_ = std::move(runs);
  offsets_.assign(1, 0);
  for (const int run : runs_) offsets_.push_back(offsets_.back() + run);
}

ScanLine ScanLine::Turned() const {
  ScanLine turned = *this;
  turned.corners_ = {corners_[2], corners_[3], corners_[0], corners_[1]};
  turned.turned_ = !turned_;
  std::swap(turned.beginsAtBorder_, turned.endsAtBorder_);
  turned.matched_.clear();
  std::ranges::reverse(turned.samples_);
  turned.SetRuns(RunLengthList(runs_.rbegin(), runs_.rend()));
  return turned;
}

Point ScanLine::PointAt(int offset, bool secondEdge) const {
  const double part = static_cast<double>(offset) / std::max(offsets_.back(), 1);
  const PointD point = secondEdge ? Between(corners_[3], corners_[2], part)
                                  : Between(corners_[0], corners_[1], part);
  return {ToInt(std::round(point.x)), ToInt(std::round(point.y))};
}

void ScanLine::Report(DecodeResult result) {
  const int from = offsets_.at(result.startRun), to = offsets_.at(result.endRun + 1);
  result.points = {PointAt(from, false), PointAt(to, false), PointAt(to, true),
                   PointAt(from, true)};
  const PointD along = {corners_[1].x - corners_[0].x, corners_[1].y - corners_[0].y};
  const double degrees = std::atan2(along.y, along.x) * 180 / std::numbers::pi;
  result.angle = static_cast<float>(degrees < 0 ? degrees + 360 : degrees);
  result.lineNumber = lineNumber;
  result.fromLocatedLine = lineNumber >= 0;
  groups_->Add(std::move(result));
}

}  // namespace korvo::scanner
