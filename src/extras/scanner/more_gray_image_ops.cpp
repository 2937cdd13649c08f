/*
 * Works on whole images and on byte lists, without state between calls. Conversions and stretches
 * run through Map, which writes a new image pixel by pixel; the stretches first find their limits
 * with Range, from the extreme values, or with Ends, from a histogram whose tails are cut off.
 * Resizing and turning go the other way round: for each target pixel they look up the source pixel
 * it comes from. The comparisons by position check the list lengths before they read, and most of
 * them build on CountDifferent.
 */
#include "extras/scanner/more_gray_image_ops.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>

#include "common/errors.h"
#include "common/numbers.h"
#include "common/vectorized.h"
#include "extras/scanner/line_walk.h"

namespace korvo::scanner::GrayImageOps {
namespace {

// The differences are taken in 64 bits because two int coordinates can lie further apart than an
// int holds. The longer axis decides, and a difference of exactly 1'000'000 still passes.
void CheckLine(Point a, Point b) {
  constexpr int64_t kLongest = 1'000'000;
  const int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y;
  if (std::max(std::abs(dx), std::abs(dy)) > kLongest) {
    throw ArgumentOutOfRangeException("A line of more than " + std::to_string(kLongest) +
                                      " pixels is not possible.");
  }
}

// Clamps before the cast, which would otherwise wrap: 300 would become 44.
uint8_t ToByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

// At least one pixel, so that Ends skips empty bins even for a tail of 0. 1000 pixels with a tail
// of 0.25 give 250.
int64_t TailCount(size_t pixels, float tail) {
  return static_cast<int64_t>(std::max(static_cast<float>(pixels) * tail, 1.0f));
}

// Only a list that is too short throws; callers ignore what lies beyond the needed length.
void CheckLength(std::span<const uint8_t> list, size_t needed) {
  if (list.size() >= needed) return;
  throw IndexOutOfRangeException(std::to_string(list.size()) + " values are fewer than " +
                                 std::to_string(needed) + ".");
}

// Calls convert(value) for every pixel.
template <typename To, typename From, typename Convert>
To Map(const From& image, Convert convert) {
  To result(image.Width(), image.Height(), kUnwritten);
  const auto* source = image.Row(0);
  auto* target = result.Row(0);
  const size_t count = image.Data().size();
  for (size_t i = 0; i < count; ++i) target[i] = convert(source[i]);
  return result;
}

template <typename T>
std::pair<T, T> Range(const Raster<T>& image) {
  // Called for the access alone, ahead of the search: in an empty image minmax_element returns end
  // iterators, which must not be dereferenced.
  At(image.Data(), 0);
  const auto [least, greatest] = std::minmax_element(image.Data().begin(), image.Data().end());
  return {*least, *greatest};
}

// The bins at which `tail` pixels have come together, counted from each end.
std::pair<int, int> Ends(std::span<const int32_t> histogram, int64_t tail) {
  int low = 0, high = static_cast<int>(histogram.size()) - 1;
  const int last = high;
  // The two walks do not know of each other and can cross, so callers must test for that. With the
  // bins 0, 3, 0, 5, 2 a tail of 3 gives 1 and 3, but a tail of 8 gives 3 and 1. The histogram
  // needs at least one bin.
  for (int64_t sum = histogram[low]; sum < tail && low < last;) sum += histogram[++low];
  for (int64_t sum = histogram[high]; sum < tail && high > 0;) sum += histogram[--high];
  return {low, high};
}

}  // namespace

int BitDistanceBytes(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  CheckLength(b, a.size());
  int distance = 0;
  for (size_t i = 0; i < a.size(); ++i) distance += BitDistance(a[i], b[i]);
  return distance;
}

std::vector<int> ColumnTransitions(const GrayImage& image) {
  std::vector<int> changes(image.Width());
  const int last = image.Width() - 1;
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* row = image.Row(y);
    // Goes row by row and adds to all columns at once, so memory is read in order. A single row of
    // 10, 50, 20 gives 40 and 30, and the last column then repeats the 30. With only one column
    // the result is a single 0.
    for (int x = 0; x < last; ++x) changes[x] += std::abs(row[x] - row[x + 1]);
  }
  if (last > 0) changes[last] = changes[last - 1];
  return changes;
}

