#include "scanner/imaging/block_threshold.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "common/large_memory.h"
#include "common/vectorized.h"

namespace korvo::scanner::GrayFilters {
namespace {

constexpr int kBlock = BlockContrast::kBlock;

using Range = BlockContrast::Range;

KORVO_VECTORIZED void ColumnRange(const uint8_t* __restrict row, uint8_t* __restrict low,
                                  uint8_t* __restrict high, int width) {
  for (int x = 0; x < width; ++x) {
    low[x] = std::min(low[x], row[x]);
    high[x] = std::max(high[x], row[x]);
  }
}

struct Least {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::min(a, b); }
};
struct Greatest {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::max(a, b); }
};

// The better of each two neighbours, and again until one value is left of each block.
template <typename Better>
void Gather(const uint8_t* __restrict values, uint8_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) result[i] = Better()(values[2 * i], values[2 * i + 1]);
}

KORVO_VECTORIZED void GatherRange(uint8_t* low, uint8_t* high, uint8_t* spare, int blocks) {
  const auto gather = [&]<typename Better>(uint8_t* values, Better) {
    Gather<Better>(values, spare, 4 * blocks);
    Gather<Better>(spare, values, 2 * blocks);
    Gather<Better>(values, spare, blocks);
    std::copy_n(spare, blocks, values);
  };
  gather(low, Least());
  gather(high, Greatest());
}

// How far two pixels of each column lie from the middle between the darkest and the lightest one of
// their block.
KORVO_VECTORIZED void Distances(const uint8_t* __restrict a, const uint8_t* __restrict b,
                                const uint8_t* __restrict middles, uint16_t* __restrict result,
                                int width) {
  for (int x = 0; x < width; ++x) {
    const uint8_t middle = middles[x];
    const uint8_t first = std::max(a[x], middle) - std::min(a[x], middle);
    const uint8_t second = std::max(b[x], middle) - std::min(b[x], middle);
    result[x] = static_cast<uint16_t>(first + second);
  }
}

KORVO_VECTORIZED void AddPairs(const uint16_t* __restrict values, uint16_t* __restrict result,
                               int count) {
  for (int i = 0; i < count; ++i) result[i] = values[2 * i] + values[2 * i + 1];
}

KORVO_VECTORIZED void CompareDistances(const uint16_t* __restrict distances,
                                       const uint8_t* __restrict low,
                                       const uint8_t* __restrict high, int16_t* __restrict result,
                                       int count) {
  for (int i = 0; i < count; ++i) {
    const int16_t contrast = high[i] - low[i];
    result[i] = static_cast<int16_t>(2 * distances[i] - 7 * contrast);
  }
}

// What Windows::clearness says, of two rows of pixels through `count` blocks. In noise pixels lie a
// third of the way from the middle to the darkest or the lightest one, in print two thirds and
// more: seven sixteenths are between.
void MeasureClearness(const uint8_t* upper, const uint8_t* lower, const uint8_t* low,
                      const uint8_t* high, int16_t* result, int count) {
  std::vector<uint8_t> middles(count * kBlock);
  for (int i = 0; i < count; ++i) {
    std::fill_n(&middles[i * kBlock], kBlock, static_cast<uint8_t>((low[i] + high[i]) / 2));
  }
  std::vector<uint16_t> distances(count * kBlock), sums(count * kBlock / 2);
  Distances(upper, lower, middles.data(), distances.data(), count * kBlock);
  AddPairs(distances.data(), sums.data(), 4 * count);
  AddPairs(sums.data(), distances.data(), 2 * count);
  AddPairs(distances.data(), sums.data(), count);
  CompareDistances(sums.data(), low, high, result, count);
}

// What is known of the window around each block: one pixel for it.
struct Windows {
  Range range;
  // Less than 0 where most pixels lie near the middle between the darkest and the lightest one of
  // their block, as in noise, and not near one of those, as in print.
  ShortImage clearness;
};

