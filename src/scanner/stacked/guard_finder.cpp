#include "scanner/stacked/guard_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <span>
#include <utility>

#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"

namespace korvo::scanner::GuardFinder {
namespace {

constexpr float kLeastScore = 0.8f, kLeastMeanScore = 0.94f;
constexpr size_t kMostGuards = 200;

// What both patterns have: a wide bar that begins them, and a space that is wider than the others.
struct Shape {
  bool isStop;
  int modules, bar;
  int space, spaceEnd;  // its number among the elements, and where it ends

  // Of a symbol's codewords, from the pattern's first module.
  int Edge() const { return isStop ? 0 : modules; }
  const BlurredPattern& Pattern(int blur) const {
    return isStop ? StackedPatterns::Stop(blur) : StackedPatterns::Start(blur);
  }
};
constexpr Shape kStart{false, 17, 8, 7, 17}, kStop{true, 18, 7, 3, 12};

const Shape& ShapeOf(bool isStop) { return isStop ? kStop : kStart; }

// Where a pattern was seen on one line.
struct Hit {
  PointD edge;  // that faces the codewords
  PointD way;   // one module
};

// The same pattern on several lines.
struct Chain {
  bool isStop;
  int lastLine;
  std::vector<Hit> hits;
};

// Parallel lines across the image: for each pixel along one axis they move so many halves of one
// along the other. No row of a symbol leans more than 14 degrees against the nearest of them.
struct Lines {
  bool isDown;
  int halves;
  int step;  // from line to line, in pixels along the second axis
};
constexpr Lines kLines[] = {{false, 0, 4}, {true, 0, 4},   {false, 2, 5}, {false, -2, 5},
                            {false, 1, 5}, {false, -1, 5}, {true, 1, 5},  {true, -1, 5}};

class Search {
 public:
  Search(const GrayImage& image, const GrayImage& binary) : image_(image), binary_(binary) {}

  void LookAlong(const Lines& lines) {
    const int width = binary_.Width(), height = binary_.Height();
    const int length = lines.isDown ? height : width, breadth = lines.isDown ? width : height;
    const int lean = std::abs(lines.halves), sign = lines.halves < 0 ? -1 : 1;
    const ptrdiff_t along = lines.isDown ? width : 1, aside = sign * (lines.isDown ? 1 : width);
    next_ = {along + lean / 2 * aside, along + (lean + 1) / 2 * aside};
    way_ = lines.isDown ? PointD{lines.halves / 2.0, 1} : PointD{1, lines.halves / 2.0};
    line_ = 0;
    for (int start = lines.step / 2 - length * lean / 2; start < breadth; start += lines.step) {
      // The part that runs through the image. It begins with an even pixel.
      const int first = start < 0 ? (-2 * start + 2 * lean - 1) / lean / 2 * 2 : 0;
      const int end = lean ? std::min(length, 2 * (breadth - start) / lean) : length;
      const int side = start + first * lean / 2;
      if (end > first) LookAt(lines, first, sign > 0 ? side : breadth - 1 - side, end - first);
      ++line_;
    }
    std::ranges::move(open_, std::back_inserter(chains_));
    open_.clear();
  }

  const std::vector<Chain>& Chains() const { return chains_; }

 private:
  void LookAt(const Lines& lines, int along, int aside, int length) {
    const Point from = lines.isDown ? Point{aside, along} : Point{along, aside};
    edges_.clear();
    uint8_t before = 255;
    const uint8_t* pixel = binary_.Row(from.y) + from.x;
    for (int i = 0; i < length; ++i) {
      if (*pixel != before) {
        before = *pixel;
        edges_.push_back(i);
      }
      pixel += next_[i % 2];
    }
    if (before == 0) edges_.push_back(length);
    pixels_ = image_.Row(from.y) + from.x;
    length_ = length;
    // An edge lies half a step before its pixel's centre.
    first_ = PointD{from.x + 0.5, from.y + 0.5} - way_ * 0.5;
    for (size_t i = 0; i + 1 < edges_.size(); i += 2) {
      if (edges_[i + 1] - edges_[i] < kStop.bar - 1) continue;
      for (const Shape& shape : {kStart, kStop}) {
        LookFrom(shape, i, 1);
        LookFrom(shape, i + 1, -1);
      }
    }
    std::erase_if(open_, [&](Chain& chain) {
      if (line_ - chain.lastLine < 4) return false;
      chains_.push_back(std::move(chain));
      return true;
    });
  }

