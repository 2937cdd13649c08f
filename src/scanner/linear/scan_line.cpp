#include "scanner/linear/scan_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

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
  std::vector<int> sums(count);
  for (int line = 0; line < lines; ++line) {
    const double across = (line + 0.5) / lines;
    const PointD from = Between(corners[0], corners[3], across);
    const PointD to = Between(corners[1], corners[2], across);
    const PointD step = {(to.x - from.x) / std::max(count - 1, 1),
                         (to.y - from.y) / std::max(count - 1, 1)};
    for (int i = 0; i < count; ++i) {
      const double x = from.x + i * step.x, y = from.y + i * step.y;
      const int left = ToInt(std::floor(x)), top = ToInt(std::floor(y));
      const int a = ToInt((x - left) * 64), b = ToInt((y - top) * 64);
      const int upper = image.GetPixel(left, top) * (64 - a) + image.GetPixel(left + 1, top) * a;
      const int lower =
          image.GetPixel(left, top + 1) * (64 - a) + image.GetPixel(left + 1, top + 1) * a;
      sums[i] += (upper * (64 - b) + lower * b) / 4096;
    }
  }
  std::vector<uint8_t> samples(count);
  std::ranges::transform(sums, samples.begin(),
                         [&](int sum) { return static_cast<uint8_t>(sum / lines); });
  return samples;
}

// Whether the line that runs midway between two corners comes to the image's border there.
bool IsAtBorder(const GrayImage& image, PointD a, PointD b) {
  const PointD middle = Between(a, b, 0.5);
  return middle.x < 1 || middle.y < 1 || middle.x > image.Width() - 2 ||
         middle.y > image.Height() - 2;
}

}  // namespace

RunLengthList FindRuns(std::span<const uint8_t> samples) {
  constexpr int kUnit = ScanLine::kPartsOfPixel;
  RunLengthList runs;
  if (samples.empty()) return {0};
  const auto [least, greatest] = std::ranges::minmax(samples);
  const int swing = std::max(12, (greatest - least) / 8);

  // An edge lies halfway between a crest and the trough next to it.
  int last = 0, extreme = 0;
  bool dark = samples[0] < (least + greatest) / 2;
  if (dark) runs.push_back(0);
  const int count = static_cast<int>(samples.size());
  for (int i = 1; i < count; ++i) {
    const int change = dark ? samples[i] - samples[extreme] : samples[extreme] - samples[i];
    if (change <= 0) extreme = i;
    if (change < swing) continue;
    // The far side of this edge: on until the values turn back.
    int far = i;
    while (far + 1 < count &&
           (dark ? samples[far + 1] >= samples[far] : samples[far + 1] <= samples[far])) {
      ++far;
    }
    const int level = samples[extreme] + samples[far];  // doubled
    int k = extreme;
    while (k < far && (dark ? 2 * samples[k + 1] < level : 2 * samples[k + 1] > level)) ++k;
    const int rise = samples[k + 1] - samples[k];
    const int edge =
        k * kUnit + kUnit / 2 + (rise == 0 ? 0 : (level - 2 * samples[k]) * kUnit / (2 * rise));
    runs.push_back(std::max(edge - last, 0));
    last = std::max(edge, last);
    dark = !dark;
    extreme = i = far;
  }
  runs.push_back(count * kUnit - last);
  if (dark) runs.push_back(0);
  return runs;
}

ScanLine::ScanLine(ScanContext& context, ReadTypeResultGroups& groups,
                   const std::array<PointD, 4>& corners)
    : ScanLine(context, groups, corners, SampleStrip(context.Gray(), corners)) {}

ScanLine::ScanLine(ScanContext& context, ReadTypeResultGroups& groups,
                   const std::array<PointD, 4>& corners, std::span<const uint8_t> samples)
    : context_(&context),
      groups_(&groups),
      corners_(corners),
      beginsAtBorder_(IsAtBorder(context.Gray(), corners[0], corners[3])),
      endsAtBorder_(IsAtBorder(context.Gray(), corners[1], corners[2])) {
  SetRuns(FindRuns(samples));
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
