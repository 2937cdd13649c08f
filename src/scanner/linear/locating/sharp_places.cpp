/*
 * Searches the surroundings of a bar place for symbols with crisp bars. FindSharpPlaces() cuts a
 * box out of the image with its rows across the bars, and an Area turns it into cells, one for
 * eight pixels of a row, that tell paper, bars and other things apart and mark changes from row to
 * row. Cells without a change down a column form stretches, and stretches beside each other form
 * symbols. While a symbol comes near the border, the box is widened and measured anew, a few times
 * at most, so cell columns and rows count from the latest box.
 */
#include "scanner/linear/locating/sharp_places.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <span>

#include "common/numbers.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/geometry.h"

namespace korvo::scanner {
namespace {

constexpr int kColumn = 8;         // pixels across the bars
constexpr int kColumnsAtOnce = 8;  // are measured
// 64 pixels, which CellsOf() takes in four loads of 16. Cut() makes its rows a multiple of this.
constexpr int kBlock = kColumn * kColumnsAtOnce;
constexpr int kMargin = 8;  // pixels around a place

// Rows of a column in which the grey stays the same.
struct Stretch {
  int column, first, last;

  int Length() const { return last - first + 1; }
  // One common end is enough, so that a bar that is longer at the other end, as guard bars are,
  // still belongs to its neighbours.
  bool EndsWith(const Stretch& other) const {
    constexpr int kNear = 2;  // rows
    return std::abs(first - other.first) <= kNear || std::abs(last - other.last) <= kNear;
  }
  // Rows 10 to 49 and 10 to 64 have 40 in common, more than 0.7 * 55 = 38.5, and are beside each
  // other. Against 10 to 69 it would take 42. Stretches without a common row give zero or less and
  // fail, so two of one column never join.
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

constexpr int kSquare = 8;

// So many pixels of so many rows, as columns.
void TransposeSquare(const uint8_t* from, int fromStride, uint8_t* to, int toStride) {
  const auto load = [&](int row) {
    return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(from + row * fromStride));
  };
  const auto pair = [&](int row) { return _mm_unpacklo_epi8(load(row), load(row + 1)); };
  // Each step interleaves units twice as large: single pixels of two rows, then pairs of four
  // rows, then fours of all eight. So `a` starts with the first pixels of rows 0 and 1, upperLeft
  // with those of rows 0 to 3, and the first half of what store(0) gets is the whole first column.
  const __m128i a = pair(0), b = pair(2), c = pair(4), d = pair(6);
  const __m128i upperLeft = _mm_unpacklo_epi16(a, b), upperRight = _mm_unpackhi_epi16(a, b);
  const __m128i lowerLeft = _mm_unpacklo_epi16(c, d), lowerRight = _mm_unpackhi_epi16(c, d);
  // A register holds two finished columns, the lower half for `row` and the upper half for the one
  // below it.
  const auto store = [&](int row, __m128i two) {
    _mm_storel_epi64(reinterpret_cast<__m128i*>(to + row * toStride), two);
    _mm_storel_epi64(reinterpret_cast<__m128i*>(to + (row + 1) * toStride),
                     _mm_unpackhi_epi64(two, two));
  };
  store(0, _mm_unpacklo_epi32(upperLeft, lowerLeft));
  store(2, _mm_unpackhi_epi32(upperLeft, lowerLeft));
  store(4, _mm_unpacklo_epi32(upperRight, lowerRight));
  store(6, _mm_unpackhi_epi32(upperRight, lowerRight));
}

// The part of an image, with its rows across the bars. White lies outside.
GrayImage Cut(const GrayImage& image, const Rectangle& box, bool isLying) {
  const int rows = isLying ? box.width : box.height, columns = isLying ? box.height : box.width;
  // Rows are padded to whole blocks, 100 columns to 128, so that the loads of 16 pixels never run
  // past the end of a row. The padding has to be white to count as paper.
  GrayImage cut((columns + kBlock - 1) / kBlock * kBlock, rows, kUnwritten);
  for (int y = 0; y < rows; ++y) std::fill(cut.Row(y) + columns, cut.Row(y) + cut.Width(), 255);
  if (!isLying) {
    for (int y = 0; y < rows; ++y) std::copy_n(image.Row(box.y + y) + box.x, columns, cut.Row(y));
    return cut;
  }
  // Whole squares are transposed at once. What remains on the right and at the bottom, fewer than
  // eight pixels each way, is copied singly below.
  const int wholeRows = rows / kSquare * kSquare, wholeColumns = columns / kSquare * kSquare;
  for (int x = 0; x < wholeRows; x += kSquare) {
    for (int y = 0; y < wholeColumns; y += kSquare) {
      TransposeSquare(image.Row(box.y + y) + box.x + x, image.Width(), cut.Row(x) + y, cut.Width());
    }
  }
  for (int x = 0; x < rows; ++x) {
    // Rows that the squares have covered lack only their last columns; the rows after them lack
    // everything.
    for (int y = x < wholeRows ? wholeColumns : 0; y < columns; ++y) {
      cut.Row(x)[y] = image.Row(box.y + y)[box.x + x];
    }
  }
  return cut;
}

// What columns of a part of an image show in each row.
class Area {
 public:
  // The box must lie inside the image, since Cut() copies from it without a check. A column that
  // is only partly filled gets a cell, too.
  Area(const GrayImage& image, const Rectangle& box, bool isLying)
      : box_(box),
        isLying_(isLying),
        pixels_(Cut(image, box, isLying)),
        cells_(pixels_.Height(), (Columns() + kColumn - 1) / kColumn, kUnwritten) {
    Measure();
  }

