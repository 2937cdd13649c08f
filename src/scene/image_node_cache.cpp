/*
 * Plays each metafile into one common frame and keeps the scene, then wraps it for each node in a
 * container that scales and moves it into place.
 */
#include "scene/image_node_cache.h"

#include "common/errors.h"
#include "scene/budget.h"

namespace korvo::scene {
namespace {

constexpr SizeF kFrameSize = {1000, 1000};

}  // namespace

std::shared_ptr<ContainerNode> ImageNodeCache::Play(std::span<const uint8_t> file) const {
  try {
    return PlayMetafile(file, kFrameSize, settings_);
  } catch (const Exception&) {
    Budget::Check();
    return nullptr;
  }
}

std::shared_ptr<ContainerNode> ImageNodeCache::GetScene(const ImageNode& node) {
  const auto [entry, isNew] = scenes_.images.try_emplace(scenes_.GetId(node.image));
  // A failure is kept as null, so a broken file is not played again for the next node.
  if (isNew) entry->second = Play(*node.image);
  if (!entry->second) return nullptr;

  static const auto kFrame =
      std::make_shared<const VectorPath>(VectorPath::FromRectangle({0, 0, 1000, 1000}));
  auto placed = std::make_shared<ContainerNode>();
  placed->clip = kFrame;
  // A node 200 wide gets the factor 200 / 1000 = 0.2.
  placed->transform = {node.size.width / kFrameSize.width,
                       0,
                       0,
                       node.size.height / kFrameSize.height,
                       node.location.x,
                       node.location.y};
  // Nodes with the same file share this scene, so a change to it would show in all of them.
  placed->children.push_back(entry->second);
  return placed;
}

}  // namespace korvo::scene