Windows MeasureBlocks(const GrayImage& image) {
  Windows blocks{BlockContrast::BlocksOf(image), {}};
  const Range& range = blocks.range;
  blocks.clearness = ShortImage(range.darkest.Width(), range.darkest.Height());
  // Those at the edges that are cut tell nothing.
  for (int row = 0; row < image.Height() / kBlock; ++row) {
    const int y = row * kBlock;
    MeasureClearness(image.Row(y + 1), image.Row(y + 5), range.darkest.Row(row),
                     range.lightest.Row(row), blocks.clearness.Row(row), image.Width() / kBlock);
  }
  return blocks;
}

template <typename Better>
void Combine(const uint8_t* __restrict a, const uint8_t* __restrict b, const uint8_t* __restrict c,
             uint8_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) result[i] = Better()(a[i], Better()(b[i], c[i]));
}

// Each value becomes the better of itself and those `reach` away, left, right, above and below.
// Beyond the edges all is like there, however far.
template <typename Better>
GrayImage Spread(const GrayImage& image, int reach) {
  const int width = image.Width(), height = image.Height(), aside = std::min(reach, width - 1);
  GrayImage across(width, height, kUnwritten), result(width, height, kUnwritten);
  std::vector<uint8_t> row(width + 2 * aside);
  for (int y = 0; y < height; ++y) {
    const uint8_t* source = image.Row(y);
    std::fill_n(row.data(), aside, source[0]);
    std::copy_n(source, width, row.data() + aside);
    std::fill_n(row.data() + aside + width, aside, source[width - 1]);
    Combine<Better>(row.data(), row.data() + aside, row.data() + 2 * aside, across.Row(y), width);
  }
  for (int y = 0; y < height; ++y) {
    Combine<Better>(across.Row(std::max(y - reach, 0)), across.Row(y),
                    across.Row(std::min(y + reach, height - 1)), result.Row(y), width);
  }
  return result;
}

// Blocks are open (255, others 0) until a window around them has contrast, and take the range of
// each up to there. Gives whether any stay open.
KORVO_VECTORIZED bool TakeRange(const uint8_t* __restrict darkest,
                                const uint8_t* __restrict lightest,
                                const int16_t* __restrict clearness,
                                const uint8_t* __restrict darkestAround,
                                const uint8_t* __restrict lightestAround, uint8_t* __restrict open,
                                uint8_t* __restrict darkestTaken, uint8_t* __restrict lightestTaken,
                                size_t count) {
  uint8_t anyOpen = 0;
  for (size_t i = 0; i < count; ++i) {
    const uint8_t isOpen = open[i], dark = darkest[i], light = lightest[i];
    darkestTaken[i] = (dark & isOpen) | (darkestTaken[i] & ~isOpen);
    lightestTaken[i] = (light & isOpen) | (lightestTaken[i] & ~isOpen);
    // The dark and light pixels of a window are different things: it is not plain paper, and not
    // the slope of an edge whose ends the window around it sees.
    const uint16_t contrast = light - dark, around = lightestAround[i] - darkestAround[i];
    const uint16_t least = std::max<uint16_t>(16, light / 5);
    // Nor is it paper with noise, which is seldom as dark as ink.
    const bool isPrint = (clearness[i] >= 0) | (uint16_t(4 * contrast) > uint16_t(3 * light));
    const bool hasContrast =
        (contrast > least) & (uint16_t(10 * contrast) > uint16_t(3 * around)) & isPrint;
    open[i] = hasContrast ? 0 : isOpen;
    anyOpen |= open[i];
  }
  return anyOpen != 0;
}

// Whether some values differ from those of the next blocks by more than a quarter of the contrast.
KORVO_VECTORIZED bool AnyDiffer(const uint8_t* values, const uint8_t* darkest,
                                const uint8_t* lightest, ptrdiff_t next, int count) {
  uint8_t any = 0;
  for (int i = 0; i < count; ++i) {
    const uint8_t contrast = lightest[i] - darkest[i];
    const uint8_t nextContrast = lightest[i + next] - darkest[i + next];
    const uint8_t a = values[i], b = values[i + next];
    const uint8_t difference = std::max(a, b) - std::min(a, b);
    any |= difference > std::max(contrast, nextContrast) / 4 ? 255 : 0;
  }
  return any != 0;
}

