/*
 * MultiScaleThreshold makes an image black and white with a threshold for each pixel.
 * EdgeStatisticsThreshold first sets thresholds from the edge pixels nearby, at full size. The
 * image is then reduced again and again; at each size BackgroundDifference marks dark pixels,
 * RemoveComponentsBySize keeps those in groups of a size that suits the level, and
 * SpreadThresholds writes their estimates over the finer thresholds. The comparison comes last, so
 * where levels overlap the coarsest one decides.
 */
#include "extras/scanner/local_stats.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "extras/scanner/more_gray_filters.h"
#include "scanner/imaging/min_max_filter.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::LocalStats {
namespace {

constexpr uint8_t kDark = 0, kLight = 255;

// Contrast relative to brightness, from 0 to 255: a window from 100 to 200 gives 100 / 300 of 255,
// which is 85. The 0.001 keeps an all-black window from dividing 0 by 0. Pixels are read as one
// run, so rows must follow each other without gaps.
KORVO_VECTORIZED GrayImage ContrastOf(const MinMaxFilter& window) {
  GrayImage contrast(window.minimum.Width(), window.minimum.Height());
  const uint8_t *low = window.minimum.Row(0), *high = window.maximum.Row(0);
  uint8_t* target = contrast.Row(0);
  const size_t count = contrast.Data().size();
  for (size_t i = 0; i < count; ++i) {
    const float minimum = low[i], maximum = high[i];
    const float share = (maximum - minimum) / (minimum + maximum + 0.001f) * 255 + 0.5f;
    target[i] = static_cast<uint8_t>(static_cast<int>(std::min(share, 255.0f)));
  }
  return contrast;
}

}  // namespace

GrayImage LowContrastMask(const GrayImage& image, int radius) {
  GrayImage mask = GrayFilters::BinarizeOtsu(ContrastOf(MinMaxFilter(image, 2 * radius + 1)));
  for (uint8_t& pixel : mask.Data()) pixel = static_cast<uint8_t>(255 - pixel);
  return mask;
}

KORVO_VECTORIZED GrayImage EdgeStatisticsThreshold(const GrayImage& image, int edgeRadius,
                                                   int radius, float fraction) {
  const int width = image.Width(), height = image.Height();
  const GrayImage mask = LowContrastMask(image, edgeRadius);

  // Edge pixels keep their value, others are 0; the mask tells how many there are.
  GrayImage edges(width, height);
  std::transform(image.Data().begin(), image.Data().end(), mask.Data().begin(),
                 edges.Data().begin(),
                 [](uint8_t value, uint8_t flat) { return static_cast<uint8_t>(value & ~flat); });
  FloatImage means(width, height), squares(width, height);
  GrayImage thresholds(width, height);
  const float fewest = std::max(static_cast<float>(radius) * radius * fraction, 3.0f);
  WindowSums values(edges, radius), flats(mask, radius);
  for (int y = 0; y < height; ++y) {
    values.MoveToNextRow();
    flats.MoveToNextRow();
    const float *sums = values.Sums(), *flat = flats.Sums(), *areas = flats.Areas();
    const uint8_t *source = image.Row(y), *isFlat = mask.Row(y);
    float *mean = means.Row(y), *square = squares.Row(y);
    uint8_t* enough = thresholds.Row(y);
    for (int x = 0; x < width; ++x) {
      // Flat pixels are 255 in the mask: a window of 25 pixels with a mask sum of 5100 has 20 flat
      // ones and 5 at edges.
      const float count = areas[x] - flat[x] / 255;
      mean[x] = sums[x] / std::max(count, 1.0f);
      const float off = source[x] - mean[x];
      square[x] = isFlat[x] == 0 ? off * off : 0;
      // Until the second pass overwrites it, thresholds holds just a flag: 1 where the window has
      // enough edge pixels.
      enough[x] = count >= fewest;
    }
  }
  WindowSums deviations(squares, radius);
  for (int y = 0; y < height; ++y) {
    deviations.MoveToNextRow();
    const float *sums = deviations.Sums(), *areas = deviations.Areas(), *mean = means.Row(y);
    const uint8_t* source = image.Row(y);
    uint8_t* target = thresholds.Row(y);
    for (int x = 0; x < width; ++x) {
      // The squares are averaged over the whole window, where flat pixels count as 0. A mean of
      // 100 and an average square of 400 give 100 + 0.5 * 20 = 110.
      const float threshold = mean[x] + 0.5f * std::sqrt(sums[x] / areas[x]);
      const bool dark = (target[x] != 0) & (source[x] <= threshold);
      const int rounded = static_cast<int>(std::min(threshold + 0.5f, 255.0f));
      target[x] = static_cast<uint8_t>(dark ? rounded : 0);
    }
  }
  return thresholds;
}

// Adds up one pixel position of all blocks in a row at a time. Means are cut, not rounded: 10, 10,
// 11 and 12 give 10. An image smaller than n gives an empty result, on which MultiScaleThreshold
// stops.
GrayImage ReduceByBlocks(const GrayImage& image, int n) {
  GrayImage result(image.Width() / n, image.Height() / n);
  const int width = result.Width();
  std::vector<int> sums(width);
  for (int row = 0; row < result.Height(); ++row) {
    std::fill(sums.begin(), sums.end(), 0);
    for (int y = row * n; y < (row + 1) * n; ++y) {
      for (int first = 0; first < n; ++first) {
        const uint8_t* source = image.Row(y) + first;
        for (int x = 0; x < width; ++x) sums[x] += source[x * n];
      }
    }
    std::transform(sums.begin(), sums.end(), result.Row(row),
                   [area = n * n](int sum) { return static_cast<uint8_t>(sum / area); });
  }
  return result;
}

