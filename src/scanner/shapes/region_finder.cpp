#include "scanner/shapes/region_finder.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <numbers>
#include <span>
#include <utility>

#include "common/large_memory.h"
#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/imaging/line_sampler.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 8;  // pixels
// Less change is none, in squared levels of grey; and of the change of a cell at least so much is
// across its bars.
constexpr float kLeastChange = 40, kLeastShare = 0.85f;  // by photographs
// The cosine of twice the angle that the bars of neighbours may differ by.
constexpr float kOneDirection = 0.765f;  // by photographs
// The widest space in a symbol: in cells, and in its mean bars and spaces.
constexpr int kWidestSpace = 3;  // by sharp
constexpr double kWidestSpaceOfBars = 5;
constexpr int kShortestRule = 8;  // in cells

// How much the grey changes, as mean squares.
struct Change {
  float total = 0;
  // Twice the angle of the direction in which it changes most, as a vector. Its length is by how
  // much that direction leads.
  float cosine = 0, sine = 0;

  float SquaredLead() const { return cosine * cosine + sine * sine; }
  // What that direction has of all.
  float Share() const { return (1 + std::sqrt(SquaredLead()) / total) / 2; }
  bool HasDirectionOf(const Change& other) const {
    return cosine * other.cosine + sine * other.sine >
           kOneDirection * std::sqrt(SquaredLead() * other.SquaredLead());
  }
  double Angle() const { return std::atan2(sine, cosine) / 2; }
  // The cosine and sine of that angle.
  PointF Across() const {
    const float half = cosine / (2 * std::sqrt(SquaredLead()));
    return {std::sqrt(std::max(0.5f + half, 0.f)),
            std::copysign(std::sqrt(std::max(0.5f - half, 0.f)), sine)};
  }
  Change& operator+=(const Change& other) {
    total += other.total, cosine += other.cosine, sine += other.sine;
    return *this;
  }
};

// What changes along both diagonals of the pixels in half a cell, squared, and along both at once,
// as sums: the first two numbers of each are those of its left part.
struct HalfCell {
  __m128i down = _mm_setzero_si128(), up = down, both = down;

  HalfCell operator+(const HalfCell& other) const {
    return {_mm_add_epi32(down, other.down), _mm_add_epi32(up, other.up),
            _mm_add_epi32(both, other.both)};
  }
};

// The right part of one and the left part of the next.
HalfCell Join(const HalfCell& left, const HalfCell& right) {
  const auto join = [](__m128i a, __m128i b) {
    return _mm_castpd_si128(_mm_shuffle_pd(_mm_castsi128_pd(a), _mm_castsi128_pd(b), 1));
  };
  return {join(left.down, right.down), join(left.up, right.up), join(left.both, right.both)};
}

// Of a cell, whose halves were added.
Change ChangeOf(const HalfCell& cell) {
  constexpr float kCount = 4 * kCell * kCell;  // two rows and columns make one change
  __m128i diagonals =
      _mm_add_epi32(_mm_unpacklo_epi32(cell.down, cell.up), _mm_unpackhi_epi32(cell.down, cell.up));
  diagonals = _mm_add_epi32(diagonals, _mm_srli_si128(diagonals, 8));
  __m128i both = _mm_add_epi32(cell.both, _mm_srli_si128(cell.both, 8));
  both = _mm_add_epi32(both, _mm_srli_si128(both, 4));
  const int down = _mm_cvtsi128_si32(diagonals);
  const int up = _mm_cvtsi128_si32(_mm_srli_si128(diagonals, 4));
  return {static_cast<float>(down + up) * (2 / kCount),
          static_cast<float>(_mm_cvtsi128_si32(both)) * (4 / kCount),
          static_cast<float>(down - up) * (2 / kCount)};
}

// Eight pixels, 16 bits each.
__m128i Load(const uint8_t* pixels) {
  const __m128i eight = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
  return _mm_unpacklo_epi8(eight, _mm_setzero_si128());
}