KORVO_VECTORIZED void Mix(const int16_t* __restrict a, const int16_t* __restrict b,
                          const int16_t* __restrict c, int16_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) {
    const int16_t sum = a[i] + 2 * b[i] + c[i] + 2;  // four times 4096 at most
    result[i] = sum >> 2;
  }
}

// Each value becomes the mean of itself and those `reach` away, as in Spread().
ShortImage Smooth(const ShortImage& image, int reach) {
  const int width = image.Width(), height = image.Height(), aside = std::min(reach, width - 1);
  ShortImage result(width, height, kUnwritten);
  std::vector<int16_t> row(width + 2 * aside);
  for (int y = 0; y < height; ++y) {
    Mix(image.Row(std::max(y - reach, 0)), image.Row(y), image.Row(std::min(y + reach, height - 1)),
        row.data() + aside, width);
    std::fill_n(row.begin(), aside, row[aside]);
    std::fill_n(row.begin() + aside + width, aside, row[aside + width - 1]);
    Mix(row.data(), row.data() + aside, row.data() + 2 * aside, result.Row(y), width);
  }
  return result;
}

Windows Widen(const Windows& windows, int reach) {
  const auto& [range, clearness] = windows;
  return {{Spread<Least>(range.darkest, reach), Spread<Greatest>(range.lightest, reach)},
          Smooth(clearness, reach)};
}

// A threshold lies between those of the four nearest middles of blocks: 8 + 8 steps from one to the
// next, so that pixels, in the middle of their own places, are 1, 3, ... 15 steps on the way.
constexpr int kWhole = 2 * kBlock;

// Places between the darkest and the lightest pixels, 0 to 1 on the way.
KORVO_VECTORIZED void FindLevel(const uint8_t* __restrict darkest,
                                const uint8_t* __restrict lightest, float level,
                                uint8_t* __restrict result, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    const int dark = darkest[i], light = lightest[i];
    result[i] = static_cast<uint8_t>(static_cast<int>(dark + level * (light - dark)));
  }
}

// One row of thresholds, 16 times as large, for each pixel from the first middle on.
KORVO_VECTORIZED void Stretch(const uint8_t* __restrict thresholds, uint16_t* __restrict result,
                              int blocks) {
  for (int block = 0; block < blocks; ++block) {
    const uint16_t from = thresholds[block], to = thresholds[block + 1];
    for (int i = 0; i < kBlock; ++i) {
      const uint16_t ahead = static_cast<uint16_t>(2 * i + 1);
      result[block * kBlock + i] = static_cast<uint16_t>(from * (kWhole - ahead) + to * ahead);
    }
  }
}

// The first row between two rows of middles, and the way from there to the next one. Values are 256
// times as large as grey, which 16 bits hold.
KORVO_VECTORIZED void Begin(const uint16_t* __restrict above, const uint16_t* __restrict below,
                            uint16_t* __restrict thresholds, uint16_t* __restrict steps,
                            int count) {
  for (int i = 0; i < count; ++i) {
    thresholds[i] = static_cast<uint16_t>((kWhole - 1) * above[i] + below[i]);
    steps[i] = static_cast<uint16_t>(2 * (below[i] - above[i]));
  }
}

// Dark (0) and light (255). Thresholds move on to the next row.
KORVO_VECTORIZED void CompareRow(const uint8_t* __restrict row, uint16_t* __restrict thresholds,
                                 const uint16_t* __restrict steps, uint8_t* __restrict result,
                                 int width) {
  for (int x = 0; x < width; ++x) {
    const uint8_t threshold = thresholds[x] >> 8;
    result[x] = row[x] > threshold ? 255 : 0;
    thresholds[x] = static_cast<uint16_t>(thresholds[x] + steps[x]);
  }
}

