/*
 * Draws a path gradient into a square picture of fixed size and returns it as a tile whose matrix
 * stretches it back over the path's bounds. Boundary and centre are first mapped into the square,
 * where one of two rasterizers does the work. If GetStops finds one row of colours for all
 * directions, PathGradientRasterizer follows rays from the centre; otherwise
 * PathGradientTriangleRasterizer blends the corner colours over triangles.
 */
#include "drawing/path_gradient.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "raster/image_codecs.h"

namespace korvo::drawing {

namespace {

using raster::Pixels;

// The picture has this size however large the path is: over bounds 400 wide, one pixel covers 4
// units.
constexpr int kSide = 100;
constexpr RectangleF kSquare = {0, 0, kSide, kSide};
// Every pixel, or every edge's triangle, looks at so many at most.
constexpr size_t kMaxEdges = 10'000;

// The limit on t keeps each channel between those of the two colours. Adding to the first colour
// makes t = 0 and t = 1 give exactly the colours passed in.
ArgbColor Mix(ArgbColor from, ArgbColor to, float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  const auto channel = [t](int a, int b) { return a + ToInt((b - a) * t); };
  return {channel(from.Alpha(), to.Alpha()), channel(from.Red(), to.Red()),
          channel(from.Green(), to.Green()), channel(from.Blue(), to.Blue())};
}

// Replaces the pixel instead of blending with it. Colours are mixed unpremultiplied everywhere
// above this call; the conversion happens here, once for each pixel.
void PutPixel(Pixels& pixels, int x, int y, ArgbColor color) {
  uint8_t* pixel = pixels.Row(y) + 4 * x;
  pixel[0] = static_cast<uint8_t>(color.Red());
  pixel[1] = static_cast<uint8_t>(color.Green());
  pixel[2] = static_cast<uint8_t>(color.Blue());
  pixel[3] = static_cast<uint8_t>(color.Alpha());
  raster::Premultiply(pixel, 1);
}

// The boundary and the centre, stretched to the square that is drawn.
struct Outline {
  VectorPath path;
  PointF center;
};

// Closed; the colours of curves belong to their control points.
std::vector<PointF> CollectPoints(const VectorPath& path, bool keepControlPoints) {
  std::vector<PointF> points;
  for (const PathFigure& figure : path.figures) {
    if (!keepControlPoints) {
      const std::vector<PointF> flat = FlattenFigure(figure, 0.1f);
      points.insert(points.end(), flat.begin(), flat.end());
    } else {
      for (const PathSegment& segment : figure.segments) {
        points.insert(points.end(), GetPoints(segment).begin(), GetPoints(segment).end());
      }
    }
    if (figure.isClosed && !figure.segments.empty()) points.push_back(figure.GetPoint(true));
  }
  // Callers walk the pairs i - 1 and i, so without the repeated first point the closing edge would
  // be missing.
  if (!points.empty() && points.front() != points.back()) points.push_back(points.front());
  if (points.size() <= kMaxEdges) return points;

  std::vector<PointF> thinned;
  // Rounded up, so that the limit holds: 25,000 points give a step of 3 and 8,334 points, to which
  // the first is added again to close the outline.
  const size_t step = (points.size() + kMaxEdges - 1) / kMaxEdges;
  for (size_t i = 0; i < points.size(); i += step) thinned.push_back(points[i]);
  thinned.push_back(points.front());
  return thinned;
}

// Under the alternate rule a point inside the path lies in two shapes, path and square, and stays
// untouched. Outside the path it lies in the square alone and is filled.
void FillOutside(Pixels& pixels, const VectorPath& path, ArgbColor color) {
  VectorPath outside = path;
  outside.fillMode = FillMode::kAlternate;
  outside.figures.push_back(PathFigure::FromRectangle(kSquare));
  raster::Paint paint;
  paint.argb = color.argb;
  raster::Canvas(pixels).FillPath(outside, paint);
}

// Follows a ray from the centre through every pixel to the boundary; the colours lie along it.
class PathGradientRasterizer {
 public:
  // Outline and stops are kept as references and must outlive the object. The stops must not be
  // empty and must be in rising order of position.
  PathGradientRasterizer(const Outline& outline, const std::vector<ColorStop>& colors)
      : outline_(outline), points_(CollectPoints(outline.path, false)), stops_(colors) {}

  void Draw(Pixels& pixels) const {
    for (int y = 0; y < kSide; ++y) {
      for (int x = 0; x < kSide; ++x)
        PutPixel(pixels, x, y, ColorAt(1 - GetRatio({x + 0.5f, y + 0.5f})));
    }
    // Comes last, because the loop has also coloured the pixels outside the path.
    FillOutside(pixels, outline_.path, stops_.front().color);
  }

