// Reads Aztec symbols whose modules cannot be told one by one: finds the ripples that blur leaves
// of the rings, and then compares the picture with drawings.

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "scanner/context/failures.h"
#include "scanner/imaging/gray_filters.h"
#include "scanner/matrix/aztec/aztec_detector.h"
#include "scanner/matrix/aztec/aztec_patterns.h"
#include "scanner/matrix/aztec/aztec_reader.h"
#include "scanner/matrix/blurred_symbol.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/grid_sampler.h"

namespace korvo::scanner::AztecReader {
namespace {

using namespace AztecPatterns;

constexpr int kSide = AztecSymbolCandidate::kFullCore;
constexpr float kLeastLikeness = 0.4f;
// A scan gives up after so many modules of symbols that it drew in vain: the largest has 22,801.
constexpr int kMostUnread = 20'000;

ModuleGrid CoreAround(const AztecCentreCandidate& centre) {
  const auto [u, v] = centre.module;
  const auto corner = [&](float x, float y) {
    return PointF{centre.centre.x + kSide / 2.0f * (x * u.x + y * v.x),
                  centre.centre.y + kSide / 2.0f * (x * u.y + y * v.y)};
  };
  return {{kSide, kSide}, {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)}};
}

std::optional<AztecSymbolCandidate> ReadCore(const GrayImage& modules, bool isFull) {
  return AztecSymbolCandidate::Read(
      CutMiddle(modules, isFull ? kSide : AztecSymbolCandidate::kCompactCore));
}

// From the core step by step outwards: what was read there tells where the next modules lie.
void Grow(ModuleGrid& grid, const GrayImage& image, const GrayImage& fixed) {
  const float last = static_cast<float>(fixed.Width() / 2);
  for (float radius = kCompactRings; radius < last;) {
    radius = std::min(radius * 1.3f, last);
    GrayImage modules =
        GridSampler::ThresholdBlurred(GridSampler::SampleCentres(grid, image), fixed);
    if (!Complete(modules, fixed, radius)) return;
    BlurredSymbol::FitGrid(grid, image, modules);
  }
}

// `unread` counts the modules that were drawn.
std::optional<AztecSymbol> ReadAround(const ModuleGrid& core, const AztecSymbolCandidate& candidate,
                                      const GrayImage& image, int& unread) {
  constexpr int kRounds = 3;
  const int side = candidate.Layout().size;
  PointQuad corners = core.Corners();
  std::rotate(corners.begin(), corners.begin() + candidate.rotation, corners.end());
  const GrayImage fixed = FixedModules(candidate.Layout());
  ModuleGrid grid({side, side}, MiddleSquare(side, kSide), corners);
  Grow(grid, image, fixed);
  for (int round = 0; round < kRounds && unread < kMostUnread; ++round) {
    unread += side * side;
    const GrayImage modules = BlurredSymbol::FitModules(grid, image, fixed);
    // With all around it known, the core is read better. To mistake the number of data codewords
    // would add to the text.
    const auto again = ReadCore(modules, !candidate.isCompact);
    if (again && again->layers == candidate.layers && again->rotation == 0) {
      if (auto text = again->Decode(modules)) return AztecSymbol{std::move(*text), grid.Corners()};
    }
    BlurredSymbol::FitGrid(grid, image, modules);
  }
  return std::nullopt;
}

struct Core {
  ModuleGrid grid;
  float likeness;  // of the rings to drawn ones
};

std::optional<AztecSymbol> Read(const Core& core, const GrayImage& image, int& unread) {
  for (const bool isFull : {false, true}) {
    const GrayImage rings = Rings(isFull ? kFullRings : kCompactRings);
    ModuleGrid grid = core.grid;
    if (isFull && BlurredSymbol::FitGrid(grid, image, rings) < kLeastLikeness) continue;
    const auto candidate = ReadCore(BlurredSymbol::FitModules(grid, image, rings), isFull);
    if (!candidate) continue;
    if (auto symbol = ReadAround(grid, *candidate, image, unread)) return symbol;
  }
  return std::nullopt;
}

// The cores that a view shows, in the scanned image, the plainest first.
std::vector<Core> FindCores(const ImageView& view, const ScanContext& context) {
  constexpr int kWindow = 3;  // pixels to each side of one: enough for modules of 2 to 4 pixels
  constexpr size_t kMost = 100;
  const auto stop = [&] { return context.IsTimedOut(); };
  const GrayImage ripples = GrayFilters::LocalMeanThreshold(view.Image(), kWindow, 0.01f);
  std::vector<AztecCentreCandidate> centres;
  AztecDetector::FindCentres(view.Image(), ripples, stop, centres);
  if (centres.size() > kMost) centres.resize(kMost);
  std::vector<Core> cores;
  Failures failures;
  for (AztecCentreCandidate& centre : centres) {
    if (stop()) break;
    centre.centre = view.ToScanned(centre.centre);
    for (PointF& side : centre.module) side = view.ToScanned(side);
    failures.Guard([&] {
      Core core{CoreAround(centre), 0};
      core.likeness = BlurredSymbol::FitGrid(core.grid, context.Gray(), Rings(kCompactRings));
      if (core.likeness > kLeastLikeness) cores.push_back(std::move(core));
    });
  }
  std::ranges::stable_sort(cores, std::greater{}, &Core::likeness);
  return cores;
}

}  // namespace

std::vector<AztecSymbol> ReadBlurred(ScanContext& context) {
  constexpr int kMostVain = 10;  // looks at what is no symbol, in a row
  // Of larger pictures only smaller views are worth their time: modules have more pixels there.
  constexpr size_t kMostPixels = 4'000'000;
  std::vector<AztecSymbol> symbols;
  int unread = 0;
  Failures failures;
  for (const ImageView* view : {context.Enlarged(), &context.Plain(), &context.Halved()}) {
    if (!view || view->Image().Data().size() > kMostPixels) continue;
    int vain = 0;
    for (const Core& core : FindCores(*view, context)) {
      if (vain == kMostVain || unread >= kMostUnread || context.IsTimedOut()) break;
      // Modules may look like rings, too.
      const PointF middle = core.grid.At(kSide / 2.0f, kSide / 2.0f);
      const auto isAround = [&](const AztecSymbol& s) { return IsInside(middle, s.corners); };
      if (std::ranges::any_of(symbols, isAround)) continue;
      ++vain;
      failures.Guard([&] {
        auto symbol = Read(core, context.Gray(), unread);
        if (!symbol) return;
        symbols.push_back(std::move(*symbol));
        vain = unread = 0;
      });
    }
    if (!symbols.empty()) break;
  }
  return symbols;
}

}  // namespace korvo::scanner::AztecReader