GrayImage ContrastStretch(const GrayImage& image, float tail) {
  const auto [first, last] = Ends(Histogram(image), TailCount(image.Data().size(), tail));
  // Equal or crossed ends leave no range to stretch, and equal ones would divide by zero below.
  if (last <= first) return image;
  std::array<uint8_t, 256> stretched;
  // A table for all 256 greys saves the division per pixel. With ends at 50 and 150, 100 becomes
  // 127, while 30 comes out at -51 and is clamped to 0.
  for (int value = 0; value < 256; ++value) {
    stretched[value] = ToByte((value - first) * 255 / (last - first));
  }
  return Map<GrayImage>(image, [&](uint8_t value) { return stretched[value]; });
}

int CountDifferent(std::span<const uint8_t> a, std::span<const uint8_t> b, int count) {
  // Has to come before the length checks, where a negative count would turn into a huge unsigned
  // number.
  if (count <= 0) return 0;
  CheckLength(a, count);
  CheckLength(b, count);
  int different = 0;
  for (int i = 0; i < count; ++i) different += a[i] != b[i];
  return different;
}

uint8_t CrossMedian(const GrayImage& image, int x, int y) {
  const uint8_t centre = At(image.Data(), x + int64_t{y} * image.Width());
  // In a corner two neighbours are missing, so the centre counts three times out of five and is
  // returned unchanged.
  const auto value = [&](Point p) { return image.Contains(p) ? image.Row(p.y)[p.x] : centre; };
  std::array<uint8_t, 5> cross{centre, value({x - 1, y}), value({x + 1, y}), value({x, y - 1}),
                               value({x, y + 1})};
  // Only the third smallest of the five has to be in its place, so a full sort is not needed.
  std::nth_element(cross.begin(), cross.begin() + 2, cross.end());
  return cross[2];
}

int EditDistance(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  // One row of the Levenshtein table: distances between the start of `b` and all starts of `a`.
  std::vector<int> row(a.size() + 1);
  // Against an empty start of `b`, every value of `a` has to be removed, so the distance is the
  // number of values.
  for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<int>(i);
  for (const uint8_t value : b) {
    // Keeps the value up and to the left, which the row loses as it is overwritten. For 1, 2
    // against 2 the row goes from 0, 1, 2 to 1, 1, 1, and the distance is 1.
    int diagonal = row[0]++;
    for (size_t i = 1; i < row.size(); ++i) {
      const int replaced = diagonal + (a[i - 1] != value);
      diagonal = row[i];
      row[i] = std::min({row[i - 1] + 1, row[i] + 1, replaced});
    }
  }
  return row.back();
}

GrayImage FloatToGray(const FloatImage& image) {
  return Map<GrayImage>(image, [](float value) {
    // The order of the arguments matters: std::max returns its first one when the comparison with
    // a NaN fails, so a NaN becomes 0 instead of reaching the cast. 1.5 becomes 2.
    return static_cast<uint8_t>(std::min(std::max(0.0f, value + 0.5f), 255.0f));
  });
}

int HammingDistance(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  return CountDifferent(a, b, static_cast<int>(a.size()));
}

GrayImage Rotate(const GrayImage& image, Size size, uint8_t fill, bool clockwise, PointF offset,
                 double angle) {
  GrayImage result(size.width, size.height, fill);
  const float c = static_cast<float>(std::cos(angle));
  const float s = static_cast<float>(clockwise ? std::sin(angle) : -std::sin(angle));
  for (int row = 0; row < size.height; ++row) {
    uint8_t* target = result.Row(row);
    for (int column = 0; column < size.width; ++column) {
      // Turns the target position back into the source; the 0.5 makes the later truncation round.
      // With an angle of 0 and an offset of 10, 20, the top left target pixel reads column 10 of
      // row 20.
      const float x = c * column + s * row + 0.5f + offset.x;
      const float y = -s * column + c * row + 0.5f + offset.y;
      // Values between -1 and 0 are let in because the cast truncates them to 0. The negated form
      // also skips NaN, and skipped pixels keep `fill`.
      if (!(x > -1 && x < image.Width() && y > -1 && y < image.Height())) continue;
      target[column] = image.Row(static_cast<int>(y))[static_cast<int>(x)];
    }
  }
  return result;
}