  // Looks for the widest space where the pattern has it. Blur, and only blur, may have swallowed
  // what stands between it and the bar.
  void LookFrom(const Shape& shape, size_t first, int sign) {
    const int at = edges_[first];
    const double module = std::abs(edges_[first + sign] - at) / static_cast<double>(shape.bar);
    const size_t count = sign > 0 ? edges_.size() - first : first + 1;
    const auto edge = [&](size_t n) {
      return std::abs(edges_[first + sign * static_cast<ptrdiff_t>(n)] - at) / module;
    };
    const auto all = static_cast<size_t>(shape.space);
    for (size_t n = 1; n + 1 < count && n <= all + 2; n += 2) {
      const double begin = edge(n), end = edge(n + 1);
      if (end > shape.spaceEnd - 1.5) {
        const bool isThere = end < shape.spaceEnd + 1.5 && begin > shape.spaceEnd - 5 &&
                             begin < shape.spaceEnd - 1.5;
        if (isThere && (n >= all || IsSoft(shape, at, module * sign))) {
          Measure(shape, at, module * sign);
        }
        return;
      }
      if (end - begin > 2.7) return;
    }
  }

  uint8_t PixelAt(int i) const { return pixels_[i / 2 * (next_[0] + next_[1]) + i % 2 * next_[0]]; }

  // Whether the bar's first edge is blurred.
  bool IsSoft(const Shape& shape, int at, double module) const {
    const auto grey = [&](double modules) {
      const int i = static_cast<int>(std::floor(at + modules * module));
      return static_cast<int>(PixelAt(std::clamp(i, 0, length_ - 1)));
    };
    const int dark = grey(shape.bar / 2.0), light = grey(shape.spaceEnd - 1.5);
    return 8 * (grey(0.5) - dark) > light - dark;
  }

  // Fits the pattern that may begin there in grey.
  void Measure(const Shape& shape, int at, double module) {
    constexpr int kAround = 3;
    const PointD from = first_ + way_ * at, way = way_ * module;
    ModuleLine line(-kAround, shape.modules + 2 * kAround);
    line.Add(image_, [&](double place) { return from + way * place; });
    struct Fit {
      double begin, end;
      int blur;
      float score = 0;
    } best{0, static_cast<double>(shape.modules), 1};
    std::array<float, BlurredPattern::kMostModules> seen;
    const auto look = [&](double begin, double end, int blur) {
      line.Read(begin, shape.modules, seen.data(), (end - begin) / shape.modules);
      const float score = shape.Pattern(blur).Score(seen.data());
      if (score > best.score) best = {begin, end, blur, score};
    };
    for (const double step : {0.6, 0.3, 0.15, 0.07}) {
      const Fit middle = best;
      for (const double end : {-step, 0.0, step}) {
        for (const double begin : {-step, 0.0, step}) {
          look(middle.begin + begin, middle.end + end, middle.blur);
        }
      }
      for (int blur = 0; blur < StackedPatterns::kBlurs; ++blur) look(best.begin, best.end, blur);
      if (best.score < 0.7f) return;
    }
    if (best.score < kLeastScore) return;
    Add(shape.isStop, {from + way * (shape.isStop ? best.begin : best.end),
                       way * ((best.end - best.begin) / shape.modules)});
  }

  void Add(bool isStop, const Hit& hit) {
    for (Chain& chain : open_) {
      const Hit& last = chain.hits.back();
      if (chain.isStop != isStop || chain.lastLine == line_ || Dot(last.way, hit.way) < 0) continue;
      const double module = Length(hit.way), before = Length(last.way);
      const double aside = std::abs(Dot(hit.edge - last.edge, way_)) / Length(way_);
      const double apart = std::abs(Dot(hit.edge - last.edge, Across(way_))) / Length(way_);
      if (aside > 1.2 * apart + module || std::abs(module - before) > 0.25 * before) continue;
      chain.hits.push_back(hit);
      chain.lastLine = line_;
      return;
    }
    open_.push_back({isStop, line_, {hit}});
  }

