#include "scanner/matrix/qr_finder_pattern_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr_edge_refiner.h"
#include "scanner/matrix/square_pattern.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrFinderPatternFinder {
namespace {

constexpr int kMostTriples = 400, kMostPerFinder = 6;

PointF Module(const FinderRun& run) {
  return {(run.last.x - run.first.x) / 7, (run.last.y - run.first.y) / 7};
}

// The direction from a finder pattern to a point as the pattern itself has it: in modules along and
// across its sides.
PointF InModules(const FinderCandidate& finder, PointF target) {
  const PointF u = Module(finder.crossingAlong), v = Module(finder.crossingAcross);
  const float dx = target.x - finder.centre.x, dy = target.y - finder.centre.y;
  const float determinant = u.x * v.y - u.y * v.x;
  return {(dx * v.y - dy * v.x) / determinant, (u.x * dy - u.y * dx) / determinant};
}

// One finder pattern seen from another.
struct Sight {
  float modules;  // between them, if modules were as large everywhere as here
  float turn;     // away from the nearer side of the pattern, as a tangent
};

Sight Look(const FinderCandidate& from, const FinderCandidate& to) {
  const auto [x, y] = InModules(from, to.centre);
  const float along = std::abs(x), across = std::abs(y);
  if (from.round) return {std::hypot(along, across), 0};
  return {std::max(along, across), std::min(along, across) / std::max(along, across)};
}

struct Side {
  float modules;  // between the centres, in true perspective
  float depth;    // how much farther away the other end is, as a factor
  float turn;
};

constexpr float kMostTurn = 0.36f;

std::optional<Side> Connect(const FinderCandidate& a, const FinderCandidate& b) {
  if (a.lightOnDark != b.lightOnDark) return std::nullopt;
  const Sight there = Look(a, b), back = Look(b, a);
  // Widths shrink with the square of the distance, so that their geometric mean counts modules.
  const Side side{std::sqrt(there.modules * back.modules), std::sqrt(back.modules / there.modules),
                  std::max(there.turn, back.turn)};
  if (!(side.modules > 10 && side.modules < 190 && side.turn < kMostTurn)) return std::nullopt;
  if (side.depth > 1.8f || side.depth < 1 / 1.8f) return std::nullopt;
  return side;
}

// A module's side in the direction of `target`, as the finder pattern shows it.
PointF SideToward(const FinderCandidate& finder, PointF target) {
  const PointF sides[] = {Module(finder.crossingAlong), Module(finder.crossingAcross)};
  const auto [x, y] = InModules(finder, target);
  const PointF side = sides[std::abs(y) > std::abs(x)];
  const float way = std::abs(y) > std::abs(x) ? y : x;
  return way < 0 ? PointF{-side.x, -side.y} : side;
}

// The other side, clockwise from that.
PointF SideAcross(const FinderCandidate& finder, PointF target) {
  const PointF u = SideToward(finder, target);
  const auto [x, y] = InModules(finder, target);
  const PointF v = Module(std::abs(y) > std::abs(x) ? finder.crossingAlong : finder.crossingAcross);
  return u.x * v.y > u.y * v.x ? v : PointF{-v.x, -v.y};
}

struct RankedTriple {
  int a, b, c;
  float doubt;
};

}  // namespace

std::vector<QrDetectorState> FindTriples(std::span<const FinderCandidate> candidates) {
  struct Neighbour {
    int index;
    Side side;
  };
  const int count = static_cast<int>(candidates.size());
  std::vector<RankedTriple> triples, ofOne;
  std::vector<Neighbour> neighbours;
  for (int a = 0; a < count; ++a) {
    neighbours.clear();
    ofOne.clear();
    for (int b = 0; b < count; ++b) {
      if (b == a) continue;
      if (const auto side = Connect(candidates[a], candidates[b])) neighbours.push_back({b, *side});
    }
    for (const Neighbour& b : neighbours) {
      for (const Neighbour& c : neighbours) {
        const PointF pa = candidates[a].centre, pb = candidates[b.index].centre,
                     pc = candidates[c.index].centre;
        const float ux = pb.x - pa.x, uy = pb.y - pa.y, vx = pc.x - pa.x, vy = pc.y - pa.y;
        const float sine = (ux * vy - uy * vx) / (std::hypot(ux, uy) * std::hypot(vx, vy));
        if (!(sine > 0.35f)) continue;
        const float longer = std::max(b.side.modules, c.side.modules);
        const float difference = std::abs(b.side.modules - c.side.modules) / longer;
        if (difference > 0.25f) continue;
        triples.push_back(
            {a, b.index, c.index,
             difference + 0.5f * std::max(b.side.turn, c.side.turn) + 0.2f * (1 - sine)});
      }
    }
    // A page full of false patterns must not crowd out a true one.
    std::ranges::stable_sort(ofOne, {}, &RankedTriple::doubt);
    if (ofOne.size() > kMostPerFinder) ofOne.resize(kMostPerFinder);
    triples.insert(triples.end(), ofOne.begin(), ofOne.end());
  }
  std::ranges::stable_sort(triples, {}, &RankedTriple::doubt);
  if (triples.size() > kMostTriples) triples.resize(kMostTriples);
  std::vector<QrDetectorState> states;
  states.reserve(triples.size());
  for (const RankedTriple& t : triples) {
    QrDetectorState state;
    state.a = candidates[t.a], state.b = candidates[t.b], state.c = candidates[t.c];
    states.push_back(state);
  }
  return states;
}

