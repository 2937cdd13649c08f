#include <span>

#include "common/errors.h"
#include "drawing/metafile_door.h"
#include "scene/metafile_door.h"

// Metafiles as images: what the folders below need of the players.
namespace korvo {

namespace {

[[noreturn]] void Refuse() { throw NotSupportedException("WMF and EMF images are not supported."); }

}  // namespace

drawing::ImageInfo drawing::ReadMetafileInfo(std::span<const uint8_t>) { Refuse(); }

raster::Pixels drawing::RenderMetafile(std::span<const uint8_t>) { Refuse(); }

std::shared_ptr<scene::ContainerNode> scene::PlayMetafile(std::span<const uint8_t>, SizeF,
                                                          const MetafileRenderOptions&) {
  Refuse();
}

}  // namespace korvo
