#include "scanner/shapes/region_finder.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>

#include "common/large_memory.h"
#include "common/numbers.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 8;  // pixels
// Less change is none, in squared levels of grey; and of the change of a cell at least so much is
// across its bars.
constexpr float kLeastChange = 40, kLeastShare = 0.85f;
// The cosine of twice the angle that the bars of neighbours may differ by.
constexpr float kOneDirection = 0.765f;
// The widest space in a symbol: in cells, as a part of its height, and in its mean bars and spaces.
constexpr int kWidestSpace = 3;
constexpr double kWidestSpaceOfHeight = 0.15, kWidestSpaceOfBars = 5;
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
  // The cosine and sine of that angle.
  PointD Across() const {
    const double c = Cosine(), s = Sine(), cosine = c / std::sqrt(c * c + s * s);
    return {std::sqrt((1 + cosine) / 2), std::copysign(std::sqrt((1 - cosine) / 2), s)};
  }
  Change& operator+=(const Change& other) {
    x += other.x, y += other.y, both += other.both;
    return *this;
  }
};

// Eight pixels, 16 bits each.
__m128i Load(const uint8_t* pixels) {
  const __m128i eight = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
  return _mm_unpacklo_epi8(eight, _mm_setzero_si128());
}

float MeanOf(__m128i sums) {
  sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(1, 0, 3, 2)));
  sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(2, 3, 0, 1)));
  constexpr float kCount = 2 * kCell * kCell;  // two rows and columns make one change
  return static_cast<float>(_mm_cvtsi128_si32(sums)) / kCount;
}

// Of a cell and the column behind it, whose first pixel this is.
Change Measure(const uint8_t* pixels, int stride) {
  __m128i x = _mm_setzero_si128(), y = x, both = x;
  for (int row = 0; row < kCell; row += 2, pixels += 2 * stride) {
    const uint8_t* below = pixels + stride;
    const __m128i down = _mm_sub_epi16(Load(below + 1), Load(pixels));
    const __m128i up = _mm_sub_epi16(Load(pixels + 1), Load(below));
    const __m128i dx = _mm_add_epi16(down, up), dy = _mm_sub_epi16(down, up);
    x = _mm_add_epi32(x, _mm_madd_epi16(dx, dx));
    y = _mm_add_epi32(y, _mm_madd_epi16(dy, dy));
    both = _mm_add_epi32(both, _mm_madd_epi16(dx, dy));
  }
  return {MeanOf(x), MeanOf(y), MeanOf(both)};
}

// The same at the end of the rows: there is no change behind it.
Change MeasureLast(const uint8_t* pixels, int stride) {
  std::array<uint8_t, kCell*(kCell + 1)> cell;
  for (int row = 0; row < kCell; ++row) {
    uint8_t* target = cell.data() + row * (kCell + 1);
    std::copy_n(pixels + row * stride, kCell, target);
    target[kCell] = pixels[(row ^ 1) * stride + kCell - 1];  // crosswise, both changes are 0
  }
  return Measure(cell.data(), kCell + 1);
}

class Search {
 public:
  explicit Search(const GrayImage& image)
      : image_(image),
        size_{image.Width() / kCell, image.Height() / kCell},
        isFree_(size_.width + 2, size_.height + 2) {
    cells_.reserve(static_cast<size_t>(size_.width) * size_.height);
    for (int row = 0; row < size_.height; ++row) {
      for (int column = 0; column < size_.width; ++column) {
        const uint8_t* pixels = image.Row(row * kCell) + column * kCell;
        const bool isLast = (column + 1) * kCell == image.Width();
        const Change cell = (isLast ? MeasureLast : Measure)(pixels, image.Width());
        cells_.push_back(cell);
        IsFree({column, row}) = cell.Total() > kLeastChange && cell.Share() > kLeastShare;
      }
    }
  }