KORVO_VECTORIZED Background BackgroundDifference(const GrayImage& image, int radius, float weight) {
  const int width = image.Width(), height = image.Height();
  Background result{GrayImage(width, height), GrayImage(width, height)};
  const MinMaxFilter range(image, 2 * radius + 1);
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    const uint8_t *source = image.Row(y), *low = range.minimum.Row(y), *high = range.maximum.Row(y);
    uint8_t *mask = result.mask.Row(y), *difference = result.difference.Row(y);
    for (int x = 0; x < width; ++x) {
      const float p = source[x], span = high[x] - low[x];
      // The local mean is raised more for darker pixels and for windows of higher contrast. With a
      // mean of 100, a span of 51 and p = 155 it becomes 100 + 51 * 100 / 255 = 120. In an even
      // area p equals the mean, so it takes a weight below 1 to make it light.
      const float lifted = sums[x] / areas[x] + span * (255 - p) / 255;
      const float estimate = std::min(lifted * weight + 0.5f, 255.0f);
      difference[x] = static_cast<uint8_t>(static_cast<int>(estimate));
      mask[x] = p > estimate ? kLight : kDark;
    }
  }
  return result;
}

int FloodFill(GrayImage& visited, Point seed, std::vector<Point>& points) {
  const size_t first = points.size();
  visited.Row(seed.y)[seed.x] = kLight;
  points.push_back(seed);
  // The new part of points is also the queue. It grows inside the loop, so the loop goes by index
  // and copies each point before push_back can move them.
  for (size_t i = first; i < points.size(); ++i) {
    const Point p = points[i];
    const int left = std::max(p.x - 1, 0), right = std::min(p.x + 1, visited.Width() - 1);
    const int top = std::max(p.y - 1, 0), bottom = std::min(p.y + 1, visited.Height() - 1);
    for (int y = top; y <= bottom; ++y) {
      for (int x = left; x <= right; ++x) {
        uint8_t& pixel = visited.Row(y)[x];
        if (pixel != kDark) continue;
        pixel = kLight;
        points.push_back({x, y});
      }
    }
  }
  return static_cast<int>(points.size() - first);
}

void RemoveComponentsBySize(GrayImage& mask, int minimum, int maximum) {
  // The fill marks pixels in a copy, so that groups of a permitted size stay dark in the mask.
  GrayImage visited = mask;
  std::vector<Point> points;
  for (int y = 0; y < mask.Height(); ++y) {
    for (int x = 0; x < mask.Width(); ++x) {
      if (visited.Row(y)[x] != kDark) continue;
      points.clear();
      const int size = FloodFill(visited, {x, y}, points);
      if (size >= minimum && size <= maximum) continue;
      for (const Point p : points) mask.Row(p.y)[p.x] = kLight;
    }
  }
}

void SpreadThresholds(GrayImage& thresholds, const Background& small, int scale) {
  for (int y = 0; y < small.mask.Height(); ++y) {
    const uint8_t *mask = small.mask.Row(y), *difference = small.difference.Row(y);
    for (int row = y * scale; row < std::min((y + 1) * scale, thresholds.Height()); ++row) {
      uint8_t* target = thresholds.Row(row);
      for (int x = 0; x < small.mask.Width(); ++x) {
        // Light pixels leave the finer threshold as it is. At scale 4 the dark pixel x = 1, y = 2
        // sets columns 4 to 7 of rows 8 to 11.
        if (mask[x] == kDark) std::fill_n(target + x * scale, scale, difference[x]);
      }
    }
  }
}

// A pixel equal to its threshold is dark, so a threshold of 0 leaves just pixels of value 0 dark.
// Both images must have the same size.
GrayImage CompareWithThresholds(const GrayImage& image, const GrayImage& thresholds) {
  GrayImage result(image.Width(), image.Height());
  const uint8_t *source = image.Row(0), *threshold = thresholds.Row(0);
  uint8_t* target = result.Row(0);
  const size_t count = result.Data().size();
  for (size_t i = 0; i < count; ++i) target[i] = source[i] > threshold[i] ? kLight : kDark;
  return result;
}

GrayImage MultiScaleThreshold(const GrayImage& image, int radius, int factor, int levels,
                              float backgroundWeight, float edgeFraction) {
  GrayImage thresholds = EdgeStatisticsThreshold(image, 1, radius, edgeFraction);
  const float side = static_cast<float>(2 * radius + 1);
  const float grown = static_cast<float>(factor) * factor;
  float largest = side * (side * 0.7f);
  GrayImage current = image;
  int scale = 1;
  for (int level = 0; level < levels - 1; ++level) {
    current = ReduceByBlocks(current, factor);
    if (current.IsEmpty()) break;
    // Dividing by grown turns the last upper limit into pixels of this size, and 0.9 lets the
    // ranges overlap. With radius 10 and factor 2 the limit starts at 308.7, so the first level
    // keeps groups from 69 pixels on. This must be worked out before largest changes.
    const float smallest = largest * 0.9f / grown;
    // The last level takes groups of any greater size, as none has more pixels than the full
    // image.
    largest = level == levels - 2 ? static_cast<float>(image.Data().size()) : largest * grown;
    scale *= factor;
    Background background = BackgroundDifference(current, radius, backgroundWeight);
    RemoveComponentsBySize(background.mask, ToInt(smallest), ToInt(largest));
    SpreadThresholds(thresholds, background, scale);
  }
  return CompareWithThresholds(image, thresholds);
}

}  // namespace korvo::scanner::LocalStats