  const GrayImage& image_;
  const GrayImage& binary_;
  // Of the lines in turn:
  PointD way_;
  std::array<ptrdiff_t, 2> next_{};  // from even and odd pixels
  // Of a line:
  int line_ = 0, length_ = 0;
  const uint8_t* pixels_ = nullptr;
  PointD first_;
  std::vector<int> edges_;  // the first is from light to dark
  std::vector<Chain> open_, chains_;
};

// Follows the wide bar to its end, which is the symbol's.
PointD Follow(const GrayImage& image, PointD middle, PointD module, PointD step) {
  const auto grey = [&](PointD p) {
    float sum = 0;
    for (const double aside : {-2.0, 0.0, 2.0}) {
      const PointD q = p + module * aside;
      sum += image.Bilinear(static_cast<float>(q.x), static_cast<float>(q.y));
    }
    return sum / 3;
  };
  const float darkest = grey(middle);
  float lightest = darkest;
  for (int i = -8; i < 18; ++i) lightest = std::max(lightest, grey(middle + module * i));
  const float threshold = (darkest + lightest) / 2;
  const double limit = 2.0 * std::max(image.Width(), image.Height());
  double end = 0;
  for (double way = 0; way < limit && way < end + std::max(2.0, Length(module)); way += 0.5) {
    if (grey(middle + step * way) < threshold) end = way + 0.25;
  }
  return middle + step * end;
}

// Looks at the whole height at once: what is no guard is not the same everywhere.
void Confirm(const GrayImage& image, Guard& guard) {
  constexpr int kLines = 12;
  const Shape& shape = ShapeOf(guard.isStop);
  ModuleLine line(-1, shape.modules + 2);
  const PointD down = guard.Down(), first = guard.edge - guard.way * shape.Edge();
  const double top = Dot(guard.top - guard.edge, down),
               bottom = Dot(guard.bottom - guard.edge, down);
  for (int i = 0; i < kLines; ++i) {
    const PointD from = first + down * (top + (bottom - top) * (i + 0.5) / kLines);
    line.Add(image, [&](double module) { return from + guard.way * module; });
  }
  std::array<float, BlurredPattern::kMostModules> seen;
  line.Read(0, shape.modules, seen.data());
  for (int blur = 0; blur < StackedPatterns::kBlurs; ++blur) {
    const float score = shape.Pattern(blur).Score(seen.data());
    if (score <= guard.score) continue;
    guard.score = score;
    guard.blur = blur;
  }
}

Guard ToGuard(const GrayImage& image, const Chain& chain) {
  Guard guard;
  guard.isStop = chain.isStop;
  const double share = 1.0 / static_cast<double>(chain.hits.size());
  for (const Hit& hit : chain.hits) {
    guard.way = guard.way + hit.way * share;
    guard.edge = guard.edge + hit.edge * share;
  }
  // The edge's direction: the lines are equally far apart, so that only the other axis has errors.
  const PointD across = Unit(Across(guard.way)), along = Unit(guard.way);
  double squares = 0, products = 0;
  for (const Hit& hit : chain.hits) {
    const PointD off = hit.edge - guard.edge;
    squares += Dot(off, across) * Dot(off, across);
    products += Dot(off, across) * Dot(off, along);
  }
  const PointD down = Unit(across + along * (squares > 0 ? products / squares : 0));
  const Shape& shape = ShapeOf(chain.isStop);
  const PointD middle = guard.edge + guard.way * (shape.bar / 2.0 - shape.Edge());
  guard.top = Follow(image, middle, guard.way, down * -1);
  guard.bottom = Follow(image, middle, guard.way, down);
  Confirm(image, guard);
  return guard;
}

}  // namespace

std::vector<Guard> Find(const ImageView& view, const std::function<bool()>& stop) {
  Search search(view.Image(), view.Threshold());
  for (const Lines& lines : kLines) {
    if (!stop()) search.LookAlong(lines);
  }
  std::vector<Guard> found, guards;
  for (const Chain& chain : search.Chains()) {
    if (chain.hits.size() > 1) found.push_back(ToGuard(view.Image(), chain));
  }
  // Lines of several directions see the same guard.
  std::ranges::stable_sort(found, std::greater(), &Guard::score);
  for (const Guard& guard : found) {
    if (guard.score < kLeastMeanScore) break;
    const auto isSame = [&](const Guard& other) {
      return other.isStop == guard.isStop && Dot(other.way, guard.way) > 0 &&
             Length(other.Middle() - guard.Middle()) < 4 * Length(guard.way);
    };
    if (std::ranges::none_of(guards, isSame)) guards.push_back(guard);
  }
  std::ranges::stable_sort(guards, std::greater(), &Guard::Height);
  if (guards.size() > kMostGuards) guards.resize(kMostGuards);
  return guards;
}

}  // namespace korvo::scanner::GuardFinder
