#include "scanner/imaging/gray_image_ops.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>

#include "common/errors.h"
#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/line_walk.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::GrayImageOps {
namespace {

uint8_t ToByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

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
  At(image.Data(), 0);
  const auto [least, greatest] = std::minmax_element(image.Data().begin(), image.Data().end());
  return {*least, *greatest};
}

// The bins at which `tail` pixels have come together, counted from each end.
std::pair<int, int> Ends(std::span<const int32_t> histogram, int64_t tail) {
  int low = 0, high = static_cast<int>(histogram.size()) - 1;
  const int last = high;
  for (int64_t sum = histogram[low]; sum < tail && low < last;) sum += histogram[++low];
  for (int64_t sum = histogram[high]; sum < tail && high > 0;) sum += histogram[--high];
  return {low, high};
}

int64_t TailCount(size_t pixels, float tail) {
  return static_cast<int64_t>(std::max(static_cast<float>(pixels) * tail, 1.0f));
}

void CheckLength(std::span<const uint8_t> list, size_t needed) {
  if (list.size() >= needed) return;
  throw IndexOutOfRangeException(std::to_string(list.size()) + " values are fewer than " +
                                 std::to_string(needed) + ".");
}

void CheckLine(Point a, Point b) {
  constexpr int64_t kLongest = 1'000'000;
  const int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y;
  if (std::max(std::abs(dx), std::abs(dy)) > kLongest) {
    throw ArgumentOutOfRangeException("A line of more than " + std::to_string(kLongest) +
                                      " pixels is not possible.");
  }
}

// Three parts of a row and one of its neighbour.
KORVO_VECTORIZED void LeanTo(const uint8_t* __restrict row, const uint8_t* __restrict neighbour,
                             uint16_t* __restrict result, int width) {
  for (int x = 0; x < width; ++x) result[x] = static_cast<uint16_t>(3 * row[x] + neighbour[x]);
}

// The same along a row. `row` has one value more on each side.
KORVO_VECTORIZED void EnlargeRow(const uint16_t* __restrict row, uint8_t* __restrict result,
                                 int width) {
  for (int x = 0; x < width; ++x) {
    const uint16_t middle = static_cast<uint16_t>(3 * row[x + 1] + 8);
    result[2 * x] = static_cast<uint8_t>((middle + row[x]) >> 4);
    result[2 * x + 1] = static_cast<uint8_t>((middle + row[x + 2]) >> 4);
  }
}

KORVO_VECTORIZED void HalveRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower,
                                uint8_t* __restrict result, int count) {
  for (int x = 0; x < count; ++x) {
    const int sum = upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1];
    result[x] = static_cast<uint8_t>(sum / 4);
  }
}

// `row(y)` gives the rows from the top; the last two stay valid.
template <typename Row>
GrayImage Halve(Size size, Row row) {
  const auto [width, height] = size;
  GrayImage result(CeilDiv(width, 2), CeilDiv(height, 2), kUnwritten);
  for (int y = 0; y < result.Height(); ++y) {
    const uint8_t* upper = row(2 * y);
    const uint8_t* lower = 2 * y + 1 < height ? row(2 * y + 1) : upper;
    HalveRows(upper, lower, result.Row(y), width / 2);
    if (width % 2 != 0) {
      result.Row(y)[width / 2] = static_cast<uint8_t>((upper[width - 1] + lower[width - 1]) / 2);
    }
  }
  return result;
}

// No pixel stays lighter than both of its neighbours.
KORVO_VECTORIZED void FillBetween(const uint8_t* __restrict before, const uint8_t* __restrict row,
                                  const uint8_t* __restrict after, uint8_t* __restrict result,
                                  int count) {
  for (int x = 0; x < count; ++x) result[x] = std::min(row[x], std::max(before[x], after[x]));
}

// One row of what FillGaps() makes. `spare` has room for another.
void FillRow(const GrayImage& image, int y, uint8_t* spare, uint8_t* result) {
  const int width = image.Width();
  std::copy_n(image.Row(y), width, result);
  if (width < 3 || y == 0 || y >= image.Height() - 1) return;
  FillBetween(image.Row(y - 1), image.Row(y), image.Row(y + 1), spare, width);
  FillBetween(spare, spare + 1, spare + 2, result + 1, width - 2);
}

