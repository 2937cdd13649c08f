#include "scanner/shapes/region_finder.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <tuple>

#include "common/large_memory.h"
#include "common/numbers.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 8, kBlock = kCell / 2;  // pixels
// Less change is none, in squared levels of grey; and of the change of a cell at least so much is
// across its bars.
constexpr float kLeastChange = 40, kLeastShare = 0.85f;
// The cosine of twice the angle that the bars of neighbours may differ by.
constexpr float kOneDirection = 0.765f;
// The widest space in a symbol: in cells, as a part of its height, and in its mean bars and spaces.
constexpr int kWidestSpace = 3;
constexpr double kWidestSpaceOfHeight = 0.15, kWidestSpaceOfBars = 5;
constexpr size_t kFewestCells = 4;
constexpr double kLongestBar = 20;  // in widths of what seems to be one

// How much the grey changes along both axes, as mean squares, and along both at once.
struct Change {
  float x = 0, y = 0, both = 0;

  float Total() const { return x + y; }
  // Twice the angle of the direction in which it changes most, as a vector. Its length is by how
  // much that direction leads.
  float Cosine() const { return x - y; }
  float Sine() const { return 2 * both; }
  float SquaredLead() const { return Cosine() * Cosine() + Sine() * Sine(); }
  float Lead() const { return std::sqrt(SquaredLead()); }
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

// Of two blocks beside each other, with the row and the column behind them. This is their first
// pixel.
std::pair<Change, Change> Measure(const uint8_t* pixels, int stride) {
  __m128i x = _mm_setzero_si128(), y = x, both = x;
  __m128i left = Load(pixels), right = Load(pixels + 1);
  for (int row = 0; row < kBlock; ++row) {
    pixels += stride;
    const __m128i leftBelow = Load(pixels), rightBelow = Load(pixels + 1);
    const __m128i down = _mm_sub_epi16(rightBelow, left), up = _mm_sub_epi16(right, leftBelow);
    const __m128i dx = _mm_add_epi16(down, up), dy = _mm_sub_epi16(down, up);
    x = _mm_add_epi32(x, _mm_madd_epi16(dx, dx));
    y = _mm_add_epi32(y, _mm_madd_epi16(dy, dy));
    both = _mm_add_epi32(both, _mm_madd_epi16(dx, dy));
    left = leftBelow, right = rightBelow;
  }
  const auto part = [](__m128i sums) {
    constexpr float kCount = 4 * kCell * kCell;  // two rows and columns make one change
    return static_cast<float>(_mm_cvtsi128_si32(sums)) / kCount;
  };
  const auto sums = [](__m128i four) {
    return _mm_add_epi32(four, _mm_shuffle_epi32(four, _MM_SHUFFLE(2, 3, 0, 1)));
  };
  x = sums(x), y = sums(y), both = sums(both);
  const Change first{part(x), part(y), part(both)};
  x = _mm_srli_si128(x, 8), y = _mm_srli_si128(y, 8), both = _mm_srli_si128(both, 8);
  return {first, {part(x), part(y), part(both)}};
}

// The same at the end of the image: there is no change behind it.
std::pair<Change, Change> MeasureLast(const GrayImage& image, int left, int top) {
  std::array<uint8_t, (kBlock + 1) * (kCell + 1)> blocks;
  for (int row = 0; row <= kBlock; ++row) {
    const uint8_t* pixels = image.Row(std::min(top + row, image.Height() - 1));
    uint8_t* target = blocks.data() + row * (kCell + 1);
    std::copy_n(pixels + left, kCell, target);
    target[kCell] = pixels[std::min(left + kCell, image.Width() - 1)];
  }
  return Measure(blocks.data(), kCell + 1);
}

class Search {
 public:
  explicit Search(const GrayImage& image)
      : image_(image),
        size_{image.Width() / kCell, image.Height() / kCell},
        isFree_(size_.width + 2, size_.height + 2) {
    cells_.reserve(static_cast<size_t>(size_.width) * size_.height);
    Blocks upper = MeasureBlocks(0), lower = MeasureBlocks(1);
    for (int row = 0; row < size_.height; ++row) {
      Blocks next = MeasureBlocks(2 * row + 2);
      for (int column = 0; column < size_.width; ++column) {
        const size_t i = 2 * column;
        const Change cell = Sum(&upper[i], &lower[i]);
        cells_.push_back(cell);
        if (IsFree({column, row}) = HasBars(cell); HasBars(cell)) continue;
        // Low bars may end in each cell that they touch, but not half a cell farther on.
        if (cell.Total() <= kLeastChange) continue;
        const Point place{column, row};
        const Change below = Sum(&lower[i], &next[i]), beside = Sum(&upper[i + 1], &lower[i + 1]);
        if (HasBars(below)) low_.push_back({place, {0, 1}, below});
        if (HasBars(beside)) low_.push_back({place, {1, 0}, beside});
      }
      upper = std::move(next);
      lower = MeasureBlocks(2 * row + 3);
    }
    TakeLowBars();
    LeaveOutRules();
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
  static bool HasBars(const Change& cell) {
    const float total = cell.Total(), least = (2 * kLeastShare - 1) * total;
    return total > kLeastChange && cell.SquaredLead() > least * least;
  }

  using Blocks = std::vector<Change>;

  // Of a row of blocks, two for each cell and one more that is even.
  Blocks MeasureBlocks(int row) const {
    Blocks blocks(2 * size_.width + 1);
    if (row >= 2 * size_.height) return blocks;
    const int top = row * kBlock;
    for (int column = 0; column < size_.width; ++column) {
      const int left = column * kCell;
      const bool isLast = left + kCell == image_.Width() || top + kBlock == image_.Height();
      std::tie(blocks[2 * column], blocks[2 * column + 1]) =
          isLast ? MeasureLast(image_, left, top) : Measure(image_.Row(top) + left, image_.Width());
    }
    return blocks;
  }

  // Of the cell whose first blocks these are.
  static Change Sum(const Change* upper, const Change* lower) {
    Change cell = upper[0];
    for (const Change& block : {upper[1], lower[0], lower[1]}) cell += block;
    return cell;
  }

  // Where the cells around them have none.
  void TakeLowBars() {
    std::erase_if(low_, [&](const LowBars& bars) {
      return IsFree(bars.cell - bars.way) || IsFree(bars.cell + bars.way);
    });
    for (const LowBars& bars : low_) {
      cells_[IndexOf(bars.cell)] = bars.change;
      IsFree(bars.cell) = true;
    }
  }

  // The upright lines of a table run past all labels in it, and would make one patch of them.
  void LeaveOutRules() {
    std::vector<Point> others;
    for (int y = 0; y < size_.height; ++y) {
      for (int x = 0; x < size_.width; ++x) {
        if (!IsFree({x, y})) continue;
        Begin({x, y});
        GrowBeside(1);
        if (!IsRule()) others.insert(others.end(), patch_.begin(), patch_.end());
      }
    }
    for (const Point cell : others) IsFree(cell) = true;
  }

  // Bars of large symbols may be as long and thin as that, but have others beside them all the way.
  bool IsRule() const {
    constexpr int kBeside = 5;  // in cells
    constexpr double kThin = 8, kNearlyAll = 0.9;
    if (patch_.size() < kThin) return false;
    const BarPlace place = PlaceOfPatch();
    if (place.Length() < kThin * place.Width()) return false;
    const PointD across{-std::sin(place.angle), std::cos(place.angle)};
    const auto hasBarsBeside = [&](Point cell) {
      for (int way = -kBeside; way <= kBeside; ++way) {
        const Point next{cell.x + ToInt(std::round(way * across.x)),
                         cell.y + ToInt(std::round(way * across.y))};
        if (std::abs(way) <= place.Width() / kCell || !IsInside(next)) continue;
        const Change& change = cells_[IndexOf(next)];
        if (HasBars(change) && change.HasDirectionOf(sum_)) return true;
      }
      return false;
    };
    return std::ranges::count_if(patch_, hasBarsBeside) < kNearlyAll * patch_.size();
  }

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

  void Begin(Point seed) {
    patch_.clear();
    sum_ = {};
    Take(seed);
  }

  // Takes all cells that belong to the same bars into the patch.
  void Grow(Point seed) {
    Begin(seed);
    GrowBeside(kWidestSpace);
    DropRules();
    // Large symbols have wide spaces. A long rule is no bar of one.
    const BarPlace place = PlaceOfPatch();
    const bool isRule = place.Length() > kLongestBar * place.Width();
    const int ofHeight = isRule ? 0 : ToInt(kWidestSpaceOfHeight * place.Length() / kCell);
    const int widest = std::max(ofHeight, kWidestSpace);
    if (widest > kWidestSpace) GrowBeside(widest);
    // Low ones may, too. The more of one is there, the better its bars tell how wide.
    for (int last = widest, next; (next = WidestOfBars()) > last; last = next) {
      GrowBeside(widest, next);
      DropRules();
    }
  }

  // Lines of frames and tables beside the bars are as thin as these, but much longer.
  void DropRules() {
    constexpr int kThickest = 3;  // in cells
    constexpr double kLonger = 2;
    const BarPlace place = PlaceOfPatch();
    const double c = std::cos(place.angle), s = std::sin(place.angle);
    // How far the patch reaches at each place across.
    struct Reach {
      double first = 1e9, last = -1e9;
      double Length() const { return std::max(last - first, 0.0); }
    };
    std::vector<Reach> reaches(ToInt(place.Width() / kCell) + 1);
    const auto reachAt = [&](Point cell) -> Reach& {
      const double across = (cell.y + 0.5) * c - (cell.x + 0.5) * s;
      return reaches.at(std::clamp(ToInt(across - place.acrossMin / kCell), 0,
                                   static_cast<int>(reaches.size()) - 1));
    };
    for (const Point cell : patch_) {
      Reach& reach = reachAt(cell);
      const double along = cell.x * c + cell.y * s;
      reach = {std::min(reach.first, along), std::max(reach.last, along + 1)};
    }
    std::vector<double> lengths;
    for (const Reach& reach : reaches) {
      if (reach.Length() > 0) lengths.push_back(reach.Length());
    }
    const auto median = lengths.begin() + lengths.size() / 2;
    std::ranges::nth_element(lengths, median);
    const double longest = kLonger * *median;
    bool hasRule = false;
    for (size_t i = 0; i < reaches.size(); ++i) {
      const size_t first = i;
      while (i < reaches.size() && reaches[i].Length() > longest) ++i;
      const bool isRule = i > first && i - first <= kThickest;
      for (size_t k = first; isRule && k < i; ++k) reaches[k] = {};
      hasRule |= isRule;
    }
    if (!hasRule) return;
    std::erase_if(patch_, [&](Point cell) { return reachAt(cell).Length() == 0; });
    sum_ = {};
    for (const Point cell : patch_) sum_ += cells_[IndexOf(cell)];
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
  // Half a cell this way from a cell that has none.
  struct LowBars {
    Point cell, way;
    Change change;
  };
  std::vector<LowBars> low_;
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
