// Reads upright Aztec symbols whose modules are hardly larger than pixels, or were rounded to whole
// ones, as a computer drew them.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/aztec/aztec_patterns.h"
#include "scanner/matrix/aztec/aztec_reader.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/unmixed_modules.h"

namespace korvo::scanner::AztecReader {
namespace {

using namespace AztecPatterns;

constexpr int kSmallest = 15, kLargest = 151;  // modules a side

// Whether nearly all modules of the rings are right.
bool HasRings(const GrayImage& modules) {
  const GrayImage fixed = Rings(kCompactRings), core = CutMiddle(modules, fixed.Width());
  int wrong = 0;
  for (size_t i = 0; i < fixed.Data().size(); ++i) {
    const uint8_t known = fixed.Data()[i];
    wrong += known != ModuleGrid::kUnknown &&
             (known < ModuleGrid::kUnknown) != (core.Data()[i] < ModuleGrid::kUnknown);
  }
  return wrong < 4;
}

std::optional<AztecSymbol> ReadSize(const GrayImage& image, const Rectangle& square, int side) {
  const GrayImage modules = UnmixModules(image, square, side);
  if (!HasRings(modules)) return std::nullopt;
  for (const int core : {AztecSymbolCandidate::kCompactCore, AztecSymbolCandidate::kFullCore}) {
    const auto candidate = AztecSymbolCandidate::Read(CutMiddle(modules, core));
    if (!candidate || candidate->Layout().size != side) continue;
    if (auto text = candidate->Decode(TurnBack(modules, candidate->rotation))) {
      return AztecSymbol{std::move(*text), CornersOf(square, candidate->rotation)};
    }
  }
  return std::nullopt;
}

// Finds where an upright symbol may lie around its middle pixel. It ends where paper begins, but
// lines of a table may touch it on some sides.
class Surroundings {
 public:
  Surroundings(const GrayImage& image, Point middle, float module)
      // Within the smallest symbol, but beyond all rings.
      : image_(image), middle_(middle), reach_(ToInt(6.8f * module)) {
    const Rectangle core = GrayImageOps::ClampRect(
        image, {middle.x - reach_, middle.y - reach_, 2 * reach_ + 1, 2 * reach_ + 1});
    const auto [darkest, lightest] = std::ranges::minmax(GrayImageOps::Crop(image, core).Data());
    paper_ = lightest - (lightest - darkest) / 16;
    const int most = ToInt(0.6f * kLargest * module);
    across_ = {WayTo({-1, 0}, most), WayTo({1, 0}, most)};
    down_ = {WayTo({0, -1}, most), WayTo({0, 1}, most)};
    least_ = std::min({across_.before, across_.after, down_.before, down_.after});
  }

  std::vector<Rectangle> Squares() const {
    const bool isAcross = IsFree(across_), isDown = IsFree(down_);
    if (!isAcross && !isDown) return {};
    const int width = isAcross ? across_.Length() : down_.Length();
    const int height = isDown ? down_.Length() : width;
    if (std::abs(width - height) > 1) return {};
    std::vector<Rectangle> squares;
    for (const int x : FirstPixels(across_, middle_.x, width)) {
      for (const int y : FirstPixels(down_, middle_.y, height)) {
        const Rectangle square{x, y, width, height};
        if (GrayImageOps::ClampRect(image_, square) != square) continue;
        if (isAcross && !(IsPaper({x - 1, y, 1, height}) && IsPaper({x + width, y, 1, height}))) {
          continue;
        }
        if (isDown && !(IsPaper({x, y - 1, width, 1}) && IsPaper({x, y + height, width, 1}))) {
          continue;
        }
        squares.push_back(square);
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

  // The middle is known to a pixel.
  bool IsFree(int way) const { return way <= least_ + 2; }
  bool IsFree(const Ways& ways) const { return IsFree(ways.before) && IsFree(ways.after); }

  std::vector<int> FirstPixels(const Ways& ways, int middle, int length) const {
    if (IsFree(ways.before)) return {middle - ways.before};
    if (IsFree(ways.after)) return {middle + ways.after + 1 - length};
    const int first = middle - length / 2;
    return {first, first + 1, first - 1};
  }

  const GrayImage& image_;
  const Point middle_;
  const int reach_;
  int paper_;  // the least value
  Ways across_, down_;
  int least_;
};

}  // namespace

std::optional<AztecSymbol> ReadUnmixed(const GrayImage& image, const AztecCentreCandidate& centre) {
  constexpr float kLargestModule = 2.5f;
  const float module = Length(centre.module[0]);
  if (module > kLargestModule) return std::nullopt;
  const Point middle{ToInt(centre.centre.x), ToInt(centre.centre.y)};
  for (const Rectangle& square : Surroundings(image, middle, module).Squares()) {
    const int likely = ToInt(static_cast<float>(square.width) / module);
    const int most = std::min({likely * 6 / 5, square.width, kLargest});
    for (int side = std::max(likely * 5 / 6 | 1, kSmallest); side <= most; side += 2) {
      if (auto symbol = ReadSize(image, square, side)) return symbol;
    }
  }
  return std::nullopt;
}

}  // namespace korvo::scanner::AztecReader
