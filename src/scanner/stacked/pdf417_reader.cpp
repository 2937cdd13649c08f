#include "scanner/stacked/pdf417_reader.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>
#include <utility>

#include "scanner/context/failures.h"
#include "scanner/imaging/geometry.h"
#include "scanner/stacked/codeword_reader.h"
#include "scanner/stacked/codeword_trail.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner {
namespace {

Point RoundPlace(PointD place) { return Geometry::RoundPoint(Geometry::ToPointF(place)); }

}  // namespace

std::array<Point, 4> StackedSymbol::RoundCorners() const {
  std::array<Point, 4> rounded;
  std::ranges::transform(corners, rounded.begin(), RoundPlace);
  return rounded;
}

void StackedSymbols::Add(StackedSymbol symbol) {
  places_.Add(symbol.RoundCorners());
  symbols_.push_back(std::move(symbol));
}

bool StackedSymbols::Contains(PointD place) const { return places_.Contains(RoundPlace(place)); }

namespace Pdf417Reader {
namespace {

using symbology::Pdf417Limits;
using symbology::Pdf417RowIndicators;

constexpr int kCodeword = symbology::kPdf417CodewordModules;
constexpr int kStart = symbology::ModuleCount(symbology::kPdf417Start);
constexpr int kStop = symbology::ModuleCount(symbology::kPdf417Stop);

// A row indicator as one line shows it.
struct Indication {
  double place;  // of the line on the edge
  bool isLeft;
  int table = 0;
  LikelyPattern codeword{};

  int Row() const { return 3 * (codeword.pattern / 30) + table; }
  // What it tells of the symbol, see Pdf417RowIndicators.
  int Number() const { return isLeft ? table : (table + 2) % 3; }
};

// Tries one frame, from the beginning of the left row indicators to the end of the right ones.
class Attempt {
 public:
  Attempt(const GrayImage& image, const SymbolFrame& frame, int blur)
      : image_(image), frame_(frame), blur_(blur) {}

  std::optional<StackedSymbol> Read() {
    if (!MeasureSize()) return std::nullopt;
    missing_ = "row indicators, but codewords that cannot be read beside them";
    const auto left = FitRows(true), right = FitRows(false);
    if (!left && !right) return std::nullopt;
    const RowPlaces &onLeft = left ? *left : *right, &onRight = right ? *right : *left;
    if (HasBothEdges()) {
      if (auto symbol = ReadBetween(onLeft, onRight)) return symbol;
    }
    return Follow(frame_.hasLeft ? onLeft : onRight);
  }

  // What kept it from being read.
  const char* Missing() const { return missing_; }

 private:
  std::optional<StackedSymbol> ReadBetween(const RowPlaces& left, const RowPlaces& right) const {
    const StackedLayout layout = Layout();
    CodewordReader reader(image_, frame_, blur_, layout, left, right);
    auto text = reader.Read();
    if (!text) return std::nullopt;
    return StackedSymbol{std::move(*text), false, frame_.left.module,
                         reader.Corners(-kStart, layout.modules + kStop)};
  }

  // From codeword to codeword, as each tells where the next ones lie: to where no edge was seen,
  // and where rows are not straight. Begins at one edge, because the other may be another symbol's.
  std::optional<StackedSymbol> Follow(const RowPlaces& rows) {
    const bool isFromLeft = frame_.hasLeft;
    const int indicators = isFromLeft ? 0 : size_.columns;
    constexpr float kLeastCertainty = 0.5f;  // of what others are looked for from
    CodewordTrail trail(image_, blur_, {size_.columns + 1, size_.rows});
    for (const Indication& seen : seen_) {
      if (seen.isLeft != isFromLeft || !Fits(seen) || seen.codeword.Certainty() < kLeastCertainty)
        continue;
      trail.Begin({indicators, seen.Row()}, PlaceOf(seen, rows));
    }
    const int checks = symbology::Pdf417CheckCodewords(size_.level);
    if (!trail.Follow(checks)) return std::nullopt;
    const int first = isFromLeft ? 1 : 0;
    std::vector<LikelyPattern> codewords;
    for (int row = 0; row < size_.rows; ++row) {
      for (int i = 0; i < size_.columns; ++i) codewords.push_back(trail.Codeword({first + i, row}));
    }
    auto text = CorrectCodewords(codewords, checks, false);
    if (!text) return std::nullopt;
    return StackedSymbol{std::move(*text), false, frame_.left.module, Corners(trail, first)};
  }