  std::vector<BarPlace> Run() {
    std::vector<BarPlace> places;
    for (int y = 0; y < size_.height; ++y) {
      for (int x = 0; x < size_.width; ++x) {
        if (!IsFree({x, y})) continue;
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
  uint8_t& IsFree(Point cell) { return isFree_.Row(cell.y + 1)[cell.x + 1]; }

  bool IsAnyFreeBeside(Point cell) const {
    uint8_t any = 0;
    for (int y = cell.y; y < cell.y + 3; ++y) {
      const uint8_t* row = isFree_.Row(y) + cell.x;
      any |= row[0] | row[1] | row[2];
    }
    return any != 0;
  }

  // Takes all cells that belong to the same bars into the patch.
  void Grow(Point seed) {
    patch_.clear();
    sum_ = {};
    Take(seed);
    GrowBeside(kWidestSpace);
    // Large symbols have wide spaces.
    const int ofHeight = ToInt(kWidestSpaceOfHeight * PlaceOfPatch().Length() / kCell);
    const int widest = std::max(ofHeight, kWidestSpace);
    if (widest > kWidestSpace) GrowBeside(widest);
    // Low ones may, too. The more of one is there, the better its bars tell how wide.
    for (int last = widest, next; (next = WidestOfBars()) > last; last = next) {
      GrowBeside(widest, next);
    }
  }

  // In cells, by the mean bar or space on a line across the middle. A few tell nothing.
  int WidestOfBars() const {
    constexpr int kFewestTurns = 3;
    const BarPlace place = PlaceOfPatch();
    const double middle = (place.alongMin + place.alongMax) / 2;
    std::vector<int32_t> line(ToInt(place.Width()) + 1);
    AddSamples(image_, place.At(middle, place.acrossMin), place.At(middle, place.acrossMax), line);
    const int turns = CountTurns(line);
    return turns < kFewestTurns ? 0 : ToInt(kWidestSpaceOfBars * place.Width() / turns / kCell);
  }

  void GrowBeside(int widestSpace, int widestEven = 0) {
    for (size_t i = 0; i < patch_.size(); ++i) {
      const Point cell = patch_[i];
      if (IsAnyFreeBeside(cell)) {  // hardly ever
        for (int k = 0; k < 9; ++k) TakeIfAlike({cell.x + k % 3 - 1, cell.y + k / 3 - 1});
      }
      // Across the bars, as these run here.
      const PointD across = cells_[IndexOf(cell)].Across();
      for (int way = 2; way <= widestSpace; ++way) {
        const int x = static_cast<int>(way * across.x + 0.5);
        const int y = static_cast<int>(way * across.y + std::copysign(0.5, across.y));
        TakeIfAlike({cell.x + x, cell.y + y});
        TakeIfAlike({cell.x - x, cell.y - y});
      }
      if (widestEven > 0) GrowOverEven(cell, across, widestEven);
    }
  }

  // Takes the next cells to both sides where nothing but even grey lies between. Beside a word
  // there are other letters.
  void GrowOverEven(Point cell, PointD across, int widest) {
    for (const int side : {-1, 1}) {
      Point next = cell;
      for (int way = 1; way <= widest && (way == 1 || IsEven(next)); ++way) {
        const PointD aside = across * (side * way);
        next = {cell.x + ToInt(std::round(aside.x)), cell.y + ToInt(std::round(aside.y))};
      }
      TakeIfAlike(next);
    }
  }

  bool IsInside(Point cell) const {
    return cell.x >= 0 && cell.y >= 0 && cell.x < size_.width && cell.y < size_.height;
  }
  bool IsEven(Point cell) const {
    return IsInside(cell) && cells_[IndexOf(cell)].Total() <= kLeastChange;
  }

  void TakeIfAlike(Point cell) {
    if (IsInside(cell) && IsFree(cell) && cells_[IndexOf(cell)].HasDirectionOf(sum_)) Take(cell);
  }

  void Take(Point cell) {
    IsFree(cell) = false;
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

  const GrayImage& image_;
  Size size_;  // in cells
  LargeVector<Change> cells_;
  // Whether it has bars that belong to no patch yet. One more on each side, where there are none.
  GrayImage isFree_;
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
