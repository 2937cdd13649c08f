#include "extras/scanner/quad_region.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "common/numbers.h"
#include "scanner/context/decode_result.h"

namespace korvo::scanner::QuadRegion {
namespace {

double Cross(Point origin, Point a, Point b) {
  const double ax = double{1} * a.x - origin.x, ay = double{1} * a.y - origin.y;
  const double bx = double{1} * b.x - origin.x, by = double{1} * b.y - origin.y;
  return ax * by - ay * bx;
}

bool InBox(Point p, Point q, Point t) {
  return p.x <= t.x && t.x <= q.x && p.y <= t.y && t.y <= q.y;
}

bool ProperIntersect(Point p, Point q, Point r, Point s) {
  if (p == r && q == s) return true;
  const double sides = Cross(p, q, s) * Cross(p, q, r);
  if (sides > 0) return false;
  if (sides == 0 && (InBox(p, q, r) || InBox(p, q, s) || InBox(r, s, p) || InBox(r, s, q))) {
    return true;
  }
  return Cross(r, s, p) * Cross(r, s, q) < 0;
}

// One starts in the other and ends behind it; one inside the other does not count.
bool OverlapInPart(int a, int b, int c, int d) {
  return (a < c && c < b && b < d) || (c < a && a < d && d < b);
}

bool Before(Point a, Point b) { return std::tie(a.x, a.y) < std::tie(b.x, b.y); }

}  // namespace

bool SegmentsIntersect(Point p, Point q, Point r, Point s) {
  if (Before(q, p)) std::swap(p, q);
  if (Before(s, r)) std::swap(r, s);
  if (p == q || r == s) return false;
  if (p.y == q.y && q.y == r.y && r.y == s.y) return OverlapInPart(p.x, q.x, r.x, s.x);
  if (p.x == q.x && q.x == r.x && r.x == s.x) return OverlapInPart(p.y, q.y, r.y, s.y);
  return ProperIntersect(p, q, r, s);
}

bool SameCorners(IntPairList a, IntPairList b) {
  std::sort(a.begin(), a.end(), Before);
  std::sort(b.begin(), b.end(), Before);
  return a == b;
}

bool Intersects(IntPairList a, IntPairList b) {
  At(a, 3), At(b, 3);
  if (SameCorners(a, b)) return true;
  SortByValue(a);
  SortByValue(b);
  a.resize(4);
  b.resize(4);
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      if (SegmentsIntersect(a[i], a[(i + 1) % 4], b[j], b[(j + 1) % 4])) return true;
    }
  }
  return PolygonMath::PointInPolygon(b[0], a) || PolygonMath::PointInPolygon(a[0], b);
}

}  // namespace korvo::scanner::QuadRegion
