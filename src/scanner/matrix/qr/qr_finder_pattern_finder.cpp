#include "scanner/matrix/qr/qr_finder_pattern_finder.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "common/numbers.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/qr_corner_geometry.h"
#include "scanner/matrix/qr/qr_edge_refiner.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

constexpr size_t kMostNear = 120, kMostNeighbours = 40, kMostPerFinder = 6;

// What a tilt may make of a right angle between equal sides.
struct QrTripleParams {
  static constexpr float kLeastSine = 0.35f, kMostDifference = 0.45f;
};

QrDetectorState ArrangeThree(const FinderCandidate& corner, const FinderCandidate& p,
                             const FinderCandidate& q) {
  const PointF a = corner.centre, b = p.centre, c = q.centre;
  const bool clockwise = (b.x - a.x) * (c.y - a.y) > (b.y - a.y) * (c.x - a.x);
  QrDetectorState state;
  state.a = corner;
  state.b = clockwise ? p : q;
  state.c = clockwise ? q : p;
  return state;
}

// A finder pattern as another one sees it.
struct Neighbour {
  const FinderCandidate* finder;
  ModuleCount count;
  PointF way;  // one pixel long
};

// The `most` items of least value, in order.
template <typename T, typename Value>
void KeepLeast(std::vector<T>& items, size_t most, Value value) {
  const auto end = items.begin() + std::min(most, items.size());
  std::ranges::partial_sort(items, end, {}, value);
  items.erase(end, items.end());
}

float Sine(const Neighbour& b, const Neighbour& c) { return Cross(b.way, c.way); }

// Between the lengths, as a share of the longer one.
float Difference(const Neighbour& b, const Neighbour& c) {
  return std::abs(b.count.modules - c.count.modules) / std::max(b.count.modules, c.count.modules);
}

float CrossingDeviation(const Neighbour& b, const Neighbour& c) {
  return std::max(b.count.deviation, c.count.deviation);
}

// Whether the ways to two neighbours, the second one clockwise from the first, may be the sides of
// a symbol.
bool IsTriple(const Neighbour& b, const Neighbour& c) {
  return Sine(b, c) > QrTripleParams::kLeastSine &&
         Difference(b, c) < QrTripleParams::kMostDifference;
}

float Doubt(const Neighbour& b, const Neighbour& c) {
  // On a sheet of symbols the nearest patterns belong together.
  return Difference(b, c) + 0.5f * CrossingDeviation(b, c) + 0.2f * (1 - Sine(b, c)) +
         0.002f * std::max(b.count.modules, c.count.modules);
}

struct NearFinder {
  const FinderCandidate* finder;
  float square;  // of the distance
};

// Finder patterns by their places: in a picture full of them none has to look at all others.
class FinderMap {
 public:
  explicit FinderMap(std::span<const FinderCandidate> finders) : finders_(finders) {
    if (finders.empty()) return;
    const auto centre = [](const FinderCandidate& finder) { return finder.centre; };
    const auto [left, right] =
        std::ranges::minmax(finders | std::views::transform(centre), {}, &PointF::x);
    const auto [top, bottom] =
        std::ranges::minmax(finders | std::views::transform(centre), {}, &PointF::y);
    first_ = {left.x, top.y};
    const float width = right.x - left.x + 1, height = bottom.y - top.y + 1;
    cell_ = std::sqrt(4 * width * height / static_cast<float>(finders.size()));
    columns_ = ToInt(width / cell_) + 1;
    rows_ = ToInt(height / cell_) + 1;
    cells_.resize(static_cast<size_t>(columns_) * rows_);
    for (const FinderCandidate& finder : finders) {
      const auto [x, y] = CellOf(finder);
      cells_[static_cast<size_t>(y) * columns_ + x].push_back(&finder);
    }
  }

  // The nearest kMostNear that may belong to the same symbol.
  std::vector<NearFinder> Around(const FinderCandidate& a) const {
    std::vector<NearFinder> near;
    const auto [x, y] = CellOf(a);
    const float reach = ReachOf(a);
    const int last = std::min(ToInt(reach / cell_) + 1, std::max(columns_, rows_));
    // One more ring of cells each time. Those in its corners are farther away than many beyond it,
    // so that it takes some more than are wanted.
    for (int ring = 0; ring <= last && near.size() < 2 * kMostNear; ++ring) {
      for (int row = std::max(y - ring, 0); row <= std::min(y + ring, rows_ - 1); ++row) {
        const int step = std::abs(row - y) == ring ? 1 : 2 * ring;
        for (int column = x - ring; column <= x + ring; column += step) {
          if (column >= 0 && column < columns_) AddNear(a, reach, column, row, near);
        }
      }
    }
    if (near.size() <= kMostNear) return near;
    std::ranges::nth_element(near, near.begin() + kMostNear, {}, &NearFinder::square);
    near.resize(kMostNear);
    return near;
  }

