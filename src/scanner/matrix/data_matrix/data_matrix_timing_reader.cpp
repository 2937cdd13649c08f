#include "scanner/matrix/data_matrix/data_matrix_timing_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <span>
#include <utility>

#include "scanner/context/work_limit.h"
#include "scanner/imaging/four_places.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"
#include "symbology/data_matrix_tables.h"

namespace korvo::scanner::DataMatrixTimingReader {
namespace {

constexpr double kMostSwing = 0.45;    // radians, as seen much from aside
constexpr int kLeastChanges = 6;       // of colour: eight modules have seven
constexpr float kBeyondDoubt = 0.95f;  // alternation; no other size has as much

// A line through an edge of alternating modules.
struct TimingLine {
  PointD from, way;  // a unit
  int changes = 0;   // of colour
};

class Counter {
 public:
  Counter(const GrayImage& binary, double module) : binary_(binary), module_(module) {}

  // Swings a line from the end of one leg, half a module inside, round the other leg's direction
  // until it changes colour most often while nothing does beside it. Short lines tell the
  // direction roughly, longer ones better.
  TimingLine FindLine(PointD end, PointD corner, PointD otherEnd) const {
    WorkLimit::Count(3000);
    constexpr double kFirst = 10;  // modules
    constexpr size_t kKept = 4;    // directions, for longer lines
    const PointD inwards = Unit(corner - end), parallel = otherEnd - corner;
    const PointD from = end + inwards * (module_ / 2);
    const double whole = kMostStretch * Length(parallel);
    const double start = std::atan2(parallel.y, parallel.x);
    struct Try {
      double angle;
      int score;
    };
    double step = 0.4 / kFirst;
    std::vector<Try> tries;
    for (double angle = -kMostSwing; angle <= kMostSwing; angle += step) {
      tries.push_back({start + angle, 0});
    }
    for (double length = kFirst * module_;; length *= 2) {
      for (Try& t : tries) t.score = Score(from, inwards, t.angle, std::min(length, whole));
      std::ranges::stable_sort(tries, std::greater(), &Try::score);
      if (length >= whole) break;
      tries.resize(std::min(tries.size(), kKept));
      step /= 2;
      for (size_t i = 0, count = tries.size(); i < count; ++i) {
        const double angle = tries[i].angle;
        for (const double next : {angle - step, angle + step}) {
          const bool isKnown = std::ranges::any_of(
              tries, [&](const Try& t) { return std::abs(t.angle - next) < step / 2; });
          if (!isKnown) tries.push_back({next, 0});
        }
      }
    }
    // In the middle of those that are equally good.
    const int best = tries[0].score;
    if (best < kLeastChanges) return {from, {}, best};
    const auto last = [&](double way) {
      double angle = tries[0].angle;
      while (std::abs(angle - start) < kMostSwing &&
             Score(from, inwards, angle + way, whole) >= best) {
        angle += way;
      }
      return angle;
    };
    const double middle = (last(step / 2) + last(-step / 2)) / 2;
    return {from, {std::cos(middle), std::sin(middle)}, best};
  }

 private:
  // Seen from aside, one edge may be longer than the one that faces it.
  static constexpr double kMostStretch = 1.5;

  bool IsDark(PointD p) const {
    return binary_.GetPixel(static_cast<int>(p.x), static_cast<int>(p.y)) == 0;
  }

  int Score(PointD from, PointD inwards, double angle, double length) const {
    const PointD way = {std::cos(angle), std::sin(angle)};
    const double step = std::max(module_ / 4, 0.35);
    const PointD outside = inwards * -module_;
    bool wasDark = true, wasDarkOutside = false;
    double since = 0;
    int score = 0;
    for (double at = step; at < length && at - since < 2.2 * module_; at += step) {
      const PointD p = from + way * at;
      const bool isDark = IsDark(p), isDarkOutside = IsDark(p + outside);
      if (isDark != wasDark) {
        ++score;
        since = at;
      }
      score -= isDarkOutside != wasDarkOutside;
      wasDark = isDark;
      wasDarkOutside = isDarkOutside;
    }
    return score;
  }

