#include "scanner/matrix/qr_finder_pattern_finder.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

constexpr size_t kMostNeighbours = 40, kMostPerFinder = 6, kMostTriples = 6000;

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

struct Neighbour {
  const FinderCandidate* finder;
  FinderSide side;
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

// How unlike two sides of a symbol the ways from `corner` to the others are; none where they cannot
// be any.
std::optional<float> Doubt(PointF corner, const Neighbour& b, const Neighbour& c) {
  const PointF pb = b.finder->centre, pc = c.finder->centre;
  const float ux = pb.x - corner.x, uy = pb.y - corner.y, vx = pc.x - corner.x,
              vy = pc.y - corner.y;
  const float sine = (ux * vy - uy * vx) / (std::hypot(ux, uy) * std::hypot(vx, vy));
  const float difference =
      std::abs(b.side.modules - c.side.modules) / std::max(b.side.modules, c.side.modules);
  if (!(sine > 0.35f && difference < 0.25f)) return std::nullopt;
  // On a sheet of symbols the nearest patterns belong together.
  return difference + 0.5f * std::max(b.side.turn, c.side.turn) + 0.2f * (1 - sine) +
         0.002f * std::max(b.side.modules, c.side.modules);
}

}  // namespace

std::vector<QrDetectorState> FindTriples(std::span<const FinderCandidate> candidates) {
  std::vector<RankedTriple> triples, ofOne;
  std::vector<Neighbour> neighbours;
  for (const FinderCandidate& a : candidates) {
    neighbours.clear();
    for (const FinderCandidate& b : candidates) {
      if (&b == &a) continue;
      if (const auto side = FinderSide::Between(a, b)) neighbours.push_back({&b, *side});
    }
    KeepLeast(neighbours, kMostNeighbours, [](const Neighbour& n) { return n.side.modules; });
    ofOne.clear();
    for (const Neighbour& b : neighbours) {
      for (const Neighbour& c : neighbours) {
        const auto doubt = Doubt(a.centre, b, c);
        if (doubt) ofOne.push_back({&a, b.finder, c.finder, *doubt});
      }
    }
    // A page full of false patterns must not crowd out a true one.
    KeepLeast(ofOne, kMostPerFinder, &RankedTriple::doubt);
    triples.insert(triples.end(), ofOne.begin(), ofOne.end());
  }
  KeepLeast(triples, kMostTriples, &RankedTriple::doubt);
  std::vector<QrDetectorState> states;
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
      if (const auto side = FinderSide::Between(p, q)) {
        // `p` is the corner, and the third pattern lies on either side of it.
        const PointF one = p.SideAcross(q.centre), other = q.SideAcross(p.centre);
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

}  // namespace korvo::scanner::QrFinderPatternFinder
