#pragma once

#include "scene/nodes.h"

namespace korvo::scene {

// Makes every straight edge a curve, so that a path holds nothing else.
struct PathOutliner {
  // With the shape's pen and brush, but neither its transform nor its clip.
  static ShapeNode Outline(const ShapeNode& shape);
  static VectorPath OutlinePath(const VectorPath& path);
};

}  // namespace korvo::scene
