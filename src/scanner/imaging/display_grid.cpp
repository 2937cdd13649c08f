#include "scanner/imaging/display_grid.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

#include "common/vectorized.h"
#include "scanner/imaging/lightest_lines.h"

namespace korvo::scanner {
namespace {

// Guarded by `versus 150 crossed`.
constexpr int kLongestPeriod = 60, kFewestPeriods = 4;
constexpr int kReach = 12;  // pixels, within which there is paper between the lines
// What is as dark as the darkest pixel, but for that, is ink; one of so many lines may be.
constexpr int kInk = 25, kFewOfInk = 10;
// How much lines differ from their mean, at least; and as parts of that, how much repeated ones
// differ from each other at most, and those between them at least.
constexpr double kLeastSpread = 3, kMostOff = 0.3, kLeastChange = 0.8;

// Whether a page is dark but for what stands on it: there is no paper that a grid could shade, and
// rows of light symbols would be taken for one.
bool IsMostlyInk(const GrayImage& image, int darkest) {
  constexpr int kMostInk = 60;  // of a hundred pixels
  const auto ink =
      std::ranges::count_if(image.Data(), [&](uint8_t pixel) { return pixel < darkest + kInk; });
  return 100 * ink > kMostInk * std::ssize(image.Data());
}

// The lightest pixel near each line.
std::vector<uint8_t> PaperAround(std::span<const uint8_t> lightest) {
  const int count = static_cast<int>(lightest.size());
  std::vector<uint8_t> paper(count);
  for (int i = 0; i < count; ++i) {
    const int first = std::max(i - kReach, 0), end = std::min(i + kReach + 1, count);
    paper[i] = std::ranges::max(lightest.subspan(first, end - first));
  }
  return paper;
}

// Whether the same lines come again and again, from one end to the other. Those of symbols don't.
bool AreRepeated(std::span<const uint8_t> lightest) {
  const int count = static_cast<int>(lightest.size());
  std::vector<int> shades(count);
  std::ranges::transform(PaperAround(lightest), lightest, shades.begin(), std::minus<int>());
  const double mean = std::accumulate(shades.begin(), shades.end(), 0.0) / count;
  double spread = 0;
  for (const int shade : shades) spread += std::abs(shade - mean) / count;
  if (spread < kLeastSpread) return false;
  // What has not changed before it comes again is but a shadow.
  bool hasChanged = false;
  const int longest = std::min(count / kFewestPeriods, kLongestPeriod);
  for (int period = 1; period <= longest; ++period) {
    int sum = 0;
    for (int i = period; i < count; ++i) sum += std::abs(shades[i] - shades[i - period]);
    const double off = sum / (spread * (count - period));
    if (hasChanged && off <= kMostOff) return true;
    hasChanged |= off >= kLeastChange;
  }
  return false;
}

// How many times lighter the paper around each line of a grid is than that on it. Nothing where
// many are ink: bars may reach from one end of the image to the other, too.
std::vector<float> GainsOf(std::span<const uint8_t> lightest, int darkest) {
  const auto isInk = [&](uint8_t shade) { return shade < darkest + kInk; };
  const size_t count = lightest.size();
  if (kFewOfInk * std::ranges::count_if(lightest, isInk) > std::ssize(lightest)) return {};
  const std::vector<uint8_t> paper = PaperAround(lightest);
  std::vector<float> gains(count, 1.0F);
  for (size_t i = 0; i < count; ++i) {
    if (!isInk(lightest[i])) gains[i] = static_cast<float>(paper[i]) / lightest[i];
  }
  return gains;
}

KORVO_VECTORIZED void Lighten(GrayImage& image, std::span<const float> rows,
                              std::span<const float> columns) {
  const float* __restrict across = columns.data();
  for (int y = 0; y < image.Height(); ++y) {
    uint8_t* __restrict row = image.Row(y);
    for (int x = 0; x < image.Width(); ++x) {
      row[x] = static_cast<uint8_t>(std::min(255.0F, row[x] * (rows[y] * across[x])));
    }
  }
}

}  // namespace

std::optional<GrayImage> WithoutDisplayGrid(const GrayImage& image) {
  const LightestLines lightest = FindLightest(image);
  const bool areRows = AreRepeated(lightest.rows), areColumns = AreRepeated(lightest.columns);
  if (!areRows && !areColumns) return std::nullopt;
  const int darkest = std::ranges::min(image.Data());
  if (IsMostlyInk(image, darkest)) return std::nullopt;
  std::vector<float> rows, columns;
  if (areRows) rows = GainsOf(lightest.rows, darkest);
  if (areColumns) columns = GainsOf(lightest.columns, darkest);
  if (rows.empty() && columns.empty()) return std::nullopt;
  rows.resize(image.Height(), 1.0F);
  columns.resize(image.Width(), 1.0F);
  GrayImage clean = image;
  Lighten(clean, rows, columns);
  return clean;
}

}  // namespace korvo::scanner
