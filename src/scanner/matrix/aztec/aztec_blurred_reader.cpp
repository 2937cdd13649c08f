// Reads Aztec symbols whose modules cannot be told one by one: finds the ripples that blur leaves
// of the rings, and then compares the picture with drawings.

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <vector>

#include "scanner/context/failures.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/aztec/aztec_detector.h"
#include "scanner/matrix/aztec/aztec_patterns.h"
#include "scanner/matrix/aztec/aztec_reader.h"
#include "scanner/matrix/aztec/aztec_ripples.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/module_drawing.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/patterned_parts.h"

namespace korvo::scanner::AztecReader {
namespace {

using namespace AztecPatterns;

// Of drawn rings to those in the picture. No symbol that could be read had less than 0.57. One
// round of moving their corners tells what are none.
constexpr float kLeastLikeness = 0.5f, kLeastAtFirst = 0.4f;

// The middle of a symbol: so many modules a side, and where they are.
struct Square {
  int side;
  PointQuad corners;

  Square Resized(int newSide) const {
    return {newSide,
            ModuleGrid({newSide, newSide}, MiddleSquare(newSide, side), corners).Corners()};
  }
  PointF Middle() const { return ModuleGrid({side, side}, corners).At(side / 2.0f, side / 2.0f); }
};

Square CoreAround(const AztecCentreCandidate& centre) {
  constexpr int kSide = AztecSymbolCandidate::kFullCore;
  return {kSide, centre.Corners(kSide)};
}

// With enough around them that it doesn't matter what surrounds that.
GrayImage RingsAndMore(int count) {
  return GrayImageOps::Pad(Rings(count), 7, ModuleGrid::kUnknown);
}

std::optional<AztecSymbolCandidate> ReadCore(const GrayImage& modules, bool isFull) {
  return AztecSymbolCandidate::Read(CutMiddle(
      modules, isFull ? AztecSymbolCandidate::kFullCore : AztecSymbolCandidate::kCompactCore));
}

// Takes plain modules of a symbol's middle for known.
void Learn(const GrayImage& middle, GrayImage& known) {
  constexpr int kEdge = 3;  // modules that are hard to tell without those around
  const int offset = (known.Width() - middle.Width()) / 2;
  for (int y = kEdge; y < middle.Height() - kEdge; ++y) {
    for (int x = kEdge; x < middle.Width() - kEdge; ++x) {
      uint8_t& module = known.Row(y + offset)[x + offset];
      const int seen = middle.Row(y)[x] - ModuleGrid::kUnknown;
      if (module != ModuleGrid::kUnknown || std::abs(seen) < 50) continue;
      module = seen < 0 ? ModuleGrid::kDark : ModuleGrid::kLight;
    }
  }
}

// From the core step by step outwards: what was read there tells where the next modules lie.
Square Grow(Square square, const GrayImage& image, const GrayImage& fixed) {
  GrayImage known = fixed;
  while (square.side < fixed.Width()) {
    const int next = square.side * 6 / 5 | 1;  // there is always a middle one
    square = square.Resized(std::min(next, fixed.Width()));
    ModuleDrawing drawing(image, square.corners, CutMiddle(known, square.side),
                          ModuleGrid::kUnknown);
    drawing.Settle(2);
    drawing.Fill();
    square.corners = drawing.Corners();
    Learn(drawing.DecidedModules(), known);
  }
  return square.Resized(fixed.Width());
}

std::optional<AztecSymbol> ReadAround(Square square, const AztecSymbolCandidate& candidate,
                                      const GrayImage& image) {
  const GrayImage fixed = FixedModules(candidate.Layout());
  std::rotate(square.corners.begin(), square.corners.begin() + candidate.rotation,
              square.corners.end());
  square = Grow(square, image, fixed);
  ModuleDrawing drawing(image, square.corners, fixed);
  for (int round = 0; round < 5; ++round) {
    drawing.Improve();
    const GrayImage modules = drawing.DecidedModules();
    // With all around it known, the core is read better. To mistake the number of data codewords
    // would add to the text.
    const auto again = ReadCore(modules, !candidate.isCompact);
    if (!again || again->layers != candidate.layers || again->rotation != 0) continue;
    if (auto text = again->Decode(modules)) return AztecSymbol{std::move(*text), drawing.Corners()};
  }
  return std::nullopt;
}

struct Core {
  Square square;
  float likeness;  // of the rings to drawn ones
};

std::optional<AztecSymbol> Read(const Square& core, const GrayImage& image) {
  for (const bool isFull : {false, true}) {
    const GrayImage rings = RingsAndMore(isFull ? kFullRings : kCompactRings);
    ModuleDrawing drawing(image, core.Resized(rings.Width()).corners, rings, ModuleGrid::kUnknown);
    if (!drawing.SettleIfAlike(4, kLeastAtFirst, kLeastLikeness)) continue;
    drawing.Fill();
    auto candidate = ReadCore(drawing.DecidedModules(), isFull);
    if (!candidate) candidate = ReadCore(drawing.Modules(), isFull);
    if (!candidate) continue;
    const Square square{rings.Width(), drawing.Corners()};
    if (auto symbol = ReadAround(square, *candidate, image)) return symbol;
  }
  return std::nullopt;
}

// The cores that a view shows, in the scanned image, the plainest first.
std::vector<Core> FindCores(const ImageView& view, const ScanContext& context) {
  const GrayImage ripples = FindAztecRipples(view);
  std::vector<AztecCentreCandidate> centres;
  AztecCentreMap known(1);
  // Ripples are plain where modules have three pixels in one of the views, and no module has less
  // than two in the largest. There is time for more in a small picture.
  const bool isSmall = context.Gray().Data().size() < 75'000;
  const int leastModule = isSmall ? 1 : view.Scale() > 1 ? 2 : 3;
  AztecDetector::FindCentres(
      view.Image(), ripples, known, leastModule, [&] { return context.IsTimedOut(); },
      [&](const AztecCentreCandidate& centre) {
        if (!centre.isGuess) centres.push_back(centre);
        return false;
      });
  const GrayImage rings = CutMiddle(Rings(kCompactRings), 2 * kCompactRings + 1);
  std::vector<Core> cores;
  Failures failures;
  for (AztecCentreCandidate& centre : centres) {
    if (context.IsTimedOut()) break;
    centre.centre = view.ToScanned(centre.centre);
    for (PointF& side : centre.module) side = view.ToScanned(side);
    failures.Guard([&] {
      const Square square = CoreAround(centre).Resized(rings.Width());
      ModuleDrawing drawing(context.Gray(), square.corners, rings, ModuleGrid::kUnknown);
      if (!drawing.SettleIfAlike(3, kLeastAtFirst, kLeastLikeness)) return;
      cores.push_back({square, drawing.Likeness()});
    });
  }
  std::ranges::stable_sort(cores, std::greater{}, &Core::likeness);
  return cores;
}

std::vector<AztecSymbol> ReadPart(ScanContext& context) {
  // Of larger pictures only smaller views are worth their time: modules have more pixels there.
  constexpr size_t kMostPixels = 4'000'000;
  std::vector<AztecSymbol> symbols;
  Failures failures;
  for (const ImageView* view : {context.Enlarged(), &context.Plain(), &context.Halved(),
                                context.IsCutOut() ? context.Smoothed() : nullptr}) {
    if (!view || view->Image().Data().size() > kMostPixels) continue;
    for (const Core& core : FindCores(*view, context)) {
      if (context.IsTimedOut()) break;
      // Modules may look like rings, too.
      const PointF middle = core.square.Middle();
      const auto isAround = [&](const AztecSymbol& s) { return IsInside(middle, s.corners); };
      if (std::ranges::any_of(symbols, isAround)) continue;
      failures.Guard([&] {
        if (auto symbol = Read(core.square, context.Gray())) symbols.push_back(std::move(*symbol));
      });
    }
    if (!symbols.empty()) break;
  }
  return symbols;
}

}  // namespace

std::vector<AztecSymbol> ReadBlurred(ScanContext& context) {
  return context.IsLarge() ? ReadPart(context) : ReadPatternedParts(context, ReadPart);
}

std::optional<AztecSymbol> ReadBlurredAt(const AztecCentreCandidate& centre,
                                         const GrayImage& image) {
  return Read(CoreAround(centre), image);
}

}  // namespace korvo::scanner::AztecReader
