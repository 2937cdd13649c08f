#pragma once

#include <memory>

#include "drawing/content_hash.h"
#include "scene/metafile_door.h"
#include "scene/nodes.h"

namespace korvo::scene {

// Plays the metafiles of image nodes, each once however many nodes show it.
class ImageNodeCache {
 public:
  explicit ImageNodeCache(const MetafileRenderOptions& settings) : settings_(settings) {}

  // The node's metafile in the node's place, clipped to its frame; null where it cannot be played.
  std::shared_ptr<ContainerNode> GetScene(const ImageNode& node);

 private:
  std::shared_ptr<ContainerNode> Play(std::span<const uint8_t> file) const;

  MetafileRenderOptions settings_;
  drawing::RenderImageCache<std::shared_ptr<ContainerNode>> scenes_;
};

}  // namespace korvo::scene
