/*
 * Answers both metafile calls by throwing NotSupportedException, whatever the file holds, so
 * neither of them returns a result.
 */
#include "drawing/metafile_door.h"

#include "common/errors.h"

namespace korvo::drawing {

ImageInfo ReadMetafileInfo(std::span<const uint8_t>) {
  throw NotSupportedException("WMF and EMF images are not supported.");
}

raster::Pixels RenderMetafile(std::span<const uint8_t>, bool) {
  throw NotSupportedException("WMF and EMF images are not supported.");
}

}  // namespace korvo::drawing