 private:
  // 0 in the centre, 1 on the boundary.
  float GetRatio(PointF pixel) const {
    const PointF center = outline_.center;
    const float distance = GeometryMath::Distance(center, pixel);
    // The farthest hit counts, so where a ray crosses the boundary several times the colours reach
    // to the outermost crossing. With the centre at x = 50, the pixel at 70 and the hit at 100,
    // the ratio is 20 / 50 = 0.4, and Draw asks for the colour at 0.6.
    float farthest = 0;
    for (size_t i = 1; i < points_.size(); ++i) {
      const PointF hit =
          GeometryMath::RaySegmentIntersection(center, pixel, points_[i - 1], points_[i]);
      if (!std::isnan(hit.x)) farthest = std::max(farthest, GeometryMath::Distance(center, hit));
    }
    // Pixels beyond the boundary are held at 1. Where no edge is hit the pixel counts as the
    // centre.
    return farthest > 0 ? std::min(distance / farthest, 1.0f) : 0;
  }

  // 0 on the boundary, 1 in the centre.
  ArgbColor ColorAt(float position) const {
    // Finds the first stop beyond the position, so the divisor below is greater than 0. With stops
    // at 0, 0.5 and 1, position 0.6 lies 0.2 of the way from the second to the third. Outside the
    // stops the nearest end colour holds.
    const auto next = std::find_if(stops_.begin(), stops_.end(), [position](const ColorStop& stop) {
      return stop.position > position;
    });
    if (next == stops_.begin()) return next->color;
    const auto last = next - 1;
    if (next == stops_.end()) return last->color;
    return Mix(last->color, next->color,
               (position - last->position) / (next->position - last->position));
  }

  const Outline& outline_;
  std::vector<PointF> points_;
  const std::vector<ColorStop>& stops_;
};

struct ColoredPoint {
  PointF point;
  ArgbColor color;
};

// Draws triangles between the centre and the edges of the boundary, each corner in its colour.
class PathGradientTriangleRasterizer {
 public:
  PathGradientTriangleRasterizer(const Outline& outline, const PathGradientBrushData& brush)
      : outline_(outline),
        center_{outline.center, brush.centerColor.value_or(colors::kEmpty)},
        colors_(brush.surroundColors) {
    // Draw and GetColor take the first colour without asking, so there has to be one.
    if (colors_.empty()) colors_ = {colors::kWhite};
  }

  void Draw(Pixels& pixels) const {
    // Comes first, because the triangles overwrite what they cover and may reach outside a path
    // with dents.
    FillOutside(pixels, outline_.path, colors_.front());
    // A single colour needs no matching to points, so curves can be followed closely. With
    // several, the outline runs straight through the control points.
    const std::vector<PointF> points = CollectPoints(outline_.path, colors_.size() > 1);
    for (size_t i = 1; i < points.size(); ++i) {
      DrawTriangle(pixels, {points[i - 1], GetColor(i - 1)}, {points[i], GetColor(i)});
    }
  }

 private:
  // The first colour follows the last one, which then stays.
  ArgbColor GetColor(size_t index) const {
    // This is the repeated first point of a closed outline: a square with four colours has five
    // points, and the fifth must match the first or a seam would show.
    if (index == colors_.size()) return colors_.front();
    return colors_[std::min(index, colors_.size() - 1)];
  }

  void DrawTriangle(Pixels& pixels, const ColoredPoint& a, const ColoredPoint& b) const {
    const ColoredPoint corners[] = {center_, a, b};
    // Twice the signed area of a triangle. The sign depends on the direction of the corners, but
    // it cancels when weights are divided by the whole area.
    const auto cross = [](PointF from, PointF to, PointF p) {
      return static_cast<double>(to.x - from.x) * (p.y - from.y) -
             static_cast<double>(to.y - from.y) * (p.x - from.x);
    };
    const double area = cross(center_.point, a.point, b.point);
    // Skips triangles without area, such as those of repeated points or of edges in line with the
    // centre, which would make the divisions fail.
    if (!std::isnormal(area)) return;

    const PointF points[] = {center_.point, a.point, b.point};
    // Staying within the square keeps PutPixel inside the picture.
    const RectangleF bounds = Intersection(GeometryMath::GetBounds(points), kSquare);
    for (int y = ToInt(bounds.y); y < std::min(bounds.Bottom() + 1, kSquare.height); ++y) {
      for (int x = ToInt(bounds.x); x < std::min(bounds.Right() + 1, kSquare.width); ++x) {
        const PointF p{x + 0.5f, y + 0.5f};
        // Each weight is the share of the triangle opposite its corner, in the order of corners: 1
        // at the corner itself, 0 on the opposite edge, and 1 in sum.
        const double weights[] = {cross(a.point, b.point, p) / area,
                                  cross(b.point, center_.point, p) / area,
                                  cross(center_.point, a.point, p) / area};
        // Pixels on the edge between two triangles must not be lost to both.
        if (*std::min_element(weights, weights + 3) < -1e-6) continue;
        PutPixel(pixels, x, y, MixCorners(corners, weights));
      }
    }
  }