  const GrayImage& binary_;
  const double module_;
};

// None where they run nearly the same way.
std::optional<PointD> Meet(const TimingLine& a, const TimingLine& b) {
  if (std::abs(Cross(a.way, b.way)) < 0.2) return std::nullopt;
  return scanner::Meet(a.from, a.way, b.from, b.way);
}

// The middle of the module in which both edges meet.
std::optional<PointD> FindFarCentre(const GrayImage& binary, const DataMatrixFinderL& finder) {
  const PointD corner = ToDouble(finder.corner), upper = ToDouble(finder.upper),
               right = ToDouble(finder.right);
  const Counter counter(binary, finder.module);
  const TimingLine top = counter.FindLine(upper, corner, right);
  if (top.changes < kLeastChanges) return std::nullopt;
  const TimingLine side = counter.FindLine(right, corner, upper);
  if (side.changes < kLeastChanges) return std::nullopt;
  return Meet(top, side);
}

// The same for a symbol that is seen from above, if paper surrounds it there.
std::optional<PointD> GuessFarCentre(const GrayImage& binary, const DataMatrixFinderL& finder) {
  constexpr int kSamples = 16, kMostDark = 2;  // on each edge, and of both
  const PointD corner = ToDouble(finder.corner), upper = ToDouble(finder.upper),
               right = ToDouble(finder.right);
  const PointD far = upper + right - corner;
  const PointD moduleUp = Unit(upper - corner) * finder.module;
  const PointD moduleRight = Unit(right - corner) * finder.module;
  int dark = 0;
  const auto look = [&](PointD from, PointD outside) {
    for (int i = 0; i <= kSamples && dark <= kMostDark; ++i) {
      const PointD p = Between(from, far, static_cast<double>(i) / kSamples) + outside;
      dark += binary.GetPixel(static_cast<int>(p.x), static_cast<int>(p.y)) == 0;
    }
  };
  look(upper, moduleUp * 0.7);
  look(right, moduleRight * 0.7);
  if (dark > kMostDark) return std::nullopt;
  return far - (moduleUp + moduleRight) * 0.5;
}

struct Candidate {
  ModuleGrid grid;
  float alternation;
};

// Lays grids of one size between the solid edges and a far corner.
class GridFinder {
 public:
  GridFinder(const GrayImage& image, const DataMatrixFinderL& finder, Size modules)
      : image_(image),
        finder_(finder),
        modules_(modules),
        width_(static_cast<float>(modules.width)),
        height_(static_cast<float>(modules.height)) {
    // What is less, edges are found beside.
    constexpr float kLeastBend = 0.4f;  // modules
    const float most = std::max(std::abs(finder.upperBend), std::abs(finder.rightBend));
    if (most < kLeastBend * finder.module) return;
    bend_ = {finder.upperBend * width_ / Length(finder.right - finder.corner),
             -finder.rightBend * height_ / Length(finder.upper - finder.corner)};
  }

  // Moves the far corner to where both edges alternate best, if they do so at all: `hopeless` or
  // less is not worth it, and no more is needed where they are beyond doubt.
  Candidate Find(PointD far, float hopeless) const {
    Candidate best = Look(far);
    if (best.alternation < hopeless || best.alternation > kBeyondDoubt) return best;
    const PointD corner = ToDouble(finder_.corner);
    const PointD right = (ToDouble(finder_.right) - corner) * (1 / width_);
    const PointD up = (ToDouble(finder_.upper) - corner) * (1 / height_);
    for (const double step : {0.5, 0.25}) {
      for (const PointD way : {right * step, up * step, right * -step, up * -step}) {
        Candidate next = Look(far + way);
        if (next.alternation <= best.alternation) continue;
        best = next;
        far = far + way;
      }
    }
    return best;
  }

 private:
  Candidate Look(PointD far) const {
    ModuleGrid grid(modules_,
                    {PointF{0, 0}, {width_ - 0.5f, 0.5f}, {width_, height_}, {0, height_}},
                    {finder_.upper, Geometry::ToPointF(far), finder_.right, finder_.corner});
    if (bend_ != PointF{}) grid.BendSides(bend_);
    return {grid, Alternation(grid, image_)};
  }

  const GrayImage& image_;
  const DataMatrixFinderL& finder_;
  const Size modules_;
  const float width_, height_;
  PointF bend_;  // how far the middle of each side lies beside it, in modules
};

// The sizes that edges may belong to.
class SizeFinder {
 public:
  explicit SizeFinder(const DataMatrixFinderL& finder)
      : width_(Length(finder.right - finder.corner)),
        height_(Length(finder.upper - finder.corner)),
        module_(finder.module) {}