 private:
  // No symbol's side leads farther than 300 modules of the smaller pattern, which may be the far
  // one of a tilt. On a page of many, most patterns are farther away.
  static float ReachOf(const FinderCandidate& finder) {
    return 300 / 7.0f * finder.crossingAlong.Length();
  }

  Point CellOf(const FinderCandidate& finder) const {
    const PointF place = finder.centre - first_;
    return {ToInt(place.x / cell_), ToInt(place.y / cell_)};
  }

  void AddNear(const FinderCandidate& a, float reachOfA, int column, int row,
               std::vector<NearFinder>& near) const {
    for (const FinderCandidate* b : cells_[static_cast<size_t>(row) * columns_ + column]) {
      const PointF way = b->centre - a.centre;
      const float reach = std::min(reachOfA, ReachOf(*b));
      if (b == &a || !(std::abs(way.x) < reach && std::abs(way.y) < reach)) continue;
      near.push_back({b, way.x * way.x + way.y * way.y});
    }
  }

  std::span<const FinderCandidate> finders_;
  PointF first_;
  float cell_ = 1;  // the side of a cell, in pixels
  int columns_ = 0, rows_ = 0;
  std::vector<std::vector<const FinderCandidate*>> cells_;
};

std::vector<Neighbour> Neighbours(const FinderCandidate& a, std::span<const NearFinder> near) {
  std::vector<Neighbour> neighbours;
  for (const auto& [b, square] : near) {
    const auto count = QrModuleEstimate::CountBetween(a, *b);
    if (!count) continue;
    const float distance = std::sqrt(square);
    neighbours.push_back(
        {b,
         *count,
         {(b->centre.x - a.centre.x) / distance, (b->centre.y - a.centre.y) / distance}});
  }
  KeepLeast(neighbours, kMostNeighbours, [](const Neighbour& n) { return n.count.modules; });
  return neighbours;
}

// How many modules of `p` the corner between two patterns that lie across from each other is away
// along its own side; none where they cannot.
std::optional<float> DiagonalBetween(const FinderCandidate& p, const FinderCandidate& q) {
  const auto [x, y] = p.InModules(q.centre);
  const bool isDiagonal = std::abs(std::abs(x) - std::abs(y)) < 0.2f * std::abs(x);
  return isDiagonal && std::abs(x) > 10 ? std::optional(x) : std::nullopt;
}

// Damaged patterns may still be seen by those who know where to look.
void Seek(FinderCandidate& finder, const GrayImage& image) {
  const PointF u = finder.crossingAlong.Module(), v = finder.crossingAcross.Module();
  const auto offset = SquarePattern::kFinder.Find(image, finder.centre, u, v, 4, 0.5f);
  if (!offset) return;
  finder.MoveTo({finder.centre.x + offset->x * u.x + offset->y * v.x,
                 finder.centre.y + offset->x * u.y + offset->y * v.y});
}

// The corner without a finder pattern has an alignment pattern, but for the smallest size.
ModuleGrid AlignFourthCorner(const ModuleGrid& grid, const QrDetectorState& state,
                             const GrayImage& image) {
  const int size = grid.Modules().width;
  if (size == 21) return grid;
  const float near = 3.5f, far = size - 3.5f, centre = size - 6.5f;
  const auto offset =
      QrCornerGeometry::FindAlignmentPattern(grid, image, {centre, centre}, 3 + size / 16.0f);
  if (!offset) return grid;
  return ModuleGrid({size, size}, {PointF{near, near}, {far, near}, {centre, centre}, {near, far}},
                    {state.a.centre, state.b.centre,
                     grid.At(centre + offset->x, centre + offset->y), state.c.centre});
}

// Not more than the size of the image away from it; never for what is not a number.
bool IsNear(PointF p, const GrayImage& image) {
  const float width = static_cast<float>(image.Width()),
              height = static_cast<float>(image.Height());
  return p.x >= -width && p.x <= 2 * width && p.y >= -height && p.y <= 2 * height;
}

}  // namespace