// Halves of cells beside each other, from their first pixel on, with the row below and the column
// behind them.
KORVO_VECTORIZED void Measure(const uint8_t* first, int stride, std::span<HalfCell> cells) {
  for (HalfCell& cell : cells) {
    HalfCell sum;
    const uint8_t* pixels = first;
    __m128i left = Load(pixels), right = Load(pixels + 1);
    for (int row = 0; row < kCell / 2; ++row) {
      pixels += stride;
      const __m128i leftBelow = Load(pixels), rightBelow = Load(pixels + 1);
      const __m128i down = _mm_sub_epi16(rightBelow, left), up = _mm_sub_epi16(right, leftBelow);
      sum.down = _mm_add_epi32(sum.down, _mm_madd_epi16(down, down));
      sum.up = _mm_add_epi32(sum.up, _mm_madd_epi16(up, up));
      sum.both = _mm_add_epi32(sum.both, _mm_madd_epi16(down, up));
      left = leftBelow, right = rightBelow;
    }
    cell = sum;
    first += kCell;
  }
}

// The same for one at the end of the image: there is no change behind it.
void MeasureLast(const GrayImage& image, int left, int top, HalfCell& cell) {
  constexpr int kStride = kCell + 1;
  std::array<uint8_t, (kCell / 2 + 1) * kStride> pixels;
  for (int row = 0; row <= kCell / 2; ++row) {
    const uint8_t* source = image.Row(std::min(top + row, image.Height() - 1));
    uint8_t* target = pixels.data() + row * kStride;
    std::copy_n(source + left, kCell, target);
    target[kCell] = source[std::min(left + kCell, image.Width() - 1)];
  }
  Measure(pixels.data(), kStride, {&cell, 1});
}

// Finds the lines of frames and tables among the cells of a patch.
class Rules {
 public:
  Rules(const std::vector<Point>& patch, const BarPlace& place)
      : down_{std::cos(place.angle), std::sin(place.angle)},
        first_{place.alongMin / kCell, place.acrossMin / kCell},
        cells_(ToInt(place.Length() / kCell) + 2, ToInt(place.Width() / kCell) + 2) {
    for (const Point cell : patch) {
      const Point seen = AlongBars(cell);
      cells_.Row(seen.y)[seen.x] = kBars;
    }
    for (int y = 0; y < cells_.Height(); ++y) MarkRules(y);
    if (areAny_) LeaveSymbolsWhole();
  }

  bool AreAny() const { return areAny_; }
  bool Hold(Point cell) const {
    const Point seen = AlongBars(cell);
    return cells_.Row(seen.y)[seen.x] == kRule;
  }

 private:
  enum : uint8_t { kNone, kBars, kRule };

  Point AlongBars(Point cell) const {
    const PointD middle{cell.x + 0.5, cell.y + 0.5};
    return {std::clamp(ToInt(Dot(middle, down_) - first_.x), 0, cells_.Width() - 1),
            std::clamp(ToInt(Dot(middle, Across(down_)) - first_.y), 0, cells_.Height() - 1)};
  }

  uint8_t At(int x, int y) const {
    return y >= 0 && y < cells_.Height() ? cells_.Row(y)[x] : uint8_t{kNone};
  }

  // They go on where nothing is beside them. Bars have others beside them all the way.
  void MarkRules(int y) {
    uint8_t* row = cells_.Row(y);
    for (int x = 0; x < cells_.Width(); ++x) {
      if (row[x] == kNone) continue;
      const int first = x;
      int last = x, count = 0, alone = 0;
      // One may be missing where another line crosses.
      for (; x < cells_.Width() && x - last <= 2; ++x) {
        if (row[x] == kNone) continue;
        last = x;
        ++count;
        alone += !HasBarsBeside(x, y);
      }
      if (count < kShortestRule || alone < 3 || alone <= 0.1 * count) continue;
      areAny_ = true;
      std::replace(row + first, row + last + 1, uint8_t{kBars}, uint8_t{kRule});
    }
  }

  bool HasBarsBeside(int x, int y) const {
    for (int way = 2; way <= 5; ++way) {
      if (At(x, y - way) != kNone || At(x, y + way) != kNone) return true;
    }
    return false;
  }

  // Dust on a scanner makes lines across symbols, too, whose bars stand right beside both sides.
  void LeaveSymbolsWhole() {
    const auto hasBars = [&](int x, int y, int way) {
      while (At(x, y) == kRule) y += way;
      return At(x, y) == kBars;
    };
    std::vector<uint8_t*> within;
    for (int y = 0; y < cells_.Height(); ++y) {
      for (int x = 0; x < cells_.Width(); ++x) {
        if (At(x, y) != kRule || !hasBars(x, y, -1) || !hasBars(x, y, 1)) continue;
        within.push_back(cells_.Row(y) + x);
      }
    }
    for (uint8_t* cell : within) *cell = kBars;
  }

