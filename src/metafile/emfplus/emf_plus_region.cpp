#include <utility>
#include <vector>

#include "metafile/emfplus/emf_plus_objects.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

using drawing::CombineMode;
using drawing::PolygonRegion;
using Node = EmfPlusRegion::Node;

PolygonRegion ToLeaf(const Node& node, const AffineMatrix& transform) {
  if (node.kind == Node::kInfinite) return {};
  VectorPath path = node.path;
  path.Transform(transform);
  return PolygonRegion(path);
}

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

}  // namespace

PolygonRegion EmfPlusRegion::ToPolygons(const AffineMatrix& transform) const {
  std::vector<PolygonRegion> operands;
  // From the back, both operands are there when the node that combines them comes.
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    scene::Budget::Check();
    if (!node->IsCombined()) {
      operands.push_back(ToLeaf(*node, transform));
      continue;
    }
    PolygonRegion left = std::move(operands.back());
    operands.pop_back();
    left.Combine(operands.back(), ToMode(node->kind));
    operands.back() = std::move(left);
  }
  return std::move(operands.back());
}

}  // namespace korvo::metafile
