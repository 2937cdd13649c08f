#include "scanner/matrix/qr/qr_finder_pattern_finder.h"

#include <algorithm>
#include <cmath>

#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/qr_corner_geometry.h"
#include "scanner/matrix/qr/qr_module_estimate.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

constexpr size_t kMostNear = 300, kMostNeighbours = 40, kMostPerFinder = 6;

// What a tilt may make of a right angle between equal sides.
struct QrTripleParams {
  static constexpr float kLeastSine = 0.35f, kMostDifference = 0.45f;
};

QrDetectorState Arrange(const FinderCandidate& corner, const FinderCandidate& p,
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

struct RankedTriple {
  const FinderCandidate *a, *b, *c;
  float doubt;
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

// A finder pattern among those that others may be looking for.
struct Place {
  const FinderCandidate* finder;
  PointF centre;
  float reach;  // no symbol's side leads farther; on a page of many, most patterns are farther away
};

std::vector<Place> PlacesOf(std::span<const FinderCandidate> candidates) {
  constexpr float kMostModules = 300;  // of the smaller pattern, which may be the far one of a tilt
  std::vector<Place> places;
  for (const FinderCandidate& finder : candidates) {
    places.push_back({&finder, finder.centre, kMostModules / 7 * finder.crossingAlong.Length()});
  }
  return places;
}

struct NearPlace {
  const FinderCandidate* finder;
  float square;  // of the distance
};

// Those that may belong to the same symbol, no farther away than `most` along both axes.
std::vector<NearPlace> PlacesAround(const Place& a, std::span<const Place> places, float most) {
  const float reachOfA = std::min(a.reach, most);
  std::vector<NearPlace> near;
  for (const Place& b : places) {
    const float dx = b.centre.x - a.centre.x, dy = b.centre.y - a.centre.y;
    const float reach = std::min(reachOfA, b.reach);
    if (b.finder == a.finder || !(std::abs(dx) < reach && std::abs(dy) < reach)) continue;
    near.push_back({b.finder, dx * dx + dy * dy});
  }
  return near;
}

// The nearest kMostNear. In a picture full of patterns these lie about as close as they did around
// the last one, `usual` pixels: nobody has to sort the rest.
std::vector<NearPlace> NearestPlaces(const Place& a, std::span<const Place> places, float& usual) {
  constexpr float kMore = 1.2f;
  std::vector<NearPlace> near = PlacesAround(a, places, usual);
  const auto isInside = [&](const NearPlace& place) { return place.square < usual * usual; };
  if (std::ranges::count_if(near, isInside) < std::ptrdiff_t{kMostNear}) {
    near = PlacesAround(a, places, a.reach);
  }
  if (near.size() <= kMostNear) return near;
  const auto last = near.begin() + kMostNear;
  std::ranges::nth_element(near, last, {}, &NearPlace::square);
  usual = kMore * std::sqrt(last->square);
  near.erase(last, near.end());
  return near;
}

std::vector<Neighbour> Neighbours(const Place& a, std::span<const NearPlace> near) {
  std::vector<Neighbour> neighbours;
  for (const auto& [b, square] : near) {
    const auto count = QrModuleEstimate::CountBetween(*a.finder, *b);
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

std::vector<QrDetectorState> FindTriples(std::span<const FinderCandidate> candidates,
                                         size_t known) {
  const auto isKnown = [&](const FinderCandidate* finder) {
    return finder < candidates.data() + known;
  };
  std::vector<RankedTriple> triples, ofOne;
  const std::vector<Place> places = PlacesOf(candidates);
  float usual = 0;
  for (const Place& place : places) {
    const FinderCandidate& a = *place.finder;
    const auto neighbours = Neighbours(place, NearestPlaces(place, places, usual));
    ofOne.clear();
    for (const Neighbour& b : neighbours) {
      for (const Neighbour& c : neighbours) {
        if (!IsTriple(b, c) || (isKnown(&a) && isKnown(b.finder) && isKnown(c.finder))) continue;
        ofOne.push_back({&a, b.finder, c.finder, Doubt(b, c)});
      }
    }
    // A page full of false patterns must not crowd out a true one.
    KeepLeast(ofOne, kMostPerFinder, &RankedTriple::doubt);
    triples.insert(triples.end(), ofOne.begin(), ofOne.end());
  }
  std::ranges::sort(triples, {}, &RankedTriple::doubt);
  std::vector<QrDetectorState> states;
  states.reserve(triples.size());
  for (const RankedTriple& t : triples) states.push_back(Arrange(*t.a, *t.b, *t.c));
  return states;
}

std::vector<QrDetectorState> FindPairs(std::span<const FinderCandidate> candidates) {
  std::vector<QrDetectorState> states;
  for (const FinderCandidate& p : candidates) {
    for (const FinderCandidate& q : candidates) {
      if (&p == &q || p.round || p.lightOnDark != q.lightOnDark) continue;
      const auto imagine = [&](PointF side, float modules) {
        FinderCandidate third = p;
        third.imagined = true;
        third.MoveTo({p.centre.x + modules * side.x, p.centre.y + modules * side.y});
        return third;
      };
      const auto [x, y] = p.InModules(q.centre);
      if (const auto side = QrModuleEstimate::CountBetween(p, q)) {
        // `p` is the corner, and the third pattern lies on either side of it.
        const PointF one = QrCornerGeometry::OrientCrossings(p, q.centre).second,
                     other = QrCornerGeometry::OrientCrossings(q, p.centre).second;
        const PointF across{(one.x - other.x) / 2, (one.y - other.y) / 2};
        states.push_back(Arrange(p, q, imagine(across, side->modules)));
        states.push_back(Arrange(p, q, imagine(across, -side->modules)));
      } else if (std::abs(std::abs(x) - std::abs(y)) < 0.2f * std::abs(x) && std::abs(x) > 10) {
        // They lie across from each other; the way back gives the other corner.
        states.push_back(Arrange(imagine(p.crossingAlong.Module(), x), p, q));
      }
    }
  }
  return states;
}

bool EstimateCorners(QrDetectorState& state, const GrayImage& image) {
  for (FinderCandidate* finder : {&state.a, &state.b, &state.c}) {
    if (finder->imagined) Seek(*finder, image);
  }
  const auto estimate = QrModuleEstimate::ForTriple(state, image);
  if (!estimate) return false;
  const auto [size, depthB, depthC, timingB, timingC] = *estimate;
  const ModuleGrid grid = AlignFourthCorner(
      QrCornerGeometry::ThroughFinders(state, size, depthB, depthC), state, image);
  state.size = size;
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
  return std::ranges::all_of(corners, [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
