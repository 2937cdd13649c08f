#include "scanner/stacked/code16k_stacks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "common/vectorized.h"
#include "scanner/imaging/geometry.h"
#include "scanner/linear/readers/code16k_reader.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"
#include "scanner/stacked/symbol_frame.h"
#include "symbology/element_patterns.h"

namespace korvo::scanner::Code16KStacks {
namespace {

// A row: a guard, a bar, five characters, another guard.
constexpr int kGuard = 7, kCharacter = 11, kCharacters = 5;
constexpr int kFirst = kGuard + 1, kLast = kFirst + kCharacters * kCharacter, kRow = kLast + kGuard;
constexpr int kElements = 39, kFirstElement = 5, kCharacterElements = 6;
constexpr int kFewestRows = 2, kMostRows = 16;

// Where so many edges follow each other as a row has, and characters begin where they do there:
// seen along the line, and back from the last one.
enum Fit : uint8_t { kNone, kForward, kBack, kBoth };
KORVO_VECTORIZED void FindFits(const int* __restrict edges, uint8_t* __restrict fits, int count) {
  for (int i = 0; i < count; ++i) {
    const int all = edges[i + kElements] - edges[i];
    const int most = kRow + all / 3;  // a pixel and a third of a module
    bool isForward = 10 * all > 9 * kRow, isBack = isForward;
    for (int k = 0; k <= kCharacters; ++k) {
      const int element = kFirstElement + k * kCharacterElements;
      const int place = (kFirst + k * kCharacter) * all;
      isForward &= std::abs(kRow * (edges[i + element] - edges[i]) - place) < most;
      isBack &=
          std::abs(kRow * (edges[i + kElements] - edges[i + kElements - element]) - place) < most;
    }
    fits[i] = static_cast<uint8_t>(isForward * kForward | isBack * kBack);
  }
}

// Characters and the last guard begin with a space.
Modules Inverted(Modules modules) {
  for (float& module : modules) module = -module;
  return modules;
}

struct RowGuards {
  int row = -1;  // from 0 on; -1 where they belong to different rows
  float score = 0;
};

RowGuards ReadGuards(const GrayImage& image, const FrameLine& line, int blur) {
  const PatternSet& guards = StackedPatterns::Code16KGuards(blur);
  const LikelyPattern start = guards.Match(ReadModules(image, line, 0, kGuard));
  const LikelyPattern stop = guards.Match(Inverted(ReadModules(image, line, kLast, kGuard)));
  for (int row = 0; row < kMostRows; ++row) {
    if (symbology::Code16KStartGuard(row) == start.pattern &&
        symbology::Code16KStopGuard(row) == stop.pattern) {
      return {row, start.score + stop.score};
    }
  }
  return {-1, start.score + stop.score};
}

// The row between two edges, which may lie half a pixel aside.
std::optional<Sighting> ReadRowBetween(const GrayImage& image, PointD from, PointD to) {
  constexpr int kBlur = 1;               // 0.3 modules, see StackedPatterns::PrintOf
  constexpr float kLeastAtFirst = 1.4f;  // of both guards; by sharp
  const PointD pixel = Unit(to - from);
  std::optional<Sighting> best;
  float most = 0;
  for (const double first : {0.0, -0.4, 0.4}) {
    for (const double last : {0.0, -0.4, 0.4}) {
      const PointD begin = from + pixel * first, end = to + pixel * last;
      const RowGuards guards = ReadGuards(image, {begin, end, kRow, 1}, kBlur);
      if (first == 0 && last == 0 && guards.score < kLeastAtFirst) return std::nullopt;
      if (guards.row < 0 || guards.score <= most) continue;
      most = guards.score;
      best = {Sighting::kRow, begin, (end - begin) * (1.0 / kRow), guards.row};
    }
  }
  return best;
}

// Whether all bars stand equally far apart, or every other one: so do stripes and squares side by
// side, and those of no row.
bool AreStripes(std::span<const int> edges) {
  const auto repeatsAfter = [&](size_t count) {
    int least = edges[count] - edges[0], most = least;
    for (size_t i = 1; i + count < edges.size(); ++i) {
      least = std::min(least, edges[i + count] - edges[i]);
      most = std::max(most, edges[i + count] - edges[i]);
    }
    return 4 * most < 5 * least;
  };
  return repeatsAfter(2) || repeatsAfter(4);
}

// Whether paper lies between two lines, where bars have their first module: those between the rows
// go on there.
bool HasGap(const GrayImage& image, const Sighting& one, const Sighting& next) {
  const auto grey = [&](const Sighting& sighting, double module) {
    return image.Bilinear(sighting.place + sighting.module * module);
  };
  float light = 0;
  for (int i = 0; i < kFirst; ++i) light = std::max(light, grey(one, i + 0.5));
  const float dark = std::max(grey(one, 0.5), grey(next, 0.5));
  return IsPaperBetween(one.place + one.module * 0.5, next.place + next.module * 0.5,
                        Length(one.module),
                        [&](PointD place) { return 2 * image.Bilinear(place) > dark + light; });
}

// Sightings of one symbol's rows. Another one begins where numbers don't go on.
std::vector<SightingChain> SplitStacks(const GrayImage& image, const SightingChain& chain) {
  return SplitAtGaps(chain, [&](const Sighting& one, const Sighting& next) {
    const bool isDown = Dot(Across(one.module), next.place - one.place) > 0;
    return (isDown ? next.address < one.address : next.address > one.address) ||
           HasGap(image, one, next);
  });
}

// Without those whose ends don't lie in line with the others': a bar beside the symbol may pass for
// a row's first or last one, and what stands above for a row.
SightingChain LeaveOutStrays(const SightingChain& chain) {
  constexpr size_t kTries = 20;  // pairs, or hardly more
  const size_t half = (chain.size() + 1) / 2;
  SightingChain best;
  for (size_t i = 0; i + half < chain.size(); i += 1 + half / kTries) {
    const Sighting &one = chain[i], &other = chain[i + half];
    const double module = Length(one.module);
    const auto isBetween = [&](const Sighting& sighting, double modules) {
      const PointD from = one.place + one.module * modules;
      const PointD way = other.place + other.module * modules - from;
      const PointD off = sighting.place + sighting.module * modules - from;
      return std::abs(Cross(Unit(way), off)) < module;
    };
    SightingChain inLine;
    std::ranges::copy_if(chain, std::back_inserter(inLine), [&](const Sighting& sighting) {
      return isBetween(sighting, 0) && isBetween(sighting, kRow);
    });
    if (inLine.size() > best.size()) best = std::move(inLine);
  }
  return best;
}

class Stack {
 public:
  Stack(const GrayImage& image, const SightingChain& chain)
      : image_(image), frame_(FrameBetween(chain, 0, chain, kRow)) {
    frame_.modules = kRow;
    for (const Sighting& sighting : chain) {
      const PointD down = frame_.left.bottom - frame_.left.top;
      seen_.push_back(
          {Dot(sighting.place - frame_.left.top, down) / Dot(down, down), sighting.address});
    }
  }

