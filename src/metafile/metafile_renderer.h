#pragma once

#include <memory>

#include "common/geometry.h"
#include "metafile/playback/metafile_header.h"
#include "scene/metafile_door.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Chooses the player of a metafile's kind.
//
// A player reads one record after the other, each on its own, and changes the DeviceContextState or
// calls the SceneDevice. That makes shapes, texts and pictures of what is drawn, in groups of one
// clip and one transform, and SceneRenderer draws them into pixels. EmfPlusPlayer does the same for
// the EMF+ records that office programs put into the comments of an EMF, and leaves some of the
// drawing to the EMF records between them. Records that combine something with what lies below, as
// transparent pictures do, change the RasterLayer, and the scene gets only the pixels that they
// changed. What a file may cost in all stands in scene/budget.h.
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