namespace {

// A finder pattern that nobody saw, as it would look beside one that was seen.
FinderCandidate Imagine(const FinderCandidate& neighbour, PointF centre) {
  FinderCandidate finder = neighbour;
  const float dx = centre.x - neighbour.centre.x, dy = centre.y - neighbour.centre.y;
  finder.imagined = true;
  finder.centre = centre;
  for (FinderRun* run : {&finder.crossingAlong, &finder.crossingAcross}) {
    run->first = {run->first.x + dx, run->first.y + dy};
    run->last = {run->last.x + dx, run->last.y + dy};
  }
  return finder;
}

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

}  // namespace

std::vector<QrDetectorState> FindPairs(std::span<const FinderCandidate> candidates) {
  std::vector<QrDetectorState> states;
  for (const FinderCandidate& p : candidates) {
    for (const FinderCandidate& q : candidates) {
      if (&p == &q || p.round || p.lightOnDark != q.lightOnDark) continue;
      const auto imagine = [&](PointF side, float modules) {
        return Imagine(p, {p.centre.x + modules * side.x, p.centre.y + modules * side.y});
      };
      const auto [x, y] = InModules(p, q.centre);
      if (const auto side = Connect(p, q)) {
        // `p` is the corner, and the third pattern lies on either side of it.
        const PointF one = SideAcross(p, q.centre), other = SideAcross(q, p.centre);
        const PointF across{(one.x - other.x) / 2, (one.y - other.y) / 2};
        states.push_back(Arrange(p, q, imagine(across, side->modules)));
        states.push_back(Arrange(p, q, imagine(across, -side->modules)));
      } else if (std::abs(std::abs(x) - std::abs(y)) < 0.2f * std::abs(x) && std::abs(x) > 10) {
        // They lie across from each other; the way back gives the other corner.
        states.push_back(Arrange(imagine(Module(p.crossingAlong), x), p, q));
      }
    }
  }
  return states;
}

