#include "scene/nodes.h"

#include "scene/budget.h"

namespace korvo::scene {

SceneNode::SceneNode() { Budget::Spend(Cost::kNodesMade); }

SceneNode::SceneNode(const SceneNode&) : SceneNode() {}

void GroupNode::AcceptChildren(SceneVisitor& visitor) {
  for (size_t i = 0; i < children.size(); ++i) {
    Budget::Spend(Cost::kNodesVisited);
    children[i]->Accept(visitor);
  }
}

void ContainerNode::Accept(SceneVisitor& visitor) {
  visitor.EnterContainer(*this);
  AcceptChildren(visitor);
  visitor.LeaveContainer(*this);
}

void ShapeNode::Accept(SceneVisitor& visitor) { visitor.VisitShape(*this); }

void TextNode::Accept(SceneVisitor& visitor) { visitor.VisitText(*this); }

void ImageNode::Accept(SceneVisitor& visitor) { visitor.VisitImage(*this); }

}  // namespace korvo::scene