  // Those whose modules are as large as they seem, and about as wide as high, as far as a fax
  // leaves them so. The most likely ones come first.
  std::vector<Size> FindAll(bool areOdd) const {
    constexpr double kMostStretch = 2.4;  // a coarse fax halves the rows
    std::vector<Size> sizes;
    const auto add = [&](Size modules) {
      if (!IsStretched(modules, kMostStretch) && IsSeen(modules)) sizes.push_back(modules);
    };
    for (const auto& size : symbology::DataMatrixSizeTable::kSizes) add({size.columns, size.rows});
    using namespace DataMatrixEcc000140Decoder;
    for (int side = kLeastSide; areOdd && side <= kMostSide; side += 2) add({side, side});
    const auto error = [&](Size modules) {
      return std::abs(Across(modules) + Down(modules) - 2 * module_);
    };
    std::ranges::stable_sort(sizes, {}, error);
    return sizes;
  }
  // Whether modules are so much wider than high, or the other way round.
  bool IsStretched(Size modules, double most) const {
    const double across = Across(modules), down = Down(modules);
    return across >= most * down || down >= most * across;
  }

 private:
  double Across(Size modules) const { return width_ / modules.width; }
  double Down(Size modules) const { return height_ / modules.height; }
  // Of small modules the pixels at the edges may be missing.
  bool IsSeen(Size modules) const {
    const auto isSeen = [&](double module) {
      return module < 2 * module_ + 0.6 && module_ < 2 * module;
    };
    return isSeen(Across(modules)) || isSeen(Down(modules));
  }

  const double width_, height_, module_;
};

std::vector<Candidate> FindCandidates(const GrayImage& image, const GrayImage& binary,
                                      const DataMatrixFinderL& finder, PointD far) {
  // Only what a computer drew is squeezed that much, and alternates at once.
  constexpr double kSlightStretch = 1.6;
  constexpr float kHopeless = 0.1f, kHopelessSqueezed = 0.4f;
  // Where the far corner is dark, both sides may have an odd number of modules.
  const bool mayBeOdd = binary.GetPixel(static_cast<int>(far.x), static_cast<int>(far.y)) == 0;
  const SizeFinder sizes(finder);
  std::vector<Candidate> candidates;
  for (const Size modules : sizes.FindAll(mayBeOdd)) {
    const bool isSqueezed = sizes.IsStretched(modules, kSlightStretch);
    const float hopeless = isSqueezed ? kHopelessSqueezed : kHopeless;
    candidates.push_back(GridFinder(image, finder, modules).Find(far, hopeless));
    if (candidates.back().alternation > kBeyondDoubt) break;
  }
  return candidates;
}

}  // namespace

float Alternation(const ModuleGrid& grid, const GrayImage& image) {
  const int columns = grid.Modules().width, rows = grid.Modules().height;
  WorkLimit::Count(8 * int64_t{columns + rows});
  const FourSampler sampler(image);
  float right = 0, squares = 0;
  const auto look = [&](int count, auto placesAt) {
    std::array<float, 148> grays;  // four more than the largest symbols have modules
    for (int i = 0; i < count; i += 4) {
      StoreFour(sampler.Bilinear(placesAt(kFirstFour + (i + 0.5f))), &grays[i]);
    }
    for (int i = 2; i < count; ++i) {
      const float lighter = 2 * grays[i - 1] - grays[i - 2] - grays[i];
      right += i % 2 ? -lighter : lighter;
      squares += lighter * lighter;
    }
  };
  const ModuleGrid::Line top(grid, 0.5f);
  look(columns, [&](FourFloats x) { return top.At(x); });
  const FourFloats last = FourFloats{} + (columns - 0.5f);
  look(rows, [&](FourFloats y) { return grid.At(last, static_cast<float>(rows) - y); });
  // Of edges that alternate here and are plain paper there, less.
  const float count = static_cast<float>(columns + rows - 4);
  return squares > 0 ? right / std::sqrt(count * squares) : 0;
}

std::vector<ModuleGrid> FindGrids(const GrayImage& image, const GrayImage& binary,
                                  const DataMatrixFinderL& finder) {
  constexpr float kLeastAlternation = 0.4f;   // few squares of noise have more by chance
  constexpr float kPlainAlternation = 0.85f;  // then no other far corner is sought
  std::vector<Candidate> candidates;
  const auto add = [&](const std::vector<Candidate>& more) {
    candidates.insert(candidates.end(), more.begin(), more.end());
    std::ranges::sort(candidates, std::greater(), &Candidate::alternation);
  };
  if (const auto far = GuessFarCentre(binary, finder)) {
    add(FindCandidates(image, binary, finder, *far));
  }
  if (candidates.empty() || candidates[0].alternation < kPlainAlternation) {
    if (const auto far = FindFarCentre(binary, finder)) {
      add(FindCandidates(image, binary, finder, *far));
    }
  }
  std::vector<ModuleGrid> grids;
  for (const Candidate& c : std::span(candidates).first(std::min<size_t>(2, candidates.size()))) {
    if (c.alternation > kLeastAlternation) grids.push_back(c.grid);
  }
  return grids;
}

}  // namespace korvo::scanner::DataMatrixTimingReader