  const PointD down_, first_;
  GrayImage cells_;  // each row runs along the bars
  bool areAny_ = false;
};

class Search {
 public:
  explicit Search(const GrayImage& image)
      : image_(image),
        size_{image.Width() / kCell, image.Height() / kCell},
        states_(size_.width + 3, size_.height + 2) {
    cells_.reserve(static_cast<size_t>(size_.width) * size_.height);
    // One more of each row, which is even.
    std::vector<HalfCell> upper(size_.width + 1), lower(upper), next(upper);
    MeasureHalves(0, upper);
    for (int row = 0; row < size_.height; ++row) {
      MeasureHalves(2 * row + 1, lower);
      MeasureHalves(2 * row + 2, next);
      for (int column = 0; column < size_.width; ++column) {
        const HalfCell whole = upper[column] + lower[column];
        const Change& cell = cells_.emplace_back(ChangeOf(whole));
        const bool hasBars = HasBars(cell);
        StateOf({column, row}) = hasBars ? kFree : kTaken;
        if (hasBars || cell.total <= kLeastChange) continue;
        // Low bars may end in each cell that they touch, but not half a cell farther on.
        const Point place{column, row};
        const Change below = ChangeOf(lower[column] + next[column]);
        const Change beside = ChangeOf(Join(whole, upper[column + 1] + lower[column + 1]));
        if (HasBars(below)) low_.push_back({place, {0, 1}, below});
        if (HasBars(beside)) low_.push_back({place, {1, 0}, beside});
      }
      std::swap(upper, next);
    }
    TakeLowBars();
  }

  std::vector<BarPlace> Run() {
    std::vector<BarPlace> places;
    for (int y = 0; y < size_.height; ++y) {
      for (int x = 0; x < size_.width; ++x) {
        if (!IsFree({x, y})) continue;
        Grow({x, y});
        if (patch_.size() < 4) continue;
        places.push_back(PlaceOfPatch());
        FollowSlant(places.back());
      }
    }
    std::ranges::stable_sort(places, std::greater<>(),
                             [](const BarPlace& place) { return place.Length() * place.Width(); });
    return places;
  }

 private:
  static bool HasBars(const Change& cell) {
    const float least = (2 * kLeastShare - 1) * cell.total;
    return cell.total > kLeastChange && cell.SquaredLead() > least * least;
  }

  void MeasureHalves(int row, std::vector<HalfCell>& cells) const {
    if (row >= 2 * size_.height) return cells.assign(cells.size(), {});
    const int top = row * kCell / 2;
    // Those that have pixels behind and below them.
    const int inside = top + kCell / 2 < image_.Height() ? (image_.Width() - 1) / kCell : 0;
    if (inside > 0) Measure(image_.Row(top), image_.Width(), std::span(cells).first(inside));
    for (int i = inside; i < size_.width; ++i) MeasureLast(image_, i * kCell, top, cells[i]);
  }

  // Where the cells around them have none, but perhaps the line of a frame.
  void TakeLowBars() {
    constexpr float kLine = 0.98f;  // the share where nothing else is
    std::erase_if(low_, [&](const LowBars& bars) {
      const auto hasBars = [&](Point place) {
        if (!IsFree(place)) return false;
        const Change& cell = cells_[IndexOf(place)];
        return cell.Share() < kLine || cell.HasDirectionOf(bars.change);
      };
      return hasBars(bars.cell - bars.way) || hasBars(bars.cell + bars.way);
    });
    for (const LowBars& bars : low_) {
      cells_[IndexOf(bars.cell)] = bars.change;
      StateOf(bars.cell) = kFree;
    }
  }

  // The upright lines of a table run past all labels in it, and would make one patch of them.
  // Returns whether there were any; all other cells are free then, and no patch reaches over these.
  bool LeaveOutRules() {
    const BarPlace place = PlaceOfPatch();
    if (place.Length() < kShortestRule * kCell) return false;
    const Rules rules(patch_, place);
    if (!rules.AreAny()) return false;
    for (const Point cell : patch_) StateOf(cell) = rules.Hold(cell) ? kRule : kFree;
    hasRules_ = true;
    return true;
  }

