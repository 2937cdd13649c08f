#include "scanner/matrix/aztec/aztec_reader.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <span>
#include <string>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/context/failures.h"
#include "scanner/context/read_places.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/aztec/aztec_detector.h"
#include "scanner/matrix/aztec/aztec_patterns.h"
#include "scanner/matrix/aztec/aztec_symbol_candidate.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner::AztecReader {
namespace {

using namespace AztecPatterns;

// Of a threshold: the middle, one for glare and coloured designs, and one for the edges of shadows.
constexpr float kLevels[] = {0.5f, 0.7f, 0.2f};
constexpr std::span<const float> kAllLevels = kLevels, kMiddle = kAllLevels.first(1);

// Whether the rings go on where those of a compact symbol end.
bool HasFullRings(const GrayImage& core) {
  const GrayImage fixed = Rings(kFullRings);
  int right = 0, all = 0;
  for (int y = 0; y < core.Height(); ++y) {
    for (int x = 0; x < core.Width(); ++x) {
      const int ring = RingOf(x, y, core.Width());
      if (ring <= kCompactRings || ring > kFullRings) continue;
      ++all;
      right += (core.Row(y)[x] < ModuleGrid::kUnknown) == (fixed.Row(y)[x] < ModuleGrid::kUnknown);
    }
  }
  return 4 * right > 3 * all;
}

// Whether hardly any pixel is grey.
bool IsBlackAndWhite(const GrayImage& image) {
  const auto grays =
      std::ranges::count_if(image.Data(), [](uint8_t pixel) { return pixel > 64 && pixel < 192; });
  return 10 * grays < std::ssize(image.Data());
}

// The lightest of a pixel, the one before it, and those above both.
KORVO_VECTORIZED void ThinRow(const uint8_t* __restrict row, const uint8_t* __restrict above,
                              uint8_t* __restrict thin, int width) {
  for (int x = 1; x < width; ++x) {
    thin[x] = std::max(std::max(row[x], row[x - 1]), std::max(above[x], above[x - 1]));
  }
}

// The same with a pixel less of each dark run, on the left and above.
GrayImage Thin(const GrayImage& image) {
  GrayImage thin = image;
  for (int y = 1; y < image.Height(); ++y) {
    ThinRow(image.Row(y), image.Row(y - 1), thin.Row(y), image.Width());
  }
  return thin;
}

// What comes of trying to read a symbol.
struct Attempt {
  std::optional<AztecSymbol> symbol;
  // The corners of one whose modules are all clear to see: if they say nothing now, they never
  // will, to no reader.
  std::optional<PointQuad> unreadable;
  std::string why = {};  // its data says nothing, if that is known
};

// Looks at one view of the image.
class Pass {
 public:
  // `place` is where the view lies in the image, if it shows a part of it.
  Pass(const ImageView& view, const ScanContext& context, PointF place = {})
      : view_(view), image_(view.Image()), context_(context), place_(place) {}

  std::vector<AztecSymbol> ReadAll(std::span<const float> levels) {
    const auto stop = [&] { return context_.IsTimedOut(); };
    AztecCentreMap known(1);  // each is crossed by several rows
    Failures failures;
    for (const float level : levels) {
      AztecDetector::FindCentres(
          image_, view_.Threshold(level), known, 1, stop,
          [&](const AztecCentreCandidate& centre) { return Settle(centre, failures); });
      if (!symbols_.empty() || view_.Contrast().IsEven()) break;
    }
    for (AztecSymbol& symbol : symbols_) ToScanned(symbol.corners);
    return std::move(symbols_);
  }

  // The corners of symbols that are as plain as can be and say nothing: they will not at another
  // scale either, nor to any other reader.
  std::vector<PointQuad> TakeUnreadable() {
    for (PointQuad& corners : unreadable_) ToScanned(corners);
    return std::move(unreadable_);
  }

  // What has the rings of a symbol, but could not be read.
  std::vector<AztecCentreCandidate> TakeUnread() {
    for (AztecCentreCandidate& centre : unread_) {
      centre.centre = view_.ToScanned(centre.centre);
      for (PointF& side : centre.module) side = view_.ToScanned(side);
    }
    return std::move(unread_);
  }
  // Whether a symbol has modules that may be too small for others like it to be read.
  bool ReadSmall() const { return readSmall_; }

