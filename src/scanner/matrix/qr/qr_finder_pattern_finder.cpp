#include "scanner/matrix/qr/qr_finder_pattern_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <ranges>

#include "common/numbers.h"
#include "common/vectorized.h"
#include "scanner/context/work_limit.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/finder_frame.h"
#include "scanner/matrix/qr/qr_corner_geometry.h"
#include "scanner/matrix/qr/qr_edge_refiner.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

// Of each finder pattern: others that are looked at, those of them that may belong to its symbol,
// and the groups that are kept.
constexpr size_t kMostNear = 120, kMostNeighbours = 40, kMostPerFinder = 6;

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

constexpr float kNoTriple = std::numeric_limits<float>::infinity();

// Other finder patterns as one sees them, number by number so that many can be compared at once.
struct Neighbours {
  using Numbers = std::array<float, kMostNeighbours>;

  size_t count = 0;
  std::array<const FinderCandidate*, kMostNeighbours> finders;
  Numbers wayX{}, wayY{};  // one pixel long
  Numbers modules{}, deviation{};
  Numbers known{};  // kNoTriple for those that make no new one with each other
};

// What speaks against the ways to one neighbour and to each that lies clockwise from it as the
// sides of a symbol: kNoTriple where they can be none. Returns whether any doubt is below `limit`.
KORVO_VECTORIZED bool FindDoubts(const Neighbours& neighbours, size_t first, float limit,
                                 Neighbours::Numbers& __restrict doubts) {
  // What a tilt may make of a right angle between equal sides.
  constexpr float kLeastSine = 0.35f, kMostDifference = 0.45f;
  const auto& [count, finders, wayX, wayY, modules, deviation, known] = neighbours;
  const float x = wayX[first], y = wayY[first], side = modules[first], off = deviation[first];
  const float isKnown = known[first];
  int isAnyBelow = 0;
  for (size_t i = 0; i < kMostNeighbours; ++i) {
    const float sine = x * wayY[i] - y * wayX[i], longer = std::max(side, modules[i]);
    const float difference = std::abs(side - modules[i]) / longer;
    // On a sheet of symbols the nearest patterns belong together.
    const float doubt =
        difference + 0.5f * std::max(off, deviation[i]) + 0.2f * (1 - sine) + 0.002f * longer;
    // Branches would end the work on many at once.
    doubts[i] = doubt + std::min(isKnown, known[i]) + (sine > kLeastSine ? 0 : kNoTriple) +
                (difference < kMostDifference ? 0 : kNoTriple);
    isAnyBelow |= doubts[i] < limit;
  }
  return isAnyBelow;
}

// The likeliest groups of one finder pattern: a page full of false patterns must not crowd out a
// true one.
class LikeliestGroups {
 public:
  // What has more doubt is not kept.
  float Limit() const {
    return groups_.size() < kMostPerFinder ? kNoTriple : groups_.front().doubt;
  }
  void Add(const FinderGroup& group) {
    if (groups_.size() < kMostPerFinder) {
      groups_.push_back(group);
      if (groups_.size() == kMostPerFinder) std::ranges::make_heap(groups_, {}, kDoubt);
    } else if (group.doubt < groups_.front().doubt) {
      std::ranges::pop_heap(groups_, {}, kDoubt);
      groups_.back() = group;
      std::ranges::push_heap(groups_, {}, kDoubt);
    }
  }
  // The next finder pattern begins anew.
  void MoveTo(std::vector<FinderGroup>& groups) {
    if (groups_.size() < kMostPerFinder) std::ranges::make_heap(groups_, {}, kDoubt);
    std::ranges::sort_heap(groups_, {}, kDoubt);
    groups.insert(groups.end(), groups_.begin(), groups_.end());
    groups_.clear();
  }

 private:
  static constexpr auto kDoubt = &FinderGroup::doubt;
  std::vector<FinderGroup> groups_;
};

// What many others look at.
struct PlacedFinder {
  explicit PlacedFinder(const FinderCandidate& finder) : finder(&finder), frame(finder) {}

  const FinderCandidate* finder;
  FinderFrame frame;
  // No symbol's side leads farther than 300 modules of the smaller pattern, which may be the far
  // one of a tilt. On a page of many, most patterns are farther away.
  float reach = 300 / 7.0f * finder->crossingAlong.Length();
};

struct NearFinder {
  const PlacedFinder* placed;
  float square;  // of the distance
};