  size_t IndexOf(Point cell) const { return static_cast<size_t>(cell.y) * size_.width + cell.x; }
  uint8_t& StateOf(Point cell) { return states_.Row(cell.y + 1)[cell.x + 1]; }
  bool IsFree(Point cell) { return StateOf(cell) == kFree; }

  // Or the cell itself.
  bool IsAnyFreeBeside(Point cell) const {
    constexpr uint32_t kThreeFree = 0x010101 * kFree;  // side by side
    uint32_t any = 0;
    for (int y = cell.y; y < cell.y + 3; ++y) {
      uint32_t four;
      std::memcpy(&four, states_.Row(y) + cell.x, sizeof four);
      any |= four;
    }
    return (any & kThreeFree) != 0;
  }

  void Begin(Point seed) {
    patch_.clear();
    sum_ = {};
    Take(seed);
  }

  // Takes all cells that belong to the same bars into the patch.
  void Grow(Point seed) {
    Begin(seed);
    GrowBeside();
    if (patch_.size() == 1) return;
    if (LeaveOutRules()) {
      patch_.clear();
      if (!IsFree(seed)) return;
      Begin(seed);
      GrowBeside();
    }
    DropRules();
    // Some symbols have wider spaces. The more of one is there, the better its bars tell how wide.
    for (int last = kWidestSpace, next; (next = WidestOfBars()) > last; last = next) {
      GrowBeside(patch_.size(), next);
      DropRules();
    }
  }

