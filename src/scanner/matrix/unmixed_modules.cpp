#include "scanner/matrix/unmixed_modules.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/pixel_shares.h"

namespace korvo::scanner {
namespace {

// Where the modules of a row of pixels begin and end. So much of the first and the last pixel
// belongs to the symbol. Some programs mix it with the paper around, others take it for the whole
// pixel.
struct Ends {
  float first, last;
  bool areMixed;

  PixelShares SharesOf(int pixels, int modules) const {
    const double from = 1 - first, to = pixels - 1 + last, side = (to - from) / modules;
    std::vector<double> edges(modules + 1);
    for (int i = 0; i <= modules; ++i) edges[i] = from + i * side;
    edges.front() = areMixed ? from : 0;
    edges.back() = areMixed ? to : pixels;
    return PixelShares(edges);
  }
};

std::span<const float> RowOf(const FloatImage& image, int y) {
  return {image.Row(y), static_cast<size_t>(image.Width())};
}

// Where the modules of rows may begin and end. Ink that was mixed with paper tells how much of a
// pixel it covers. Otherwise a symbol begins or ends with a whole pixel, and its other end is
// anywhere in the last one.
std::vector<Ends> GuessEnds(const FloatImage& ink) {
  constexpr int kSteps = 16;  // places in a pixel
  float first = 0, last = 0;
  for (int y = 0; y < ink.Height(); ++y) {
    first = std::max(first, ink.Row(y)[0]);
    last = std::max(last, ink.Row(y)[ink.Width() - 1]);
  }
  std::vector<Ends> guesses = {{first, last, true}};
  for (int step = 1; step <= kSteps; ++step) {
    const float share = static_cast<float>(step) / kSteps;
    guesses.push_back({1, share, false});
    if (step < kSteps) guesses.push_back({share, 1, false});
  }
  return guesses;
}

// How modules lie in the pixels of each row: with the ends that explain most of them.
PixelShares FindShares(const FloatImage& ink, int modules) {
  constexpr int kMostRows = 32;  // tell the ends
  constexpr int kLines = PixelShares::kLines;
  const int height = ink.Height(), every = height / kMostRows + 1;
  std::vector<PixelShares::Lines> rows;
  for (int y = 0; y < height; y += kLines * every) {
    rows.push_back(PixelShares::TakeRows(ink, y, every));
  }
  std::optional<PixelShares> best;
  float leastRest = std::numeric_limits<float>::max();
  for (const Ends& ends : GuessEnds(ink)) {
    PixelShares shares = ends.SharesOf(ink.Width(), modules);
    float rest = 0;
    for (size_t i = 0; i < rows.size() && rest < leastRest; ++i)
      rest += shares.Unexplained(rows[i]);
    if (best && rest >= leastRest) continue;
    leastRest = rest;
    best = std::move(shares);
  }
  return *best;
}

// From 0 for the lightest pixel to 1 for the darkest one.
FloatImage InkIn(const GrayImage& image, const Rectangle& pixels) {
  const GrayImage part = GrayImageOps::Crop(image, pixels);
  const auto [darkest, lightest] = std::ranges::minmax(part.Data());
  const float contrast = static_cast<float>(std::max(lightest - darkest, 1));
  FloatImage ink(part.Width(), part.Height());
  std::ranges::transform(part.Data(), ink.Data().begin(), [&](uint8_t value) {
    return static_cast<float>(lightest - value) / contrast;
  });
  return ink;
}

// Whether hardly any pixel is shared by dark and light modules.
bool AreWhole(const FloatImage& ink) {
  const auto shared =
      std::ranges::count_if(ink.Data(), [](float pixel) { return std::abs(pixel - 0.5f) < 0.25f; });
  return 50 * shared < std::ssize(ink.Data());
}

// The first rows of modules that have some whole pixels each: all where that is one, else where a
// row differs from the last one.
std::vector<int> FindRows(const FloatImage& ink, int modules) {
  std::vector<int> rows = {0};
  for (int y = 1; y < ink.Height(); ++y) {
    const auto differs = [](float a, float b) { return std::abs(a - b) > 0.25f; };
    if (ink.Height() == modules ||
        !std::ranges::equal(RowOf(ink, y), RowOf(ink, y - 1), std::not_fn(differs))) {
      rows.push_back(y);
    }
  }
  return rows;
}

}  // namespace

GrayImage UnmixModules(const GrayImage& image, const Rectangle& pixels, int side) {
  const int64_t count = int64_t{side} * side;
  WorkLimit::Count(10 * count);
  GrayImage modules(side, side);
  const auto fill = [&](auto inkAt) {
    for (int y = 0; y < side; ++y) {
      for (int x = 0; x < side; ++x) {
        modules.Row(y)[x] = static_cast<uint8_t>(255 * (1 - inkAt(x, y)));
      }
    }
  };
  const FloatImage ink = InkIn(image, pixels), turned = ExchangeRowsAndColumns(ink);
  const std::vector<int> rows = FindRows(ink, side), columns = FindRows(turned, side);
  if (std::ssize(rows) == side && std::ssize(columns) == side && AreWhole(ink)) {
    fill([&](int x, int y) { return ink.Row(rows[y])[columns[x]]; });
  } else {
    WorkLimit::Count(140 * count);
    const FloatImage unmixed =
        PixelShares::FindModules(ink, FindShares(ink, side), FindShares(turned, side));
    fill([&](int x, int y) { return std::clamp(unmixed.Row(y)[x], 0.0f, 1.0f); });
  }
  return modules;
}

GrayImage TurnBack(const GrayImage& modules, int quarters) {
  GrayImage turned = modules;
  const int last = modules.Width() - 1;
  for (int i = 0; i < quarters; ++i) {
    const GrayImage before = turned;
    for (int y = 0; y <= last; ++y) {
      for (int x = 0; x <= last; ++x) turned.Row(y)[x] = before.Row(x)[last - y];
    }
  }
  return turned;
}

PointQuad CornersOf(const Rectangle& pixels, int quarters) {
  const float left = static_cast<float>(pixels.x), right = static_cast<float>(pixels.Right());
  const float top = static_cast<float>(pixels.y), bottom = static_cast<float>(pixels.Bottom());
  PointQuad corners = {PointF{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  std::rotate(corners.begin(), corners.begin() + quarters, corners.end());
  return corners;
}

}  // namespace korvo::scanner
