#include "scanner/linear/locating/sharp_places.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <span>

#include "common/numbers.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {
namespace {

constexpr int kColumn = 8;  // pixels across the bars
constexpr int kMargin = 8;  // pixels around a place

// Rows of a column in which the grey stays the same.
struct Stretch {
  int column, first, last;

  int Length() const { return last - first + 1; }
  bool EndsWith(const Stretch& other) const {
    constexpr int kNear = 2;
    return std::abs(first - other.first) <= kNear || std::abs(last - other.last) <= kNear;
  }
  bool IsBeside(const Stretch& other) const {
    constexpr double kLeast = 0.7;  // of the longer one
    const int common = std::min(last, other.last) - std::max(first, other.first) + 1;
    return common >= kLeast * std::max(Length(), other.Length());
  }
};

// Those beside each other that begin or end together.
using Symbol = std::vector<Stretch>;

Rectangle BoxAround(const BarPlace& place) {
  const auto corners = place.Corners();
  const auto [left, right] = std::ranges::minmax(corners, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &Point::y);
  return FromEdges(left.x, top.y, right.x + 1, bottom.y + 1);
}

Rectangle Widen(const Rectangle& box, int x, int y) {
  return {box.x - x, box.y - y, box.width + 2 * x, box.height + 2 * y};
}

// The part of an image, with its rows across the bars. White lies outside.
GrayImage Cut(const GrayImage& image, const Rectangle& box, bool isLying) {
  const int rows = isLying ? box.width : box.height, columns = isLying ? box.height : box.width;
  GrayImage cut((columns + kColumn - 1) / kColumn * kColumn, rows, 255);
  if (!isLying) {
    for (int y = 0; y < rows; ++y) std::copy_n(image.Row(box.y + y) + box.x, columns, cut.Row(y));
    return cut;
  }
  for (int first = 0; first < rows; first += kColumn) {
    const int count = std::min(kColumn, rows - first);
    for (int y = 0; y < columns; ++y) {
      const uint8_t* from = image.Row(box.y + y) + box.x + first;
      for (int x = 0; x < count; ++x) cut.Row(first + x)[y] = from[x];
    }
  }
  return cut;
}

// What columns of a part of an image show in each row.
class Area {
 public:
  Area(const GrayImage& image, const Rectangle& box, bool isLying)
      : box_(box),
        isLying_(isLying),
        pixels_(Cut(image, box, isLying)),
        cells_(pixels_.Height(), pixels_.Width() / kColumn) {
    Measure();
  }

  std::vector<Symbol> Symbols() const {
    constexpr int kShortest = 8;
    constexpr size_t kMost = 200;  // more are a pattern
    constexpr size_t kFewest = 2;
    std::vector<Symbol> symbols;
    for (int column = 0; column < cells_.Height(); ++column) {
      for (const Stretch& stretch : BarsIn(column)) {
        if (stretch.Length() < kShortest) continue;
        const auto symbol = std::ranges::find_if(
            symbols, [&](const Symbol& known) { return GoesOn(known.back(), stretch); });
        if (symbol == symbols.end()) {
          if (symbols.size() == kMost) return {};
          symbols.push_back({stretch});
        } else {
          symbol->push_back(stretch);
        }
      }
    }
    std::erase_if(symbols, [&](const Symbol& symbol) {
      return symbol.size() < kFewest || !EndsInPaper(symbol);
    });
    return symbols;
  }

  // Whether it may go on outside, so many columns of paper being a space in it.
  bool IsCut(const Symbol& symbol, int widest) const {
    const int whole = (isLying_ ? box_.height : box_.width) / kColumn;
    return symbol.front().column <= widest || symbol.back().column >= whole - 1 - widest;
  }

  // Whether a part of the area shows more than these: perhaps a blurred symbol, or a noisy one.
  bool ShowsMore(const Rectangle& part, const std::vector<Symbol>& symbols) const {
    constexpr int kSmallest = 24;  // cells
    constexpr int kBeyond = 4;     // rows, for guards
    const Point first{part.x - box_.x, part.y - box_.y};
    const int firstRow = isLying_ ? first.x : first.y, firstColumn = isLying_ ? first.y : first.x;
    const int endRow = firstRow + (isLying_ ? part.width : part.height);
    const int endColumn = firstColumn + (isLying_ ? part.height : part.width);
    std::vector<Stretch> known;
    for (const Symbol& symbol : symbols) known.push_back(RowsOf(symbol));
    int count = 0;
    for (int column = firstColumn / kColumn; column < endColumn / kColumn; ++column) {
      const uint8_t* cells = cells_.Row(column);
      std::vector<bool> isKnown(cells_.Width());
      for (size_t i = 0; i < symbols.size(); ++i) {
        if (column < symbols[i].front().column || column > symbols[i].back().column) continue;
        const int end = std::min(known[i].last + kBeyond + 1, cells_.Width());
        for (int row = std::max(known[i].first - kBeyond, 0); row < end; ++row) isKnown[row] = true;
      }
      for (int row = firstRow; row < endRow; ++row) {
        count += !isKnown[row] && (cells[row] & ~kChange) != kPaper;
      }
    }
    return count >= kSmallest;
  }