  std::vector<Symbol> Symbols() const {
    constexpr int kShortest = 8;   // by sharp
    constexpr size_t kMost = 400;  // more are a pattern
    constexpr size_t kFewest = 2;  // by photographs
    std::vector<Symbol> symbols;
    for (int column = 0; column < cells_.Height(); ++column) {
      for (const Stretch& stretch : BarsIn(column)) {
        if (stretch.Length() < kShortest) continue;
        // Columns come from left to right, so only the last stretch of a known symbol has to fit.
        // The first symbol that fits takes the stretch.
        const auto symbol = std::ranges::find_if(
            symbols, [&](const Symbol& known) { return GoesOn(known.back(), stretch); });
        if (symbol == symbols.end()) {
          // Gives up altogether: the caller sees the same empty list as where there are no bars.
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
    // Only whole columns count here. With 160 pixels across there are 20, and a `widest` of 2
    // calls a symbol cut that begins in column 2 or before, or ends in column 17 or after.
    const int whole = Columns() / kColumn;
    return symbol.front().column <= widest || symbol.back().column >= whole - 1 - widest;
  }

  // Whether a part of the area shows more than these, at least so many rows high: perhaps a blurred
  // symbol, or a noisy one.
  bool ShowsMore(const Rectangle& part, const std::vector<Symbol>& symbols, int shortest) const {
    constexpr int kBeyond = 4;         // rows, for guards
    constexpr int kFewestColumns = 3;  // what fills fewer is a speck
    // In rows of cells, summed over all columns: a `shortest` of 20 needs 60 of them, one of 1
    // still needs 24.
    const int enough = kFewestColumns * std::max(shortest, kColumn);
    // The part comes in pixels of the image and must lie inside box_. Relative to the box, x and y
    // change roles where the bars are lying, as they did in Cut().
    const Point first{part.x - box_.x, part.y - box_.y};
    const int firstRow = isLying_ ? first.x : first.y, firstColumn = isLying_ ? first.y : first.x;
    const int endRow = firstRow + (isLying_ ? part.width : part.height);
    const int endColumn = firstColumn + (isLying_ ? part.height : part.width);
    std::vector<Stretch> known;
    for (const Symbol& symbol : symbols) known.push_back(RowsOf(symbol));
    int count = 0;
    std::vector<uint8_t> rest;
    // A last column that the part fills only partly is left out.
    for (int column = firstColumn / kColumn; column < endColumn / kColumn; ++column) {
      const uint8_t* cells = cells_.Row(column);
      // Works on a copy, in which the known symbols are painted over as paper from their first to
      // their last column. What is left there belongs to none of them.
      rest.assign(cells, cells + cells_.Width());
      for (size_t i = 0; i < symbols.size(); ++i) {
        if (column < symbols[i].front().column || column > symbols[i].back().column) continue;
        const int begin = std::max(known[i].first - kBeyond, 0);
        const int end = std::min(known[i].last + kBeyond + 1, cells_.Width());
        if (begin < end) std::fill(rest.begin() + begin, rest.begin() + end, kPaper);
      }
      count += CountOthers(std::span(rest).subspan(firstRow, endRow - firstRow), shortest);
      if (count >= enough) return true;
    }
    return false;
  }

  // Of the highest one.
  static int HeightOf(const std::vector<Symbol>& symbols) {
    int most = 0;
    for (const Symbol& symbol : symbols) most = std::max(most, RowsOf(symbol).Length());
    return most;
  }

  BarPlace PlaceOf(const Symbol& symbol) const {
    const Stretch rows = RowsOf(symbol);
    // Its outer columns are paper for the most part.
    const uint8_t* line = pixels_.Row((rows.first + rows.last) / 2);
    // Starts from the outer borders of the outermost columns and trims light pixels in the middle
    // row. The last column may reach into the padding, which is white and goes as well. The two
    // ends can meet but never cross.
    int first = symbol.front().column * kColumn,
        last = symbol.back().column * kColumn + kColumn - 1;
    while (first < last && IsLight(line[first])) ++first;
    while (last > first && IsLight(line[last])) --last;
    const auto corner = [&](int row, int column) {
      return isLying_ ? Point{box_.x + row, box_.y + column} : Point{box_.x + column, box_.y + row};
    };
    // Two opposite corners do, because the angle is already known: 0 for lying bars, a right angle
    // for upright ones.
    const std::array corners = {corner(rows.first, first), corner(rows.last, last)};
    return {OrientedBox::Fit(corners, isLying_ ? 0 : std::numbers::pi / 2)};
  }

 private:
  enum : uint8_t { kPaper = 0, kBars = 1, kOther = 2, kChange = 4 };

  // In pixels.
  int Columns() const { return isLying_ ? box_.height : box_.width; }
  // The threshold lies halfway: with a darkest pixel of 20 and a contrast of 200, grey is light
  // from 120 on.
  bool IsLight(int grey) const { return grey >= darkest_ + contrast_ / 2; }

  static __m128i Load(const uint8_t* pixels) {
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels));
  }

  void MeasureContrast() {
    __m128i least = _mm_set1_epi8(-1), most = _mm_setzero_si128();
    const std::span<const uint8_t> pixels = pixels_.Data();
    // Full loads reach exactly to the end, as the width is a multiple of 64.
    for (size_t i = 0; i < pixels.size(); i += sizeof(__m128i)) {
      least = _mm_min_epu8(least, Load(&pixels[i]));
      most = _mm_max_epu8(most, Load(&pixels[i]));
    }
    std::array<uint8_t, sizeof(__m128i)> dark, light;
    _mm_storeu_si128(reinterpret_cast<__m128i*>(dark.data()), least);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(light.data()), most);
    darkest_ = std::ranges::min(dark);
    contrast_ = std::ranges::max(light) - darkest_;
  }

