#include "scanner/matrix/drawn_squares.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/shapes/square_middles.h"

namespace korvo::scanner {
namespace {

// Pixels from one side of the squares to the other, with more around the smaller ones.
constexpr int kMostAside = 12;
using Line = std::array<float, 2 * kMostAside + 1>;

// How often a line turns from darker to lighter or back, up to so many pixels from the middle one.
int CountTurns(const Line& line, int reach) {
  constexpr float kLeastChange = 10;
  int turns = 0;
  float way = 0, extreme = line[kMostAside - reach];
  for (int i = kMostAside - reach; i <= kMostAside + reach; ++i) {
    const float change = line[i] - extreme;
    if (change * way <= 0) {
      if (std::abs(change) < kLeastChange) continue;
      turns += way != 0;
      way = change;
    }
    extreme = line[i];
  }
  return turns;
}

// The middle may lie at any of so many places in its pixel.
constexpr int kMiddles = 16;
using PerMiddle = std::array<float, kMiddles>;

// What a pixel in a row or column through the middle shows of the squares.
struct DrawnPixel {
  int place;
  PerMiddle isTold{};  // 1 where the squares alone tell its darkness
  PerMiddle dark{};    // around a mean of 0, all squares together 1
};

// The correlation of a line with what is drawn, 1 at best.
KORVO_VECTORIZED void Correlate(std::span<const DrawnPixel> drawn, const Line& line,
                                PerMiddle& likeness) {
  constexpr float kLeastVariance = 25;
  PerMiddle count{}, sum{}, squares{}, product{};
  for (const DrawnPixel& pixel : drawn) {
    const float value = line[pixel.place];
    for (int i = 0; i < kMiddles; ++i) {
      count[i] += pixel.isTold[i];
      sum[i] += pixel.isTold[i] * value;
      squares[i] += pixel.isTold[i] * value * value;
      product[i] -= pixel.dark[i] * value;
    }
  }
  for (int i = 0; i < kMiddles; ++i) {
    const float variance = squares[i] - sum[i] * sum[i] / count[i];
    likeness[i] = product[i] / std::sqrt(std::max(variance, kLeastVariance * count[i]));
  }
}

// Adds what a square covers, or takes that away, of the pixels on both diagonals through one that
// begins so far from the square's middle.
KORVO_VECTORIZED void AddSquare(PointF from, float reach, bool isDark, Line& falling,
                                Line& rising) {
  // How much of a pixel is less than `reach` away from the middle.
  const auto share = [reach](float at) {
    return std::max(std::min(at + 1, reach) - std::max(at, -reach), 0.0f);
  };
  const float dark = isDark ? 1 : -1;
  for (int i = 0; i < static_cast<int>(falling.size()); ++i) {
    const float aside = static_cast<float>(i - kMostAside);
    const float inRow = dark * share(from.y + aside);
    falling[i] += inRow * share(from.x + aside);
    rising[i] += inRow * share(from.x - aside);
  }
}

}  // namespace

// The row and the column through a pixel, as far as sides around it are even.
struct DrawnSquares::Cross {
  int reach;
  Line row{}, column{};

  Cross(const GrayImage& image, Point middle) : reach(EvenReach(image, middle, kMostAside - 1)) {
    for (int i = -reach - 1; i <= reach + 1; ++i) {
      row[kMostAside + i] = image.GetPixel(middle.x + i, middle.y);
      column[kMostAside + i] = image.GetPixel(middle.x, middle.y + i);
    }
  }
  // Letters are full of places that look even from all sides.
  bool MayShowSquares() const {
    constexpr int kLeastTurns = 4;
    return CountTurns(row, reach) >= kLeastTurns && CountTurns(column, reach) >= kLeastTurns;
  }
  // A dark middle of several modules fills its pixel: none around it is darker.
  bool HasDarkMiddle() const {
    constexpr float kNoise = 8;
    const auto isDarkest = [&](const Line& line) {
      const float* middle = &line[kMostAside];
      return *middle <= *std::min_element(middle - reach, middle + reach + 1) + kNoise;
    };
    return isDarkest(row) && isDarkest(column);
  }
};

// What rows and columns through the middle show of squares with modules of one size.
class DrawnSquares::Profile {
 public:
  Profile(std::span<const bool> areDark, float module) : module(module) {
    for (int i = -kMostAside; i <= kMostAside; ++i) {
      DrawnPixel pixel{i + kMostAside};
      for (int middle = 0; middle < kMiddles; ++middle) {
        const auto dark = DarkAt(areDark, static_cast<float>(i) - PlaceOf(middle));
        pixel.isTold[middle] = dark.has_value();
        pixel.dark[middle] = dark.value_or(0);
      }
      if (pixel.isTold != PerMiddle{}) pixels_.push_back(pixel);
    }
    for (int middle = 0; middle < kMiddles; ++middle) Normalize(middle);
  }

  // Where in its pixel the middle most likely lies; nothing where that is not likely.
  std::optional<float> FindMiddle(const Line& line) const {
    constexpr float kLeastLikeness = 0.9f;  // by sharp
    PerMiddle likeness;
    Correlate(pixels_, line, likeness);
    const auto best = std::ranges::max_element(likeness);
    if (*best < kLeastLikeness) return std::nullopt;
    return PlaceOf(static_cast<int>(best - likeness.begin()));
  }

  const float module;

 private:
  static float PlaceOf(int middle) { return static_cast<float>(middle) / kMiddles; }