  std::optional<DecodeResult> Read() {
    if (!FitRows()) return std::nullopt;
    Settle();
    const int count = FindEnds();
    if (count == 0) return std::nullopt;
    // The better rows are known, the better each line tells where they lie.
    for (int round = 0; round < 2; ++round) MeasureRows(count);
    DecodeResultList rows;
    for (int row = 0; row < count; ++row) {
      DecodeResult& result = rows.emplace_back(ReadRow(row), BarCodeReadType::Code16K);
      result.rowNumber = row + 1;
    }
    auto symbol = Code16KReader::DecodeCandidate(rows);
    if (!symbol) return std::nullopt;
    DecodeResult result(std::move(symbol->text), BarCodeReadType::Code16K);
    result.checkText = std::move(symbol->checkText);
    for (const PointD corner :
         {At(0, -0.5), At(kRow, -0.5), At(kRow, count - 0.5), At(0, count - 0.5)}) {
      result.points.push_back(Geometry::RoundPoint(Geometry::ToPointF(corner)));
    }
    result.angle = SymbolAngle(result.points);
    result.confidence = 100;
    return result;
  }

 private:
  FrameLine LineAt(double row) const {
    const double place = rows_.At(row);
    return frame_.LineAt(place, place);
  }
  PointD At(double module, double row) const { return LineAt(row).At(module); }

  bool FitRows() {
    const auto rows = RowPlaces::Fit(seen_, kMostRows);
    if (rows) rows_ = *rows;
    return rows.has_value();
  }

  // How plain the guards of all rows are that were seen.
  float Clarity() const {
    float clarity = 0;
    for (const SeenRow& row : seen_) {
      clarity += ReadGuards(image_, frame_.LineAt(row.place, row.place), blur_).score;
    }
    return clarity;
  }

  // Moves both edges to where guards are plainest.
  void Settle() {
    float best = 0;
    for (int blur = 0, chosen = 0; blur < StackedPatterns::kBlurs; ++blur) {
      blur_ = blur;
      const float clarity = Clarity();
      if (clarity > best) best = clarity, chosen = blur;
      if (blur + 1 == StackedPatterns::kBlurs) blur_ = chosen;
    }
    const PointD module = Unit(frame_.right.top - frame_.left.top) * frame_.left.module;
    for (const double step : {0.4, 0.2, 0.1}) {
      const auto attempt = [&](auto change) {
        TryBothWays(frame_, best, 1, step, change, [&] { return Clarity(); });
      };
      attempt([&](double way) { frame_.left.Move(module * way); });
      attempt([&](double way) { frame_.right.Move(module * way); });
    }
  }

