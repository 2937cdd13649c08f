#include "scanner/matrix/finder_records.h"

#include <algorithm>

namespace korvo::scanner {
namespace {

// One finder pattern seen from another.
struct Sight {
  float modules;  // between them, if modules were as large everywhere as here
  float turn;     // away from the nearer side of the pattern, as a tangent
};

Sight Look(const FinderCandidate& from, const FinderCandidate& to) {
  const auto [x, y] = from.InModules(to.centre);
  const float along = std::abs(x), across = std::abs(y);
  if (from.round) return {std::hypot(along, across), 0};
  return {std::max(along, across), std::min(along, across) / std::max(along, across)};
}

}  // namespace

void FinderCandidate::MoveTo(PointF newCentre) {
  const float dx = newCentre.x - centre.x, dy = newCentre.y - centre.y;
  centre = newCentre;
  for (FinderRun* run : {&crossingAlong, &crossingAcross}) {
    run->first = {run->first.x + dx, run->first.y + dy};
    run->last = {run->last.x + dx, run->last.y + dy};
  }
}

PointF FinderCandidate::InModules(PointF target) const {
  const PointF u = crossingAlong.Module(), v = crossingAcross.Module();
  const float dx = target.x - centre.x, dy = target.y - centre.y;
  const float determinant = u.x * v.y - u.y * v.x;
  return {(dx * v.y - dy * v.x) / determinant, (u.x * dy - u.y * dx) / determinant};
}

PointF FinderCandidate::SideToward(PointF target) const {
  const auto [x, y] = InModules(target);
  const bool isAlong = std::abs(x) >= std::abs(y);
  const PointF side = (isAlong ? crossingAlong : crossingAcross).Module();
  return (isAlong ? x : y) < 0 ? PointF{-side.x, -side.y} : side;
}

PointF FinderCandidate::SideAcross(PointF target) const {
  const auto [x, y] = InModules(target);
  const bool isAlong = std::abs(x) >= std::abs(y);
  const PointF toward = SideToward(target);
  const PointF side = (isAlong ? crossingAcross : crossingAlong).Module();
  return toward.x * side.y > toward.y * side.x ? side : PointF{-side.x, -side.y};
}

std::optional<FinderSide> FinderSide::Between(const FinderCandidate& a, const FinderCandidate& b) {
  constexpr float kMostTurn = 0.36f, kMostDepth = 1.8f;
  if (a.lightOnDark != b.lightOnDark) return std::nullopt;
  const Sight there = Look(a, b), back = Look(b, a);
  // Widths shrink with the square of the distance, so that their geometric mean counts modules.
  const FinderSide side{std::sqrt(there.modules * back.modules),
                        std::sqrt(back.modules / there.modules), std::max(there.turn, back.turn)};
  // From one side's 14 modules to 170, and a little more. Nothing is true of what is no number.
  if (!(side.modules > 10 && side.modules < 190 && side.turn < kMostTurn)) return std::nullopt;
  if (side.depth > kMostDepth || side.depth < 1 / kMostDepth) return std::nullopt;
  return side;
}

}  // namespace korvo::scanner
