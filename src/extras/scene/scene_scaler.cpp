/*
 * Shrinks a scene whose coordinates or fonts are too large and enlarges it again through the
 * transform of its root. Rescale() sends two visitors through the nodes: the first collects the
 * largest magnitudes, from which the factor follows, and the second multiplies positions and
 * lengths by it. The scaler remembers the nodes it has met and the copies it has made of shared
 * objects, so one scaler serves for one pass only.
 */
#include "extras/scene/scene_scaler.h"

#include <algorithm>
#include <cmath>

namespace korvo::scene {

using drawing::LinearGradientBrushData;
using drawing::PathGradientBrushData;
using drawing::TextureBrushData;

void MaxCoordinateVisitor::Include(std::initializer_list<float> values) {
  // A NaN is passed over: std::max keeps its first argument when the comparison is false.
  for (const float value : values) maxCoordinate = std::max(maxCoordinate, std::abs(value));
}

void MaxCoordinateVisitor::Include(const VectorPath& path) {
  for (const PathFigure& figure : path.figures) {
    for (const PathSegment& segment : figure.segments) {
      for (const PointF& point : GetPoints(segment)) Include({point.x, point.y});
    }
  }
}

void MaxCoordinateVisitor::Include(const TransformAndClip& node) {
  const AffineMatrix& m = node.transform;
  Include({m.m11, m.m12, m.m21, m.m22, m.dx, m.dy});
  if (node.clip) Include(*node.clip);
}

void MaxCoordinateVisitor::Include(const drawing::Brush& brush) {
  if (const auto* linear = std::get_if<LinearGradientBrushData>(&brush)) {
    const RectangleF& r = linear->rectangle;
    Include({r.x, r.y, r.Right(), r.Bottom()});
  } else if (const auto* path = std::get_if<PathGradientBrushData>(&brush)) {
    Include({path->centerPoint.x, path->centerPoint.y});
    Include(path->boundaryPath);
  }
}

void MaxCoordinateVisitor::EnterContainer(ContainerNode& container) { Include(container); }

void MaxCoordinateVisitor::VisitText(TextNode& text) {
  Include(text);
  const SizeF size = text.Measure();
  Include({text.origin.x, text.origin.y, size.width, size.height});
  maxFontSize = std::max(maxFontSize, text.font->Size());
}

void MaxCoordinateVisitor::VisitShape(ShapeNode& shape) {
  Include(shape);
  Include(shape.path);
  if (shape.pen) Include({shape.pen->width});
  if (shape.brush) Include(*shape.brush);
}

void MaxCoordinateVisitor::VisitImage(ImageNode& image) {
  Include({image.location.x, image.location.y, image.size.width, image.size.height});
}

void SceneScaler::Scale(PointF& point) const {
  point.x *= factor_;
  point.y *= factor_;
}

void SceneScaler::Scale(RectangleF& r) const {
  r = {r.x * factor_, r.y * factor_, r.width * factor_, r.height * factor_};
}

void SceneScaler::Scale(VectorPath& path) const { path.Transform({factor_, 0, 0, factor_, 0, 0}); }

// What it maps is scaled before and after it.
void SceneScaler::Scale(AffineMatrix& matrix) const {
  // With the factor 0.5, 2 * 10 + 6 = 26 becomes 2 * 5 + 3 = 13, so only the offset needs the
  // factor.
  matrix.dx *= factor_;
  matrix.dy *= factor_;
}

void SceneScaler::Scale(drawing::Brush& brush) const {
  if (auto* texture = std::get_if<TextureBrushData>(&brush)) {
    // The texture's own pixels are not resized, so here the whole mapping is scaled and not its
    // offset alone.
    texture->transform.Scale(factor_, factor_, MatrixOrder::kAppend);
  } else if (auto* linear = std::get_if<LinearGradientBrushData>(&brush)) {
    Scale(linear->transform);
    Scale(linear->rectangle);
  } else if (auto* path = std::get_if<PathGradientBrushData>(&brush)) {
    Scale(path->transform);
    Scale(path->centerPoint);
    Scale(path->boundaryPath);
  }
}

// The copy of a shared object stands in for it in all nodes.
template <typename T, typename Change>
void SceneScaler::Replace(std::shared_ptr<const T>& shared, Change change) {
  if (!shared) return;
  // The key owns the original. Otherwise it could be freed once its last node lets go, and a new
  // object at the same address would be taken for it.
  std::shared_ptr<const void>& copy = scaled_[shared];
  if (!copy) {
    auto changed = std::make_shared<T>(*shared);
    change(*changed);
    copy = std::move(changed);
  }
  shared = std::static_pointer_cast<const T>(copy);
}

void SceneScaler::Scale(TransformAndClip& node) {
  Scale(node.transform);
  Replace(node.clip, [&](VectorPath& path) { Scale(path); });
}

void SceneScaler::EnterContainer(ContainerNode& container) {
  // A node that is reached twice would shrink twice without this test.
  if (IsNew(container)) Scale(container);
}

void SceneScaler::VisitText(TextNode& text) {
  if (!IsNew(text)) return;
  Scale(text);
  Scale(text.origin);
  // Without font scaling only the transform, the clip and the origin change.
  if (!scaleFonts_) return;
  text.spacing *= factor_;
  Replace(text.font, [&](text::Font& font) { font.Scale(factor_); });
  Replace(text.placed, [&](text::PlacedLine& line) { line.Scale(factor_); });
}

void SceneScaler::VisitShape(ShapeNode& shape) {
  if (!IsNew(shape)) return;
  Scale(shape);
  Scale(shape.path);
  Replace(shape.brush, [&](drawing::Brush& brush) { Scale(brush); });
  Replace(shape.pen, [&](drawing::Pen& pen) {
    pen.width *= factor_;
    if (pen.brush) Scale(*pen.brush);
  });
}

void SceneScaler::VisitImage(ImageNode& image) {
  if (!IsNew(image)) return;
  Scale(image.location);
  image.size = {image.size.width * factor_, image.size.height * factor_};
}

void Rescale(ContainerNode& scene, float coordinateLimit) {
  constexpr float kLargestFont = 1296;
  MaxCoordinateVisitor largest;
  scene.Accept(largest);
  // With a limit of 1000, a largest coordinate of 4000 and a font size of 20 this is min(1, 0.25,
  // 64.8) = 0.25. The inner 1.0f keeps an empty scene from dividing by zero.
  const float factor = std::min({1.0f, coordinateLimit / std::max(largest.maxCoordinate, 1.0f),
                                 kLargestFont / std::max(largest.maxFontSize, 1.0f)});
  if (!(factor > 0 && factor < 1)) return;

  // Taken before the pass and put back after it, so that the root's own offset stays unscaled. At
  // 0.25 a stored 1000 is first multiplied by 4 and then mapped as before.
  AffineMatrix transform = scene.transform;
  transform.ScalePrepend(1 / factor, 1 / factor);
  SceneScaler scaler(factor, true);
  scene.Accept(scaler);
  scene.transform = transform;
}

}  // namespace korvo::scene
