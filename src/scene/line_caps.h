#pragma once

#include <memory>
#include <vector>

#include "scene/nodes.h"

// Ends of lines that are shapes of their own: arrow heads, diamonds, circles, and those that a pen
// brings with it. `pixel` is the length of a pixel in the units of the shape; thinner pens get the
// caps of one pixel or two.
namespace korvo::scene {

struct PathStroker {
  // The caps of the shape's open figures; none unless its pen has some.
  static std::vector<std::shared_ptr<ShapeNode>> Stroke(const ShapeNode& shape, float pixel);
};

struct LineCapGeometry {
  // The shape's outline, whose lines end within the caps rather than at their tips.
  static std::shared_ptr<ShapeNode> Wrap(const ShapeNode& shape, float pixel);
};

struct LineCapMapper {
  // Takes a cap of drawing::PenLineCap. Throws ArgumentOutOfRangeException for any other value.
  static void SetCap(drawing::Pen& pen, int32_t cap, bool isStart);
};

}  // namespace korvo::scene