KORVO_VECTORIZED void SharpenRow(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                 const uint8_t* __restrict below, uint8_t* __restrict result,
                                 int count) {
  for (int x = 0; x < count; ++x) {
    const int around = above[x + 2] + below[x + 2] + row[x] + row[x + 4];
    const int value = 3 * row[x + 2] - around / 2;
    result[x] = static_cast<uint8_t>(std::clamp(value, 0, 255));
  }
}

}  // namespace

GrayImage FloatToGray(const FloatImage& image) {
  return Map<GrayImage>(image, [](float value) {
    return static_cast<uint8_t>(std::min(std::max(0.0f, value + 0.5f), 255.0f));
  });
}

GrayImage ShortToGray(const ShortImage& image) {
  return Map<GrayImage>(image, [](int16_t value) { return ToByte(value); });
}

std::pair<FloatImage, float> NormalizeFloat(const FloatImage& image) {
  const auto [least, greatest] = Range(image);
  const float low = least, range = greatest - least;
  if (!(range > 0)) return {image, 0.0f};
  return {Map<FloatImage>(image, [=](float value) { return (value - low) * 255 / range; }), range};
}

ShortImage NormalizeShort(const ShortImage& image) {
  const auto [least, greatest] = Range(image);
  const int low = least, range = greatest - least;
  if (range <= 0) return image;
  return Map<ShortImage>(
      image, [=](int16_t value) { return static_cast<int16_t>((value - low) * 255 / range); });
}

GrayImage StretchFloat(const FloatImage& image, int levels, float tail) {
  const auto [least, greatest] = Range(image);
  const float low = least, range = greatest - least;
  if (!(range > 0)) return FloatToGray(image);
  const IntImage steps = Map<IntImage>(image, [=](float value) {
    return std::min(static_cast<int>((value - low) * levels / range), levels - 1);
  });
  std::vector<int32_t> histogram(levels);
  for (const int32_t step : steps.Data()) ++histogram[step];
  const auto [first, last] = Ends(histogram, TailCount(steps.Data().size(), tail));
  if (last <= first) return FloatToGray(image);
  return Map<GrayImage>(steps, [first = first, span = last - first](int32_t step) {
    return ToByte((step - first) * 255 / span);
  });
}

GrayImage ContrastStretch(const GrayImage& image, float tail) {
  const auto [first, last] = Ends(Histogram(image), TailCount(image.Data().size(), tail));
  if (last <= first) return image;
  std::array<uint8_t, 256> stretched;
  for (int value = 0; value < 256; ++value) {
    stretched[value] = ToByte((value - first) * 255 / (last - first));
  }
  return Map<GrayImage>(image, [&](uint8_t value) { return stretched[value]; });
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

GrayImage Enlarge(const GrayImage& image) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(2 * width, 2 * height, kUnwritten);
  if (image.IsEmpty()) return result;
  std::vector<uint16_t> mixed(width + 2);
  for (int y = 0; y < result.Height(); ++y) {
    const int row = y / 2, neighbour = std::clamp(y % 2 == 0 ? row - 1 : row + 1, 0, height - 1);
    LeanTo(image.Row(row), image.Row(neighbour), mixed.data() + 1, width);
    mixed.front() = mixed[1];
    mixed.back() = mixed[width];
    EnlargeRow(mixed.data(), result.Row(y), width);
  }
  return result;
}

