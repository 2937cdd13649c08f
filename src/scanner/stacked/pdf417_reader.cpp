#include "scanner/stacked/pdf417_reader.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>

#include "scanner/imaging/least_squares.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"
#include "scanner/stacked/pdf417_data_decoder.h"
#include "symbology/pdf417_tables.h"

namespace korvo::scanner::Pdf417Reader {
namespace {

using symbology::Pdf417Limits;
using symbology::Pdf417RowIndicators;

constexpr int kCodeword = symbology::kPdf417CodewordModules;

double Cross(PointD a, PointD b) { return a.x * b.y - a.y * b.x; }

// Where the line from `a` along `way` crosses that from `b` along `other`.
PointD Meet(PointD a, PointD way, PointD b, PointD other) {
  return a + way * (Cross(b - a, other) / Cross(way, other));
}

// An edge that all rows begin or end at.
struct Edge {
  PointD top, bottom;
  double module;  // its length along the rows here

  PointD At(double place) const { return Between(top, bottom, place); }
};

// From the first row indicator to the second, seen in perspective.
class Frame {
 public:
  Frame(const Edge& left, const Edge& right, double modules)
      : left_(left), right_(right), modules_(modules) {
    bend_ = std::sqrt(left.module / right.module) - 1;
  }
  double Modules() const { return modules_; }
  void SetModules(double modules) { modules_ = modules; }
  double Height() const { return Length(left_.bottom - left_.top); }
  Edge& Left() { return left_; }
  Edge& Right() { return right_; }

  PointD At(double module, double leftPlace, double rightPlace) const {
    const double part = module / modules_;
    return Between(left_.At(leftPlace), right_.At(rightPlace),
                   (1 + bend_) * part / (1 + bend_ * part));
  }

 private:
  Edge left_, right_;
  double modules_, bend_;
};

// A row indicator as one line shows it.
struct Indication {
  double place;  // of the line
  int table, value;
  float score;

  int Row() const { return 3 * (value / 30) + table; }
};

// Where rows run: places on an edge by row number.
struct RowPlaces {
  std::array<double, 3> factors{};
  double At(double row) const { return factors[0] + row * (factors[1] + row * factors[2]); }
};

std::optional<RowPlaces> FitRows(std::vector<Indication> seen, int rows) {
  if (seen.size() < 2) return std::nullopt;
  // The middle one of all slopes is right even where a third of the lines is not.
  std::vector<double> slopes;
  for (const auto& a : seen) {
    for (const auto& b : seen) {
      if (b.Row() > a.Row()) slopes.push_back((b.place - a.place) / (b.Row() - a.Row()));
    }
  }
  if (slopes.empty()) return std::nullopt;
  const auto middle = [](std::vector<double>& values) {
    std::ranges::nth_element(values, values.begin() + values.size() / 2);
    return values[values.size() / 2];
  };
  const double slope = middle(slopes);
  if (slope <= 0) return std::nullopt;
  std::vector<double> starts;
  for (const auto& a : seen) starts.push_back(a.place - slope * a.Row());
  RowPlaces fit{{middle(starts), slope, 0}};
  for (const double most : {2.0, 1.0, 0.7}) {
    LeastSquares<3> squares;
    int count = 0, first = rows, last = 0;
    for (const auto& a : seen) {
      const double row = a.Row();
      if (std::abs(a.place - fit.At(row)) > most * slope) continue;
      squares.Add({1, row / rows, row * row / rows / rows}, a.place);
      ++count;
      first = std::min(first, a.Row());
      last = std::max(last, a.Row());
    }
    if (count < 4 || last - first < 2) break;
    const auto factors = squares.Solve(last - first < 5 ? 0.1 : 1e-4);
    fit = {{factors[0], factors[1] / rows, factors[2] / rows / rows}};
  }
  return fit;
}

class Attempt {
 public:
  // Without a guard on one side, the frame reaches only two codewords away from the other one.
  Attempt(const GrayImage& image, const Frame& frame, int blur, bool hasLeft, bool hasRight)
      : image_(image), frame_(frame), blur_(blur), hasLeft_(hasLeft), hasRight_(hasRight) {}

