/*
 * Fits a module grid to the image, starting from the estimated corners. RefineState first fits it
 * to the modules that are the same in every symbol of the version. If that is not good enough for
 * a larger symbol, BendToAlignmentPatterns goes from the finder patterns to one alignment pattern
 * after another, collects how far each is from its place, and bends the grid by that. The share of
 * the last fit decides whether there is a result.
 */
#include "scanner/matrix/qr_edge_refiner.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrEdgeRefiner {
namespace {

using symbology::QrLayout;
using symbology::QrVersionTable;

// The modules that do not depend on what a symbol says.
GrayImage FixedModules(int version) {
  const QrLayout& layout = QrLayout::Of(version);
  GrayImage modules(layout.size, layout.size, ModuleGrid::kUnknown);
  for (int y = 0; y < layout.size; ++y) {
    for (int x = 0; x < layout.size; ++x) {
      if (layout.dataModules[y][x]) continue;
      modules.Row(y)[x] = layout.functionPatterns[y][x] ? ModuleGrid::kDark : ModuleGrid::kLight;
    }
  }
  // Format information stands outside the data but changes with level and mask, so nothing can be
  // expected of it.
  for (int bit = 0; bit < 15; ++bit) {
    const auto first = QrVersionTable::FormatInfoPosition(bit);
    const auto second = QrVersionTable::SecondFormatInfoPosition(bit, layout.size);
    modules.Row(first.row)[first.column] = ModuleGrid::kUnknown;
    modules.Row(second.row)[second.column] = ModuleGrid::kUnknown;
  }
  return modules;
}

float Distance(PointF a, PointF b) { return std::hypot(a.x - b.x, a.y - b.y); }

std::optional<PointF> SeekAlignmentPattern(const ModuleGrid& grid, const GrayImage& image,
                                           PointF place, float reach, float least) {
  // One module to the right and one down, in pixels at this place, so that the pattern is sought
  // with the local size and slant of the grid.
  const PointF origin = grid.At(place.x, place.y);
  const PointF right = grid.At(place.x + 1, place.y), below = grid.At(place.x, place.y + 1);
  const PointF u{right.x - origin.x, right.y - origin.y}, v{below.x - origin.x, below.y - origin.y};
  // Steps are half a module: a reach of 1.5 tries 7 by 7 places, a reach of 4 tries 17 by 17.
  const int steps = ToInt(2 * reach);
  float best = least;
  std::optional<PointF> found;
  for (int j = -steps; j <= steps; ++j) {
    for (int i = -steps; i <= steps; ++i) {
      const PointF offset{i / 2.0f, j / 2.0f};
      const PointF centre{origin.x + offset.x * u.x + offset.y * v.x,
                          origin.y + offset.x * u.y + offset.y * v.y};
      float light = 0, dark = 0, squares = 0;
      for (int dy = -2; dy <= 2; ++dy) {
        for (int dx = -2; dx <= 2; ++dx) {
          const float value = image.GetPixel(ToInt(std::floor(centre.x + dx * u.x + dy * v.x)),
                                             ToInt(std::floor(centre.y + dx * u.y + dy * v.y)));
          (std::max(std::abs(dx), std::abs(dy)) == 1 ? light : dark) += value;
          squares += value * value;
        }
      }
      // The correlation with the pattern, which has 8 light modules among its 25.
      const float mean = (light + dark) / 25, variance = squares / 25 - mean * mean;
      // Less than 5 grey levels of deviation is a plain area, and would also make the division
      // below meaningless.
      if (variance < 25) continue;
      // 1 is a perfect match. With light at 255 and dark at 0 the mean is 81.6 and the covariance
      // 55.5, the same as the root below.
      const float covariance = (light - 8 * mean) / 25;
      const float correlation = covariance / std::sqrt(variance * (8 / 25.0f) * (17 / 25.0f));
      // Each module of distance costs 0.01, so that of equally good places the nearest wins.
      const float score = correlation - 0.01f * std::hypot(offset.x, offset.y);
      if (score <= best) continue;
      best = score;
      found = offset;
    }
  }
  return found;
}

// From one alignment pattern to the next: each is sought where the nearest known ones lead. False
// when most of them are not there.
bool BendToAlignmentPatterns(ModuleGrid& grid, const GrayImage& image, int version) {
  const float size = static_cast<float>(grid.Modules().width);
  // The finder patterns are the fixed points to start from, with no shift.
  std::vector<ModuleGrid::Shift> known = {
      {{3.5f, 3.5f}, {}}, {{size - 3.5f, 3.5f}, {}}, {{3.5f, size - 3.5f}, {}}};
  const auto centres = QrVersionTable::AlignmentCentres(version);
  std::vector<PointF> places;
  for (const int y : centres) {
    for (const int x : centres) {
      const PointF place{x + 0.5f, y + 0.5f};
      const bool onFinder = std::ranges::any_of(known, [&](const ModuleGrid::Shift& finder) {
        // An alignment centre in a finder corner is 3 modules off both ways, 4.2 in all. The
        // symbol has no pattern there.
        return Distance(finder.place, place) < 5;
      });
      if (!onFinder) places.push_back(place);
    }
  }
  const auto nearest = [&](PointF place) {
    return std::ranges::min(known, {}, [&](const auto& k) { return Distance(k.place, place); });
  };
  int missing = 0;
  while (!places.empty()) {
    // The three finder patterns count as known, so with no alignment pattern found the fourth miss
    // ends the search. The grid is not bent then.
    if (missing > 3 && missing > static_cast<int>(known.size())) return false;
    // The place closest to a known pattern comes first, which keeps each guess short.
    const auto next = std::ranges::min_element(
        places, {}, [&](PointF place) { return Distance(nearest(place).place, place); });
    const PointF place = *next;
    places.erase(next);
    // The way from the pattern beyond the nearest one goes on.
    const ModuleGrid::Shift near = nearest(place);
    // The place mirrored at the nearest pattern. A known pattern within 3 modules of it gives the
    // trend: shifts of 1 there and 1.5 at the nearest one lead to 2 here.
    const PointF beyond{2 * near.place.x - place.x, 2 * near.place.y - place.y};
    const ModuleGrid::Shift far = nearest(beyond);
    PointF lead = near.offset;
    if (Distance(far.place, beyond) < 3) {
      lead = {2 * lead.x - far.offset.x, 2 * lead.y - far.offset.y};
    }
    const auto offset = FindAlignmentPattern(grid, image, {place.x + lead.x, place.y + lead.y}, 4);
    if (offset) {
      // The grid stays unbent until the end, so each shift is the whole way from the original
      // place: the guess plus what the search added.
      known.push_back({place, {lead.x + offset->x, lead.y + offset->y}});
    } else {
      ++missing;
    }
  }
  grid.Bend(known);
  return true;
}

}  // namespace

