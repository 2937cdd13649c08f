#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"

namespace korvo::drawing {

enum class CombineMode {
  kReplace = 0,
  kIntersect = 1,
  kUnion = 2,
  kXor = 3,
  kExclude = 4,
  kComplement = 5
};

// An area of any shape, held as polygons in steps of 1/10000. It ends at limits::kMaxCoordinate on
// all sides. More than a million corners throw ArgumentException, as do fewer where too many edges
// stand side by side.
class PolygonRegion {
 public:
  PolygonRegion();  // everything
  explicit PolygonRegion(const RectangleF& rectangle);
  // All of them together, much faster than one by one.
  explicit PolygonRegion(std::span<const RectangleF> rectangles);
  // What the path's fill mode fills.
  explicit PolygonRegion(const VectorPath& path);

  void MakeEmpty() { polygons_.clear(); }

  void Intersect(const PolygonRegion& other);
  void Union(const PolygonRegion& other);
  void Xor(const PolygonRegion& other);
  void Exclude(const PolygonRegion& other);     // becomes this without the other
  void Complement(const PolygonRegion& other);  // becomes the other without this
  void IntersectRect(const RectangleF& rectangle) { Intersect(PolygonRegion(rectangle)); }
  void UnionRect(const RectangleF& rectangle) { Union(PolygonRegion(rectangle)); }
  void Combine(const PolygonRegion& other, CombineMode mode);

  // The region that is everything stays so.
  void Transform(const AffineMatrix& matrix);

  RectangleF GetBounds() const;
  // Holes are polygons that run the other way round. Each ends with its first point again.
  std::vector<std::vector<PointF>> GetPolygons() const;
  VectorPath ToPath() const;

 private:
  struct Corner {
    int64_t x = 0, y = 0;
  };
  using Polygon = std::vector<Corner>;
  struct Clipper;

  static Polygon ToPolygon(const RectangleF& rectangle);
  bool IsEverything() const;
  static Corner ToCorner(PointF point);
  static PointF ToPoint(Corner corner);

  std::vector<Polygon> polygons_;
};

}  // namespace korvo::drawing
