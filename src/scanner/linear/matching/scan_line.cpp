/*
 * Keeps a line's runs together with what is derived from them, changes them, and turns run numbers
 * into places in the image. New runs pass through SetRuns, which works out offsets and flags
 * again; ScanLine also forgets remembered results then, since those refer to the old runs.
 */
#include "scanner/linear/matching/scan_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "scanner/linear/matching/weighed_runs.h"

namespace korvo::scanner {
void ScanLineBase::SetRuns(RunLengthList runs) {
  runs_ = std::move(runs);
  offsets_.assign(1, 0);
  for (const int run : runs_) offsets_.push_back(offsets_.back() + run);
  isWholePixels_ = HaveStretch(runs_, isDrawn_ ? kStretch : runs_.size(),
                               [](int run) { return run % kPartsOfPixel == 0; });
  narrowestRun_ = 0;
  isRounded_ = false;
  if (runs_.size() <= 2) return;
  const std::span bars = std::span(runs_).subspan(1, runs_.size() - 2);
  narrowestRun_ = std::ranges::min(bars);
  // Runs of 128 and 256 pass as exact, 128 and 192 don't, as 192 is no multiple of 128. The test
  // for two pixels comes first and also keeps a narrowest run of 0 out of the remainder.
  isRounded_ = isWholePixels_ &&
               (narrowestRun_ < 2 * kPartsOfPixel ||
                std::ranges::any_of(bars, [&](int run) { return run % narrowestRun_ != 0; }));
}

bool ScanLineBase::IsStriped() const {
  int bars = 0, uneven = 0;
  for (size_t i = 3; i + 2 < offsets_.size(); i += 2, ++bars) {
    const int before = offsets_[i] - offsets_[i - 2], behind = offsets_[i + 2] - offsets_[i];
    // Uneven means a difference of more than a twelfth of the sum: 100 and 110 are even, 100 and
    // 120 are not.
    if (12 * std::abs(behind - before) > before + behind) ++uneven;
  }
  // Those of nothing but zeros are even, too, in some symbols.
  return bars > 100 && 5 * uneven < bars;
}

void ScanLineBase::Turn() {
  std::ranges::reverse(samples_);
  std::swap(beginsAtBorder_, endsAtBorder_);
  SetRuns(RunLengthList(runs_.rbegin(), runs_.rend()));
}

void ScanLine::Turn() {
  ScanLineBase::Turn();
  std::rotate(corners_.begin(), corners_.begin() + 2, corners_.end());
  turned_ = !turned_;
  matched_.clear();
  // Built from the samples, which are now reversed. ChangeRuns can keep it, as it leaves the
  // samples alone.
  blurred_.reset();
}

void ScanLine::WeighBars() { ChangeRuns(WeighRuns(Samples(), GetRuns())); }

bool ScanLine::Mend(Fault fault) {
  // Narrow elements are among the narrowest third, but for the faults.
  constexpr double kShare = 0.35, kWidestFault = 0.7;  // by camera
  const RunLengthList& runs = GetRuns();
  const size_t first = fault == Fault::Slits ? 2 : 1;
  std::vector<int> alike;
  for (size_t i = first; i + 1 < runs.size(); i += 2) alike.push_back(runs[i]);
  if (alike.empty()) return false;
  const auto narrow = alike.begin() + ToInt(kShare * static_cast<double>(alike.size()));
  std::ranges::nth_element(alike, narrow);
  const double widest = kWidestFault * *narrow;
  RunLengthList mended{runs[0]};
  for (size_t i = 1; i < runs.size(); ++i) {
    const bool isFault = i % 2 == first % 2 && i + 1 < runs.size() && runs[i] < widest;
    if (!isFault) {
      mended.push_back(runs[i]);
      continue;
    }
    // The fault and the run behind it join the run before, so light and dark still alternate: a
    // slit of 20 between bars of 100 and 90 leaves one bar of 210.
    mended.back() += runs[i] + runs[i + 1];
    ++i;
  }
  if (mended.size() == runs.size()) return false;
  ChangeRuns(std::move(mended));
  return true;
}

void ScanLine::Locate(DecodeResult& result) const {
  SetResultCorners(result);
  result.angle = ComputeAngle();
  result.lineNumber = lineNumber;
  // Changes the module in place, so this must be called just once for each result.
  result.module /= static_cast<float>(samplesPerPixel_);
}

void ScanLine::SetResultCorners(DecodeResult& result) const {
  const auto between = [](PointD from, PointD to, double part) {
    const PointD p = Between(from, to, part);
    return Point{ToInt(std::round(p.x)), ToInt(std::round(p.y))};
  };
  // The corners lie in the middles of the first and the last pixel.
  constexpr double kHalf = kPartsOfPixel / 2.0;
  // Offsets count from the first pixel's edge, corners from its middle. On 101 pixels the length
  // is 6400, and offset 3232 lies at (3232 - 32) / 6400 = 0.5.
  const double length = std::max(Offsets().back() - 2 * kHalf, 1.0);
  const double first = (Offsets().at(result.startRun) - kHalf) / length;
  const double last = (Offsets().at(result.endRun + 1) - kHalf) / length;
  const auto& [a, b, c, d] = corners_;
  result.points = {between(a, b, first), between(a, b, last), between(d, c, last),
                   between(d, c, first)};
}

float ScanLine::ComputeAngle() const {
  const double degrees = std::atan2(corners_[1].y - corners_[0].y, corners_[1].x - corners_[0].x) *
                         180 / std::numbers::pi;
  return static_cast<float>(degrees < 0 ? degrees + 360 : degrees);
}

}  // namespace korvo::scanner