std::vector<Point> LinePoints(Point a, Point b) {
  // Comes before the walk, so that an overlong line throws before any point is stored.
  CheckLine(a, b);
  std::vector<Point> points;
  WalkLine(a, b, [&](Point p) { points.push_back(p); });
  return points;
}

GrayImage LineProfile(const GrayImage& image, Point a, Point b, uint8_t fill) {
  const std::vector<Point> line = LinePoints(a, b);
  GrayImage profile(static_cast<int>(line.size()), 1);
  std::ranges::transform(line, profile.Row(0),
                         [&](Point p) { return image.Contains(p) ? image.Row(p.y)[p.x] : fill; });
  return profile;
}

int MatchCount(std::span<const uint8_t> samples, std::span<const uint8_t> pattern, int penalty) {
  const int length = static_cast<int>(pattern.size());
  const int different = CountDifferent(samples, pattern, length);
  // Each difference costs its own point and the penalty: 8 places with 2 differences and a penalty
  // of 3 give 8 - 2 - 6 = 0. The result can be negative.
  return length - different - penalty * different;
}

std::pair<FloatImage, float> NormalizeFloat(const FloatImage& image) {
  const auto [least, greatest] = Range(image);
  const float low = least, range = greatest - least;
  // Negated so that a range that is not a number counts as flat too. The 0 tells the caller that
  // nothing was stretched.
  if (!(range > 0)) return {image, 0.0f};
  return {Map<FloatImage>(image, [=](float value) { return (value - low) * 255 / range; }), range};
}

ShortImage NormalizeShort(const ShortImage& image) {
  const auto [least, greatest] = Range(image);
  // Computed as int, since the range of shorts reaches 65535, and even 255 times that fits. From
  // -100 to 300, a value of 100 becomes 200 * 255 / 400 = 127.
  const int low = least, range = greatest - least;
  if (range <= 0) return image;
  return Map<ShortImage>(
      image, [=](int16_t value) { return static_cast<int16_t>((value - low) * 255 / range); });
}

GrayHistogram Histogram(const GrayImage& image) {
  GrayHistogram histogram{};
  CountGrays(image.Data(), histogram);
  return histogram;
}

GrayHistogram RectHistogram(const GrayImage& image, const Rectangle& area) {
  GrayHistogram histogram{};
  const Rectangle inside = ClampRect(image, area);
  if (inside.width <= 0) return histogram;
  for (int y = inside.y; y < inside.Bottom(); ++y) {
    // Adds to the same bins row after row, which is why they start at zero.
    CountGrays({image.Row(y) + inside.x, static_cast<size_t>(inside.width)}, histogram);
  }
  return histogram;
}

GrayImage ResizeBilinear(const GrayImage& image, int width, int height) {
  GrayImage result(width, height);
  if (image.IsEmpty()) return result;
  struct Column {
    int left, right;
    float weight;  // of the right one
  };
  // Both neighbours and the weight depend on the column alone, so they are worked out once for all
  // rows. From 5 columns to 8 the step is 0.5, and column 3 lies at 1.5: halfway between 1 and 2.
  std::vector<Column> columns(width);
  const float stepX = static_cast<float>(image.Width() - 1) / width;
  const float stepY = static_cast<float>(image.Height() - 1) / height;
  for (int x = 0; x < width; ++x) {
    const int left = static_cast<int>(x * stepX);
    columns[x] = {left, std::min(left + 1, image.Width() - 1), x * stepX - left};
  }
  for (int y = 0; y < height; ++y) {
    const int top = static_cast<int>(y * stepY);
    const uint8_t *upper = image.Row(top),
                  *lower = image.Row(std::min(top + 1, image.Height() - 1));
    const float down = y * stepY - top;
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      const auto [left, right, across] = columns[x];
      const float above = upper[left] + (upper[right] - upper[left]) * across;
      const float below = lower[left] + (lower[right] - lower[left]) * across;
      target[x] = static_cast<uint8_t>(above + (below - above) * down);
    }
  }
  return result;
}

