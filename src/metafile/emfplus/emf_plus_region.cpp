/*
 * Turns the stored tree of a region into one polygon region under a transform. ToPolygons walks
 * the nodes backwards with a stack: shapes are pushed, and a combining node replaces the top two
 * operands by their result. An operand stays a plain list of rectangles while it is only united
 * with others like it, and becomes polygons when something else is asked of it.
 */
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "metafile/emfplus/emf_plus_objects.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

using drawing::CombineMode;
using drawing::PolygonRegion;
using Node = EmfPlusRegion::Node;

CombineMode ToMode(Node::Kind kind) {
  switch (kind) {
    case Node::kAnd:
      return CombineMode::kIntersect;
    case Node::kOr:
      return CombineMode::kUnion;
    case Node::kXor:
      return CombineMode::kXor;
    case Node::kExclude:
      return CombineMode::kExclude;
    default:
      return CombineMode::kComplement;
  }
}

// Regions are often thousands of rectangles, which are united in one run.
class Operand {
 public:
  Operand(const Node& node, const AffineMatrix& transform) {
    if (node.kind == Node::kInfinite) {
      region_.emplace();
      return;
    }
    // A copy, as the stored region may be used again under another transform.
    VectorPath path = node.path;
    path.Transform(transform);
    if (node.kind == Node::kPath) {
      region_.emplace(path);
    } else {
      rectangles_ = std::move(path.figures);
    }
  }

  void Combine(Operand& right, Node::Kind kind) {
    if (kind != Node::kOr || region_ || right.region_) {
      return Region().Combine(right.Region(), ToMode(kind));
    }
    // The order does not matter in a union, so the shorter list is moved: uniting 1 with 5000
    // moves one figure.
    if (rectangles_.size() < right.rectangles_.size()) std::swap(rectangles_, right.rectangles_);
    std::move(right.rectangles_.begin(), right.rectangles_.end(), std::back_inserter(rectangles_));
  }

  PolygonRegion& Region() {
    // Winding keeps overlapping rectangles filled, where alternating would leave holes.
    if (!region_) region_.emplace(VectorPath{std::move(rectangles_), FillMode::kWinding});
    return *region_;
  }

 private:
  std::vector<PathFigure> rectangles_;  // all the same way round
  std::optional<PolygonRegion> region_;
};

}  // namespace

PolygonRegion EmfPlusRegion::ToPolygons(const AffineMatrix& transform) const {
  std::vector<Operand> operands;
  // From the back, both operands are there when the node that combines them comes.
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    scene::Budget::Check();
    if (!node->IsCombined()) {
      operands.emplace_back(*node, transform);
      continue;
    }
    // The left operand was pushed last. For kExclude, A, B the stack holds B, then A, and the
    // result is A without B. The nodes must form one complete tree, as back() needs an operand.
    Operand left = std::move(operands.back());
    operands.pop_back();
    left.Combine(operands.back(), node->kind);
    operands.back() = std::move(left);
  }
  return std::move(operands.back().Region());
}

}  // namespace korvo::metafile
