#include "extras/scanner/run_tools.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

void CheckInside(const char* what, int index, int count) {
  if (index >= 0 && index < count) return;
  throw ArgumentException(std::string(what) + " " + std::to_string(index) +
                          " is outside an image that has " + std::to_string(count) + ".");
}

struct Range {
  int start, length;
};

Range ClampRange(int start, int end, int count) {
  start = std::clamp(start, 0, count - 1);
  return {start, std::clamp(end, start, count - 1) - start + 1};
}

}  // namespace

GrayImage RunTools::SampleAt(const GrayImage& image, std::span<const Point> points, uint8_t fill) {
  GrayImage result(static_cast<int>(points.size()), 1, fill);
  uint8_t* out = result.Row(0);
  for (const Point p : points) {
    if (image.Contains(p)) *out = image.Row(p.y)[p.x];
    ++out;
  }
  return result;
}

GrayImage RunTools::Band(const GrayImage& image, int row, int start, int end, int half,
                         uint8_t fill) {
  CheckInside("Row", row, image.Height());
  const Range columns = ClampRange(start, end, image.Width());
  GrayImage result(columns.length, 2 * half + 1, fill);
  for (int k = 0; k <= 2 * half; ++k) {
    const int y = row - half + k;
    if (y < 0 || y >= image.Height()) continue;
    std::copy_n(image.Row(y) + columns.start, columns.length, result.Row(k));
  }
  return result;
}

GrayImage RunTools::Column(const GrayImage& image, int column, int start, int end, int half,
                           uint8_t fill) {
  CheckInside("Column", column, image.Width());
  const Range rows = ClampRange(start, end, image.Height());
  GrayImage result(rows.length, 2 * half + 1, fill);
  for (int k = 0; k <= 2 * half; ++k) {
    const int x = column - half + k;
    if (x < 0 || x >= image.Width()) continue;
    uint8_t* out = result.Row(k);
    for (int j = 0; j < rows.length; ++j) out[j] = image.Row(rows.start + j)[x];
  }
  return result;
}

std::vector<PixelRun> RunTools::Runs(std::span<const uint8_t> values) {
  std::vector<PixelRun> runs;
  for (size_t i = 0; i < values.size(); ++i) {
    const uint8_t colour = values[i] != 0 ? 255 : 0;
    if (runs.empty() || runs.back().colour != colour) {
      runs.push_back({0, static_cast<int>(i), colour});
    }
    ++runs.back().length;
  }
  return runs;
}

std::vector<PixelRun> RunTools::MergeShortRuns(std::span<const PixelRun> runs, uint8_t colour,
                                               int maxLength) {
  if (runs.empty()) throw ArgumentOutOfRangeException("There are no runs to merge.");
  std::vector<PixelRun> merged = {runs[0]};
  for (size_t i = 1; i + 1 < runs.size(); ++i) {
    if (runs[i].colour != colour || runs[i].length > maxLength) {
      merged.push_back(runs[i]);
    } else {
      merged.back().length += runs[i].length + runs[i + 1].length;
      ++i;
    }
  }
  if (merged.back().colour != runs.back().colour) merged.push_back(runs.back());
  return merged;
}

std::optional<RunMatch> RunTools::MatchModules(std::span<const PixelRun> runs, int index,
                                               std::span<const uint8_t> pattern,
                                               float patternModules, float maxDeviation,
                                               float minScore) {
  if (pattern.empty() || index < 0 || index + pattern.size() > runs.size()) {
    throw ArgumentOutOfRangeException("The pattern runs past the " + std::to_string(runs.size()) +
                                      " runs there are.");
  }
  runs = runs.subspan(index, pattern.size());
  int sum = 0;
  for (const PixelRun& run : runs) sum += run.length;
  const float scale = patternModules / static_cast<float>(sum);
  float total = 0;
  for (size_t k = 0; k < pattern.size(); ++k) {
    const float deviation = std::abs(pattern[k] - scale * static_cast<float>(runs[k].length));
    if (deviation > maxDeviation) return std::nullopt;
    total += deviation;
  }
  const float score = (patternModules - total) / patternModules;
  if (minScore > score) return std::nullopt;
  return RunMatch{score, runs.front().start, runs.back().start + runs.back().length - 1,
                  runs.front().colour};
}

int RunTools::FindRunNear(std::span<const RunMatch> matches, const RunMatch& target,
                          int tolerance) {
  const auto found = std::ranges::find_if(matches, [&](const RunMatch& match) {
    return std::abs(match.start - target.start) <= tolerance &&
           std::abs(match.end - target.end) <= tolerance;
  });
  return found == matches.end() ? -1 : static_cast<int>(found - matches.begin());
}

}  // namespace korvo::scanner