  // What each column shows in each row, and whether that changed since the row before the last.
  void Measure() {
    MeasureContrast();
    std::array<uint8_t, kColumnsAtOnce> cells;
    for (int row = 0; row < cells_.Width(); ++row) {
      const uint8_t* now = pixels_.Row(row);
      // Two rows are compared across the one between them, so that an edge smeared over two rows
      // still shows its full change. The first row is compared with itself and the second with the
      // first.
      const uint8_t* then = pixels_.Row(std::max(row - 2, 0));
      for (int first = 0; first < cells_.Height(); first += kColumnsAtOnce) {
        const __m128i block = CellsOf(now + first * kColumn, then + first * kColumn);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(cells.data()), block);
        const int count = std::min(kColumnsAtOnce, cells_.Height() - first);
        uint8_t* cell = cells_.Row(first) + row;
        // Cells are stored turned, a column of the area being a row of cells_, so that the
        // searches down a column read memory in order.
        for (int i = 0; i < count; ++i, cell += cells_.Width()) *cell = cells[i];
      }
    }
  }

  // Of the columns of a block, one byte each.
  __m128i CellsOf(const uint8_t* now, const uint8_t* then) const {
    const __m128i zero = _mm_setzero_si128();
    const __m128i allButLast = _mm_set1_epi64x(0x00FFFFFFFFFFFFFF);
    const __m128i flat = _mm_set1_epi8(static_cast<char>(contrast_ / 4));
    constexpr int kLoads = kBlock / sizeof(__m128i);
    __m128i begins[kLoads], acrosses[kLoads], changes[kLoads], steeps[kLoads];  // two columns each
    for (int i = 0; i < kLoads; ++i) {
      const __m128i pixels = Load(now + i * sizeof(__m128i));
      const __m128i before = Load(then + i * sizeof(__m128i));
      // Sets pixels 0 to 6 of each column against pixels 1 to 7. The byte that is left over is
      // zero in both, so no step reaches into the next column.
      const __m128i left = _mm_and_si128(pixels, allButLast), right = _mm_srli_epi64(pixels, 8);
      const __m128i steps = _mm_or_si128(_mm_subs_epu8(left, right), _mm_subs_epu8(right, left));
      begins[i] = _mm_and_si128(pixels, _mm_set1_epi64x(0xFF));
      acrosses[i] = _mm_sad_epu8(left, right);
      changes[i] = _mm_sad_epu8(pixels, before);
      // Only what a step has beyond a quarter of the contrast is summed. A soft slope of many
      // small steps gives zero, however far it goes in total.
      steeps[i] = _mm_sad_epu8(_mm_subs_epu8(steps, flat), zero);
    }
    // All sums fit into 16 bits.
    const auto pack = [](const __m128i(&sums)[kLoads]) {
      // Each sum sits in the low bits of 64. Packing twice drops the empty bits between them and
      // leaves the eight columns in order.
      return _mm_packs_epi32(_mm_packs_epi32(sums[0], sums[1]), _mm_packs_epi32(sums[2], sums[3]));
    };
    const auto all = [](int value) { return _mm_set1_epi16(static_cast<int16_t>(value)); };
    const __m128i across = pack(acrosses), change = pack(changes);
    // Noise and lenses change something everywhere.
    const __m128i isSharp = _mm_andnot_si128(_mm_cmpgt_epi16(change, _mm_srli_epi16(across, 5)),
                                             _mm_cmpgt_epi16(pack(steeps), zero));
    const __m128i isDark = _mm_cmpgt_epi16(all(darkest_ + contrast_ / 2), pack(begins));
    const __m128i isUneven = _mm_cmpgt_epi16(across, all(contrast_ / 3));
    // For the same edge, a change begins above 200 / 8 + 20 = 45. Between 6 and 45 a column is
    // neither sharp nor changed.
    const __m128i hasChanged =
        _mm_cmpgt_epi16(change, _mm_add_epi16(_mm_srli_epi16(across, 3), all(contrast_ / 10)));
    // Uneven and sharp makes bars, uneven but not sharp makes other, as does even and dark, such
    // as the inside of a wide bar. Even and light leaves zero, which is paper. The change is a
    // flag on top of any of these.
    const __m128i bars = _mm_and_si128(_mm_and_si128(isUneven, isSharp), all(kBars));
    const __m128i other = _mm_and_si128(
        _mm_or_si128(_mm_andnot_si128(isSharp, isUneven), _mm_andnot_si128(isUneven, isDark)),
        all(kOther));
    const __m128i cells =
        _mm_or_si128(_mm_or_si128(bars, other), _mm_and_si128(hasChanged, all(kChange)));
    return _mm_packus_epi16(cells, zero);
  }