std::vector<FinderGroup> FindTriples(std::span<const FinderCandidate> candidates, size_t known,
                                     size_t step) {
  const auto isKnown = [&](const FinderCandidate* finder) {
    return finder < candidates.data() + known;
  };
  std::vector<FinderGroup> triples, ofOne;
  const FinderMap map(candidates);
  for (size_t i = 0; i < candidates.size(); i += step) {
    const FinderCandidate& a = candidates[i];
    const auto neighbours = Neighbours(a, map.Around(a));
    ofOne.clear();
    for (const Neighbour& b : neighbours) {
      for (const Neighbour& c : neighbours) {
        if (!IsTriple(b, c) || (isKnown(&a) && isKnown(b.finder) && isKnown(c.finder))) continue;
        ofOne.push_back({&a, b.finder, c.finder, Doubt(b, c)});
      }
    }
    // A page full of false patterns must not crowd out a true one.
    KeepLeast(ofOne, kMostPerFinder, &FinderGroup::doubt);
    triples.insert(triples.end(), ofOne.begin(), ofOne.end());
  }
  std::ranges::sort(triples, {}, &FinderGroup::doubt);
  return triples;
}

std::vector<FinderGroup> FindPairs(std::span<const FinderCandidate> candidates) {
  std::vector<FinderGroup> pairs, ofOne;
  const FinderMap map(candidates);
  for (const FinderCandidate& p : candidates) {
    if (p.round) continue;
    ofOne.clear();
    for (const auto& [q, square] : map.Around(p)) {
      if (p.lightOnDark != q->lightOnDark) continue;
      if (const auto side = QrModuleEstimate::CountBetween(p, *q)) {
        const float doubt = side->deviation + std::abs(std::log(side->depth));
        ofOne.push_back({&p, q, nullptr, doubt + 0.005f * side->modules});
      } else if (const auto diagonal = DiagonalBetween(p, *q)) {
        ofOne.push_back({&p, q, nullptr, 0.1f + 0.005f * std::abs(*diagonal)});
      }
    }
    KeepLeast(ofOne, kMostPerFinder, &FinderGroup::doubt);
    pairs.insert(pairs.end(), ofOne.begin(), ofOne.end());
  }
  std::ranges::sort(pairs, {}, &FinderGroup::doubt);
  return pairs;
}

std::vector<QrDetectorState> Arrange(const FinderGroup& group) {
  const FinderCandidate &p = *group.corner, &q = *group.second;
  if (group.third) return {ArrangeThree(p, q, *group.third)};
  const auto imagine = [&](PointF side, float modules) {
    FinderCandidate third = p;
    third.imagined = true;
    third.MoveTo({p.centre.x + modules * side.x, p.centre.y + modules * side.y});
    return third;
  };
  if (const auto side = QrModuleEstimate::CountBetween(p, q)) {
    // `p` is the corner, and the third pattern lies on either side of it.
    const PointF one = QrCornerGeometry::OrientCrossings(p, q.centre).second,
                 other = QrCornerGeometry::OrientCrossings(q, p.centre).second;
    const PointF across{(one.x - other.x) / 2, (one.y - other.y) / 2};
    return {ArrangeThree(p, q, imagine(across, side->modules)),
            ArrangeThree(p, q, imagine(across, -side->modules))};
  }
  // They lie across from each other; the way back gives the other corner.
  const auto diagonal = DiagonalBetween(p, q);
  if (!diagonal) return {};
  return {ArrangeThree(imagine(p.crossingAlong.Module(), *diagonal), p, q)};
}

bool EstimateCorners(QrDetectorState& state, const GrayImage& image) {
  for (FinderCandidate* finder : {&state.a, &state.b, &state.c}) {
    if (finder->imagined) Seek(*finder, image);
  }
  const auto estimate = QrModuleEstimate::ForTriple(state, image);
  if (!estimate) return false;
  const auto [size, depthB, depthC, timingB, timingC] = *estimate;
  const ModuleGrid rough = QrCornerGeometry::ThroughFinders(state, size, depthB, depthC);
  // Edges of circles lie elsewhere.
  if (!state.a.round && !QrEdgeRefiner::MayBeSymbol(rough, image)) return false;
  const ModuleGrid grid = AlignFourthCorner(rough, state, image);
  state.size = size;
  state.timing = std::min(timingB, timingC);
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
  return std::ranges::all_of(corners, [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
