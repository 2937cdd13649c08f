/*
 * Sorts drawn nodes into clip groups and, within them, transform groups. A change of state only
 * clears a group pointer; the next node then opens a fresh group through EnsureLayer or
 * EnsureClipGroup, so the order of drawing is kept under the root.
 */
#include "metafile/playback/layer_builder.h"

#include <utility>

namespace korvo::metafile {

LayerBuilder::LayerBuilder(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds)
    : clip_(clip),
      mapping_(mapping),
      bounds_(bounds),
      root_(std::make_shared<scene::ContainerNode>()) {
  clip.AddListener(*this);
  mapping.AddListener(*this);
}

void LayerBuilder::PaintBackground(drawing::ArgbColor color) {
  root_ = std::make_shared<scene::ContainerNode>();
  if (color != drawing::colors::kTransparent) {
    root_->Add<scene::ShapeNode>(VectorPath::FromRectangle(bounds_), nullptr,
                                 std::make_shared<drawing::Brush>(drawing::SolidBrushData{color}));
  }
  // The old group hangs under the dropped root, where new nodes would be lost.
  clipGroup_ = nullptr;
}

void LayerBuilder::EnsureClipGroup() {
  if (clipGroup_) return;
  clipGroup_ = root_->Add<scene::ContainerNode>();
  clipGroup_->clip = clip_.GetClipShape();
  // A transform group of the previous clip must not take further nodes.
  transformGroup_ = nullptr;
}

bool LayerBuilder::EnsureLayer() {
  if (clip_.IsEmpty()) return false;
  if (clipGroup_ && transformGroup_) return true;
  const AffineMatrix transform = mapping_.GetTransform();
  // Tested before the clip group opens, so a flattened node leaves no empty group.
  if (!IsInvertible(transform)) return false;
  EnsureClipGroup();
  transformGroup_ = clipGroup_->Add<scene::ContainerNode>();
  transformGroup_->transform = transform;
  return true;
}

void LayerBuilder::AddNode(std::shared_ptr<scene::SceneNode> node) {
  if (EnsureLayer()) transformGroup_->children.push_back(std::move(node));
}

void LayerBuilder::AddTransformedNode(std::shared_ptr<scene::SceneNode> node) {
  if (clip_.IsEmpty()) return;
  // Later nodes need a new transform group, or they would land before this one.
  transformGroup_ = nullptr;
  EnsureClipGroup();
  clipGroup_->children.push_back(std::move(node));
}

void LayerBuilder::AddUnclippedNode(std::shared_ptr<scene::SceneNode> node) {
  CloseLayer();
  root_->children.push_back(std::move(node));
}

}  // namespace korvo::metafile