  std::optional<StackedSymbol> Read() {
    if (!ReadIndicators()) return std::nullopt;
    const auto left = FitRows(Keep(left_, true), size_.rows);
    const auto right = FitRows(Keep(right_, false), size_.rows);
    if (!left && !right) return std::nullopt;
    leftRows_ = left ? *left : *right;
    rightRows_ = right ? *right : *left;
    if (hasLeft_ && hasRight_) {
      frame_.SetModules(kCodeword * (size_.columns + 2));
    } else {
      Reach();
    }
    ReadCodewords();
    auto text = Correct();
    if (!text) return std::nullopt;
    return StackedSymbol{std::move(*text), false, Corners()};
  }

 private:
  // A few lines first: they show whether there is a symbol at all.
  bool ReadIndicators() {
    constexpr int kFirst = 12, kMost = 60;
    const int lines = std::clamp(static_cast<int>(frame_.Height()), kFirst, kMost);
    for (const int count : {kFirst, lines}) {
      left_.clear();
      right_.clear();
      for (int i = 0; i < count; ++i) {
        const double place = (i + 0.5) / count;
        if (hasLeft_) left_.push_back(ReadIndicator(place, 0));
        if (hasRight_) right_.push_back(ReadIndicator(place, frame_.Modules() - kCodeword));
      }
      if (!Vote()) return false;
    }
    return IsPossible();
  }

  Indication ReadIndicator(double place, double from) const {
    ModuleLine line(from - 1, kCodeword + 2);
    line.Add(image_, [&](double module) { return frame_.At(module, place, place); });
    std::array<float, kCodeword> modules;
    line.Read(from, kCodeword, modules.data());
    Indication best{place, 0, -1, 0};
    for (int table = 0; table < 3; ++table) {
      const PatternMatch match = StackedPatterns::Codewords(blur_, table).Match(modules.data());
      if (match.score > best.score) best = {place, table, match.pattern, match.score};
    }
    return best;
  }

  // What number of Pdf417RowIndicators it tells.
  static int NumberOf(const Indication& seen, bool isLeft) {
    return isLeft ? seen.table : (seen.table + 2) % 3;
  }

  bool Vote() {
    std::array<std::array<float, 30>, 3> votes{};
    const auto add = [&](const std::vector<Indication>& all, bool isLeft) {
      for (const auto& seen : all) {
        if (seen.value < 0 || seen.value >= 900 || seen.score < 0.6f) continue;
        votes[NumberOf(seen, isLeft)][seen.value % 30] += seen.score * seen.score;
      }
    };
    add(left_, true);
    add(right_, false);
    std::array<int, 3> numbers;
    float all = 0, best = 0;
    for (int i = 0; i < 3; ++i) {
      const auto most = std::ranges::max_element(votes[i]);
      numbers[i] = static_cast<int>(most - votes[i].begin());
      all += std::accumulate(votes[i].begin(), votes[i].end(), 0.0f);
      best += *most;
    }
    size_ = {3 * numbers[0] + numbers[1] % 3 + 1, numbers[2] + 1, numbers[1] / 3};
    agreement_ = best / (all + 1);
    return agreement_ > 0.4f;
  }

  bool IsPossible() const {
    const int all = size_.rows * size_.columns;
    return size_.rows >= Pdf417Limits::kMinRows && size_.rows <= Pdf417Limits::kMaxRows &&
           size_.level <= Pdf417Limits::kMaxLevel && all <= Pdf417Limits::kMaxCodewords &&
           all > symbology::Pdf417CheckCodewords(size_.level);
  }

  // Those that tell the symbol's size.
  std::vector<Indication> Keep(const std::vector<Indication>& all, bool isLeft) const {
    std::vector<Indication> kept;
    for (const auto& seen : all) {
      if (seen.value >= 0 && seen.Row() < size_.rows &&
          seen.value % 30 == size_.Value(NumberOf(seen, isLeft))) {
        kept.push_back(seen);
      }
    }
    return kept;
  }

  // How plain the codewords are that begin at a module of the frame, near both ends of their bars.
  float Clarity(double from) const {
    constexpr int kMost = 8;
    const int count = std::min(kMost, size_.rows);
    float clarity = 0;
    for (int i = 0; i < count; ++i) {
      const int row = (2 * i + 1) * size_.rows / (2 * count);
      for (const double aside : {-0.3, 0.3}) {
        const double left = leftRows_.At(row + aside), right = rightRows_.At(row + aside);
        ModuleLine line(from, kCodeword);
        line.Add(image_, [&](double module) { return frame_.At(module, left, right); });
        std::array<float, kCodeword> modules;
        line.Read(from, kCodeword, modules.data());
        clarity += StackedPatterns::Codewords(blur_, row % 3).Match(modules.data()).score;
      }
    }
    return clarity;
  }