 private:
  // Whether there is a symbol around a centre, be it one that says nothing.
  bool Settle(const AztecCentreCandidate& centre, Failures& failures) {
    const auto isSettled = [&] { return settled_.Has(centre.centre); };
    if (isSettled()) return true;
    failures.Guard([&] { Read(centre); });
    if (!isSettled() && isScanned_) failures.Guard([&] { ReadThinned(centre); });
    return isSettled();
  }

  void Read(const AztecCentreCandidate& centre) {
    constexpr float kLeastShare = 0.7f;  // by photographs
    constexpr int kSide = AztecSymbolCandidate::kFullCore;
    ModuleGrid core({kSide, kSide}, centre.Corners(kSide));
    if (Fit(core, Rings(kCompactRings)) < kLeastShare)
      return Note("no rings around a dark middle", core);
    const bool mayBeFull =
        HasFullRings(GridSampler::Threshold(GridSampler::SampleCentres(core, image_)));
    // What surrounds the rings of a compact symbol may look like more of them.
    const bool isSettled =
        (mayBeFull && ReadKind(core, false, centre)) || ReadKind(core, true, centre);
    if (!isSettled) unread_.push_back(centre);
  }

  void Add(AztecSymbol symbol, const AztecCentreCandidate& centre) {
    readSmall_ |= Length(centre.module[0]) < kSmall;
    symbols_.push_back(std::move(symbol));
    settled_.Add(centre);
    WorkLimit::Forgive();
  }

  void AddUnreadable(const PointQuad& corners, const std::string& why,
                     const AztecCentreCandidate& centre) {
    unreadable_.push_back(corners);
    settled_.Add(centre);
    Note(why.empty() ? "plain modules that say nothing" : why, corners);
  }

  // Some programs blacken each pixel that a dark module touches, which leaves little of light ones.
  void ReadThinned(const AztecCentreCandidate& centre) {
    constexpr float kLargestModule = 3.5f, kMostModules = 76;  // to each side of the centre
    const float module = std::max(Length(centre.module[0]), Length(centre.module[1]));
    if (module > kLargestModule) return;
    const auto around = [&](float modules) {
      const int reach = ToInt(modules * module);
      return GrayImageOps::ClampRect(
          image_,
          {ToInt(centre.centre.x) - reach, ToInt(centre.centre.y) - reach, 2 * reach, 2 * reach});
    };
    if (!IsBlackAndWhite(GrayImageOps::Crop(image_, around(kCompactRings)))) return;
    const Rectangle area = around(kMostModules);
    const ImageView thin(Thin(GrayImageOps::Crop(image_, area)), 1, "thinned");
    // The middle of each dark run moves by half a pixel.
    const PointF place{static_cast<float>(area.x) - 0.5f, static_cast<float>(area.y) - 0.5f};
    Pass part(thin, context_, place);
    part.Read({centre.centre - place, centre.module});
    for (AztecSymbol& symbol : part.symbols_) {
      for (PointF& corner : symbol.corners) corner = corner + place;
      Add(std::move(symbol), centre);
    }
  }

  // Returns whether there is nothing more to be read here.
  bool ReadKind(ModuleGrid core, bool isCompact, const AztecCentreCandidate& centre) {
    if (!isCompact) Fit(core, Rings(kFullRings));
    // Where blur hides them, ReadBlurred() comes back.
    const GrayImage modules = GridSampler::Threshold(GridSampler::SampleCentres(core, image_));
    const auto candidate = AztecSymbolCandidate::Read(
        isCompact ? CutMiddle(modules, AztecSymbolCandidate::kCompactCore) : modules);
    if (!candidate) {
      Note("rings, but not what tells the symbol's size around them", core);
      return false;
    }
    auto [symbol, unreadable, why] = ReadAround(core, *candidate);
    if (symbol) {
      Add(std::move(*symbol), centre);
    } else if (unreadable) {
      AddUnreadable(*unreadable, why, centre);
    } else {
      Note(why.empty() ? "modules around the rings that cannot be read" : why, core);
    }
    return symbol || unreadable;
  }

