/*
 * Scales, smooths, sharpens and cuts grey images, leaving the input as it is and returning a new
 * image. The row functions at the top run plain loops over pointers whose target must not overlap
 * the sources; the functions on whole images pick the rows and take care of the edges. Halve()
 * takes its rows from a callback, so BlockMean() can hand it stored rows and FillAndHalve() rows
 * that FillRow() makes on demand. Results made with kUnwritten are then written in full.
 */
#include "scanner/imaging/gray_image_ops.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>
#include <string>

#include "common/errors.h"
#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::GrayImageOps {
namespace {

// Three parts of a row and one of its neighbour.
KORVO_VECTORIZED void LeanTo(const uint8_t* __restrict row, const uint8_t* __restrict neighbour,
                             uint16_t* __restrict result, int width) {
  // At most 3 * 255 + 255 = 1020, four times a grey value, which needs the 16 bits.
  for (int x = 0; x < width; ++x) result[x] = static_cast<uint16_t>(3 * row[x] + neighbour[x]);
}

// The same along a row. `row` has one value more on each side.
KORVO_VECTORIZED void EnlargeRow(const uint16_t* __restrict row, uint8_t* __restrict result,
                                 int width) {
  for (int x = 0; x < width; ++x) {
    // With the weights of LeanTo() the four pixels count 9, 3, 3 and 1 sixteenths; the 8 rounds. A
    // pixel of 100 beside one of 200, in equal rows, gives (1200 + 8 + 800) >> 4 = 125 on that
    // side.
    const uint16_t middle = static_cast<uint16_t>(3 * row[x + 1] + 8);
    result[2 * x] = static_cast<uint8_t>((middle + row[x]) >> 4);
    result[2 * x + 1] = static_cast<uint8_t>((middle + row[x + 2]) >> 4);
  }
}

KORVO_VECTORIZED void HalveRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower,
                                uint8_t* __restrict result, int count) {
  for (int x = 0; x < count; ++x) {
    const int sum = upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1];
    // Rounds down, as BlockMean() does for other sizes: 10, 10, 10 and 13 give 43 / 4 = 10.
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
    // The last row of an odd height is paired with itself, which leaves the mean as it is. The
    // upper row is asked for first and still read after the lower one has been made.
    const uint8_t* lower = 2 * y + 1 < height ? row(2 * y + 1) : upper;
    HalveRows(upper, lower, result.Row(y), width / 2);
    // The last column of an odd width has no partner to its right, so only the two pixels above
    // each other count.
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
  // A pixel of 200 between 50 and 80 becomes 80, while one of 30 there stays 30: nothing gets
  // lighter.
  for (int x = 0; x < count; ++x) result[x] = std::min(row[x], std::max(before[x], after[x]));
}

// One row of what FillGaps() makes. `spare` has room for another.
void FillRow(const GrayImage& image, int y, uint8_t* spare, uint8_t* result) {
  const int width = image.Width();
  std::copy_n(image.Row(y), width, result);
  // Rows at the top and bottom lack a neighbour and stay the copy made above.
  if (width < 3 || y == 0 || y >= image.Height() - 1) return;
  FillBetween(image.Row(y - 1), image.Row(y), image.Row(y + 1), spare, width);
  // Works on what the first pass made, so a speck has to pass both directions. The first and last
  // pixel keep their copied values.
  FillBetween(spare, spare + 1, spare + 2, result + 1, width - 2);
}

KORVO_VECTORIZED void SharpenRow(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                 const uint8_t* __restrict below, uint8_t* __restrict result,
                                 int count) {
  for (int x = 0; x < count; ++x) {
    const uint16_t around = above[x + 2] + below[x + 2] + row[x] + row[x + 4];
    // The same as the pixel plus twice its distance from the mean of the four: 100 among four of
    // 120 gives 300 - 240 = 60. Values run from -510 to 765, hence the signed type and the limits
    // below.
    const int16_t value = static_cast<int16_t>(3 * row[x + 2] - (around >> 1));
    result[x] = static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(value, 0), 255));
  }
}

// The sums of three rows; any of them may be the same.
KORVO_VECTORIZED void AddRows(const uint8_t* __restrict a, const uint8_t* __restrict b,
                              const uint8_t* __restrict c, uint16_t* __restrict sums, int width) {
  for (int x = 0; x < width; ++x) sums[x] = static_cast<uint16_t>(a[x] + b[x] + c[x]);
}

// The mean of each three neighbours of which `sums` has three pixels each.
KORVO_VECTORIZED void MeanOfNine(const uint16_t* __restrict sums, uint8_t* __restrict result,
                                 int count) {
  constexpr uint16_t kNinth = 7282;  // of 65536, exact for all sums of nine pixels
  for (int x = 0; x < count; ++x) {
    // The 4 rounds to the nearest: a sum of 13 gives 1, one of 14 gives 2. The product below needs
    // 32 bits.
    const uint16_t sum = static_cast<uint16_t>(sums[x] + sums[x + 1] + sums[x + 2] + 4);
    result[x] = static_cast<uint8_t>(static_cast<uint32_t>(sum) * kNinth >> 16);
  }
}

