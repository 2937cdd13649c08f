/*
 * Moves both crossings of a finder pattern along with its centre, keeping their lengths and
 * directions.
 */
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

}  // namespace korvo::scanner