GrayImage ResizeNearest(const GrayImage& image, int width, int height) {
  GrayImage result(width, height);
  if (image.IsEmpty()) return result;
  std::vector<int> columns(width);
  for (int x = 0; x < width; ++x) {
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

GrayImage Pad(const GrayImage& image, int border, uint8_t fill) {
  GrayImage result(image.Width() + 2 * border, image.Height() + 2 * border, fill);
  for (int y = 0; y < image.Height(); ++y) {
    std::copy_n(image.Row(y), image.Width(), result.Row(y + border) + border);
  }
  return result;
}

int CeilDiv(int a, int b) { return a / b + (a % b > 0 ? 1 : 0); }

GrayImage BlockMean(const GrayImage& image, int n) {
  if (n == 2) return Halve(image.Size(), [&](int y) { return image.Row(y); });
  GrayImage result(CeilDiv(image.Width(), n), CeilDiv(image.Height(), n), kUnwritten);
  const int width = image.Width();
  std::vector<int> sums(result.Width());
  for (int row = 0; row < result.Height(); ++row) {
    std::fill(sums.begin(), sums.end(), 0);
    const int bottom = std::min((row + 1) * n, image.Height());
    for (int y = row * n; y < bottom; ++y) {
      const uint8_t* source = image.Row(y);
      for (int column = 0, x = 0; x < width; ++column) {
        int sum = 0;
        for (const int end = std::min(x + n, width); x < end; ++x) sum += source[x];
        sums[column] += sum;
      }
    }
    for (int column = 0; column < result.Width(); ++column) {
      const int columns = std::min((column + 1) * n, width) - column * n;
      result.Row(row)[column] = static_cast<uint8_t>(sums[column] / (columns * (bottom - row * n)));
    }
  }
  return result;
}

GrayImage Subsample(const GrayImage& image, int n) {
  GrayImage result(CeilDiv(image.Width(), n), CeilDiv(image.Height(), n), kUnwritten);
  for (int y = 0; y < result.Height(); ++y) {
    const uint8_t* source = image.Row(y * n);
    uint8_t* target = result.Row(y);
    for (int x = 0; x < result.Width(); ++x) target[x] = source[x * n];
  }
  return result;
}

GrayImage FillGaps(const GrayImage& image) {
  GrayImage result(image.Width(), image.Height(), kUnwritten);
  std::vector<uint8_t> spare(image.Width());
  for (int y = 0; y < image.Height(); ++y) FillRow(image, y, spare.data(), result.Row(y));
  return result;
}

GrayImage FillAndHalve(const GrayImage& image) {
  std::vector<uint8_t> spare(image.Width()), rows[2] = {spare, spare};
  return Halve(image.Size(), [&](int y) {
    FillRow(image, y, spare.data(), rows[y % 2].data());
    return rows[y % 2].data();
  });
}

GrayImage Sharpen(const GrayImage& image) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  for (int y = 0; y < height; ++y) {
    std::copy_n(image.Row(y), width, result.Row(y));
    if (width < 5 || y < 2 || y >= height - 2) continue;
    SharpenRow(image.Row(y - 2), image.Row(y), image.Row(y + 2), result.Row(y) + 2, width - 4);
  }
  return result;
}

KORVO_VECTORIZED GrayImage BoxMean(const GrayImage& image, int radius) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      target[x] = static_cast<uint8_t>(static_cast<int>(sums[x] / areas[x] + 0.5f));
    }
  }
  return result;
}

GrayImage Rotate(const GrayImage& image, Size size, uint8_t fill, bool clockwise, PointF offset,
                 double angle) {
  GrayImage result(size.width, size.height, fill);
  const float c = static_cast<float>(std::cos(angle));
  const float s = static_cast<float>(clockwise ? std::sin(angle) : -std::sin(angle));
  for (int row = 0; row < size.height; ++row) {
    uint8_t* target = result.Row(row);
    for (int column = 0; column < size.width; ++column) {
      const float x = c * column + s * row + 0.5f + offset.x;
      const float y = -s * column + c * row + 0.5f + offset.y;
      if (!(x > -1 && x < image.Width() && y > -1 && y < image.Height())) continue;
      target[column] = image.Row(static_cast<int>(y))[static_cast<int>(x)];
    }
  }
  return result;
}

GrayImage RotateQuarterLeft(const GrayImage& image) {
  GrayImage result(image.Height(), image.Width(), kUnwritten);
  constexpr int kTile = 64;  // so that the columns written stay in the cache
  for (int top = 0; top < image.Height(); top += kTile) {
    const int bottom = std::min(top + kTile, image.Height());
    for (int x = 0; x < image.Width(); ++x) {
      uint8_t* target = result.Row(image.Width() - 1 - x);
      for (int y = top; y < bottom; ++y) target[y] = image.Row(y)[x];
    }
  }
  return result;
}

Rectangle ClampRectToSize(const Rectangle& area, int width, int height) {
  const auto end = [](int start, int length, int limit) {
    return ToInt(std::min<double>(static_cast<double>(start) + length, limit));
  };
  const int x = std::clamp(area.x, 0, width), y = std::clamp(area.y, 0, height);
  return {x, y, end(area.x, area.width, width) - x, end(area.y, area.height, height) - y};
}

Rectangle ClampRect(const GrayImage& image, const Rectangle& area) {
  return ClampRectToSize(area, image.Width(), image.Height());
}