  // Goes on from the rows that were seen to the first and the last one. How many there are, which
  // the first one tells; 0 where it is not found.
  int FindEnds() {
    const auto [least, most] = std::ranges::minmax(seen_, {}, &SeenRow::row);
    int top = least.row, bottom = most.row, count = kFewestRows;
    while (true) {
      if (top == 0) {
        const Text first = ReadRow(0);
        count = first.empty() ? 0 : first[0] / 7 + kFewestRows;
        if (count > kMostRows || count <= bottom) return 0;
        if (bottom == count - 1) return count;
      }
      const int before = bottom - top;
      if (top > 0 && SeeRow(top - 1)) --top;
      if ((top > 0 || bottom < count - 1) && bottom < kMostRows - 1 && SeeRow(bottom + 1)) ++bottom;
      if (bottom - top == before) return 0;
      FitRows();
    }
  }

  // Whether the row is where it should be: adds the lines that show it.
  bool SeeRow(int row) {
    constexpr int kLines = 9;  // across the row
    bool isSeen = false;
    for (int i = 0; i < kLines; ++i) {
      const double place = rows_.At(row + (i + 0.5) / kLines - 0.5);
      if (ReadGuards(image_, frame_.LineAt(place, place), blur_).row != row) continue;
      seen_.push_back({place, row});
      isSeen = true;
    }
    return isSeen;
  }

  // Once more by lines that lie closer together, which tells where the first and the last one end.
  void MeasureRows(int count) {
    constexpr int kLines = 12;  // for each row
    const std::vector<SeenRow> before = std::exchange(seen_, {});
    for (int i = -kLines; i < (count + 1) * kLines; ++i) {
      const double row = (i + 0.5) / kLines - 0.5, place = rows_.At(row);
      const RowGuards guards = ReadGuards(image_, frame_.LineAt(place, place), blur_);
      const bool isThere = guards.row >= 0 && guards.row < count && std::abs(guards.row - row) < 1;
      if (isThere) seen_.push_back({place, guards.row});
    }
    if (!FitRows()) seen_ = before;
  }

  // Its values.
  Text ReadRow(int row) const {
    ModuleLine line(0, kRow);
    for (const double aside : {-0.2, 0.0, 0.2}) {
      const FrameLine places = LineAt(row + aside);
      line.Add(image_, [&](double module) { return places.At(module); });
    }
    Text values;
    for (int i = 0; i < kCharacters; ++i) {
      const Modules modules = line.Read(kFirst + i * kCharacter, kCharacter);
      const LikelyPattern match =
          StackedPatterns::Code16KCharacters(blur_).Match(Inverted(modules));
      if (match.pattern < 0) return {};
      values += static_cast<char16_t>(match.pattern);
    }
    return values;
  }

  const GrayImage& image_;
  SymbolFrame frame_;
  int blur_ = 1;
  std::vector<SeenRow> seen_;
  RowPlaces rows_;
};

}  // namespace

void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains) {
  if (line.edges.size() <= kElements) return;
  std::vector<uint8_t> fits(line.edges.size() - kElements);
  FindFits(line.edges.data(), fits.data(), static_cast<int>(fits.size()));
  for (size_t i = 0; i < fits.size(); i += 2) {
    if (fits[i] == kNone || AreStripes(line.edges.subspan(i, kElements + 1))) continue;
    const PointD first = line.At(line.edges[i]), last = line.At(line.edges[i + kElements]);
    const auto add = [&](PointD from, PointD to) {
      const auto row = ReadRowBetween(image, from, to);
      if (row) chains.Add(line.number, *row);
    };
    if (fits[i] & kForward) add(first, last);
    if (fits[i] & kBack) add(last, first);
  }
}

DecodeResultList ReadAll(const ScanContext& context, const std::vector<SightingChain>& chains,
                         std::span<const DecodeResult> results) {
  const GrayImage& image = context.Gray();
  DecodeResultList symbols;
  const auto isRead = [&](const Sighting& sighting) {
    const Point middle =
        Geometry::RoundPoint(Geometry::ToPointF(sighting.place + sighting.module * (kRow / 2.0)));
    const auto covers = [&](const DecodeResult& result) {
      return PolygonMath::PointInPolygon(middle, result.points);
    };
    return std::ranges::any_of(symbols, covers) || std::ranges::any_of(results, covers);
  };
  for (const SightingChain& chain : chains) {
    if (chain[0].kind != Sighting::kRow) continue;
    for (const SightingChain& stack : SplitStacks(image, chain)) {
      if (context.IsTimedOut()) break;
      if (stack.size() < 2 || isRead(stack[stack.size() / 2])) continue;
      auto symbol = Stack(image, LeaveOutStrays(stack)).Read();
      if (symbol) symbols.push_back(std::move(*symbol));
    }
  }
  return symbols;
}

}  // namespace korvo::scanner::Code16KStacks