  std::array<PointD, 4> Corners(const CodewordTrail& trail, int firstColumn) const {
    static_assert(kStart == kCodeword);  // so that columns count both
    const int last = firstColumn + size_.columns - 1;
    const double begin = firstColumn - 2, end = last + 1 + End(trail, last) / kCodeword;
    const double top = -0.5, bottom = size_.rows - 0.5;
    return {trail.At(begin, top), trail.At(end, top), trail.At(end, bottom),
            trail.At(begin, bottom)};
  }

  CodewordPlace PlaceOf(const Indication& seen, const RowPlaces& rows) const {
    const SymbolEdge& edge = seen.isLeft ? frame_.left : frame_.right;
    const FrameLine line = frame_.LineAt(seen.place, seen.place);
    const PointD along = Unit(line.to - line.from) * (kCodeword * edge.module);
    const PointD down =
        (edge.bottom - edge.top) * (rows.At(seen.Row() + 0.5) - rows.At(seen.Row() - 0.5));
    return {seen.isLeft ? line.from : line.to - along, along, down};
  }

  // Whether it tells the symbol's size.
  bool Fits(const Indication& seen) const {
    return seen.Row() < size_.rows && seen.codeword.pattern % 30 == size_.Value(seen.Number());
  }

  // Where the symbol ends, in modules behind its last column. A truncated one has neither right row
  // indicators nor more of the stop pattern than a bar of one module.
  double End(const CodewordTrail& trail, int lastColumn) const {
    int indicators = 0;
    for (int row = 0; row < size_.rows; ++row) {
      indicators += trail.Behind({lastColumn, row}).pattern == size_.Right(row);
    }
    return !frame_.hasLeft || 4 * indicators > size_.rows ? kCodeword + kStop : 1;
  }

  PointD Along() const { return Unit(frame_.right.top - frame_.left.top); }
  bool HasBothEdges() const { return frame_.hasLeft && frame_.hasRight; }

  // By the row indicators. A few lines first: they show whether there is a symbol at all.
  bool MeasureSize() {
    if (frame_.hasLeft) MoveToIndicators(true);
    if (frame_.hasRight) MoveToIndicators(false);
    ReadIndicators(15, RestlessPlace);
    if (!Vote()) return false;
    if (HasBothEdges()) {
      const double modules = kCodeword * (size_.columns + 2);
      if (std::abs(frame_.modules / modules - 1) < 0.15) frame_.modules = modules;
    }
    Settle();
    ReadIndicators(std::max(40, 3 * std::min<int>(size_.rows, Pdf417Limits::kMaxRows)),
                   ScatteredPlace);
    return Vote() && IsPossible();
  }

  // Where modules were rounded to whole pixels, they may begin half a module beside the guard.
  void MoveToIndicators(bool isLeft) {
    constexpr int kLines = 4;          // tell which place is better
    constexpr float kInPlace = 0.95f;  // by crowds: half a module aside none is so plain
    double best = 0;
    float most = 0;
    for (const double aside : {0.0, -0.4, 0.4}) {
      float score = 0;
      for (int i = 0; i < kLines; ++i)
        score += ReadIndicator(ScatteredPlace(i), isLeft, aside).codeword.score;
      if (score <= most) continue;
      most = score;
      best = aside;
      if (score > kInPlace * kLines) break;
    }
    SymbolEdge& edge = isLeft ? frame_.left : frame_.right;
    edge.Move(Along() * (best * edge.module));
  }

  void ReadIndicators(int lines, double (*place)(size_t line)) {
    constexpr int kLeastOther = 900;  // values that no indicator has
    seen_.clear();
    for (int i = 0; i < lines; ++i) {
      for (const bool isLeft : {true, false}) {
        if (!(isLeft ? frame_.hasLeft : frame_.hasRight)) continue;
        const Indication seen = ReadIndicator(place(i), isLeft);
        const int value = seen.codeword.pattern;
        if (value >= 0 && value < kLeastOther) seen_.push_back(seen);
      }
    }
  }