GrayImage ResizeNearest(const GrayImage& image, int width, int height) {
  GrayImage result(width, height);
  if (image.IsEmpty()) return result;
  std::vector<int> columns(width);
  for (int x = 0; x < width; ++x) {
    // The product is taken in 64 bits so that it cannot overflow. From 10 columns to 4 the sources
    // are 0, 2, 5 and 7, rounded down.
    columns[x] = static_cast<int>(static_cast<int64_t>(x) * image.Width() / width);
  }
  for (int y = 0; y < height; ++y) {
    const uint8_t* source =
        image.Row(static_cast<int>(static_cast<int64_t>(y) * image.Height() / height));
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) target[x] = source[columns[x]];
  }
  return result;
}

GrayImage RotateQuarterLeft(const GrayImage& image) {
  GrayImage result(image.Height(), image.Width(), kUnwritten);
  constexpr int kTile = 64;  // so that the columns written stay in the cache
  for (int top = 0; top < image.Height(); top += kTile) {
    const int bottom = std::min(top + kTile, image.Height());
    for (int x = 0; x < image.Width(); ++x) {
      // Source column x becomes a whole target row, counted from the bottom, and the source row
      // becomes the target column. Each strip of rows fills only its own part of every target row.
      uint8_t* target = result.Row(image.Width() - 1 - x);
      for (int y = top; y < bottom; ++y) target[y] = image.Row(y)[x];
    }
  }
  return result;
}

std::vector<int> RowTransitions(const GrayImage& image) {
  std::vector<int> changes(image.Height());
  const int width = image.Width(), last = image.Height() - 1;
  for (int y = 0; y < last; ++y) {
    const uint8_t *row = image.Row(y), *next = image.Row(y + 1);
    int sum = 0;
    for (int x = 0; x < width; ++x) sum += std::abs(row[x] - next[x]);
    changes[y] = sum;
  }
  // The last row has no next one and repeats the value before it; an image of one row keeps its 0.
  if (last > 0) changes[last] = changes[last - 1];
  return changes;
}

GrayImage ShortToGray(const ShortImage& image) {
  return Map<GrayImage>(image, [](int16_t value) { return ToByte(value); });
}

GrayImage StretchFloat(const FloatImage& image, int levels, float tail) {
  const auto [least, greatest] = Range(image);
  const float low = least, range = greatest - least;
  if (!(range > 0)) return FloatToGray(image);
  const IntImage steps = Map<IntImage>(image, [=](float value) {
    // The greatest value would land on `levels` itself, one past the last bin. With 100 levels
    // from 0 to 50, 25 goes to step 50, and 50 to 99 instead of 100. `levels` must be at least 1.
    return std::min(static_cast<int>((value - low) * levels / range), levels - 1);
  });
  std::vector<int32_t> histogram(levels);
  for (const int32_t step : steps.Data()) ++histogram[step];
  const auto [first, last] = Ends(histogram, TailCount(steps.Data().size(), tail));
  // Falls back to the original values, not to the steps, when the tails leave no range.
  if (last <= first) return FloatToGray(image);
  return Map<GrayImage>(steps, [first = first, span = last - first](int32_t step) {
    return ToByte((step - first) * 255 / span);
  });
}

GrayImage Subsample(const GrayImage& image, int n) {
  // Rounds up, so a block cut off by the edge still gives a pixel: 10 columns with n = 4 take 0, 4
  // and 8. `n` must be positive.
  GrayImage result(CeilDiv(image.Width(), n), CeilDiv(image.Height(), n), kUnwritten);
  for (int y = 0; y < result.Height(); ++y) {
    const uint8_t* source = image.Row(y * n);
    uint8_t* target = result.Row(y);
    for (int x = 0; x < result.Width(); ++x) target[x] = source[x * n];
  }
  return result;
}

}  // namespace korvo::scanner::GrayImageOps
