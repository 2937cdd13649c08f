#include "scanner/matrix/qr/finder_records.h"

namespace korvo::scanner {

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

}  // namespace korvo::scanner