  void ToScanned(PointQuad& corners) const {
    for (PointF& corner : corners) corner = view_.ToScanned(corner);
  }

  void Note(const std::string& why, const ModuleGrid& core) const { Note(why, core.Corners()); }
  void Note(const std::string& why, PointQuad corners) const {
    context_.Note([&] {
      for (PointF& corner : corners) corner = corner + place_;
      return ScanNote("Aztec", why, view_, corners);
    });
  }

  float Fit(ModuleGrid& grid, const GrayImage& fixed) const {
    float share = 0;
    for (int round = 0; round < 3 && share < 0.97f; ++round) {
      share = grid.Fit(image_, fixed);
      // Where it hardly meets anything it has nothing to go by.
      if (share < 0.3f) break;
    }
    return share;
  }

  Attempt ReadAround(const ModuleGrid& core, const AztecSymbolCandidate& candidate) const {
    const symbology::AztecLayout& layout = candidate.Layout();
    PointQuad corners = core.Corners();
    std::rotate(corners.begin(), corners.begin() + candidate.rotation, corners.end());
    const GrayImage fixed = FixedModules(layout);
    const ModuleGrid start({layout.size, layout.size},
                           MiddleSquare(layout.size, core.Modules().width), corners);
    std::string why;
    for (const bool isBent : {false, true}) {
      ModuleGrid grid = start;
      const float share = Grow(grid, fixed, isBent);
      if (share == 0) continue;
      // Small modules may have been rounded to whole pixels, and seem to lie there.
      const float side = Length(grid.At(1, 0) - grid.At(0, 0));
      if (share > 0.9f && side > kSmall) {
        const GrayImage modules = GridSampler::Threshold(GridSampler::SampleCentres(grid, image_));
        if (GridSampler::ArePlain(Inside(modules, grid))) {
          auto text = candidate.Decode(modules, &why);
          if (!text) return {std::nullopt, grid.Corners(), why};
          return {AztecSymbol{std::move(*text), grid.Corners()}, std::nullopt};
        }
      }
      if (auto symbol = Decode(grid, fixed, candidate, why))
        return {std::move(symbol), std::nullopt};
      if (share > 0.95f) break;
    }
    return {std::nullopt, std::nullopt, why};
  }

  // Of modules, those that the picture shows.
  std::vector<uint8_t> Inside(const GrayImage& modules, const ModuleGrid& grid) const {
    const float width = static_cast<float>(image_.Width());
    const float height = static_cast<float>(image_.Height());
    std::vector<uint8_t> inside;
    for (int y = 0; y < modules.Height(); ++y) {
      const ModuleGrid::Line line(grid, y + 0.5f);
      for (int x = 0; x < modules.Width(); ++x) {
        const PointF place = line.At(x + 0.5f);
        if (place.x >= 0 && place.x < width && place.y >= 0 && place.y < height) {
          inside.push_back(modules.Row(y)[x]);
        }
      }
    }
    return inside;
  }

  // From the core step by step outwards: what was read there tells where the next modules lie.
  // Returns the share of edges that are where the grid has them; 0 where the reference grid is
  // missing.
  float Grow(ModuleGrid& grid, const GrayImage& fixed, bool isBent) const {
    const float last = static_cast<float>(fixed.Width() / 2);
    float share = 0;
    for (float radius = kCompactRings; radius < last;) {
      radius = std::min(isBent ? radius + 1 : radius * 1.3f, last);
      GrayImage modules = ReadMiddle(grid, ToInt(radius));
      if (!Complete(modules, fixed, radius)) return 0;
      if (isBent) grid.Bend(image_, modules);
      share = isBent ? grid.Bend(image_, modules) : grid.Fit(image_, modules);
    }
    return share;
  }