namespace {

// Bit 0 to 17 of the version information beside a finder pattern, `u` and `v` being the ways to the
// next module away from the corner pattern and across: three modules wide, six long.
int ReadVersionInfo(const GrayImage& image, PointF centre, PointF u, PointF v) {
  std::array<float, 18> values;
  for (int bit = 0; bit < 18; ++bit) {
    const int along = bit % 3 - 7, across = bit / 3 - 3;
    values[bit] = image.GetPixel(ToInt(std::floor(centre.x + along * u.x + across * v.x)),
                                 ToInt(std::floor(centre.y + along * u.y + across * v.y)));
  }
  const auto [darkest, lightest] = std::ranges::minmax(values);
  int info = 0;
  for (int bit = 0; bit < 18; ++bit) info |= (values[bit] < (darkest + lightest) / 2) << bit;
  return info;
}

// The size that the symbol itself tells, if it is large enough to do so; 0 if not.
int ToldSize(const QrDetectorState& state, const GrayImage& image) {
  const PointF a = state.a.centre;
  int best = 0, bestDistance = 4;
  const auto look = [&](const FinderCandidate& finder, const FinderCandidate& other) {
    // Away from the corner pattern, and the way from there to the other pattern.
    const PointF back = SideToward(finder, a), u{-back.x, -back.y};
    const PointF far{finder.centre.x + other.centre.x - a.x,
                     finder.centre.y + other.centre.y - a.y};
    const int info = ReadVersionInfo(image, finder.centre, u, SideToward(finder, far));
    for (int version = 7; version <= symbology::QrVersionTable::kVersions; ++version) {
      const int distance = GrayImageOps::BitDistance(info, symbology::QrVersionInfo(version));
      if (distance >= bestDistance) continue;
      bestDistance = distance;
      best = symbology::QrVersionTable::Size(version);
    }
  };
  look(state.b, state.c);
  look(state.c, state.b);
  return best;
}

// The centres of the finder patterns, and the fourth one that a symbol does not have.
ModuleGrid ThroughFinders(const QrDetectorState& state, int size, float depthB, float depthC) {
  const PointF a = state.a.centre, b = state.b.centre, c = state.c.centre;
  const float w = depthB + depthC - 1;
  const PointF d{(depthB * b.x + depthC * c.x - a.x) / w, (depthB * b.y + depthC * c.y - a.y) / w};
  const float near = 3.5f, far = size - 3.5f;
  return ModuleGrid({size, size}, {PointF{near, near}, {far, near}, {far, far}, {near, far}},
                    {a, b, d, c});
}

// How much a row or column of modules looks like dark and light ones in turn: 1 when it does, about
// 0 when it is something else.
float TimingScore(const ModuleGrid& grid, const GrayImage& image, bool row) {
  const int size = grid.Modules().width;
  float last = 0, regular = 0, total = 0;
  for (int i = 7; i <= size - 8; ++i) {
    const float along = i + 0.5f;
    const PointF p = row ? grid.At(along, 6.5f) : grid.At(6.5f, along);
    const float value = image.GetPixel(ToInt(std::floor(p.x)), ToInt(std::floor(p.y)));
    if (i > 7) {
      const float step = value - last;
      regular += i % 2 == 0 ? -step : step;
      total += std::abs(step);
    }
    last = value;
  }
  return total > 0 ? regular / total : 0;
}

struct Estimate {
  int size = 0;
  float depthB = 1, depthC = 1;
  float row = 0, column = 0;  // scores
  float Score() const { return row + column; }
};

Estimate TrySize(const QrDetectorState& state, const GrayImage& image, int size, float depthB,
                 float depthC) {
  Estimate best{size, depthB, depthC};
  // A wrong depth shifts the middle of a side by a quarter of the error.
  const float step = 1.0f / size;
  const int steps = std::max(1, ToInt(0.04f / step));
  for (int i = -steps; i <= steps; ++i) {
    const float b = depthB * (1 + i * step), c = depthC * (1 + i * step);
    const float row = TimingScore(ThroughFinders(state, size, b, depthC), image, true);
    if (row > best.row) best.row = row, best.depthB = b;
    const float column = TimingScore(ThroughFinders(state, size, depthB, c), image, false);
    if (column > best.column) best.column = column, best.depthC = c;
  }
  return best;
}

// Damaged patterns may still be seen by those who know where to look.
void Seek(FinderCandidate& finder, const GrayImage& image) {
  const PointF u = Module(finder.crossingAlong), v = Module(finder.crossingAcross);
  const auto offset = SquarePattern::kFinder.Find(image, finder.centre, u, v, 4, 0.5f);
  if (!offset) return;
  finder = Imagine(finder, {finder.centre.x + offset->x * u.x + offset->y * v.x,
                            finder.centre.y + offset->x * u.y + offset->y * v.y});
}

// Not more than the size of the image away from it; never for what is not a number.
bool IsNear(PointF p, const GrayImage& image) {
  const float width = static_cast<float>(image.Width()),
              height = static_cast<float>(image.Height());
  return p.x >= -width && p.x <= 2 * width && p.y >= -height && p.y <= 2 * height;
}

void SetCorners(QrDetectorState& state, const ModuleGrid& grid) {
  state.size = grid.Modules().width;
  const PointQuad corners = grid.Corners();
  state.cornerA = corners[0], state.cornerB = corners[1];
  state.fourthCorner = corners[2], state.cornerC = corners[3];
}

}  // namespace

bool EstimateCorners(QrDetectorState& state, const GrayImage& image) {
  for (FinderCandidate* finder : {&state.a, &state.b, &state.c}) {
    if (finder->imagined) Seek(*finder, image);
  }
  const auto sideB = Connect(state.a, state.b), sideC = Connect(state.a, state.c);
  if (!sideB || !sideC) return false;
  const float modules = (sideB->modules + sideC->modules) / 2 + 7;
  // Sizes are 21, 25, ... 177.
  const float doubt = 2.2f + 0.03f * modules;
  const int told = modules > 40 ? ToldSize(state, image) : 0;
  Estimate best;
  if (std::abs(told - modules) < 0.1f * modules) {
    best = TrySize(state, image, told, sideB->depth, sideC->depth);
  } else {
    for (int size = 21; size <= 177; size += 4) {
      if (std::abs(size - modules) > doubt) continue;
      const Estimate estimate = TrySize(state, image, size, sideB->depth, sideC->depth);
      if (estimate.Score() > best.Score()) best = estimate;
    }
    if (best.Score() < 0.5f) return false;
  }
  state.votes = (best.row > 0.5f) + (best.column > 0.5f);
  ModuleGrid grid = ThroughFinders(state, best.size, best.depthB, best.depthC);
  if (best.size > 21) {
    const float near = 3.5f, far = best.size - 3.5f, centre = best.size - 6.5f;
    const auto offset =
        QrEdgeRefiner::FindAlignmentPattern(grid, image, {centre, centre}, 3 + best.size / 16.0f);
    if (offset) {
      state.alignmentUsed = true;
      state.alignmentCentre = grid.At(centre + offset->x, centre + offset->y);
      grid = ModuleGrid({best.size, best.size},
                        {PointF{near, near}, {far, near}, {centre, centre}, {near, far}},
                        {state.a.centre, state.b.centre, state.alignmentCentre, state.c.centre});
    }
  }
  SetCorners(state, grid);
  return std::ranges::all_of(state.Corners(), [&](PointF p) { return IsNear(p, image); });
}

}  // namespace korvo::scanner::QrFinderPatternFinder