// Of the greys between two thresholds, which stand out from 0 and 255; by postal_sheets.
constexpr int kDarkest = 64, kLightest = 180;

// What to multiply with, as a part of 65536, to get there from the first threshold on.
KORVO_VECTORIZED void FindScales(const uint16_t* __restrict darks,
                                 const uint16_t* __restrict lights, uint16_t* __restrict scales,
                                 int width) {
  for (int x = 0; x < width; ++x) {
    const auto range = static_cast<float>(std::max(lights[x] - darks[x], 256));
    scales[x] = static_cast<uint16_t>(static_cast<int>((kLightest - kDarkest) * 65536.f / range));
  }
}

// Dark (0) below one threshold, light (255) above the other, and grey between.
KORVO_VECTORIZED void StretchRow(const uint8_t* __restrict row, uint16_t* __restrict darks,
                                 const uint16_t* __restrict darkSteps, uint16_t* __restrict lights,
                                 const uint16_t* __restrict lightSteps,
                                 const uint16_t* __restrict scales, uint8_t* __restrict result,
                                 int width) {
  for (int x = 0; x < width; ++x) {
    const auto value = static_cast<uint16_t>(row[x] << 8), dark = darks[x], light = lights[x];
    const auto above = static_cast<uint16_t>(value - dark);
    const auto part = static_cast<uint16_t>(static_cast<uint32_t>(above) * scales[x] >> 16);
    const auto grey = static_cast<uint16_t>(std::min(kDarkest + part, kLightest));
    const auto unlessDark = static_cast<uint16_t>(value > dark ? grey : 0);
    result[x] = static_cast<uint8_t>(value > light ? 255 : unlessDark);
    darks[x] = static_cast<uint16_t>(dark + darkSteps[x]);
    lights[x] = static_cast<uint16_t>(light + lightSteps[x]);
  }
}

// One more on each side, so that every pixel lies between four middles.
GrayImage Surround(const GrayImage& thresholds) {
  const int width = thresholds.Width(), height = thresholds.Height();
  GrayImage result(width + 2, height + 2);
  for (int y = 0; y < height + 2; ++y) {
    const uint8_t* row = thresholds.Row(std::clamp(y - 1, 0, height - 1));
    uint8_t* target = result.Row(y);
    std::copy_n(row, width, target + 1);
    target[0] = row[0];
    target[width + 1] = row[width - 1];
  }
  return result;
}

}  // namespace

BlockContrast::BlockContrast(const GrayImage& image) : image_(image) {
  if (image.IsEmpty()) return;
  Windows blocks = MeasureBlocks(image), windows = Widen(blocks, 1);
  blocks_ = std::move(blocks.range);
  range_ = windows.range;
  const int longer = std::max(range_.darkest.Width(), range_.darkest.Height());
  const size_t count = range_.darkest.Data().size();
  LargeVector<uint8_t> open(count, 255);
  // Windows of 3, 5, 9, 17, ... blocks.
  for (int reach = 1, anyOpen = true; anyOpen; reach *= 2) {
    Windows around = Widen(windows, reach);
    anyOpen = TakeRange(windows.range.darkest.Row(0), windows.range.lightest.Row(0),
                        windows.clearness.Row(0), around.range.darkest.Row(0),
                        around.range.lightest.Row(0), open.data(), range_.darkest.Row(0),
                        range_.lightest.Row(0), count) &&
              reach < longer;
    windows = std::move(around);
  }
}

BlockContrast::Range BlockContrast::BlocksOf(const GrayImage& image) {
  const int columns = (image.Width() + kBlock - 1) / kBlock;
  const int rows = (image.Height() + kBlock - 1) / kBlock;
  Range range{{columns, rows, kUnwritten}, {columns, rows, kUnwritten}};
  std::vector<uint8_t> low(columns * kBlock), high(columns * kBlock), spare(columns * kBlock);
  for (int row = 0; row < rows; ++row) {
    std::ranges::fill(low, 255);
    std::ranges::fill(high, 0);
    for (int y = row * kBlock; y < std::min((row + 1) * kBlock, image.Height()); ++y) {
      ColumnRange(image.Row(y), low.data(), high.data(), image.Width());
    }
    GatherRange(low.data(), high.data(), spare.data(), columns);
    std::copy_n(low.data(), columns, range.darkest.Row(row));
    std::copy_n(high.data(), columns, range.lightest.Row(row));
  }
  return range;
}

