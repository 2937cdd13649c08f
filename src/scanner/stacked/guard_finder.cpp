#include "scanner/stacked/guard_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <utility>

#include "common/numbers.h"
#include "scanner/context/scan_context.h"
#include "scanner/context/work_limit.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"

namespace korvo::scanner::GuardFinder {
namespace {

// How like the pattern a line must be, before and while its place is worked out, and then.
constexpr float kLeastAtFirst = 0.7f, kLeastMeanwhile = 0.85f, kLeastScore = 0.9f;
constexpr float kLeastMeanScore = 0.94f;  // of all lines together; by photographs
constexpr size_t kLeastHits = 2;          // lines that show it
constexpr size_t kMostGuards = 4000;      // by worst_pictures

// What both patterns have: a wide bar that begins them, and a space that is wider than the others.
struct Shape {
  Sighting::Kind kind;
  int modules, bar;
  int space, spaceEnd;  // its number among the elements, and where it ends

  // Of a symbol's codewords, from the pattern's first module.
  int Edge() const { return kind == Sighting::kStop ? 0 : modules; }
  const BlurredPattern& Pattern(int blur) const {
    return kind == Sighting::kStop ? StackedPatterns::Stop(blur) : StackedPatterns::Start(blur);
  }
  // As Pattern() has them.
  Modules Read(const ModuleLine& line, double begin, double end) const {
    const double module = (end - begin) / modules;
    return line.Read(begin - module, modules + 1, module);
  }
};
constexpr Shape kStart{Sighting::kStart, 17, 8, 7, 17}, kStop{Sighting::kStop, 18, 7, 3, 12};

const Shape& ShapeOf(const Guard& guard) { return guard.isStop ? kStop : kStart; }

// Whether the bar's first edge is blurred.
bool IsSoft(const Shape& shape, const GrayImage& image, PointD from, PointD module) {
  const auto grey = [&](double modules) {
    const PointD p = from + module * modules;
    return static_cast<int>(image.GetPixel(static_cast<int>(p.x), static_cast<int>(p.y)));
  };
  const int dark = grey(shape.bar / 2.0), light = grey(shape.spaceEnd - 1.5);
  return 8 * (grey(0.5) - dark) > light - dark;
}

// Looks behind a wide bar, or before it where `sign` is -1, for the widest space. Blur, and only
// blur, may have swallowed what stands between both.
std::optional<Sighting> LookBehind(const EdgeLine& line, size_t first, int sign, const Shape& shape,
                                   const GrayImage& image) {
  const int at = line.edges[first], bar = std::abs(line.edges[first + sign] - at);
  const double perPixel = static_cast<double>(shape.bar) / bar;
  const size_t count = sign > 0 ? line.edges.size() - first : first + 1;
  const auto edge = [&](size_t n) {  // in modules
    return std::abs(line.edges[first + sign * static_cast<ptrdiff_t>(n)] - at) * perPixel;
  };
  // A space of a module, or two that have grown together.
  constexpr double kWidest = 2.7;
  constexpr double kMostOff = 1.5;  // of the space's ends; by photographs
  const int spaceBegin = shape.spaceEnd - 3;
  const auto all = static_cast<size_t>(shape.space);
  double widestBar = 0;
  for (size_t n = 1; n + 1 < count && n <= all + 2; n += 2) {
    const double begin = edge(n), end = edge(n + 1);
    if (n > 1) widestBar = std::max(widestBar, begin - edge(n - 1));
    if (end <= shape.spaceEnd - kMostOff) {
      if (end - begin > kWidest) break;
      continue;
    }
    // The widest space ends here, or this is another pattern.
    if (end >= shape.spaceEnd + kMostOff || std::abs(begin - spaceBegin) >= kMostOff) break;
    Sighting sighting{shape.kind, line.At(at), line.way * (sign / perPixel)};
    sighting.isSharp = n == all;
    const bool isPattern = sighting.isSharp ? widestBar <= 1.7 + perPixel
                                            : IsSoft(shape, image, sighting.place, sighting.module);
    return isPattern ? std::optional(sighting) : std::nullopt;
  }
  return std::nullopt;
}

// Where the pattern was seen on one line, measured in grey.
struct Hit {
  PointD edge;  // that faces the codewords
  PointD way;   // one module
};

std::optional<Hit> Fit(const GrayImage& image, const Shape& shape, const Sighting& sighting) {
  constexpr int kAround = 3;  // modules, for both ends to move in
  ModuleLine line(-kAround, shape.modules + 2 * kAround);
  line.Add(image, [&](double module) { return sighting.place + sighting.module * module; });
  struct {
    double begin, end;
    int blur;
    float score;
    Modules seen;
  } best{0, static_cast<double>(shape.modules), 1, 0, shape.Read(line, 0, shape.modules)};
  const auto tryBlur = [&](int blur) {
    const float score = shape.Pattern(blur).Score(best.seen);
    if (score > best.score) best.blur = blur, best.score = score;
  };
  for (const int print : {1, 4, StackedPatterns::kFat}) tryBlur(print);
  if (best.score < kLeastAtFirst) return std::nullopt;
  for (const double step : {0.6, 0.3, 0.15, 0.07}) {
    WorkLimit::Count(800);
    const double middleBegin = best.begin, middleEnd = best.end;
    const BlurredPattern& pattern = shape.Pattern(best.blur);
    for (const double endStep : {-step, 0.0, step}) {
      for (const double beginStep : {-step, 0.0, step}) {
        if (beginStep == 0 && endStep == 0) continue;  // known
        const double begin = middleBegin + beginStep, end = middleEnd + endStep;
        const Modules seen = shape.Read(line, begin, end);
        const float score = pattern.Score(seen);
        if (score > best.score) best = {begin, end, best.blur, score, seen};
      }
    }
    const int blur = best.blur % StackedPatterns::kFat;  // fat bars are as sharp as the first ones
    if (blur > 0) tryBlur(blur - 1);
    if (blur + 1 < StackedPatterns::kBlurs) tryBlur(blur + 1);
    if (blur < 2) tryBlur(StackedPatterns::kFat);
    if (best.score < kLeastMeanwhile) return std::nullopt;
  }
  if (best.score < kLeastScore) return std::nullopt;
  return Hit{
      sighting.place + sighting.module * (shape.kind == Sighting::kStop ? best.begin : best.end),
      sighting.module * ((best.end - best.begin) / shape.modules)};
}

// Follows the wide bar to its end, which is the symbol's.
PointD Follow(const GrayImage& image, PointD middle, PointD module, PointD step) {
  const auto grey = [&](PointD p) {
    float sum = 0;
    for (const double aside : {-2.0, 0.0, 2.0}) sum += image.Bilinear(p + module * aside);
    return sum / 3;
  };
  const float darkest = grey(middle);
  float lightest = darkest;
  for (int i = -8; i < 18; ++i) lightest = std::max(lightest, grey(middle + module * i));
  const float threshold = (darkest + lightest) / 2;
  const auto isDark = [&](int halves) { return grey(middle + step * (halves / 2.0)) < threshold; };
  // As long as the next dark place is no farther than this, what lies between makes no difference.
  const int farthest = ToInt(2 * std::max(2.0, Length(module)));
  int last = 0;
  for (int next = farthest; next > 0; --next) {
    WorkLimit::Count(20);
    if (isDark(last + next)) last += std::exchange(next, farthest + 1);
  }
  return middle + step * (last / 2.0 + 0.25);
}

// No symbol is as low as this. Without a height there would be no direction either.
bool IsHigh(const Guard& guard) { return guard.Height() > 2 * Length(guard.way); }

// The same for what lines show of it, two of which may be missing at its ends: letters are full of
// lower pieces. Blur leaves no more than that of some symbols.
bool MayBeHigh(const SightingChain& chain) {
  if (!chain[0].isSharp) return true;
  const double lines = static_cast<double>(chain.size());
  const double height = Length(chain.back().place - chain.front().place);
  return height * (lines + 1) > 3 * Length(chain[0].module) * (lines - 1);
}

// Looks at the whole height at once: what is no guard is not the same everywhere.
void Confirm(const GrayImage& image, Guard& guard) {
  constexpr int kLines = 12;  // from top to bottom
  guard.score = 0;
  const Shape& shape = ShapeOf(guard);
  ModuleLine line(-2, shape.modules + 3);
  const PointD down = guard.Down(), first = guard.edge - guard.way * shape.Edge();
  const double top = Dot(guard.top - guard.edge, down),
               bottom = Dot(guard.bottom - guard.edge, down);
  for (int i = 0; i < kLines; ++i) {
    const PointD from = first + down * (top + (bottom - top) * (i + 0.5) / kLines);
    line.Add(image, [&](double module) { return from + guard.way * module; });
  }
  const Modules seen = shape.Read(line, 0, shape.modules);
  for (int blur = 0; blur < StackedPatterns::kPrints; ++blur) {
    const float score = shape.Pattern(blur).Score(seen);
    if (score <= guard.score) continue;
    guard.score = score;
    guard.blur = blur;
  }
}

std::vector<Hit> FitSome(const GrayImage& image, const Shape& shape, const SightingChain& chain) {
  const size_t count = std::min<size_t>(chain.size(), 12);
  std::vector<Hit> hits;
  for (size_t i = 0; i < count; ++i) {
    if ((i == 3 && hits.empty()) || hits.size() + count - i < kLeastHits) break;
    const auto place = static_cast<size_t>(ScatteredPlace(i) * static_cast<double>(chain.size()));
    if (const auto hit = Fit(image, shape, chain[place])) hits.push_back(*hit);
  }
  return hits;
}

Guard ToGuard(const GrayImage& image, const Shape& shape, const std::vector<Hit>& hits) {
  Guard guard;
  guard.isStop = shape.kind == Sighting::kStop;
  const double share = 1.0 / static_cast<double>(hits.size());
  for (const Hit& hit : hits) {
    guard.way = guard.way + hit.way * share;
    guard.edge = guard.edge + hit.edge * share;
  }
  // The edge's direction: the lines are equally far apart, so that only the other axis has errors.
  const PointD across = Unit(Across(guard.way)), along = Unit(guard.way);
  double squares = 0, products = 0;
  for (const Hit& hit : hits) {
    const PointD off = hit.edge - guard.edge;
    squares += Dot(off, across) * Dot(off, across);
    products += Dot(off, across) * Dot(off, along);
  }
  const PointD down = Unit(across + along * (squares > 0 ? products / squares : 0));
  const PointD middle = guard.edge + guard.way * (shape.bar / 2.0 - shape.Edge());
  guard.top = Follow(image, middle, guard.way, down * -1);
  guard.bottom = Follow(image, middle, guard.way, down);
  return guard;
}

// Whether the wide bar ends between two lines that show it.
bool HasGap(const GrayImage& image, const Shape& shape, const Sighting& one, const Sighting& next) {
  const auto bar = [&](const Sighting& s) { return s.place + s.module * (shape.bar / 2.0); };
  const PointD from = bar(one), to = bar(next);
  const float dark = std::max(image.Bilinear(from), image.Bilinear(to));
  const float light = image.Bilinear(one.place + one.module * (shape.spaceEnd - 1.5));
  return IsPaperBetween(from, to, Length(one.module),
                        [&](PointD place) { return 2 * image.Bilinear(place) > dark + light; });
}

// What shows a guard of one symbol each.
std::vector<SightingChain> GuardsIn(const GrayImage& image, const SightingChain& chain) {
  const Sighting::Kind kind = chain[0].kind;
  if ((kind != Sighting::kStart && kind != Sighting::kStop) || !MayBeHigh(chain)) return {};
  const Shape& shape = kind == Sighting::kStop ? kStop : kStart;
  auto parts = SplitAtGaps(chain, [&](const Sighting& one, const Sighting& next) {
    return HasGap(image, shape, one, next);
  });
  std::erase_if(parts, [](const SightingChain& part) { return part.size() < 2; });
  return parts;
}

// None where the chain shows something else.
std::optional<Guard> MeasureChain(const GrayImage& image, const SightingChain& chain) {
  if (!MayBeHigh(chain)) return std::nullopt;
  const Shape& shape = chain[0].kind == Sighting::kStop ? kStop : kStart;
  const std::vector<Hit> hits = FitSome(image, shape, chain);
  if (hits.size() < kLeastHits) return std::nullopt;
  Guard guard = ToGuard(image, shape, hits);
  if (!IsHigh(guard)) return std::nullopt;
  Confirm(image, guard);
  return guard.score < kLeastMeanScore ? std::nullopt : std::optional(guard);
}

// Measuring takes long: no more than a page of small symbols has.
size_t MostMeasured(const GrayImage& image) {
  const size_t megapixels = static_cast<size_t>(image.Width()) * image.Height() / 1'000'000;
  return std::min(700 + 400 * megapixels, 2 * kMostGuards);
}

// Measures it once more, on lines square to the bars, unless the first ones were and saw it
// plainly.
Guard Refine(const GrayImage& image, const Guard& guard) {
  constexpr int kLines = 8;  // from top to bottom
  const Shape& shape = ShapeOf(guard);
  const PointD down = guard.Down(), along = Across(down) * -1;
  if (guard.score > 0.98f && std::abs(Dot(Unit(guard.way), down)) < 0.01) return guard;
  const PointD module = along * Dot(guard.way, along);
  std::vector<Hit> hits;
  for (int i = 0; i < kLines; ++i) {
    const PointD bar = Between(guard.top, guard.bottom, (i + 0.5) / kLines);
    const Sighting sighting{shape.kind, bar - module * (shape.bar / 2.0), module};
    if (const auto hit = Fit(image, shape, sighting)) hits.push_back(*hit);
  }
  if (hits.size() < kLines / 2) return guard;
  Guard refined = ToGuard(image, shape, hits);
  if (!IsHigh(refined)) return guard;
  Confirm(image, refined);
  return refined;
}

// Guards by where they are, so that each is compared with its neighbours alone.
class GuardMap {
 public:
  // Whether one of them is the same, seen on other lines.
  bool Has(const Guard& guard) const {
    const double reach = 4 * Length(guard.way);
    const PointD middle = guard.Middle();
    for (int row = CellAt(middle.y - reach); row <= CellAt(middle.y + reach); ++row) {
      for (int column = CellAt(middle.x - reach); column <= CellAt(middle.x + reach); ++column) {
        const auto cell = cells_.find({column, row});
        if (cell == cells_.end()) continue;
        for (const Guard& other : cell->second) {
          if (other.isStop == guard.isStop && Dot(other.way, guard.way) > 0 &&
              Length(other.Middle() - middle) < reach) {
            return true;
          }
        }
      }
    }
    return false;
  }
  void Add(const Guard& guard) {
    const PointD middle = guard.Middle();
    cells_[{CellAt(middle.x), CellAt(middle.y)}].push_back(guard);
  }