  // Moves the far edge away, twice as far each time, and there to where codewords are plainest.
  void Reach() {
    const int last = size_.columns + 1;
    Settle();
    for (int reach = 2; reach < last;) {
      const int next = std::min(2 * reach, last);
      Stretch(reach, next);
      reach = next;
      Settle();
    }
    Stretch(last, last + 1);
  }

  Edge& NearEdge() { return hasLeft_ ? frame_.Left() : frame_.Right(); }
  Edge& FarEdge() { return hasLeft_ ? frame_.Right() : frame_.Left(); }

  void Stretch(int reach, int next) {
    const double longer = static_cast<double>(next) / reach;
    const Edge& near = NearEdge();
    Edge& far = FarEdge();
    far.top = Between(near.top, far.top, longer);
    far.bottom = Between(near.bottom, far.bottom, longer);
    frame_.SetModules(kCodeword * next);
  }

  void Settle() {
    Edge& far = FarEdge();
    const double codeword = hasLeft_ ? frame_.Modules() - kCodeword : 0;
    const PointD row = (far.bottom - far.top) * leftRows_.factors[1];
    const PointD module = Unit(far.top - NearEdge().top) * far.module;
    const std::pair<PointD, PointD> moves[] = {{row, row}, {module, module}, {row, row * -1}};
    float best = Clarity(codeword);
    for (const double step : {0.5, 0.25, 0.12}) {
      for (const auto& [top, bottom] : moves) {
        for (const double way : {step, -step}) {
          const Edge before = far;
          far.top = far.top + top * way;
          far.bottom = far.bottom + bottom * way;
          const float clarity = Clarity(codeword);
          if (clarity > best) {
            best = clarity;
            break;
          }
          far = before;
        }
      }
    }
  }

  void ReadCodewords() {
    for (int row = 0; row < size_.rows; ++row) {
      ModuleLine line(-2, frame_.Modules() + 4);
      for (const double aside : {-0.22, 0.0, 0.22}) {
        const double left = leftRows_.At(row + aside), right = rightRows_.At(row + aside);
        line.Add(image_, [&](double module) { return frame_.At(module, left, right); });
      }
      const PatternSet& patterns = StackedPatterns::Codewords(blur_, row % 3);
      std::vector<PatternMatch> matches(size_.columns);
      double shift = 0;
      const auto read = [&](int i) {
        std::array<float, kCodeword> modules;
        PatternMatch best;
        double bestAside = 0;
        for (const double aside : {0.0, -0.25, 0.25}) {
          line.Read(kCodeword * (i + 1) + shift + aside, kCodeword, modules.data());
          const PatternMatch match = patterns.Match(modules.data());
          if (match.score > best.score) {
            best = match;
            bestAside = aside;
          }
        }
        shift += bestAside / 2;
        matches[i] = best;
      };
      const int middle = !hasRight_ ? size_.columns : !hasLeft_ ? 0 : size_.columns / 2;
      for (int i = 0; i < middle; ++i) read(i);
      shift = 0;
      for (int i = size_.columns; i-- > middle;) read(i);
      matches_.insert(matches_.end(), matches.begin(), matches.end());
    }
  }

  std::optional<Pdf417Text> Correct() const {
    const int check = symbology::Pdf417CheckCodewords(size_.level);
    std::vector<int> order(matches_.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {},
                             [&](int i) { return matches_[i].score - matches_[i].second; });
    for (const double share : {0.0, 0.3, 0.6, 0.9}) {
      std::vector<int> codewords;
      for (const PatternMatch& match : matches_) codewords.push_back(match.pattern);
      const int unread = static_cast<int>(share * (check - 2));
      for (int i = 0; i < unread; ++i) codewords[order[i]] = Pdf417DataDecoder::kUnread;
      if (auto text = Pdf417DataDecoder::Decode(codewords, check)) return text;
    }
    return std::nullopt;
  }

  std::array<PointD, 4> Corners() const {
    constexpr double kStart = 17, kStop = 18;
    const auto at = [&](double module, double row) {
      return frame_.At(module, leftRows_.At(row), rightRows_.At(row));
    };
    const double right = frame_.Modules() + kStop, bottom = size_.rows - 0.5;
    return {at(-kStart, -0.5), at(right, -0.5), at(right, bottom), at(-kStart, bottom)};
  }

