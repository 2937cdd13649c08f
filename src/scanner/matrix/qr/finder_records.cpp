#include "scanner/matrix/qr/finder_records.h"

namespace korvo::scanner {

void FinderCandidate::MoveTo(PointF newCentre) {
  const PointF way = newCentre - centre;
  centre = newCentre;
  for (FinderRun* run : {&crossingAlong, &crossingAcross}) {
    run->first = run->first + way;
    run->last = run->last + way;
  }
}

PointF FinderCandidate::InModules(PointF target) const {
  const PointF u = crossingAlong.Module(), v = crossingAcross.Module();
  const PointF way = target - centre;
  return {Cross(way, v) / Cross(u, v), Cross(u, way) / Cross(u, v)};
}

}  // namespace korvo::scanner