  BarPlace PlaceOf(const Symbol& symbol) const {
    const Stretch rows = RowsOf(symbol);
    // Its outer columns are paper for the most part.
    const uint8_t* line = pixels_.Row((rows.first + rows.last) / 2);
    int first = symbol.front().column * kColumn,
        last = symbol.back().column * kColumn + kColumn - 1;
    while (first < last && IsLight(line[first])) ++first;
    while (last > first && IsLight(line[last])) --last;
    const auto corner = [&](int row, int column) {
      return isLying_ ? Point{box_.x + row, box_.y + column} : Point{box_.x + column, box_.y + row};
    };
    const std::array corners = {corner(rows.first, first), corner(rows.last, last)};
    return {OrientedBox::Fit(corners, isLying_ ? 0 : std::numbers::pi / 2)};
  }

 private:
  enum : uint8_t { kPaper = 0, kBars = 1, kOther = 2, kChange = 4 };

  bool IsLight(int grey) const { return grey >= darkest_ + contrast_ / 2; }

  static __m128i Load(const uint8_t* pixels) {
    return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
  }

  void MeasureContrast() {
    __m128i least = _mm_set1_epi8(-1), most = _mm_setzero_si128();
    const std::span<const uint8_t> pixels = pixels_.Data();
    for (size_t i = 0; i < pixels.size(); i += kColumn) {
      least = _mm_min_epu8(least, Load(&pixels[i]));
      most = _mm_max_epu8(most, Load(&pixels[i]));
    }
    std::array<uint8_t, kColumn> dark, light;
    _mm_storel_epi64(reinterpret_cast<__m128i*>(dark.data()), least);
    _mm_storel_epi64(reinterpret_cast<__m128i*>(light.data()), most);
    darkest_ = std::ranges::min(dark);
    contrast_ = std::ranges::max(light) - darkest_;
  }

  // What each column shows in each row, and whether that changed since the row before the last.
  void Measure() {
    constexpr int kApart = 2;
    MeasureContrast();
    const __m128i allButLast = _mm_set_epi64x(0, 0x00FFFFFFFFFFFFFF);
    const __m128i flat = _mm_set1_epi8(static_cast<char>(contrast_ / 4));
    for (int row = 0; row < cells_.Width(); ++row) {
      const uint8_t* now = pixels_.Row(row);
      const uint8_t* then = pixels_.Row(std::max(row - kApart, 0));
      for (int column = 0; column < cells_.Height(); ++column) {
        const __m128i pixels = Load(now + column * kColumn), before = Load(then + column * kColumn);
        const __m128i left = _mm_and_si128(pixels, allButLast), right = _mm_srli_si128(pixels, 1);
        const int across = _mm_cvtsi128_si32(_mm_sad_epu8(left, right));
        const int change = _mm_cvtsi128_si32(_mm_sad_epu8(pixels, before));
        const __m128i steps = _mm_or_si128(_mm_subs_epu8(left, right), _mm_subs_epu8(right, left));
        const __m128i steep = _mm_cmpeq_epi8(_mm_subs_epu8(steps, flat), _mm_setzero_si128());
        uint8_t cell = IsLight(now[column * kColumn]) ? kPaper : kOther;
        if (across > contrast_ / 3) {
          // Noise and lenses change something everywhere.
          const bool isSharp = 32 * change <= across && _mm_movemask_epi8(steep) != 0xFFFF;
          cell = isSharp ? kBars : kOther;
        }
        if (change > across / 8 + contrast_ / 10) cell |= kChange;
        cells_.Row(column)[row] = cell;
      }
    }
  }

  std::vector<Stretch> BarsIn(int column) const {
    const uint8_t* cells = cells_.Row(column);
    std::vector<Stretch> stretches;
    for (int row = 0; row < cells_.Width(); ++row) {
      const int first = row;
      int bars = 0;
      for (; row < cells_.Width() && (row == first || !(cells[row] & kChange)); ++row) {
        bars += cells[row] == kBars;
      }
      --row;
      if (2 * bars > row - first) stretches.push_back({column, first, row});
    }
    return stretches;
  }

  // Nothing but paper or a wide bar may lie between.
  bool GoesOn(const Stretch& last, const Stretch& next) const {
    if (!last.EndsWith(next) || !last.IsBeside(next)) return false;
    const int middle = (last.first + last.last) / 2, quarter = last.Length() / 4;
    for (int column = last.column + 1; column < next.column; ++column) {
      const uint8_t* cells = cells_.Row(column);
      if (std::any_of(cells + middle - quarter, cells + middle + quarter,
                      [](uint8_t cell) { return (cell & kChange) != 0; })) {
        return false;
      }
    }
    return true;
  }