  static ArgbColor MixCorners(const ColoredPoint (&corners)[3], const double (&weights)[3]) {
    const auto channel = [&](int (ArgbColor::*get)() const) {
      double sum = 0;
      for (int i = 0; i < 3; ++i) sum += (corners[i].color.*get)() * weights[i];
      return ToInt(sum + 0.5);
    };
    return {channel(&ArgbColor::Alpha), channel(&ArgbColor::Red), channel(&ArgbColor::Green),
            channel(&ArgbColor::Blue)};
  }

  const Outline& outline_;
  ColoredPoint center_;
  std::vector<ArgbColor> colors_;
};

std::vector<ColorStop> MakeStops(const std::vector<ColorStop>& given) {
  std::vector<float> positions;
  std::vector<ArgbColor> colors;
  for (const ColorStop& stop : given) {
    positions.push_back(stop.position);
    colors.push_back(stop.color);
  }
  const ColorBlend blend(positions, colors);
  // The stops are read back from the blend, so its count decides, not that of the given stops.
  std::vector<ColorStop> stops;
  for (size_t i = 0; i < blend.colors.size(); ++i) {
    stops.push_back({blend.colors[i], blend.positions[i]});
  }
  return stops;
}

// The colours from the boundary to the centre. Empty where they differ from corner to corner.
std::vector<ColorStop> GetStops(const PathGradientBrushData& brush) {
  if (!brush.interpolationColors.empty()) return MakeStops(brush.interpolationColors);
  const size_t count = std::min(brush.blendPositions.size(), brush.blendFactors.size());
  // One row of colours fits all directions only if the whole boundary has one colour. Otherwise
  // the empty result sends the caller to the triangles.
  if (count < 2 || brush.surroundColors.size() != 1) return {};
  std::vector<ColorStop> stops;
  for (size_t i = 0; i < count; ++i) {
    const ArgbColor center = brush.centerColor.value_or(colors::kEmpty);
    // Factor 0 gives the boundary colour and 1 the centre colour.
    stops.push_back(
        {Mix(brush.surroundColors[0], center, brush.blendFactors[i]), brush.blendPositions[i]});
  }
  return MakeStops(stops);
}

// Each flipping mode mirrors in both directions here, also those that name only one.
raster::TileMode ToTileMode(WrapMode mode) {
  if (mode == WrapMode::kTile) return raster::TileMode::kRepeat;
  return mode == WrapMode::kClamp ? raster::TileMode::kClamp : raster::TileMode::kMirror;
}

}  // namespace

raster::Paint CreatePathGradientPaint(const PathGradientBrushData& brush) {
  const RectangleF bounds = PathBoundsVisitor::Measure(brush.boundaryPath);
  const AffineMatrix toSquare = AffineMatrix::RectToRect(bounds, kSquare);
  // The outline holds a copy of the path, so the brush is not changed. Centre and path must go
  // through the same matrix: in bounds at (10, 20) of size 200 x 50, the point (110, 45) becomes
  // (50, 50).
  Outline outline{brush.boundaryPath, toSquare.TransformPoint(brush.centerPoint)};
  outline.path.Transform(toSquare);

  auto pixels = std::make_shared<Pixels>(kSide, kSide);
  if (const std::vector<ColorStop> stops = GetStops(brush); !stops.empty()) {
    PathGradientRasterizer(outline, stops).Draw(*pixels);
  } else {
    PathGradientTriangleRasterizer(outline, brush).Draw(*pixels);
  }

  raster::Paint paint;
  paint.tile = std::move(pixels);
  paint.tileMode = ToTileMode(brush.wrapMode);
  paint.matrix = brush.transform;
  // Prepended, so that a point of the tile first goes back to the path's bounds and only then
  // through the brush's transform.
  paint.matrix.MultiplyPrepend(AffineMatrix::RectToRect(kSquare, bounds));
  return paint;
}

}  // namespace korvo::drawing