 private:
  static int CellAt(double place) { return ToInt(std::floor(place / 64)); }

  std::map<std::pair<int, int>, std::vector<Guard>> cells_;
};

}  // namespace

void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains) {
  const std::span<const int> edges = line.edges;
  for (size_t i = 0; i + 1 < edges.size(); i += 2) {
    const int bar = edges[i + 1] - edges[i];
    if (bar < kStop.bar - 1) continue;
    // Most wide bars are none of these: the space beside them is wider than two or three modules.
    const bool goesOn = i + 2 < edges.size() && 5 * (edges[i + 2] - edges[i + 1]) < 2 * bar;
    const bool goesBack = i > 0 && 5 * (edges[i] - edges[i - 1]) < 2 * bar;
    for (const Shape* shape : {&kStart, &kStop}) {
      const auto add = [&](size_t first, int sign) {
        const auto sighting = LookBehind(line, first, sign, *shape, image);
        if (sighting) chains.Add(line.number, *sighting);
      };
      if (goesOn) add(i, 1);
      if (goesBack) add(i + 1, -1);
    }
  }
}

std::vector<Guard> Measure(const ScanContext& context, const std::vector<SightingChain>& chains) {
  const GrayImage& image = context.Gray();
  std::vector<SightingChain> parts;
  for (const SightingChain& chain : chains) {
    std::ranges::move(GuardsIn(image, chain), std::back_inserter(parts));
  }
  // The highest first: textures show thousands of low ones.
  std::ranges::stable_sort(parts, std::greater(), &SightingChain::size);
  const size_t most = MostMeasured(image);
  std::vector<Guard> found, guards;
  for (const SightingChain& part : parts) {
    if (found.size() == most || context.IsTimedOut()) break;
    if (const auto guard = MeasureChain(image, part)) found.push_back(*guard);
  }
  // Lines of several directions see the same guard.
  std::ranges::stable_sort(found, std::greater(), &Guard::score);
  GuardMap known;
  for (const Guard& guard : found) {
    if (guards.size() == kMostGuards || context.IsTimedOut()) break;
    if (known.Has(guard)) continue;
    guards.push_back(Refine(image, guard));
    known.Add(guards.back());
  }
  std::ranges::stable_sort(guards, std::greater(), &Guard::Height);
  return guards;
}

}  // namespace korvo::scanner::GuardFinder
