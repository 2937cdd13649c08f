#pragma once

#include <map>
#include <memory>
#include <set>

#include "scene/nodes.h"

namespace korvo::scene {

// Finds the largest numbers of a scene, without their signs.
class MaxCoordinateVisitor : public SceneVisitor {
 public:
  float maxCoordinate = 0, maxFontSize = 0;

  void EnterContainer(ContainerNode& container) override;
  void VisitText(TextNode& text) override;
  void VisitShape(ShapeNode& shape) override;
  void VisitImage(ImageNode& image) override;

 private:
  void Include(std::initializer_list<float> values);
  void Include(const VectorPath& path);
  void Include(const TransformAndClip& node);
  void Include(const drawing::Brush& brush);
};

// Multiplies the coordinates of a scene, those that several nodes share once. What they share with
// other scenes stays as it was.
class SceneScaler : public SceneVisitor {
 public:
  SceneScaler(float factor, bool scaleFonts) : factor_(factor), scaleFonts_(scaleFonts) {}

  void EnterContainer(ContainerNode& container) override;
  void VisitText(TextNode& text) override;
  void VisitShape(ShapeNode& shape) override;
  void VisitImage(ImageNode& image) override;

 private:
  bool IsNew(const SceneNode& node) { return visited_.insert(&node).second; }
  void Scale(PointF& point) const;
  void Scale(RectangleF& rectangle) const;
  void Scale(VectorPath& path) const;
  void Scale(AffineMatrix& matrix) const;
  void Scale(drawing::Brush& brush) const;
  void Scale(TransformAndClip& node);
  template <typename T, typename Change>
  void Replace(std::shared_ptr<const T>& shared, Change change);

  float factor_;
  bool scaleFonts_;
  std::set<const SceneNode*> visited_;
  std::map<std::shared_ptr<const void>, std::shared_ptr<const void>> scaled_;
};

// Keeps a scene's coordinates below a limit and its fonts below a size that can be drawn. The
// scene's own transform makes up for it.
void Rescale(ContainerNode& scene, float coordinateLimit);

}  // namespace korvo::scene