  Modules ReadModulesAt(double place, bool isLeft, double aside = 0) const {
    const double from = isLeft ? 0 : frame_.modules - kCodeword;
    return ReadModules(image_, frame_.LineAt(place, place), from + aside, kCodeword);
  }

  // As it is read so many modules aside.
  Indication ReadIndicator(double place, bool isLeft, double aside = 0) const {
    const Modules modules = ReadModulesAt(place, isLeft, aside);
    Indication seen{place, isLeft};
    if (isSizeSure_ && FindAmongRows(modules, seen)) return seen;
    for (int table = 0; table < 3; ++table) {
      Prefer(table, StackedPatterns::Codewords(blur_, table).Match(modules), seen);
    }
    return seen;
  }

  // Leaves the better one of two codewords, which also knows the second best of all.
  static void Prefer(int table, LikelyPattern next, Indication& seen) {
    if (next.score > seen.codeword.score) {
      std::swap(next, seen.codeword);
      seen.table = table;
    }
    seen.codeword.second = std::max(seen.codeword.second, next.score);
  }

  // A symbol of known size has no more than one for each row, which takes much less time to find
  // than one of all codewords. False where the modules show none of them plainly.
  bool FindAmongRows(const Modules& modules, Indication& seen) const {
    constexpr float kLeastLikeness = 0.85f;  // by camera and worst_pictures
    Indication best = seen;
    for (int row = 0; row < size_.rows; ++row) {
      const int table = row % 3, value = seen.isLeft ? size_.Left(row) : size_.Right(row);
      const PatternSet& codewords = StackedPatterns::Codewords(blur_, table);
      Prefer(table, {value, codewords.Score(value, modules), 0}, best);
    }
    if (best.codeword.score < kLeastLikeness) return false;
    seen = best;
    return true;
  }

  // How plain some of the indicators are that were seen. Each stays in its table, or what it is.
  float Clarity() const {
    float clarity = 0;
    for (const Indication& seen : std::span(seen_).first(std::min<size_t>(seen_.size(), 12))) {
      const PatternSet& codewords = StackedPatterns::Codewords(blur_, seen.table);
      const Modules modules = ReadModulesAt(seen.place, seen.isLeft);
      LikelyPattern now = seen.codeword;
      if (isSizeSure_) {
        now.score = codewords.Score(now.pattern, modules);
      } else {
        now = codewords.Match(modules);
      }
      clarity += now.Certainty();
    }
    return clarity;
  }

  // Moves the edges to where the indicators are plainest, and looks from how far aside they are
  // seen: guards tell that, but not quite.
  void Settle() {
    constexpr float kLeastGain = 1.003f;  // less is chance
    constexpr double kFarther = 4;        // of an edge that is a guess
    const PointD along = Along();
    const double left = frame_.hasLeft ? 1 : kFarther, right = frame_.hasRight ? 1 : kFarther;
    float best = Clarity();
    for (const double step : {0.3, 0.15}) {
      const auto attempt = [&](auto change) {
        TryBothWays(frame_, best, kLeastGain, step, change, [&] { return Clarity(); });
      };
      attempt([&](double way) { frame_.left.Move(along * (left * way * frame_.left.module)); });
      attempt([&](double way) { frame_.right.Move(along * (right * way * frame_.right.module)); });
      if (HasBothEdges()) attempt([&](double way) { frame_.left.module *= 1 + way / 2; });
    }
  }

  // What most of them tell of the symbol; false where they disagree as chance does.
  bool Vote() {
    std::array<std::array<float, 30>, 3> votes{};
    for (const Indication& seen : seen_) {
      votes[seen.Number()][seen.codeword.pattern % 30] += seen.codeword.Certainty();
    }
    std::array<int, 3> numbers;
    float all = 1, right = 0;
    for (int i = 0; i < 3; ++i) {
      const auto most = std::ranges::max_element(votes[i]);
      if (*most == 0) return false;  // bars that are the same in all rows are no PDF417
      numbers[i] = static_cast<int>(most - votes[i].begin());
      all += std::accumulate(votes[i].begin(), votes[i].end(), 0.0f);
      right += *most;
    }
    size_ = {3 * numbers[0] + numbers[1] % 3 + 1, numbers[2] + 1, numbers[1] / 3};
    constexpr float kLeastShare = 0.4f, kSureShare = 0.65f;  // by photographs and camera
    isSizeSure_ = right > kSureShare * all && IsPossible();
    return right > kLeastShare * all;
  }