// Finder patterns by their places: in a picture full of them none has to look at all others.
class FinderMap {
 public:
  explicit FinderMap(std::span<const FinderCandidate> finders) {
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
      const auto [x, y] = CellOf(finder.centre);
      cells_[static_cast<size_t>(y) * columns_ + x].emplace_back(finder);
    }
  }

  // The nearest kMostNear that may belong to the same symbol, until the next call.
  std::span<const NearFinder> Around(const PlacedFinder& a) {
    near_.clear();
    const auto [x, y] = CellOf(a.frame.centre);
    const int last = std::min(ToInt(a.reach / cell_) + 1, std::max(columns_, rows_));
    // One more ring of cells each time. Those in its corners are farther away than many beyond it,
    // so that it takes some more than are wanted.
    for (int ring = 0; ring <= last && near_.size() < 2 * kMostNear; ++ring) {
      for (int row = std::max(y - ring, 0); row <= std::min(y + ring, rows_ - 1); ++row) {
        const int step = std::abs(row - y) == ring ? 1 : 2 * ring;
        for (int column = x - ring; column <= x + ring; column += step) {
          if (column >= 0 && column < columns_) AddNear(a, column, row);
        }
      }
    }
    if (near_.size() > kMostNear) {
      std::ranges::nth_element(near_, near_.begin() + kMostNear, {}, &NearFinder::square);
      near_.resize(kMostNear);
    }
    return near_;
  }

 private:
  Point CellOf(PointF centre) const {
    const PointF place = centre - first_;
    return {ToInt(place.x / cell_), ToInt(place.y / cell_)};
  }

  void AddNear(const PlacedFinder& a, int column, int row) {
    for (const PlacedFinder& b : cells_[static_cast<size_t>(row) * columns_ + column]) {
      const PointF way = b.frame.centre - a.frame.centre;
      const float reach = std::min(a.reach, b.reach);
      if (b.finder == a.finder || !(std::abs(way.x) < reach && std::abs(way.y) < reach)) continue;
      near_.push_back({&b, way.x * way.x + way.y * way.y});
    }
  }

  PointF first_;
  float cell_ = 1;  // the side of a cell, in pixels
  int columns_ = 0, rows_ = 0;
  std::vector<std::vector<PlacedFinder>> cells_;
  std::vector<NearFinder> near_;
};

// The nearest ones that may lie along a side of the same symbol.
template <typename IsKnown>
Neighbours FindNeighbours(const PlacedFinder& a, std::span<const NearFinder> near,
                          IsKnown isKnown) {
  struct Neighbour {
    const NearFinder* near;
    ModuleCount count;
  };
  std::array<Neighbour, kMostNear> found;
  auto last = found.begin();
  for (const NearFinder& b : near) {
    const auto count = CountModules(a.frame, b.placed->frame);
    if (count) *last++ = {&b, *count};
  }
  Neighbours neighbours;
  neighbours.count = std::min<size_t>(last - found.begin(), kMostNeighbours);
  std::ranges::partial_sort(found.begin(), found.begin() + neighbours.count, last, {},
                            [](const Neighbour& b) { return b.count.modules; });
  for (size_t i = 0; i < neighbours.count; ++i) {
    const auto& [b, count] = found[i];
    const PointF way = b->placed->frame.centre - a.frame.centre;
    const float distance = std::sqrt(b->square);
    neighbours.finders[i] = b->placed->finder;
    neighbours.wayX[i] = way.x / distance;
    neighbours.wayY[i] = way.y / distance;
    neighbours.modules[i] = count.modules;
    neighbours.deviation[i] = count.deviation;
    if (isKnown(a.finder) && isKnown(b->placed->finder)) neighbours.known[i] = kNoTriple;
  }
  return neighbours;
}

// How many modules of `p` the corner between two patterns that lie across from each other is away
// along its own side; none where they cannot.
std::optional<float> DiagonalBetween(const FinderFrame& p, const FinderFrame& q) {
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
  WorkLimit::Count(9000 * std::ssize(candidates));
  const auto isKnown = [&](const FinderCandidate* finder) {
    return finder < candidates.data() + known;
  };
  std::vector<FinderGroup> triples;
  LikeliestGroups ofOne;
  FinderMap map(candidates);
  for (size_t i = 0; i < candidates.size(); i += step) {
    const PlacedFinder a(candidates[i]);
    const Neighbours neighbours = FindNeighbours(a, map.Around(a), isKnown);
    Neighbours::Numbers doubts;
    for (size_t b = 0; b < neighbours.count; ++b) {
      if (!FindDoubts(neighbours, b, ofOne.Limit(), doubts)) continue;
      for (size_t c = 0; c < neighbours.count; ++c) {
        if (doubts[c] >= ofOne.Limit()) continue;
        ofOne.Add({a.finder, neighbours.finders[b], neighbours.finders[c], doubts[c]});
      }
    }
    ofOne.MoveTo(triples);
  }
  std::ranges::sort(triples, {}, &FinderGroup::doubt);
  return triples;
}

std::vector<FinderGroup> FindPairs(std::span<const FinderCandidate> candidates) {
  WorkLimit::Count(3000 * std::ssize(candidates));
  std::vector<FinderGroup> pairs;
  LikeliestGroups ofOne;
  FinderMap map(candidates);
  for (const FinderCandidate& candidate : candidates) {
    if (candidate.round) continue;
    const PlacedFinder p(candidate);
    for (const auto& [q, square] : map.Around(p)) {
      if (p.frame.lightOnDark != q->frame.lightOnDark) continue;
      if (const auto side = CountModules(p.frame, q->frame)) {
        const float doubt = side->deviation + std::abs(std::log(side->depth));
        ofOne.Add({p.finder, q->finder, nullptr, doubt + 0.005f * side->modules});
      } else if (const auto diagonal = DiagonalBetween(p.frame, q->frame)) {
        ofOne.Add({p.finder, q->finder, nullptr, 0.1f + 0.005f * std::abs(*diagonal)});
      }
    }
    ofOne.MoveTo(pairs);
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
  if (const auto side = CountModules(p, q)) {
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
  state.size = size;
  state.timing = std::min(timingB, timingC);
  const ModuleGrid rough = QrCornerGeometry::ThroughFinders(state, size, depthB, depthC);
  // Edges of circles lie elsewhere.
  if (!state.a.round && !QrEdgeRefiner::MayBeSymbol(rough, image)) return false;
  const ModuleGrid grid = AlignFourthCorner(rough, state, image);
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
  return std::ranges::all_of(corners, [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