  // Those that are no paper, where so many follow each other.
  static int CountOthers(std::span<const uint8_t> cells, int shortest) {
    int count = 0, length = 0;
    const auto end = [&] {
      if (length >= shortest) count += length;
      length = 0;
    };
    for (const uint8_t cell : cells) {
      if ((cell & ~kChange) == kPaper) {
        end();
      } else {
        ++length;
      }
    }
    // A run that reaches the last cell has no paper behind it to end it.
    end();
    return count;
  }

  std::vector<Stretch> BarsIn(int column) const {
    const uint8_t* cells = cells_.Row(column);
    std::vector<Stretch> stretches;
    for (int row = 0; row < cells_.Width(); ++row) {
      const int first = row;
      int bars = 0;
      // The first row belongs to the stretch even if it has changed, or the loop would not move
      // on. The next changed row ends the stretch and, after the step back below, begins another
      // one.
      for (; row < cells_.Width() && (row == first || !(cells[row] & kChange)); ++row) {
        bars += cells[row] == kBars;
      }
      --row;
      // More than half of the rows after the first must be bars: of rows 10 to 30, at least 11. A
      // changed row is not counted, as its flag makes it differ from kBars.
      if (2 * bars > row - first) stretches.push_back({column, first, row});
    }
    return stretches;
  }

