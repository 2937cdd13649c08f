#pragma once

#include <cstdint>
#include <span>

#include "drawing/image_format.h"
#include "raster/pixels.h"

// What images need of the metafile player, which stands above this folder and defines it.
namespace korvo::drawing {

// The frame of a WMF or EMF file in pixels, and its resolution.
ImageInfo ReadMetafileInfo(std::span<const uint8_t> file);

// Plays the file into pixels of its frame's size, at most 2048 wide and 16384 high. Throws where it
// cannot be played.
raster::Pixels RenderMetafile(std::span<const uint8_t> file);

}  // namespace korvo::drawing