bool BlockContrast::IsEven() const { return IsPaperEven() && AreEven(range_.darkest); }

bool BlockContrast::IsPaperEven() const { return AreEven(range_.lightest); }

bool BlockContrast::AreEven(const GrayImage& values) const {
  const int width = values.Width(), height = values.Height();
  for (int y = 0; y < height; ++y) {
    const auto differ = [&](ptrdiff_t next, int count) {
      return AnyDiffer(values.Row(y), range_.darkest.Row(y), range_.lightest.Row(y), next, count);
    };
    if (differ(1, width - 1) || (y + 1 < height && differ(width, width))) return false;
  }
  return true;
}

// Thresholds between the darkest and the lightest pixels nearby, for each row of an image from the
// top.
class BlockContrast::RowThreshold {
 public:
  RowThreshold(const Range& range, float level)
      : middles_(range.darkest.Width(), range.darkest.Height()) {
    FindLevel(range.darkest.Row(0), range.lightest.Row(0), level, middles_.Row(0),
              middles_.Data().size());
    middles_ = Surround(middles_);
    blocks_ = middles_.Width() - 1;
    above_.resize(blocks_ * kBlock);
    below_ = thresholds_ = steps_ = above_;
    Stretch(middles_.Row(0), below_.data(), blocks_);
    NextBlocks(0);
    for (size_t i = 0; i < steps_.size(); ++i) {
      thresholds_[i] = static_cast<uint16_t>(thresholds_[i] + kAside * steps_[i]);
    }
  }

  // Those of the next row, 256 times as large as grey, and the steps from there to the one below.
  std::pair<uint16_t*, const uint16_t*> Next() {
    if (y_ % kBlock == 0) NextBlocks(y_ / kBlock);
    ++y_;
    return {thresholds_.data() + kAside, steps_.data() + kAside};
  }

 private:
  // The first middle lies half a block left of the image, and as far above it.
  static constexpr int kAside = kBlock / 2;

  void NextBlocks(int row) {
    std::swap(above_, below_);
    Stretch(middles_.Row(row + 1), below_.data(), blocks_);
    Begin(above_.data(), below_.data(), thresholds_.data(), steps_.data(), blocks_ * kBlock);
  }

  GrayImage middles_;
  int blocks_, y_ = kAside;  // below the first middles
  std::vector<uint16_t> above_, below_, thresholds_, steps_;
};

GrayImage BlockContrast::Threshold(float level) const {
  GrayImage result(image_.Width(), image_.Height(), kUnwritten);
  if (result.IsEmpty()) return result;
  RowThreshold thresholds(range_, level);
  for (int y = 0; y < image_.Height(); ++y) {
    const auto [row, steps] = thresholds.Next();
    CompareRow(image_.Row(y), row, steps, result.Row(y), image_.Width());
  }
  return result;
}

GrayImage BlockContrast::Stretched(float black, float white) const {
  GrayImage result(image_.Width(), image_.Height(), kUnwritten);
  if (result.IsEmpty()) return result;
  RowThreshold darks(range_, black), lights(range_, white);
  std::vector<uint16_t> scales(image_.Width());
  for (int y = 0; y < image_.Height(); ++y) {
    const auto [dark, darkSteps] = darks.Next();
    const auto [light, lightSteps] = lights.Next();
    // They change little from row to row.
    if (y % kBlock == 0) FindScales(dark, light, scales.data(), image_.Width());
    StretchRow(image_.Row(y), dark, darkSteps, light, lightSteps, scales.data(), result.Row(y),
               image_.Width());
  }
  return result;
}

}  // namespace korvo::scanner::GrayFilters
