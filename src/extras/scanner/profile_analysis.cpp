#include "extras/scanner/profile_analysis.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace korvo::scanner::ProfileAnalysis {
namespace {

constexpr uint8_t kDark = 0, kLight = 255;

void AddNew(std::vector<Pattern>& patterns, Pattern pattern) {
  if (std::find(patterns.begin(), patterns.end(), pattern) == patterns.end()) {
    patterns.push_back(std::move(pattern));
  }
}

void WidenTo(std::vector<PixelRun>& runs, int length, bool lightOnly) {
  for (PixelRun& run : runs) {
    if (!lightOnly || run.colour == kLight) run.length = std::max(run.length, length);
  }
}

Pattern Widen(std::vector<PixelRun> runs, bool singleColumns) {
  if (singleColumns) WidenTo(runs, 2, false);
  int narrowest = 200;
  for (const PixelRun& run : runs) {
    if (run.colour == kDark) narrowest = std::min(narrowest, run.length);
  }
  WidenTo(runs, narrowest, true);
  return FromRuns(runs);
}

// Decides on the columns of one bar, `columns` of the profile: all are dark but perhaps the
// outermost two. Where neither of these is clearly dark, the last one stays or the first.
void QuantizeSegment(std::span<const float> columns, std::span<uint8_t> pattern, bool lastDark) {
  constexpr float kLow = 0.35f, kHigh = 0.65f, kNothing = 0.05f;
  const float mean = std::accumulate(columns.begin(), columns.end(), 0.0f) / columns.size();
  std::fill(pattern.begin(), pattern.end(), kDark);
  if (columns.size() == 1) {
    if (columns[0] < kHigh) pattern[0] = kLight;
    return;
  }
  const bool even = std::all_of(columns.begin(), columns.end(),
                                [&](float value) { return std::abs(value - mean) <= 0.2f; });
  if (even && mean >= kLow) return;
  if (columns.size() == 2) {
    if (mean < kLow) std::fill(pattern.begin(), pattern.end(), kLight);
    return;
  }
  const size_t last = columns.size() - 1, near = lastDark ? 0 : last, far = last - near;
  if (columns[near] >= kHigh) {
    if (columns[far] < kNothing) pattern[far] = kLight;
  } else if (columns[far] >= kHigh) {
    if (columns[near] < 0.5f) pattern[near] = kLight;
  } else {
    pattern[near] = kLight;
    if (columns[near] + columns[far] < kNothing) pattern[far] = kLight;
  }
}

struct Range {
  size_t first, last;
};

// Dark cores with the border columns beside them; a second border column ends a bar.
std::vector<Range> FindSegments(std::span<const float> profile) {
  enum Mark { kNone, kCore, kBorder };
  const auto isCore = [&](size_t i) { return i < profile.size() && profile[i] >= 0.5f; };
  const auto mark = [&](size_t i) {
    if (isCore(i)) return kCore;
    return profile[i] >= 0.12f && (isCore(i - 1) || isCore(i + 1)) ? kBorder : kNone;
  };
  std::vector<Range> segments;
  bool open = false;
  size_t start = 0;
  int borders = 0;
  for (size_t i = 0; i < profile.size(); ++i) {
    const Mark current = mark(i);
    if (!open) {
      open = current != kNone;
      start = i;
      continue;
    }
    if (current == kBorder) ++borders;
    if (current != kNone && borders <= 1 && i + 1 < profile.size()) continue;
    segments.push_back({start, i - 1});
    open = false;
    borders = 0;
  }
  return segments;
}

}  // namespace

std::vector<float> ColumnProfile(const GrayImage& image, int top, int bottom) {
  std::vector<int> dark(image.Width());
  for (int y = top; y < bottom; ++y) {
    const uint8_t* row = image.Row(y);
    for (size_t x = 0; x < dark.size(); ++x) dark[x] += row[x] == kDark;
  }
  std::vector<float> profile(dark.size());
  std::transform(dark.begin(), dark.end(), profile.begin(),
                 [rows = static_cast<float>(bottom - top)](int count) { return count / rows; });
  return profile;
}

Pattern Binarize(std::span<const float> profile) {
  Pattern pattern(profile.size());
  std::transform(profile.begin(), profile.end(), pattern.begin(),
                 [](float share) { return share > 0.5f ? kDark : kLight; });
  return pattern;
}

Pattern FromRuns(std::span<const PixelRun> runs) {
  Pattern pattern;
  for (const PixelRun& run : runs) pattern.insert(pattern.end(), run.length, run.colour);
  return pattern;
}

Pattern WidenLightRuns(const Pattern& pattern) { return Widen(RunTools::Runs(pattern), true); }

Pattern NormalizePattern(const Pattern& pattern) {
  std::vector<PixelRun> runs = RunTools::Runs(pattern);
  const auto single =
      std::count_if(runs.begin(), runs.end(), [](const PixelRun& run) { return run.length <= 1; });
  const bool rare = single < 0.15 * runs.size();
  return Widen(std::move(runs), rare);
}

std::vector<Pattern> BandPatterns(const GrayImage& image) {
  const int height = image.Height();
  const int count = std::clamp(static_cast<int>(std::nearbyint(height / 30.0f)), 3, 8);
  int rows = height / count;
  if (rows <= 4) rows = height;
  std::vector<Pattern> patterns;
  for (int top = 0; top < height;) {
    const int bottom = height - top < 2 * rows ? height : top + rows;
    AddNew(patterns, Binarize(ColumnProfile(image, top, bottom)));
    top = bottom;
  }
  return patterns;
}

std::vector<Pattern> SegmentPatterns(std::span<const float> profile) {
  Pattern left(profile.size(), kLight), right = left;
  for (const auto& [first, last] : FindSegments(profile)) {
    const size_t length = last - first + 1;
    const auto columns = profile.subspan(first, length);
    QuantizeSegment(columns, std::span(left).subspan(first, length), true);
    QuantizeSegment(columns, std::span(right).subspan(first, length), false);
  }
  for (size_t i = 2; i + 2 < left.size(); ++i) {  // single light columns inside a bar
    if (left[i - 2] == kDark && left[i - 1] == kDark && left[i + 1] == kDark &&
        left[i + 2] == kDark) {
      left[i] = kDark;
    }
  }
  return {WidenLightRuns(left), WidenLightRuns(right)};
}

std::vector<Pattern> CandidateRuns(const GrayImage& image) {
  const std::vector<float> profile = ColumnProfile(image, 0, image.Height());
  Pattern whole = Binarize(profile);
  std::vector<Pattern> raw{whole};
  for (Pattern& pattern : BandPatterns(image)) AddNew(raw, std::move(pattern));
  for (Pattern& pattern : SegmentPatterns(profile)) AddNew(raw, std::move(pattern));

  std::vector<Pattern> candidates;
  for (const Pattern& pattern : raw) AddNew(candidates, NormalizePattern(pattern));
  std::reverse(whole.begin(), whole.end());
  AddNew(candidates, NormalizePattern(whole));
  return candidates;
}

}  // namespace korvo::scanner::ProfileAnalysis
