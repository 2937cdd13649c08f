// Reads upright Aztec symbols whose modules are hardly larger than pixels, or were rounded to whole
// ones, as a computer drew them.

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/aztec/aztec_patterns.h"
#include "scanner/matrix/aztec/aztec_reader.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/unmixed_modules.h"
#include "symbology/aztec_layout.h"
#include "symbology/aztec_tables.h"

namespace korvo::scanner::AztecReader {
namespace {

using namespace AztecPatterns;

constexpr int kLargest = 151;  // modules a side

// Whether nearly all modules of the rings are right.
bool HasRings(const GrayImage& modules) {
  const GrayImage fixed = Rings(kCompactRings), core = CutMiddle(modules, fixed.Width());
  int wrong = 0;
  for (size_t i = 0; i < fixed.Data().size(); ++i) {
    const uint8_t known = fixed.Data()[i];
    wrong += known != ModuleGrid::kUnknown &&
             (known < ModuleGrid::kUnknown) != (core.Data()[i] < ModuleGrid::kUnknown);
  }
  return wrong < 8;
}

SymbolAttempt<AztecSymbol> ReadKind(const GrayImage& image, const Rectangle& square, bool isCompact,
                                    int layers) {
  const int side = symbology::AztecLayout::SizeOf(isCompact, layers);
  const GrayImage modules = UnmixModules(image, square, side);
  if (!HasRings(modules)) return {};
  const auto candidate = AztecSymbolCandidate::Read(CutMiddle(
      modules, isCompact ? AztecSymbolCandidate::kCompactCore : AztecSymbolCandidate::kFullCore));
  if (!candidate || candidate->layers != layers) return {};
  const PointQuad corners = CornersOf(square, candidate->rotation);
  if (auto text = candidate->Decode(TurnBack(modules, candidate->rotation))) {
    return {AztecSymbol{std::move(*text), corners}, std::nullopt};
  }
  return {std::nullopt,
          GridSampler::ArePlain(modules.Data()) ? std::optional(corners) : std::nullopt};
}

// Finds where an upright symbol may lie around its middle pixel. It ends where paper begins, but
// lines of a table may touch it on some sides.
class Surroundings {
 public:
  Surroundings(const GrayImage& image, PointF centre, float module)
      : image_(image),
        centre_(centre),
        middle_{ToInt(centre.x), ToInt(centre.y)},
        // Within the smallest symbol, but beyond all rings.
        reach_(ToInt(6.8f * module)) {
    const Rectangle core = GrayImageOps::ClampRect(
        image, {middle_.x - reach_, middle_.y - reach_, 2 * reach_ + 1, 2 * reach_ + 1});
    const auto [darkest, lightest] = std::ranges::minmax(GrayImageOps::Crop(image, core).Data());
    paper_ = lightest - (lightest - darkest) / 16;
    const int most = ToInt(0.6f * kLargest * module);
    across_ = {WayTo({-1, 0}, most), WayTo({1, 0}, most)};
    down_ = {WayTo({0, -1}, most), WayTo({0, 1}, most)};
  }

  // Where it may be, the likeliest place first.
  std::vector<Rectangle> Squares() const {
    const int shorter = std::min(across_.Length(), down_.Length());
    std::vector<Rectangle> squares;
    for (const Stretch& x : Stretches(across_.Length(), shorter, centre_.x)) {
      for (const Stretch& y : Stretches(down_.Length(), shorter, centre_.y)) {
        const Rectangle square{x.first, y.first, x.length, y.length};
        if (GrayImageOps::ClampRect(image_, square) != square) continue;
        const auto [left, top, width, height] = square;
        if (x.isFree &&
            !(IsPaper({left - 1, top, 1, height}) && IsPaper({left + width, top, 1, height}))) {
          continue;
        }
        if (y.isFree &&
            !(IsPaper({left, top - 1, width, 1}) && IsPaper({left, top + height, width, 1}))) {
          continue;
        }
        if (std::ranges::find(squares, square) == squares.end()) squares.push_back(square);
      }
    }
    return squares;
  }

 private:
  // How many pixels lie between the middle one and paper.
  struct Ways {
    int before, after;
    int Length() const { return before + 1 + after; }
  };

  bool IsPaper(const Rectangle& line) const {
    for (int y = line.y; y < line.Bottom(); ++y) {
      for (int x = line.x; x < line.Right(); ++x) {
        if (image_.GetPixel(x, y) < paper_) return false;
      }
    }
    return true;
  }

  int WayTo(Point step, int most) const {
    int way = reach_;
    while (way < most) {
      const Point next = middle_ + Point{(way + 1) * step.x, (way + 1) * step.y};
      const int aside = step.x == 0 ? reach_ : 0, above = step.y == 0 ? reach_ : 0;
      if (IsPaper({next.x - aside, next.y - above, 2 * aside + 1, 2 * above + 1})) break;
      ++way;
    }
    return way;
  }

  // A side of the symbol.
  struct Stretch {
    int first, length;
    bool isFree;  // between paper
  };

  // The other side is `shorter`, or a pixel more where only light modules lie in its last one. What
  // is longer has a line beside it.
  static std::vector<Stretch> Stretches(int length, int shorter, float centre) {
    constexpr float kOff = 0.7f;  // the symbol may leave most of its last pixel to the paper
    std::vector<Stretch> stretches;
    const auto add = [&](int pixels, bool isFree) {
      const float likely = centre - pixels / 2.0f;
      for (int i = ToInt(std::ceil(likely - kOff)); i <= likely + kOff; ++i) {
        stretches.push_back({i, pixels, isFree});
      }
    };
    if (length <= shorter + 1) add(length, true);
    add(shorter, false);  // letters may touch it near its corners
    return stretches;
  }

  const GrayImage& image_;
  const PointF centre_;
  const Point middle_;
  const int reach_;
  int paper_;  // the least value
  Ways across_, down_;
};

}  // namespace

SymbolAttempt<AztecSymbol> ReadUnmixed(const GrayImage& image, const DrawnSquares::Place& rings,
                                       int& effort) {
  // Larger modules may have been rounded to whole pixels.
  const float mostError = rings.module < 1.7f ? 0.04f : 0.1f;
  constexpr int kEachTry = 1000;  // modules that could be read while a square is unmixed
  effort -= kEachTry;
  SymbolAttempt<AztecSymbol> best;
  for (const Rectangle& square : Surroundings(image, rings.centre, rings.module).Squares()) {
    const float pixels = static_cast<float>(square.width);
    const float fewest = (pixels - 1) / rings.module * (1 - mostError);
    const float most = pixels / rings.module * (1 + mostError);
    for (const bool isCompact : {true, false}) {
      const int last = isCompact ? symbology::kMaxCompactLayers : symbology::kMaxFullLayers;
      for (int layers = 1; layers <= last; ++layers) {
        const int side = symbology::AztecLayout::SizeOf(isCompact, layers);
        // No module is smaller than a pixel.
        if (side < fewest || side > most || side > square.width) continue;
        if (effort < 0) return {};
        effort -= kEachTry + side * side;
        auto attempt = ReadKind(image, square, isCompact, layers);
        if (attempt.symbol) return attempt;
        if (attempt.unreadable) best = std::move(attempt);
      }
    }
  }
  return best;
}

}  // namespace korvo::scanner::AztecReader