// Close to the place a match must be clear; only if there is none does the whole reach count, with
// a lower bar. This way a fair match nearby does not hide a better one further off.
std::optional<PointF> FindAlignmentPattern(const ModuleGrid& grid, const GrayImage& image,
                                           PointF place, float reach) {
  // Most are where they should be.
  constexpr float kNear = 1.5f, kClear = 0.85f, kDoubtful = 0.6f;
  const auto near = SeekAlignmentPattern(grid, image, place, kNear, kClear);
  return near ? near : SeekAlignmentPattern(grid, image, place, reach, kDoubtful);
}

std::optional<FittedGrid> RefineState(const QrDetectorState& state, const GrayImage& image) {
  // Edges lie where they should by chance, too.
  constexpr float kChance = 0.42f;
  ModuleGrid grid({state.size, state.size}, state.Corners());
  const int version = (state.size - 17) / 4;
  const GrayImage fixed = FixedModules(version);
  float share = 0;
  // Each round starts from the grid that the last one left; a nearly full share ends it early.
  for (int round = 0; round < 3 && share < 0.99f; ++round) share = grid.Fit(image, fixed);
  // From version 7 on a symbol has several alignment patterns; smaller ones have at most one, too
  // few to follow a bend.
  if (share < 0.9f && version >= 7) {
    // Missing alignment patterns alone do not rule the symbol out: if the first fit was better
    // than chance, the bending by edges is still tried.
    if (!BendToAlignmentPatterns(grid, image, version) && share < kChance) return std::nullopt;
    for (int round = 0; round < 3; ++round) share = grid.Bend(image, fixed);
  }
  if (share < kChance) return std::nullopt;
  return FittedGrid{grid, share};
}

}  // namespace korvo::scanner::QrEdgeRefiner
