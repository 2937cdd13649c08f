#pragma once

#include <memory>

#include "common/geometry.h"
#include "metafile/playback/metafile_header.h"
#include "scene/metafile_door.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Chooses the player of a metafile's kind.
struct MetafileRenderer {
  using Scene = std::shared_ptr<scene::ContainerNode>;

  // Null where the metafile cannot be played: the context then tells why.
  static Scene Render(const MetafileHeaderReader& header, MetafileRenderContext& context,
                      const scene::MetafileRenderOptions& options);

  // Lays the header's bounds on the rectangle from (0, 0) to the target size.
  static void ApplyFrameTransform(const MetafileHeaderReader& header, scene::ContainerNode& scene,
                                  SizeF target);
};

}  // namespace korvo::metafile
