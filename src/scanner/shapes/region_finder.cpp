#include "scanner/shapes/region_finder.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>

#include "common/numbers.h"
#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 8;  // pixels
// Less change is none, in squared levels of grey; and of the change of a cell at least so much is
// across its bars.
constexpr float kLeastChange = 40, kLeastShare = 0.85f;
// The cosine of twice the angle that the bars of neighbours may differ by.
constexpr float kOneDirection = 0.765f;
// The widest space in a symbol: in cells, and as a part of its height.
constexpr int kWidestSpace = 3;
constexpr double kWidestSpaceOfHeight = 0.15;
constexpr size_t kFewestCells = 4;

// How much the grey changes along both axes, as mean squares, and along both at once.
struct Change {
  float x = 0, y = 0, both = 0;

  float Total() const { return x + y; }
  // Twice the angle of the direction in which it changes most, as a vector. Its length is by how
  // much that direction leads.
  float Cosine() const { return x - y; }
  float Sine() const { return 2 * both; }
  float Lead() const { return std::sqrt(Cosine() * Cosine() + Sine() * Sine()); }
  // What that direction has of all.
  float Share() const { return (1 + Lead() / Total()) / 2; }
  bool HasDirectionOf(const Change& other) const {
    return Cosine() * other.Cosine() + Sine() * other.Sine() >
           kOneDirection * Lead() * other.Lead();
  }
  double Angle() const { return std::atan2(Sine(), Cosine()) / 2; }
  Change& operator+=(const Change& other) {
    x += other.x, y += other.y, both += other.both;
    return *this;
  }
};

// Adds what changes between two rows and the pixels beside each other in them.
KORVO_VECTORIZED void AddRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower,
                              int width, int32_t* __restrict x, int32_t* __restrict y,
                              int32_t* __restrict both) {
  for (int i = 0; i + 1 < width; ++i) {
    const int down = lower[i + 1] - upper[i], up = upper[i + 1] - lower[i];
    const int dx = down + up, dy = down - up;
    x[i] += dx * dx;
    y[i] += dy * dy;
    both[i] += dx * dy;
  }
}

class Search {
 public:
  explicit Search(const GrayImage& image)
      : size_{image.Width() / kCell, image.Height() / kCell},
        cells_(static_cast<size_t>(size_.width) * size_.height),
        isFree_(cells_.size()) {
    Measure(image);
  }

  std::vector<BarPlace> Run() {
    std::vector<BarPlace> places;
    for (int y = 0; y < size_.height; ++y) {
      for (int x = 0; x < size_.width; ++x) {
        if (!isFree_[IndexOf({x, y})]) continue;
        Grow({x, y});
        if (patch_.size() >= kFewestCells) places.push_back(PlaceOfPatch());
      }
    }
    std::ranges::stable_sort(places, std::greater<>(),
                             [](const BarPlace& place) { return place.Length() * place.Width(); });
    return places;
  }

 private:
  size_t IndexOf(Point cell) const { return static_cast<size_t>(cell.y) * size_.width + cell.x; }

  void Measure(const GrayImage& image) {
    const int width = image.Width();
    std::vector<int32_t> x(width), y(width), both(width);
    for (int row = 0; row < size_.height; ++row) {
      for (auto* sums : {&x, &y, &both}) std::ranges::fill(*sums, 0);
      for (int i = row * kCell; i < (row + 1) * kCell; i += 2) {
        AddRows(image.Row(i), image.Row(i + 1), width, x.data(), y.data(), both.data());
      }
      for (int column = 0; column < size_.width; ++column) {
        const auto mean = [&](const std::vector<int32_t>& sums) {
          const auto first = sums.begin() + column * kCell;
          constexpr float kCount = 2 * kCell * kCell;  // two rows and columns make one change
          return static_cast<float>(std::accumulate(first, first + kCell, 0)) / kCount;
        };
        const size_t index = IndexOf({column, row});
        Change& cell = cells_[index] = {mean(x), mean(y), mean(both)};
        isFree_[index] = cell.Total() > kLeastChange && cell.Share() > kLeastShare;
      }
    }
  }

  // Takes all cells that belong to the same bars into the patch.
  void Grow(Point seed) {
    patch_.clear();
    sum_ = {};
    Take(seed);
    GrowBeside(kWidestSpace);
    // Large symbols have wide spaces.
    const int widest = ToInt(kWidestSpaceOfHeight * PlaceOfPatch().Length() / kCell);
    if (widest > kWidestSpace) GrowBeside(widest);
  }

  void GrowBeside(int widestSpace) {
    for (size_t i = 0; i < patch_.size(); ++i) {
      const Point cell = patch_[i];
      for (int k = 0; k < 9; ++k) TakeIfAlike({cell.x + k % 3 - 1, cell.y + k / 3 - 1});
      // Across the bars, as these run here.
      const Change& change = cells_[IndexOf(cell)];
      const double angle = change.Angle(), c = std::cos(angle), s = std::sin(angle);
      for (int way = 2; way <= widestSpace; ++way) {
        const int x = ToInt(std::round(way * c)), y = ToInt(std::round(way * s));
        TakeIfAlike({cell.x + x, cell.y + y});
        TakeIfAlike({cell.x - x, cell.y - y});
      }
    }
  }

  void TakeIfAlike(Point cell) {
    if (cell.x < 0 || cell.y < 0 || cell.x >= size_.width || cell.y >= size_.height) return;
    if (isFree_[IndexOf(cell)] && cells_[IndexOf(cell)].HasDirectionOf(sum_)) Take(cell);
  }

  void Take(Point cell) {
    isFree_[IndexOf(cell)] = false;
    sum_ += cells_[IndexOf(cell)];
    patch_.push_back(cell);
  }

  BarPlace PlaceOfPatch() const {
    std::vector<Point> middles;
    for (const Point cell : patch_) {
      middles.push_back({cell.x * kCell + kCell / 2, cell.y * kCell + kCell / 2});
    }
    const double across = sum_.Angle();
    const double angle = across > 0 ? across - std::numbers::pi / 2 : across + std::numbers::pi / 2;
    BarPlace place{OrientedBox::Fit(middles, angle), sum_.Share()};
    for (double* end : {&place.alongMin, &place.acrossMin}) *end -= kCell / 2;
    for (double* end : {&place.alongMax, &place.acrossMax}) *end += kCell / 2;
    return place;
  }

  Size size_;  // in cells
  std::vector<Change> cells_;
  std::vector<bool> isFree_;  // whether it has bars that belong to no patch yet
  std::vector<Point> patch_;
  Change sum_;  // of the patch
};

}  // namespace

Point BarPlace::Middle() const {
  const double c = std::cos(angle), s = std::sin(angle), across = (acrossMin + acrossMax) / 2;
  const double along = (alongMin + alongMax) / 2 + slant * across;
  return {ToInt(along * c - across * s), ToInt(along * s + across * c)};
}

RegionFinder::RegionFinder(const GrayImage& image) : records_(Search(image).Run()) {}

}  // namespace korvo::scanner
