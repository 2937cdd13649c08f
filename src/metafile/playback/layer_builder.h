#pragma once

#include <memory>

#include "common/geometry.h"
#include "drawing/colors.h"
#include "metafile/playback/clip_state.h"
#include "metafile/playback/mapping_mode.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Takes what a playback draws.
class SceneOutput {
 public:
  virtual ~SceneOutput() = default;
  // Forgets everything.
  virtual void Reset() = 0;
  // A node in the coordinates of the records.
  virtual void AddNode(std::shared_ptr<scene::SceneNode> node) = 0;
  // A node in device units.
  virtual void AddTransformedNode(std::shared_ptr<scene::SceneNode> node) = 0;
};

// Builds the scene: a group for every clip, in it one for every transform. Groups begin when the
// next node comes, so states in which nothing is drawn leave no trace. What is clipped away, or
// flattened by a transform without an inverse, is dropped.
class LayerBuilder : public SceneOutput, private PlaybackStateListener {
 public:
  // Both must outlive the builder, and not be changed after it.
  LayerBuilder(ClipSource& clip, TransformSource& mapping, const RectangleF& bounds);
  LayerBuilder(const LayerBuilder&) = delete;
  LayerBuilder& operator=(const LayerBuilder&) = delete;

  const std::shared_ptr<scene::ContainerNode>& Root() const { return root_; }

  // Begins anew, with the picture filled unless the colour is transparent.
  void PaintBackground(drawing::ArgbColor color);
  void Reset() override { PaintBackground(drawing::colors::kTransparent); }
  void AddNode(std::shared_ptr<scene::SceneNode> node) override;
  void AddTransformedNode(std::shared_ptr<scene::SceneNode> node) override;
  // In device units as well, but whatever the clip is.
  void AddUnclippedNode(std::shared_ptr<scene::SceneNode> node);

  // Opens the groups for a node that is to come. False where that would not be seen.
  bool EnsureLayer();
  void EnsureClipGroup();
  // The next node opens a new group.
  void CloseLayer() { clipGroup_ = nullptr; }

 private:
  void OnClipChanged() override { clipGroup_ = nullptr; }
  void OnTransformChanged() override { transformGroup_ = nullptr; }

  ClipSource& clip_;
  TransformSource& mapping_;
  RectangleF bounds_;
  std::shared_ptr<scene::ContainerNode> root_, clipGroup_, transformGroup_;
};

}  // namespace korvo::metafile
