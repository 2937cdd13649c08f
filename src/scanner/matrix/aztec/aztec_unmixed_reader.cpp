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
  return wrong < 4;
}

std::optional<AztecSymbol> ReadKind(const GrayImage& image, const Rectangle& square, bool isCompact,
                                    int layers) {
  const int side = symbology::AztecLayout::SizeOf(isCompact, layers);
  const GrayImage modules = UnmixModules(image, square, side);
  if (!HasRings(modules)) return std::nullopt;
  const auto candidate = AztecSymbolCandidate::Read(CutMiddle(
      modules, isCompact ? AztecSymbolCandidate::kCompactCore : AztecSymbolCandidate::kFullCore));
  if (!candidate || candidate->layers != layers) return std::nullopt;
  auto text = candidate->Decode(TurnBack(modules, candidate->rotation));
  if (!text) return std::nullopt;
  return AztecSymbol{std::move(*text), CornersOf(square, candidate->rotation)};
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
  }

  std::vector<Rectangle> Squares() const {
    const int shorter = std::min(across_.Length(), down_.Length());
    // The other side may be a pixel longer.
    const bool isAcross = across_.Length() <= shorter + 1, isDown = down_.Length() <= shorter + 1;
    const int width = isAcross ? across_.Length() : shorter;
    const int height = isDown ? down_.Length() : shorter;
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

  // Where something touches the symbol on one side, the other one tells.
  static std::vector<int> FirstPixels(const Ways& ways, int middle, int length) {
    const int likely = middle - length / 2;
    std::vector<int> first = {middle - ways.before};
    if (ways.Length() != length) first.push_back(middle + ways.after + 1 - length);
    // The middle is known to a pixel.
    std::erase_if(first, [&](int pixel) { return std::abs(pixel - likely) > 2; });
    if (first.empty()) first = {likely, likely + 1, likely - 1};
    return first;
  }

  const GrayImage& image_;
  const Point middle_;
  const int reach_;
  int paper_;  // the least value
  Ways across_, down_;
};

}  // namespace

std::optional<AztecSymbol> ReadUnmixed(const GrayImage& image, const AztecCentreCandidate& centre,
                                       int& effort) {
  constexpr float kLargestModule = 2.5f;  // by sharp
  const float module = Length(centre.module[0]);
  if (module > kLargestModule) return std::nullopt;
  const Point middle{ToInt(centre.centre.x), ToInt(centre.centre.y)};
  for (const Rectangle& square : Surroundings(image, middle, module).Squares()) {
    // The rings tell roughly how large modules are.
    const float likely = static_cast<float>(square.width) / module;
    for (const bool isCompact : {true, false}) {
      const int most = isCompact ? symbology::kMaxCompactLayers : symbology::kMaxFullLayers;
      for (int layers = 1; layers <= most; ++layers) {
        const int side = symbology::AztecLayout::SizeOf(isCompact, layers);
        if (side > square.width || side < likely / 1.3f || side > likely * 1.7f) continue;
        if (effort < 0) return std::nullopt;
        effort -= side * side;
        if (auto symbol = ReadKind(image, square, isCompact, layers)) return symbol;
      }
    }
  }
  return std::nullopt;
}

}  // namespace korvo::scanner::AztecReader