  const GrayImage& image_;
  Frame frame_;
  const int blur_;
  const bool hasLeft_, hasRight_;
  float agreement_ = 0;
  std::vector<Indication> left_, right_;
  Pdf417RowIndicators size_{};
  RowPlaces leftRows_, rightRows_;
  std::vector<PatternMatch> matches_;
};

Edge EdgeOf(const Guard& guard, PointD top, PointD bottom) {
  const PointD down = guard.Down(), along = Unit(top + bottom);
  return {Meet(guard.top, top, guard.edge, down), Meet(guard.bottom, bottom, guard.edge, down),
          std::abs(Cross(guard.way, down) / Cross(along, down))};
}

std::optional<Frame> Pair(const Guard& start, const Guard& stop) {
  if (start.isStop || !stop.isStop) return std::nullopt;
  const PointD way = start.way, between = stop.edge - start.edge;
  if (Dot(way, stop.way) < 0.5 * Length(way) * Length(stop.way)) return std::nullopt;
  if (Dot(start.Down(), stop.Down()) < 0.5) return std::nullopt;
  if (Dot(way, between) < 0.5 * Length(way) * Length(between)) return std::nullopt;
  const double heights = start.Height() / stop.Height();
  if (heights < 0.4 || heights > 2.5) return std::nullopt;
  const PointD top = Unit(stop.top - start.top), bottom = Unit(stop.bottom - start.bottom);
  if (Dot(top, bottom) < 0.6) return std::nullopt;
  const Edge left = EdgeOf(start, top, bottom), right = EdgeOf(stop, top, bottom);
  const double modules =
      Length(right.At(0.5) - left.At(0.5)) / std::sqrt(left.module * right.module);
  if (modules < 2.6 * kCodeword || modules > 33 * kCodeword) return std::nullopt;
  return Frame(left, right, modules);
}

// With the guard of one side alone. The rows' direction is a guess.
Frame Lean(const Guard& guard, double degrees) {
  const double angle = degrees * std::numbers::pi / 180;
  const PointD across = Across(guard.Down()) * -1, down = guard.Down();
  const PointD along = across * std::cos(angle) + down * std::sin(angle);
  const Edge near = EdgeOf(guard, along, along);
  constexpr int kReach = 2 * kCodeword;
  const PointD way = along * (near.module * (guard.isStop ? -kReach : kReach));
  const Edge far{near.top + way, near.bottom + way, near.module};
  return guard.isStop ? Frame(far, near, kReach) : Frame(near, far, kReach);
}

class Pass {
 public:
  Pass(const ImageView& view, const std::function<bool()>& stop)
      : image_(view.Image()), stop_(stop) {
    guards_ = GuardFinder::Find(view, stop);
  }

  std::vector<StackedSymbol> Read() {
    for (const Guard& start : guards_) {
      for (const Guard& end : guards_) {
        if (start.isStop || !end.isStop || IsRead(start) || IsRead(end)) continue;
        if (const auto frame = Pair(start, end)) Try(*frame, start.blur, true, true);
      }
    }
    for (const Guard& guard : guards_) {
      for (const double lean : {0, 8, -8, 16, -16, 24, -24, 32, -32}) {
        if (IsRead(guard)) break;
        Try(Lean(guard, lean), guard.blur, !guard.isStop, guard.isStop);
      }
    }
    return std::move(symbols_);
  }

 private:
  static constexpr int kMostAttempts = 500;

  bool IsRead(const Guard& guard) const {
    const PointD middle = Between(guard.top, guard.bottom, 0.5);
    return std::ranges::any_of(symbols_, [&](const StackedSymbol& symbol) {
      for (int i = 0; i < 4; ++i) {
        const PointD corner = symbol.corners[i], next = symbol.corners[(i + 1) % 4];
        if (Cross(next - corner, middle - corner) < 0) return false;
      }
      return true;
    });
  }

  void Try(const Frame& frame, int blur, bool hasLeft, bool hasRight) {
    if (attempts_ == kMostAttempts || stop_()) return;
    ++attempts_;
    auto symbol = Attempt(image_, frame, blur, hasLeft, hasRight).Read();
    if (symbol) symbols_.push_back(std::move(*symbol));
  }

  const GrayImage& image_;
  const std::function<bool()>& stop_;
  std::vector<Guard> guards_;
  std::vector<StackedSymbol> symbols_;
  int attempts_ = 0;
};

}  // namespace

std::vector<StackedSymbol> ReadAll(const ImageView& view, const std::function<bool()>& stop) {
  return Pass(view, stop).Read();
}

}  // namespace korvo::scanner::Pdf417Reader