  // Nothing but paper or a wide bar may lie between.
  bool GoesOn(const Stretch& last, const Stretch& next) const {
    if (!last.EndsWith(next) || !last.IsBeside(next)) return false;
    // Only the middle half is looked at, because ends may differ a little: for rows 10 to 49 those
    // from 19 to 38. Neighbouring columns have nothing between them and pass.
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
    // A median, so that a few longer guard bars or a letter that joined do not move the ends: last
    // rows of 50, 50, 51 and 90 give 51. The symbol must not be empty.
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
    constexpr int kNearest = 3;     // by photographs
    constexpr double kMost = 0.75;  // by sharp
    const auto isPaperNear = [&](const Stretch& stretch, int end, int way) {
      const uint8_t* cells = cells_.Row(stretch.column);
      for (int i = 1; i <= kNearest; ++i) {
        const int row = end + i * way;
        // The border of the area counts as paper, since nothing can be seen beyond it.
        if (row < 0 || row >= cells_.Width() || (cells[row] & ~kChange) == kPaper) return true;
      }
      return false;
    };
    const Stretch rows = RowsOf(symbol);
    const auto count = std::ranges::count_if(symbol, [&](const Stretch& stretch) {
      return stretch.EndsWith(rows) && isPaperNear(stretch, stretch.first, -1) &&
             isPaperNear(stretch, stretch.last, 1);
    });
    // Of eight stretches six must agree, so a few may run into something else.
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
  constexpr int kFarthest = 12;  // pixels, for places are made of cells of eight
  // Along the bars, low places get less tolerance: 8 pixels for a height of 40, the full 12 from
  // 60 on.
  const int along = std::min(kFarthest, (isLying ? box.width : box.height) / 5);
  const int x = isLying ? along : kFarthest, y = isLying ? kFarthest : along;
  return std::abs(symbol.x - box.x) < x && std::abs(symbol.Right() - box.Right()) < x &&
         std::abs(symbol.y - box.y) < y && std::abs(symbol.Bottom() - box.Bottom()) < y;
}

}  // namespace

SharpPlaces FindSharpPlaces(const GrayImage& image, const BarPlace& place) {
  // Letters beside the bars may have turned the place.
  constexpr double kMostTurn = 0.05, kUpright = std::numbers::pi / 2;
  constexpr int kMostTimes = 5;  // by sharp
  const bool isLying = Geometry::AngleDifference(place.angle, 0) < kMostTurn;
  // Cells follow the rows and columns of the image, so bars that lean more are not searched, and
  // isSearched stays false to say so.
  if (!isLying && Geometry::AngleDifference(place.angle, kUpright) > kMostTurn) return {};
  const Rectangle all{0, 0, image.Width(), image.Height()};
  const Rectangle whole = Intersection(BoxAround(place), all);
  if (whole.width == 0 || whole.height == 0) return {};
  Rectangle box = Intersection(Widen(whole, kMargin, kMargin), all);
  SharpPlaces places;
  for (int i = 0; i < kMostTimes; ++i) {
    // The box grows with each pass, so each one is counted anew, before its work.
    WorkLimit::Count(int64_t{box.width} * box.height);
    const Area area(image, box, isLying);
    const std::vector<Symbol> symbols = area.Symbols();
    // Searched without finding bars, unlike the empty results above, which tell nothing about the
    // place.
    if (symbols.empty()) return {{}, true, true};
    // Letters and frames share the place of many a symbol, and are much lower. By false_readings.
    const int leastHeight = Area::HeightOf(symbols) / 4;
    // Asks only about the place that was given, not about what the wider box shows around it.
    // Earlier finds are dropped, as the new area finds them again, perhaps more complete.
    places = {{}, !area.ShowsMore(whole, symbols, leastHeight), true};
    for (const Symbol& symbol : symbols) places.symbols.push_back(area.PlaceOf(symbol));
    // Grows across the bars only, by half on each side, so that 200 pixels become 400 and then
    // 800, until the image ends.
    const Rectangle wider =
        Intersection(Widen(box, isLying ? 0 : box.width / 2, isLying ? box.height / 2 : 0), all);
    // The first time, there is hardly more than the margin around a whole one.
    const auto isCut = [&](const Symbol& symbol) { return area.IsCut(symbol, i == 0 ? 0 : 2); };
    if (wider == box || std::ranges::none_of(symbols, isCut)) {
      const bool isOne = symbols.size() == 1 && Fills(BoxAround(places.symbols[0]), whole, isLying);
      // Before one symbol is taken for the whole place, even the lowest remains count, over the
      // whole box with its margin. Otherwise the search result is kept, with areAll telling about
      // the rest.
      return isOne && !area.ShowsMore(box, symbols, 1) ? SharpPlaces() : places;
    }
    box = wider;
  }
  // Reached when a symbol still seems cut after the last pass: what that pass found is returned as
  // it is.
  return places;
}

}  // namespace korvo::scanner