// BoxMean() for a radius of 1, which takes a tenth of the time.
void SmoothByNine(const GrayImage& image, GrayImage& result) {
  const int width = image.Width(), height = image.Height();
  // A row of zeros stands in for the one missing above or below; `rows` leaves it out of the area.
  const std::vector<uint8_t> none(width);
  std::vector<uint16_t> sums(width);
  for (int y = 0; y < height; ++y) {
    const bool hasAbove = y > 0, hasBelow = y + 1 < height;
    const int rows = 1 + hasAbove + hasBelow;
    AddRows(hasAbove ? image.Row(y - 1) : none.data(), image.Row(y),
            hasBelow ? image.Row(y + 1) : none.data(), sums.data(), width);
    uint8_t* target = result.Row(y);
    const auto smooth = [&](int x) {
      // The window is cut off at the sides, so a corner of a larger image has an area of 4.
      const int first = std::max(x - 1, 0), last = std::min(x + 2, width);
      const int area = rows * (last - first);
      const int sum = std::accumulate(&sums[first], &sums[last - 1] + 1, 0);
      // Rounds halves up: a sum of 10 over 4 pixels gives (20 + 4) / 8 = 3.
      target[x] = static_cast<uint8_t>((2 * sum + area) / (2 * area));
    };
    // MeanOfNine() divides by nine, so it may only get pixels with a full window.
    if (rows < 3 || width < 3) {
      for (int x = 0; x < width; ++x) smooth(x);
      continue;
    }
    smooth(0);
    MeanOfNine(sums.data(), target + 1, width - 2);
    smooth(width - 1);
  }
}

}  // namespace

GrayImage Enlarge(const GrayImage& image) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(2 * width, 2 * height, kUnwritten);
  // Without rows the upper limit of the clamp below would be -1, less than its lower one.
  if (image.IsEmpty()) return result;
  std::vector<uint16_t> mixed(width + 2);
  for (int y = 0; y < result.Height(); ++y) {
    // Upper halves lean to the row above, lower ones to the row below: y = 5 takes row 2 and
    // neighbour 3. At the edges a row is its own neighbour.
    const int row = y / 2, neighbour = std::clamp(y % 2 == 0 ? row - 1 : row + 1, 0, height - 1);
    LeanTo(image.Row(row), image.Row(neighbour), mixed.data() + 1, width);
    // Repeats the outermost values, so that EnlargeRow() finds a neighbour on both sides.
    mixed.front() = mixed[1];
    mixed.back() = mixed[width];
    EnlargeRow(mixed.data(), result.Row(y), width);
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

// Needs b above 0. 7 / 2 gives 4; a negative a is already rounded up by the division, so -7 / 2
// stays -3.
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
      // The inner loop moves x on by one block, so x isn't reset between columns.
      for (int column = 0, x = 0; x < width; ++column) {
        int sum = 0;
        for (const int end = std::min(x + n, width); x < end; ++x) sum += source[x];
        sums[column] += sum;
      }
    }
    for (int column = 0; column < result.Width(); ++column) {
      // Blocks at the right edge may be narrower: a width of 10 with n = 4 leaves 10 - 8 = 2
      // columns for the last.
      const int columns = std::min((column + 1) * n, width) - column * n;
      result.Row(row)[column] = static_cast<uint8_t>(sums[column] / (columns * (bottom - row * n)));
    }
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
    // Halve() asks for an even row and then the odd one below it, so two buffers in turn keep the
    // upper row intact while the lower is made.
    FillRow(image, y, spare.data(), rows[y % 2].data());
    return rows[y % 2].data();
  });
}

GrayImage Sharpen(const GrayImage& image) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  for (int y = 0; y < height; ++y) {
    std::copy_n(image.Row(y), width, result.Row(y));
    // Two pixels along each edge lack a neighbour at that distance and stay copies.
    if (width < 5 || y < 2 || y >= height - 2) continue;
    SharpenRow(image.Row(y - 2), image.Row(y), image.Row(y + 2), result.Row(y) + 2, width - 4);
  }
  return result;
}

GrayImage BoxMean(const GrayImage& image, int radius) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  if (radius == 1) {
    SmoothByNine(image, result);
    return result;
  }
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    // Has to come before the sums are read, for the first row as well.
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      target[x] = static_cast<uint8_t>(static_cast<int>(sums[x] / areas[x] + 0.5f));
    }
  }
  return result;
}

Rectangle ClampRectToSize(const Rectangle& area, int width, int height) {
  const auto end = [](int start, int length, int limit) {
    // Added as double, since start + length may exceed an int. Only the upper limit applies: from
    // -5 with a length of 3 the end is -2, and the width comes out negative.
    return ToInt(std::min<double>(static_cast<double>(start) + length, limit));
  };
  const int x = std::clamp(area.x, 0, width), y = std::clamp(area.y, 0, height);
  return {x, y, end(area.x, area.width, width) - x, end(area.y, area.height, height) - y};
}

Rectangle ClampRect(const GrayImage& image, const Rectangle& area) {
  return ClampRectToSize(area, image.Width(), image.Height());
}

GrayImage Crop(const GrayImage& image, const Rectangle& area) {
  // Negative sizes need their own check, because ClampRect() can give them back unchanged. Empty
  // areas within the image pass.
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
  // Counts are taken from `image`, so pixels blackened here don't make others black in turn.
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
      // The extra columns stay 0, so places outside count as not black. With a limit of 4 it takes
      // five black pixels.
      if (counts[x - 1] + counts[x] + counts[x + 1] > limit) target[x] = 0;
    }
  }
  return result;
}

// 5 and 6 differ in two bits, 0 and -1 in all 32.
int BitDistance(int32_t a, int32_t b) { return std::popcount(static_cast<uint32_t>(a ^ b)); }

}  // namespace korvo::scanner::GrayImageOps