  // The middle ones of the rows where its bars begin, and where they end.
  static Stretch RowsOf(const Symbol& symbol) {
    const auto middle = [&](int Stretch::*end) {
      std::vector<int> rows;
      for (const Stretch& stretch : symbol) rows.push_back(stretch.*end);
      const auto place = rows.begin() + std::ssize(rows) / 2;
      std::ranges::nth_element(rows, place);
      return *place;
    };
    return {0, middle(&Stretch::first), middle(&Stretch::last)};
  }

  // As nearly all bars do, and together. Wrinkles and rows of stacked symbols end them elsewhere.
  bool EndsInPaper(const Symbol& symbol) const {
    constexpr int kNearest = 3;
    constexpr double kMost = 0.75;
    const auto isPaperNear = [&](const Stretch& stretch, int end, int way) {
      const uint8_t* cells = cells_.Row(stretch.column);
      for (int i = 1; i <= kNearest; ++i) {
        const int row = end + i * way;
        if (row < 0 || row >= cells_.Width() || (cells[row] & ~kChange) == kPaper) return true;
      }
      return false;
    };
    const Stretch rows = RowsOf(symbol);
    const auto count = std::ranges::count_if(symbol, [&](const Stretch& stretch) {
      return stretch.EndsWith(rows) && isPaperNear(stretch, stretch.first, -1) &&
             isPaperNear(stretch, stretch.last, 1);
    });
    return static_cast<double>(count) >= kMost * static_cast<double>(symbol.size());
  }

  const Rectangle box_;
  const bool isLying_;
  const GrayImage pixels_;
  GrayImage cells_;  // one row for each column
  int darkest_ = 0, contrast_ = 0;
};

// Whether a symbol fills the box around a place.
bool Fills(const Rectangle& symbol, const Rectangle& box, bool isLying) {
  constexpr int kFarthest = 12;
  const int along = std::min(kFarthest, (isLying ? box.width : box.height) / 5);
  const int x = isLying ? along : kFarthest, y = isLying ? kFarthest : along;
  return std::abs(symbol.x - box.x) < x && std::abs(symbol.Right() - box.Right()) < x &&
         std::abs(symbol.y - box.y) < y && std::abs(symbol.Bottom() - box.Bottom()) < y;
}

}  // namespace

bool MayBeDrawn(const GrayImage& image) {
  constexpr double kLeast = 0.7;  // by sharp; half of all photographs have less
  constexpr int kLines = 48;      // each way
  const int lastX = image.Width() - 1, lastY = image.Height() - 1;
  if (lastX < 0 || lastY < 0) return false;
  int beside = 0, below = 0;
  for (int i = 0; i < kLines; ++i) {
    const uint8_t* row = image.Row(i * lastY / kLines);
    for (int k = 0; k < kLines; ++k) {
      // Scattered, for a page may be ruled.
      const int x = static_cast<int>((k + (i * 40503u & 0xFFFF) / 65536.0) * lastX / kLines);
      beside += row[x] == row[x + (lastX > 0)];
      below += row[x] == row[x + (lastY > 0 ? image.Width() : 0)];
    }
  }
  return std::max(beside, below) >= kLeast * kLines * kLines;
}

SharpPlaces FindSharpPlaces(const GrayImage& image, const BarPlace& place) {
  // Letters beside the bars may have turned the place.
  constexpr double kMostTurn = 0.05, kUpright = std::numbers::pi / 2;
  constexpr int kMostTimes = 5;
  const bool isLying = Geometry::AngleDifference(place.angle, 0) < kMostTurn;
  if (!isLying && Geometry::AngleDifference(place.angle, kUpright) > kMostTurn) return {};
  const Rectangle all{0, 0, image.Width(), image.Height()};
  const Rectangle whole = Intersection(BoxAround(place), all);
  if (whole.width == 0 || whole.height == 0) return {};
  Rectangle box = Intersection(Widen(whole, kMargin, kMargin), all);
  SharpPlaces places;
  for (int i = 0; i < kMostTimes; ++i) {
    const Area area(image, box, isLying);
    const std::vector<Symbol> symbols = area.Symbols();
    places = {{}, !area.ShowsMore(whole, symbols)};
    for (const Symbol& symbol : symbols) places.symbols.push_back(area.PlaceOf(symbol));
    const Rectangle wider =
        Intersection(Widen(box, isLying ? 0 : box.width / 2, isLying ? box.height / 2 : 0), all);
    // The first time, there is hardly more than the margin around a whole one.
    const auto isCut = [&](const Symbol& symbol) { return area.IsCut(symbol, i == 0 ? 0 : 2); };
    if (wider == box || std::ranges::none_of(symbols, isCut)) {
      const bool isOne = symbols.size() == 1 && Fills(BoxAround(places.symbols[0]), whole, isLying);
      return isOne && !area.ShowsMore(box, symbols) ? SharpPlaces() : places;
    }
    box = wider;
  }
  return places;
}

}  // namespace korvo::scanner