GrayImage Crop(const GrayImage& image, const Rectangle& area) {
  if (area.width < 0 || area.height < 0 || ClampRect(image, area) != area) {
    throw ArgumentException("The area at " + std::to_string(area.x) + ", " +
                            std::to_string(area.y) + " of " + std::to_string(area.width) + " by " +
                            std::to_string(area.height) + " pixels is not inside the image of " +
                            std::to_string(image.Width()) + " by " +
                            std::to_string(image.Height()) + ".");
  }
  GrayImage result(area.width, area.height, kUnwritten);
  for (int y = 0; y < area.height; ++y) {
    std::copy_n(image.Row(area.y + y) + area.x, area.width, result.Row(y));
  }
  return result;
}

KORVO_VECTORIZED GrayImage DarkNeighbourCounts(const GrayImage& image, int limit) {
  const int width = image.Width(), height = image.Height();
  GrayImage result = image;
  std::vector<uint8_t> black(width + 2);  // in three rows, with a column more on each side
  for (int y = 0; y < height; ++y) {
    std::fill(black.begin(), black.end(), uint8_t{0});
    uint8_t* counts = black.data() + 1;
    for (int row = std::max(y - 1, 0); row <= std::min(y + 1, height - 1); ++row) {
      const uint8_t* source = image.Row(row);
      for (int x = 0; x < width; ++x) counts[x] += source[x] == 0;
    }
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      if (counts[x - 1] + counts[x] + counts[x + 1] > limit) target[x] = 0;
    }
  }
  return result;
}

uint8_t CrossMedian(const GrayImage& image, int x, int y) {
  const uint8_t centre = image.At({x, y});
  const auto value = [&](Point p) { return image.Contains(p) ? image.Row(p.y)[p.x] : centre; };
  std::array<uint8_t, 5> cross{centre, value({x - 1, y}), value({x + 1, y}), value({x, y - 1}),
                               value({x, y + 1})};
  std::nth_element(cross.begin(), cross.begin() + 2, cross.end());
  return cross[2];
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
  if (last > 0) changes[last] = changes[last - 1];
  return changes;
}

std::vector<int> ColumnTransitions(const GrayImage& image) {
  std::vector<int> changes(image.Width());
  const int last = image.Width() - 1;
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* row = image.Row(y);
    for (int x = 0; x < last; ++x) changes[x] += std::abs(row[x] - row[x + 1]);
  }
  if (last > 0) changes[last] = changes[last - 1];
  return changes;
}

std::vector<Point> LinePoints(Point a, Point b) {
  CheckLine(a, b);
  std::vector<Point> points;
  WalkLine(a, b, [&](Point p) { points.push_back(p); });
  return points;
}

GrayImage LineProfile(const GrayImage& image, Point a, Point b, uint8_t fill) {
  CheckLine(a, b);
  GrayImage profile(std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) + 1, 1);
  uint8_t* target = profile.Row(0);
  WalkLine(a, b, [&](Point p) { *target++ = image.Contains(p) ? image.Row(p.y)[p.x] : fill; });
  return profile;
}

int BitDistance(int32_t a, int32_t b) { return std::popcount(static_cast<uint32_t>(a ^ b)); }

int BitDistanceBytes(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  CheckLength(b, a.size());
  int distance = 0;
  for (size_t i = 0; i < a.size(); ++i) distance += BitDistance(a[i], b[i]);
  return distance;
}

int HammingDistance(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  return CountDifferent(a, b, static_cast<int>(a.size()));
}

int CountDifferent(std::span<const uint8_t> a, std::span<const uint8_t> b, int count) {
  if (count <= 0) return 0;
  CheckLength(a, count);
  CheckLength(b, count);
  int different = 0;
  for (int i = 0; i < count; ++i) different += a[i] != b[i];
  return different;
}

int EditDistance(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  // One row of the Levenshtein table: distances between the start of `b` and all starts of `a`.
  std::vector<int> row(a.size() + 1);
  for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<int>(i);
  for (const uint8_t value : b) {
    int diagonal = row[0]++;
    for (size_t i = 1; i < row.size(); ++i) {
      const int replaced = diagonal + (a[i - 1] != value);
      diagonal = row[i];
      row[i] = std::min({row[i - 1] + 1, row[i] + 1, replaced});
    }
  }
  return row.back();
}

int MatchCount(std::span<const uint8_t> samples, std::span<const uint8_t> pattern, int penalty) {
  const int length = static_cast<int>(pattern.size());
  const int different = CountDifferent(samples, pattern, length);
  return length - different - penalty * different;
}

}  // namespace korvo::scanner::GrayImageOps
