#pragma once

#include "raster/image_file.h"
#include "raster/pixels.h"
#include "tests/support/gray_picture.h"

namespace korvo::generator {

// What a scanner sees of R, G, B, A on white paper.
inline peers::GrayPicture ToGray(const uint8_t* rgba, int width, int height) {
  peers::GrayPicture picture(width, height);
  for (uint8_t& gray : picture.pixels) {
    gray = static_cast<uint8_t>(rgba[1] + 255 - rgba[3]);
    rgba += 4;
  }
  return picture;
}

inline peers::GrayPicture ToGray(const raster::Pixels& pixels) {
  return ToGray(pixels.Row(0), pixels.Width(), pixels.Height());
}

inline peers::GrayPicture DecodePng(const std::vector<uint8_t>& png) {
  return ToGray(raster::DecodeImage(png));
}

}  // namespace korvo::generator