  // Of a pixel that begins so far from the middle, if the squares tell it.
  std::optional<float> DarkAt(std::span<const bool> areDark, float from) const {
    constexpr float kRounding = 0.01f;
    const int last = static_cast<int>(areDark.size()) - 1;
    const float to = from + 1;
    if (std::max(-from, to) > (last + 0.5f) * module + kRounding) return std::nullopt;
    // A square of one module is hardly higher than the line, which then shows others, too.
    const bool isSmall = areDark[0] != areDark[1];
    if (isSmall && std::max(from, -to) < 1.5f * module - kRounding) return std::nullopt;
    float dark = 0;
    for (int i = -last; i <= last; ++i) {
      const float share = std::min(to, (i + 0.5f) * module) - std::max(from, (i - 0.5f) * module);
      if (areDark[std::abs(i)]) dark += std::max(share, 0.0f);
    }
    return dark;
  }

  void Normalize(int middle) {
    float count = 0, sum = 0, squares = 0;
    for (const DrawnPixel& pixel : pixels_) {
      count += pixel.isTold[middle];
      sum += pixel.dark[middle];
    }
    for (DrawnPixel& pixel : pixels_) {
      float& dark = pixel.dark[middle];
      if (pixel.isTold[middle] != 0) dark -= sum / count;
      squares += dark * dark;
    }
    for (DrawnPixel& pixel : pixels_) pixel.dark[middle] /= std::sqrt(squares);
  }

  std::vector<DrawnPixel> pixels_;
};

DrawnSquares::DrawnSquares(std::span<const bool> areDark, float leastModule, float largestModule)
    : areDark_(areDark.begin(), areDark.end()) {
  constexpr float kFirst = 1, kNext = 1.02f;
  for (float module = kFirst; module <= largestModule; module *= kNext) {
    if (module >= leastModule) profiles_.emplace_back(areDark, module);
  }
}

DrawnSquares::~DrawnSquares() = default;

DrawnSquares::Place DrawnSquares::MeasureAt(const GrayImage& image, Point pixel,
                                            const Cross& cross) const {
  constexpr float kLeastAbout = 0.5f, kLeastLikeness = 0.85f;  // by sharp
  // The largest square may end within the next pixel.
  const float mostModule = (cross.reach + 1.5f) / (static_cast<float>(areDark_.size()) - 0.5f);
  Place best{};
  float most = kLeastAbout;
  for (const Profile& profile : profiles_) {
    if (profile.module > mostModule) break;
    WorkLimit::Count(50);
    const auto x = profile.FindMiddle(cross.row);
    const auto y = x ? profile.FindMiddle(cross.column) : std::nullopt;
    if (!y) continue;
    const Place place{Geometry::ToPointF(pixel) + PointF{*x, *y}, profile.module};
    const float likeness = LikenessAt(image, place);
    if (!(likeness > most)) continue;  // nor what is no number
    most = likeness;
    best = place;
  }
  if (best.module == 0) return best;
  // Where a module is hardly larger than a pixel, some squares are nearly all grey, and hundredths
  // decide which ones.
  for (float step = 0.02f; step > 0.002f; step /= 2) {
    for (const Place& change : {Place{{step, 0}, 0}, {{0, step}, 0}, {{0, 0}, step}}) {
      for (const float way : {1.0f, -1.0f}) {
        const Place next{best.centre + change.centre * way, best.module + change.module * way};
        const float likeness = LikenessAt(image, next);
        if (likeness <= most) continue;
        most = likeness;
        best = next;
      }
    }
  }
  return most < kLeastLikeness ? Place{} : best;
}

float DrawnSquares::LikenessAt(const GrayImage& image, const Place& place) const {
  WorkLimit::Count(140);
  const auto [centre, module] = place;
  const size_t last = areDark_.size() - 1;
  const auto reachOf = [&](size_t square) { return (static_cast<float>(square) + 0.5f) * module; };
  const Point middle{ToInt(centre.x), ToInt(centre.y)};
  const PointF from{middle.x - centre.x, middle.y - centre.y};
  // Both ways at 45 degrees, side by side.
  Line falling, rising;
  falling.fill(areDark_[last]);
  rising = falling;
  for (size_t i = 0; i < last; ++i) {
    if (areDark_[i] != areDark_[i + 1]) AddSquare(from, reachOf(i), areDark_[i], falling, rising);
  }
  const int reach = ToInt(reachOf(last) - 0.5f);
  float count = 0, sum = 0, squares = 0, drawn = 0, drawnSquares = 0, products = 0;
  const auto add = [&](float dark, float pixel) {
    ++count;
    sum += pixel, squares += pixel * pixel;
    drawn += dark, drawnSquares += dark * dark;
    products += pixel * dark;
  };
  for (int i = -reach; i <= reach; ++i) {
    add(falling[kMostAside + i], 255 - image.GetPixel(middle.x + i, middle.y + i));
    add(rising[kMostAside + i], 255 - image.GetPixel(middle.x - i, middle.y + i));
  }
  const float variance = squares - sum * sum / count,
              ofDrawn = drawnSquares - drawn * drawn / count;
  return (products - sum * drawn / count) / std::sqrt(variance * ofDrawn);
}

void DrawnSquares::FindAll(const ImageView& view,
                           const std::function<bool(const Place&)>& see) const {
  const GrayImage& image = view.Image();
  // What may look like them in each megapixel, and around each of them: some pictures are full of
  // other squares.
  constexpr int kMostVain = 500, kMostForEach = 20;
  const bool isMiddleLarge = areDark_[0] && areDark_[1];
  int left = kMostVain * ToInt(1 + image.Data().size() / 1'000'000);
  for (const Point pixel : view.SquareMiddles()) {
    const Cross cross(image, pixel);
    if (!cross.MayShowSquares() || (isMiddleLarge && !cross.HasDarkMiddle())) continue;
    const Place place = MeasureAt(image, pixel, cross);
    if (place.module == 0) {
      if (--left <= 0) return;
      continue;
    }
    left += kMostForEach;
    if (!see(place)) return;
  }
}

}  // namespace korvo::scanner
