#include "scanner/matrix/qr/qr_edge_refiner.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "common/matrix.h"
#include "scanner/matrix/grid_sampler.h"
#include "scanner/matrix/qr/qr_corner_geometry.h"
#include "scanner/matrix/qr/qr_finder_modules.h"
#include "scanner/matrix/qr/qr_grid_sampler.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrEdgeRefiner {
namespace {

using symbology::QrLayout;
using symbology::QrVersionTable;

// Of the edges of fixed patterns that lie where they should. Half of them do so by chance wherever
// there are edges; a third may be missing, with a finder pattern under a finger.
constexpr float kLeastShare = 0.6f;  // by photographs

// Those that are kept. Places are counted from the nearest edges of the symbol.
template <typename IsKept>
GrayImage Select(GrayImage fixed, IsKept isKept) {
  const int last = fixed.Width() - 1;
  for (int y = 0; y <= last; ++y) {
    for (int x = 0; x <= last; ++x) {
      const int column = std::min(x, last - x), row = std::min(y, last - y);
      const bool isFinder = column < 8 && row < 8 && std::min(x, y) < 8;
      if (!isKept(isFinder, column, row)) fixed.Row(y)[x] = ModuleGrid::kUnknown;
    }
  }
  return fixed;
}

// From one alignment pattern to the next: each is sought where the nearest known ones lead. False
// when most of them are not there.
bool BendToAlignmentPatterns(ModuleGrid& grid, const GrayImage& image, int version) {
  const float size = static_cast<float>(grid.Modules().width);
  std::vector<ModuleGrid::Shift> known = {
      {{3.5f, 3.5f}, {}}, {{size - 3.5f, 3.5f}, {}}, {{3.5f, size - 3.5f}, {}}};
  const auto centres = QrVersionTable::AlignmentCentres(version);
  std::vector<PointF> places;
  for (const int y : centres) {
    for (const int x : centres) {
      const PointF place{x + 0.5f, y + 0.5f};
      const bool onFinder = std::ranges::any_of(known, [&](const ModuleGrid::Shift& finder) {
        return GeometryMath::Distance(finder.place, place) < 5;
      });
      if (!onFinder) places.push_back(place);
    }
  }
  const auto nearest = [&](PointF place) {
    return std::ranges::min(known, {},
                            [&](const auto& k) { return GeometryMath::Distance(k.place, place); });
  };
  int missing = 0;
  while (!places.empty()) {
    if (missing > 3 && missing > static_cast<int>(known.size())) return false;
    const auto next = std::ranges::min_element(places, {}, [&](PointF place) {
      return GeometryMath::Distance(nearest(place).place, place);
    });
    const PointF place = *next;
    places.erase(next);
    // The way from the pattern beyond the nearest one goes on.
    const ModuleGrid::Shift near = nearest(place);
    const PointF beyond{2 * near.place.x - place.x, 2 * near.place.y - place.y};
    const ModuleGrid::Shift far = nearest(beyond);
    PointF lead = near.offset;
    if (GeometryMath::Distance(far.place, beyond) < 3) {
      lead = {2 * lead.x - far.offset.x, 2 * lead.y - far.offset.y};
    }
    const auto offset = QrCornerGeometry::FindAlignmentPattern(
        grid, image, {place.x + lead.x, place.y + lead.y}, 4);
    if (offset) {
      known.push_back({place, {lead.x + offset->x, lead.y + offset->y}});
    } else {
      ++missing;
    }
  }
  grid.Bend(known);
  return true;
}

// Lays a grid on the finder patterns, which tell how the paper bends there, and then on the others.
FittedGrid BendToPatterns(ModuleGrid grid, const GrayImage& image, const GrayImage& fixed) {
  const int version = (fixed.Width() - 17) / 4;
  const GrayImage finders = QrFinderModules::Draw(fixed.Width());
  float share = 0;
  for (int round = 0; round < 3; ++round) {
    share = grid.Bend(image, finders);
    if (round > 0 && share < kLeastShare) return {grid, 0};
  }
  if (version >= 2 && !BendToAlignmentPatterns(grid, image, version)) return {grid, 0};
  for (int round = 0; round < 3; ++round) share = grid.Bend(image, fixed);
  return {grid, share};
}

// How many modules each one is away from the nearest known one, along a row, a column or across.
IntImage Distances(const GrayImage& known) {
  const int size = known.Width();
  IntImage distances(size + 2, size + 2, 2 * size);
  const auto spread = [&](int x, int y, int step) {
    int& distance = distances.Row(y)[x];
    if (known.Row(y - 1)[x - 1] != ModuleGrid::kUnknown) distance = 0;
    const int* before = distances.Row(y - step) + x;
    distance = std::min(
        {distance, distances.Row(y)[x - step] + 1, before[-1] + 1, before[0] + 1, before[1] + 1});
  };
  for (int y = 1; y <= size; ++y) {
    for (int x = 1; x <= size; ++x) spread(x, y, 1);
  }
  for (int y = size; y > 0; --y) {
    for (int x = size; x > 0; --x) spread(x, y, -1);
  }
  return distances;
}

}  // namespace