  // Lines of frames and tables beside the bars are as thin as these, but much longer.
  void DropRules() {
    constexpr double kLonger = 2, kAlike = 0.7;  // by sharp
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
      if (reaches[i].Length() <= longest) continue;
      // A high symbol beside low ones has many bars that are nearly as long.
      const double alike = kAlike * reaches[i].Length();
      size_t first = i, end = i + 1;
      while (first > 0 && reaches[first - 1].Length() > alike) --first;
      while (end < reaches.size() && reaches[end].Length() > alike) ++end;
      const bool isRule = end - first <= 3;
      for (size_t k = i; isRule && k < end; ++k) reaches[k] = {};
      hasRule |= isRule;
      i = end - 1;
    }
    if (!hasRule) return;
    std::erase_if(patch_, [&](Point cell) { return reachAt(cell).Length() == 0; });
    sum_ = {};
    for (const Point cell : patch_) sum_ += cells_[IndexOf(cell)];
  }

  // In cells, by the mean bar or space on a line across the middle. A few tell nothing.
  int WidestOfBars() {
    constexpr int kFewestTurns = 3;
    const BarPlace place = PlaceOfPatch();
    // As wide as what has been looked for.
    if (kWidestSpaceOfBars * place.Width() < (kWidestSpace + 1) * kFewestTurns * kCell) return 0;
    const double middle = (place.alongMin + place.alongMax) / 2;
    std::vector<int32_t> line(ToInt(place.Width()) + 1);
    AddSamples(image_, place.At(middle, place.acrossMin), place.At(middle, place.acrossMax), line);
    const int turns = CountTurns(line);
    if (turns < kFewestTurns) return 0;
    return ToInt(std::ceil(kWidestSpaceOfBars * place.Width() / turns / kCell));
  }

  // So many cells have none left beside them, but perhaps behind a wide space.
  void GrowBeside(size_t known = 0, int widestEven = 0) {
    for (size_t i = 0; i < patch_.size(); ++i) {
      const Point cell = patch_[i];
      // Across the bars, as these run here.
      const PointF across = cells_[IndexOf(cell)].Across();
      if (i >= known) TakeNear(cell, across);
      if (widestEven > 0) GrowOverEven(cell, across, widestEven);
    }
  }

  void TakeNear(Point cell, PointF across) {
    if (IsAnyFreeBeside(cell)) {  // hardly ever
      for (int k = 0; k < 9; ++k) TakeIfAlike({cell.x + k % 3 - 1, cell.y + k / 3 - 1});
    }
    for (int way = 2; way <= kWidestSpace; ++way) {
      const Point aside = Way(across, way);
      for (const Point next : {cell + aside, cell - aside}) {
        if (IsFreeAndAlike(next) && (!hasRules_ || !IsBehindRule(cell, next))) Take(next);
      }
    }
  }

  bool IsBehindRule(Point cell, Point next) {
    const Point way = next - cell;
    const int steps = std::max(std::abs(way.x), std::abs(way.y));
    for (int i = 1; i < steps; ++i) {
      const Point between{cell.x + way.x * i / steps, cell.y + way.y * i / steps};
      if (IsInside(between) && StateOf(between) == kRule) return true;
    }
    return false;
  }

  // So many cells in a direction.
  static Point Way(PointF direction, int way) {
    const float x = way * direction.x, y = way * direction.y;
    return {static_cast<int>(x + std::copysign(0.5f, x)),
            static_cast<int>(y + std::copysign(0.5f, y))};
  }

  // Takes the next cells to both sides where nothing but even grey lies between. Beside a word
  // there are other letters.
  void GrowOverEven(Point cell, PointF across, int widest) {
    for (const int side : {-1, 1}) {
      Point next = cell;
      for (int way = 1; way <= widest && (way == 1 || IsEven(next)); ++way) {
        next = cell + Way(across, side * way);
      }
      TakeIfAlike(next);
    }
  }

  bool IsInside(Point cell) const {
    return cell.x >= 0 && cell.y >= 0 && cell.x < size_.width && cell.y < size_.height;
  }
  bool IsEven(Point cell) const {
    return IsInside(cell) && cells_[IndexOf(cell)].total <= kLeastChange;
  }

  bool IsFreeAndAlike(Point cell) {
    return IsInside(cell) && IsFree(cell) && cells_[IndexOf(cell)].HasDirectionOf(sum_);
  }
  void TakeIfAlike(Point cell) {
    if (IsFreeAndAlike(cell)) Take(cell);
  }

  void Take(Point cell) {
    StateOf(cell) = kTaken;
    sum_ += cells_[IndexOf(cell)];
    patch_.push_back(cell);
  }

  BarPlace PlaceOfPatch() {
    const double across = sum_.Angle();
    const double angle = across > 0 ? across - std::numbers::pi / 2 : across + std::numbers::pi / 2;
    middles_.clear();
    for (const Point cell : patch_) {
      middles_.push_back({cell.x * kCell + kCell / 2, cell.y * kCell + kCell / 2});
    }
    BarPlace place{OrientedBox::Fit(middles_, angle), sum_.Share()};
    for (double* end : {&place.alongMin, &place.acrossMin}) *end -= kCell / 2;
    for (double* end : {&place.alongMax, &place.acrossMax}) *end += kCell / 2;
    return place;
  }

  // Low bars that a camera saw from aside: the box around them holds their neighbours, too.
  void FollowSlant(BarPlace& place) const {
    constexpr double kLeastSlant = 0.05, kLower = 0.7;  // than the box
    const double c = std::cos(place.angle), s = std::sin(place.angle);
    const auto seen = [&](Point p) { return PointD{p.x * c + p.y * s, p.y * c - p.x * s}; };
    PointD mean;
    for (const Point cell : middles_) mean = mean + seen(cell) * (1.0 / std::ssize(middles_));
    double products = 0, squares = 1;
    for (const Point cell : middles_) {
      const PointD off = seen(cell) - mean;
      products += off.x * off.y;
      squares += off.y * off.y;
    }
    const double slant = products / squares;
    if (std::abs(slant) < kLeastSlant) return;
    const auto along = [&](Point cell) { return seen(cell).x - slant * seen(cell).y; };
    const auto [first, last] = std::ranges::minmax(middles_, {}, along);
    const double from = along(first) - kCell / 2, to = along(last) + kCell / 2;
    if (to - from > kLower * place.Length()) return;
    place.slant = slant;
    place.alongMin = from;
    place.alongMax = to;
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
  // Free are those with bars that belong to no patch yet. One more on each side, where there are
  // none.
  enum : uint8_t { kTaken = 0, kFree = 1, kRule = 2 };
  GrayImage states_;
  std::vector<Point> patch_, middles_;
  Change sum_;  // of the patch
  bool hasRules_ = false;
};

}  // namespace

Point BarPlace::Middle() const {
  const double c = std::cos(angle), s = std::sin(angle), across = (acrossMin + acrossMax) / 2;
  const double along = (alongMin + alongMax) / 2 + slant * across;
  return {ToInt(along * c - across * s), ToInt(along * s + across * c)};
}

RegionFinder::RegionFinder(const GrayImage& image) : records_(Search(image).Run()) {}

}  // namespace korvo::scanner
