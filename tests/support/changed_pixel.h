#pragma once

#include <cstdint>

#include "raster/pixels.h"

namespace korvo::drawing {

// One pixel before and after a change.
template <typename Change>
uint32_t After(uint32_t color, Change change) {
  raster::Pixels pixels(1, 1);
  raster::SetArgb(pixels.Row(0), color);
  change(pixels);
  return raster::ToArgb(pixels.Row(0));
}

}  // namespace korvo::drawing
