#pragma once

#include <cstdint>
#include <span>

#include "raster/pixels.h"

// One decoder for each file format, as DecodeImage() of image_file.h describes them.
namespace korvo::raster {

Pixels DecodePng(std::span<const uint8_t> file);
Pixels DecodeJpeg(std::span<const uint8_t> file);
Pixels DecodeGif(std::span<const uint8_t> file);
Pixels DecodeBmp(std::span<const uint8_t> file);
Pixels DecodeIcon(std::span<const uint8_t> file);
Pixels DecodeTiff(std::span<const uint8_t> file);

// As DecodeGray() of image_file.h describes them.
GrayPixels DecodeGrayPng(std::span<const uint8_t> file);
GrayPixels DecodeGrayJpeg(std::span<const uint8_t> file);
GrayPixels DecodeGrayGif(std::span<const uint8_t> file);
GrayPixels DecodeGrayBmp(std::span<const uint8_t> file);
GrayPixels DecodeGrayTiff(std::span<const uint8_t> file);

}  // namespace korvo::raster