  bool IsPossible() const {
    const int codewords = size_.rows * size_.columns;
    return size_.rows >= Pdf417Limits::kMinRows && size_.rows <= Pdf417Limits::kMaxRows &&
           size_.level <= Pdf417Limits::kMaxLevel && codewords <= Pdf417Limits::kMaxCodewords &&
           codewords > symbology::Pdf417CheckCodewords(size_.level);
  }

  // By the indicators that tell the symbol's size.
  std::optional<RowPlaces> FitRows(bool isLeft) const {
    std::vector<SeenRow> rows;
    for (const Indication& seen : seen_) {
      if (seen.isLeft == isLeft && Fits(seen)) rows.push_back({seen.place, seen.Row()});
    }
    return RowPlaces::Fit(rows, size_.rows);
  }

  StackedLayout Layout() const {
    StackedLayout layout{false, size_.rows, symbology::Pdf417CheckCodewords(size_.level),
                         0,     {},         kCodeword * (size_.columns + 2)};
    for (int i = 1; i <= size_.columns; ++i) layout.columns.push_back(kCodeword * i);
    return layout;
  }

  const GrayImage& image_;
  SymbolFrame frame_;
  const int blur_;
  std::vector<Indication> seen_;
  Pdf417RowIndicators size_{};
  bool isSizeSure_ = false;
  const char* missing_ = "a start or stop pattern without row indicators that agree";
};

// The edge that faces the codewords, where the first row runs along `top` and the last one along
// `bottom`.
SymbolEdge EdgeOf(const Guard& guard, PointD top, PointD bottom) {
  const PointD down = guard.Down(), along = Unit(top + bottom);
  return {Meet(guard.top, top, guard.edge, down), Meet(guard.bottom, bottom, guard.edge, down),
          std::abs(Cross(guard.way, down) / Cross(along, down))};
}

// None where both guards do not belong together.
std::optional<SymbolFrame> Pair(const Guard& start, const Guard& stop) {
  constexpr double kLeast = 2.6 * kCodeword, kMost = 33 * kCodeword;  // there are 3 to 32
  if (start.isStop || !stop.isStop) return std::nullopt;
  // Of thousands on a page most lie behind the start, or much too far away.
  const double reach = Dot(stop.edge - start.edge, start.way) / Dot(start.way, start.way);
  if (reach <= 0 || reach > 2 * kMost) return std::nullopt;
  const auto pointAlike = [](PointD a, PointD b) {
    const double product = Dot(a, b);
    return product > 0 && 4 * product * product > Dot(a, a) * Dot(b, b);
  };
  const PointD top = stop.top - start.top, bottom = stop.bottom - start.bottom;
  const double heights = start.Height() / stop.Height();
  if (heights < 0.4 || heights > 2.5 || !pointAlike(start.way, stop.way) ||
      !pointAlike(start.Down(), stop.Down()) || !pointAlike(start.way, stop.edge - start.edge) ||
      !pointAlike(top, bottom)) {
    return std::nullopt;
  }
  const SymbolEdge left = EdgeOf(start, Unit(top), Unit(bottom));
  const SymbolEdge right = EdgeOf(stop, Unit(top), Unit(bottom));
  const double modules =
      Length(right.At(0.5) - left.At(0.5)) / std::sqrt(left.module * right.module);
  const bool isPossible = modules > kLeast && modules < kMost;
  return isPossible ? std::optional(SymbolFrame{left, right, modules}) : std::nullopt;
}

// From one guard to the end of the first codeword beside its row indicators. The rows' direction,
// so many degrees from square, is a guess.
SymbolFrame Lean(const Guard& guard, double degrees) {
  constexpr int kReach = 2 * kCodeword;
  const double angle = degrees * std::numbers::pi / 180;
  const PointD down = guard.Down();
  const PointD along = Across(down) * -std::cos(angle) + down * std::sin(angle);
  const SymbolEdge near = EdgeOf(guard, along, along);
  const PointD way = along * (near.module * (guard.isStop ? -kReach : kReach));
  const SymbolEdge far{near.top + way, near.bottom + way, near.module};
  return guard.isStop ? SymbolFrame{far, near, kReach, false, true}
                      : SymbolFrame{near, far, kReach, true, false};
}

class Pass {
 public:
  Pass(const ScanContext& context, std::span<const Guard> guards)
      : context_(context), image_(context.Gray()), guards_(guards) {}