  // The modules up to a radius, and some beyond, which these are judged by.
  GrayImage ReadMiddle(const ModuleGrid& grid, int radius) const {
    const int side = grid.Modules().width, edge = std::max(side / 2 - radius - 4, 0);
    const GrayImage middle = GridSampler::Threshold(GridSampler::SampleCentres(grid, image_, edge));
    GrayImage modules(side, side, ModuleGrid::kUnknown);
    for (int y = 0; y < middle.Height(); ++y) {
      std::copy_n(middle.Row(y), middle.Width(), modules.Row(y + edge) + edge);
    }
    return modules;
  }

  std::optional<AztecSymbol> Decode(ModuleGrid& grid, const GrayImage& fixed,
                                    const AztecSymbolCandidate& candidate, std::string& why) const {
    auto text = GridSampler::Read(
        grid, image_, fixed, [](const GrayImage&) { return true; },
        [&](const GrayImage& modules) { return candidate.Decode(modules, &why); });
    if (!text) return std::nullopt;
    return AztecSymbol{std::move(*text), grid.Corners()};
  }

  static constexpr float kSmall = 3.5f;  // of modules, in pixels

  const ImageView& view_;
  const GrayImage& image_;
  const ScanContext& context_;
  const bool isScanned_ = &view_ == &context_.Plain();  // as it is
  const PointF place_;
  std::vector<AztecSymbol> symbols_;
  std::vector<PointQuad> unreadable_;
  // The centres of both. The corners of their rings may look like more.
  AztecCentreMap settled_{kFullRings};
  std::vector<AztecCentreCandidate> unread_;
  bool readSmall_ = false;
};

}  // namespace

std::vector<AztecSymbol> ReadAll(ScanContext& context) {
  std::vector<AztecSymbol> symbols;
  std::vector<AztecCentreCandidate> unread;
  ReadPlaces settled;
  bool readSmall = false;
  // Each looks at what those before it left.
  const auto look = [&](const ImageView& view, std::span<const float> levels) {
    if (context.IsTimedOut()) return;
    Pass pass(view, context);
    auto found = pass.ReadAll(levels);
    auto areas = pass.TakeUnreadable();
    readSmall |= pass.ReadSmall();
    std::ranges::move(pass.TakeUnread(), std::back_inserter(unread));
    for (const AztecSymbol& symbol : found) areas.push_back(symbol.corners);
    std::ranges::move(found, std::back_inserter(symbols));
    for (const PointQuad& corners : areas) {
      const auto rounded = RoundCorners(corners);
      context.Cover(rounded);
      settled.Add(rounded);
    }
  };
  look(context.Plain(), kMiddle);
  const bool areOthersRead = !context.Results().empty();
  // Where other symbols were read, the plain image is good enough, and a smaller copy of a page is.
  const bool isGoodEnough = areOthersRead || context.IsSecondLook();
  if (symbols.empty() && unread.empty() && isGoodEnough) return symbols;
  // One that was read may stand among others that noise hides there.
  look(context.Filled(), symbols.empty() ? kAllLevels : kMiddle);
  // Turned ones with small modules are plain in some places only: twice as large, all are.
  if (readSmall && !context.IsLarge()) look(*context.Enlarged(), kMiddle);
  std::erase_if(unread, [&](const AztecCentreCandidate& centre) {
    return settled.Contains(Geometry::RoundPoint(centre.centre));
  });
  if (unread.empty()) return symbols;
  Failures failures;
  AztecCentreMap known(1);  // each view shows the same rings
  const auto add = [&](AztecSymbol symbol) {
    context.Cover(RoundCorners(symbol.corners));
    symbols.push_back(std::move(symbol));
  };
  for (const AztecCentreCandidate& centre : unread) {
    if (context.IsTimedOut()) break;
    if (known.Has(centre.centre)) continue;
    known.Add(centre);
    failures.Guard([&] {
      if (auto symbol = ReadBlurredAt(centre, context.Gray())) add(std::move(*symbol));
    });
  }
  // Others like them may stand around. Without any result somebody will come back for these once
  // all had their turn.
  if (areOthersRead || !symbols.empty()) std::ranges::for_each(ReadBlurred(context), add);
  return symbols;
}

}  // namespace korvo::scanner::AztecReader