GrayImage FixedModules(int size) {
  const QrLayout& layout = QrLayout::Of((size - 17) / 4);
  GrayImage modules(layout.size, layout.size, ModuleGrid::kUnknown);
  for (int y = 0; y < layout.size; ++y) {
    for (int x = 0; x < layout.size; ++x) {
      if (layout.dataModules[y][x]) continue;
      modules.Row(y)[x] = layout.functionPatterns[y][x] ? ModuleGrid::kDark : ModuleGrid::kLight;
    }
  }
  for (int bit = 0; bit < 15; ++bit) {
    const auto first = QrVersionTable::FormatInfoPosition(bit);
    const auto second = QrVersionTable::SecondFormatInfoPosition(bit, layout.size);
    modules.Row(first.row)[first.column] = ModuleGrid::kUnknown;
    modules.Row(second.row)[second.column] = ModuleGrid::kUnknown;
  }
  return modules;
}

bool MayBeSymbol(ModuleGrid grid, const GrayImage& image) {
  constexpr float kLeastAtFirst = 0.45f;  // by camera
  const GrayImage finders = QrFinderModules::Draw(grid.Modules().width);
  return grid.Bend(image, finders) >= kLeastAtFirst ||
         grid.ShareOfEdges(image, finders) >= kLeastShare;
}

std::optional<FittedGrid> RefineState(const QrDetectorState& state, const GrayImage& image) {
  const ModuleGrid start({state.size, state.size}, state.Corners());
  GrayImage fixed = FixedModules(state.size);
  if (state.a.round) {
    // Circles have their edges where squares have them only along their middle.
    fixed = Select(std::move(fixed), [](bool isFinder, int column, int row) {
      return !isFinder || column == 3 || row == 3;
    });
  }
  FittedGrid flat{start, 0};
  for (int round = 0; round < 3 && flat.share < 0.95f; ++round) {
    flat.share = flat.grid.Fit(image, fixed);
    // Where it hardly meets anything it has nothing to go by.
    if (flat.share < 0.5f) break;
  }
  if (flat.share > (state.a.round ? kLeastShare : 0.9f)) return flat;
  const FittedGrid bent = BendToPatterns(start, image, fixed);
  const FittedGrid& best = bent.share > flat.share ? bent : flat;
  if (best.share < kLeastShare) return std::nullopt;
  return best;
}

ModuleGrid FollowPaper(const QrDetectorState& state, const GrayImage& image) {
  const ModuleGrid start({state.size, state.size}, state.Corners());
  const GrayImage fixed = FixedModules(state.size);
  return FollowPaper(BendToPatterns(start, image, fixed).grid, image, fixed);
}

ModuleGrid FollowPaper(ModuleGrid grid, const GrayImage& image, const GrayImage& fixed) {
  const int size = fixed.Width();
  const IntImage distances = Distances(fixed);
  bool isWhole = false;
  for (int reach = 2; !isWhole; reach += 2) {
    isWhole = true;
    GrayImage modules = QrGridSampler::Threshold(GridSampler::SampleCentres(grid, image));
    for (int y = 0; y < size; ++y) {
      for (int x = 0; x < size; ++x) {
        if (distances.Row(y + 1)[x + 1] <= reach) continue;
        modules.Row(y)[x] = ModuleGrid::kUnknown;
        isWhole = false;
      }
    }
    for (int round = 0; round < 2; ++round) grid.Bend(image, modules);
  }
  return grid;
}

}  // namespace korvo::scanner::QrEdgeRefiner