  std::vector<StackedSymbol> Read() {
    // Each start with the nearest end first: most of the others lie in symbols that are read then.
    std::vector<Choice> others;
    for (const Guard& start : guards_) {
      if (context_.IsTimedOut()) break;
      if (start.isStop || IsRead(start)) continue;
      const std::vector<Choice> ends = EndsFor(start);
      if (ends.empty()) continue;
      Try(ends[0].frame, start.blur);
      others.insert(others.end(), ends.begin() + 1, ends.end());
    }
    for (const auto& [start, end, frame] : others) {
      if (context_.IsTimedOut()) break;
      if (!IsRead(*start) && !IsRead(*end)) Try(frame, start->blur);
    }
    constexpr float kLeastAlone = 0.965f;  // by sharp: modules rounded to whole pixels
    for (const Guard& guard : guards_) {
      if (context_.IsTimedOut()) break;
      if (guard.score < kLeastAlone) continue;
      for (const double lean : {0, 8, -8, 16, -16, 24, -24, 32, -32}) {
        if (IsRead(guard)) break;
        Try(Lean(guard, lean), guard.blur);
      }
    }
    return symbols_.Take();
  }

 private:
  // Two guards and what lies between them.
  struct Choice {
    const Guard *start, *end;
    SymbolFrame frame;
  };

  // The nearest ones, in pixels, that belong to no symbol yet: on a page full of them many stand in
  // line.
  std::vector<Choice> EndsFor(const Guard& start) const {
    constexpr size_t kMostEnds = 4;  // for each start
    std::vector<Choice> ends;
    const auto widthOf = [](const Choice& choice) { return choice.frame.Width(); };
    for (const Guard& end : guards_) {
      const bool isFar =
          ends.size() == kMostEnds && Length(end.edge - start.edge) > 2 * widthOf(ends.back());
      const auto frame = isFar ? std::nullopt : Pair(start, end);
      if (!frame || IsRead(end)) continue;
      const auto next = std::ranges::upper_bound(ends, frame->Width(), {}, widthOf);
      ends.insert(next, {&start, &end, *frame});
      if (ends.size() > kMostEnds) ends.pop_back();
    }
    return ends;
  }

  bool IsRead(const Guard& guard) const { return symbols_.Contains(guard.Middle()); }

  void Try(const SymbolFrame& frame, int blur) {
    if (context_.IsTimedOut()) return;
    std::optional<StackedSymbol> symbol;
    Attempt attempt(image_, frame, blur);
    failures_.Guard([&] { symbol = attempt.Read(); });
    if (!symbol) {
      context_.Note([&] { return ScanNote("PDF417", attempt.Missing(), frame.Corners()); });
    }
    // Guards that seem to go on into the next symbol lead to the same one again.
    if (symbol && !symbols_.Contains(Between(symbol->corners[0], symbol->corners[2], 0.5))) {
      symbols_.Add(std::move(*symbol));
      WorkLimit::Forgive();
    }
  }

  const ScanContext& context_;
  const GrayImage& image_;
  const std::span<const Guard> guards_;
  StackedSymbols symbols_;
  Failures failures_;
};

}  // namespace

std::vector<StackedSymbol> ReadAll(const ScanContext& context, std::span<const Guard> guards) {
  return Pass(context, guards).Read();
}

}  // namespace Pdf417Reader
}  // namespace korvo::scanner
