#include "scanner/linear/locating/sharp_places.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "common/numbers.h"
#include "scanner/imaging/line_sampler.h"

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

// Upright or lying where it nearly is: letters beside the bars may have turned the place.
double Straighten(double angle) {
  constexpr double kNearly = 0.05, kQuarter = std::numbers::pi / 2;
  const double straight = std::round(angle / kQuarter) * kQuarter;
  return std::abs(angle - straight) < kNearly ? straight : angle;
}

// A part of the image, its rows across the bars, its columns along them.
class Area {
 public:
  Area(const GrayImage& image, const OrientedBox& box)
      : image_(image),
        box_(box),
        cells_(ToInt(box.Length()) + 1, ToInt(box.Width()) / kColumn + 1) {
    Measure();
  }

  std::vector<Symbol> Symbols() const {
    constexpr int kShortest = 8;
    constexpr size_t kFewest = 2;
    std::vector<Symbol> symbols;
    for (int column = 0; column < cells_.Height(); ++column) {
      for (const Stretch& stretch : BarsIn(column)) {
        if (stretch.Length() < kShortest) continue;
        const auto symbol = std::ranges::find_if(
            symbols, [&](const Symbol& known) { return GoesOn(known.back(), stretch); });
        if (symbol == symbols.end()) {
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

  // Whether it may go on outside.
  bool IsCut(const Symbol& symbol) const {
    return symbol.front().column == 0 || symbol.back().column == cells_.Height() - 1;
  }

  // Whether a part of the area shows more than these: perhaps a blurred symbol, or a noisy one.
  bool ShowsMore(const OrientedBox& part, const std::vector<Symbol>& symbols) const {
    constexpr int kSmallest = 24;  // cells
    constexpr int kBeyond = 4;     // rows, for guards
    const auto clamp = [](double place, int count) { return std::clamp(ToInt(place), 0, count); };
    const int firstRow = clamp(part.alongMin - box_.alongMin, cells_.Width());
    const int endRow = clamp(part.alongMax - box_.alongMin, cells_.Width());
    const int endColumn = clamp((part.acrossMax - box_.acrossMin) / kColumn, cells_.Height());
    int count = 0;
    for (int column = clamp((part.acrossMin - box_.acrossMin) / kColumn, cells_.Height());
         column < endColumn; ++column) {
      const uint8_t* cells = cells_.Row(column);
      std::vector<bool> isKnown(cells_.Width());
      for (const Symbol& symbol : symbols) {
        if (column < symbol.front().column || column > symbol.back().column) continue;
        const Stretch rows = RowsOf(symbol);
        const int end = std::min(rows.last + kBeyond + 1, cells_.Width());
        for (int row = std::max(rows.first - kBeyond, 0); row < end; ++row) isKnown[row] = true;
      }
      for (int row = firstRow; row < endRow; ++row) {
        count += !isKnown[row] && (cells[row] & ~kChange) != kPaper;
      }
    }
    return count >= kSmallest;
  }

  BarPlace PlaceOf(const Symbol& symbol) const {
    const Stretch rows = RowsOf(symbol);
    BarPlace place{{box_.angle, box_.alongMin + rows.first, box_.alongMin + rows.last,
                    box_.acrossMin + symbol.front().column * kColumn,
                    box_.acrossMin + symbol.back().column * kColumn + kColumn - 1}};
    // Its outer columns are paper for the most part.
    std::vector<int32_t> line(ToInt(place.Width()) + 1);
    const double middle = (place.alongMin + place.alongMax) / 2;
    AddSamples(image_, place.At(middle, place.acrossMin), place.At(middle, place.acrossMax), line);
    const auto [darkest, lightest] = std::ranges::minmax(line);
    const auto isDark = [grey = (darkest + lightest) / 2](int32_t one) { return one < grey; };
    const auto first = std::ranges::find_if(line, isDark);
    const auto last = std::find_if(line.rbegin(), line.rend(), isDark);
    place.acrossMin += static_cast<double>(first - line.begin());
    place.acrossMax -= static_cast<double>(last - line.rbegin());
    return place;
  }

 private:
  enum : uint8_t { kPaper = 0, kBars = 1, kOther = 2, kChange = 4 };

  // What each column shows in each row, and whether that changed since the row before the last.
  void Measure() {
    constexpr int kApart = 2;
    const int width = cells_.Height() * kColumn;
    std::array<std::vector<int32_t>, kApart + 1> lines;
    int32_t darkest = 255 * 256, lightest = 0;
    for (int row = 0; row < cells_.Width(); ++row) {
      std::vector<int32_t>& line = lines[row % lines.size()];
      line.assign(width, 0);
      const double along = box_.alongMin + row;
      AddSamples(image_, box_.At(along, box_.acrossMin), box_.At(along, box_.acrossMin + width - 1),
                 line);
      const auto [least, most] = std::ranges::minmax(line);
      darkest = std::min(darkest, least), lightest = std::max(lightest, most);
      const int32_t contrast = lightest - darkest;
      const std::vector<int32_t>& before = row < kApart ? line : lines[(row + 1) % lines.size()];
      for (int column = 0; column < cells_.Height(); ++column) {
        const int32_t* now = &line[column * kColumn];
        const int32_t* then = &before[column * kColumn];
        int32_t across = 0, steepest = 0, change = std::abs(now[0] - then[0]);
        for (int i = 1; i < kColumn; ++i) {
          const int32_t step = std::abs(now[i] - now[i - 1]);
          across += step;
          steepest = std::max(steepest, step);
          change += std::abs(now[i] - then[i]);
        }
        uint8_t& cell = cells_.Row(column)[row];
        // Noise and lenses change something everywhere.
        if (across > contrast / 3) {
          cell = change <= across / 32 && steepest > contrast / 4 ? kBars : kOther;
        } else {
          cell = now[0] >= darkest + contrast / 2 ? kPaper : kOther;
        }
        if (change > across / 8 + contrast / 10) cell |= kChange;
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

  const GrayImage& image_;
  const OrientedBox box_;
  GrayImage cells_;  // one row for each column
};

bool AreAlike(const OrientedBox& a, const OrientedBox& b) {
  constexpr double kFarthest = 12, kPart = 0.2;
  const double along = std::min(kFarthest, kPart * a.Length());
  return std::abs(a.alongMin - b.alongMin) < along && std::abs(a.alongMax - b.alongMax) < along &&
         std::abs(a.acrossMin - b.acrossMin) < kFarthest &&
         std::abs(a.acrossMax - b.acrossMax) < kFarthest;
}

}  // namespace

SharpPlaces FindSharpPlaces(const GrayImage& image, const BarPlace& place) {
  constexpr int kMostTimes = 3;
  const auto corners = place.Corners();
  const OrientedBox whole = OrientedBox::Fit(corners, Straighten(place.angle));
  OrientedBox box = whole;
  box.alongMin = std::floor(box.alongMin) - kMargin, box.alongMax += kMargin;
  box.acrossMin = std::floor(box.acrossMin) - kMargin, box.acrossMax += kMargin;
  SharpPlaces places;
  for (int i = 0; i < kMostTimes; ++i) {
    const Area area(image, box);
    const std::vector<Symbol> symbols = area.Symbols();
    places = {{}, !area.ShowsMore(whole, symbols)};
    for (const Symbol& symbol : symbols) places.symbols.push_back(area.PlaceOf(symbol));
    if (std::ranges::none_of(symbols, [&](const Symbol& one) { return area.IsCut(one); })) {
      const bool isOne = symbols.size() == 1 && AreAlike(whole, places.symbols[0]);
      return isOne && !area.ShowsMore(box, symbols) ? SharpPlaces() : places;
    }
    const double width = box.Width();
    box.acrossMin -= std::floor(width / 2), box.acrossMax += width / 2;
  }
  return places;
}

}  // namespace korvo::scanner
