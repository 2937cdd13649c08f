#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "raster/indexed_picture.h"
#include "raster/pixels.h"

namespace korvo::raster {

// Reads a PNG, JPEG, GIF (first frame), BMP, Windows icon (largest picture) or TIFF, told apart by
// their first bytes. A damaged or cut file gives what it still holds; the rest stays transparent.
// Where not even the size is known the result is empty. Sizes beyond the limits of
// common/limits.h throw ArgumentException.
Pixels DecodeImage(std::span<const uint8_t> file);

// The same without colours, a few rows at a time: a JPEG by its plane of how bright the pixels are,
// others by the mean of red, green and blue. Empty for Windows icons: see MakeGray() of pixels.h.
GrayPixels DecodeGray(std::span<const uint8_t> file);

// Writes the pixels exactly, in the smallest form that holds them: 1, 2, 4 or 8 bits a pixel up to
// 256 colours. A resolution of 0 dots per inch is left out of the file.
std::vector<uint8_t> EncodePng(const Pixels& pixels, double dpiX = 0, double dpiY = 0);
std::vector<uint8_t> EncodePng(const IndexedPicture& picture, double dpiX = 0, double dpiY = 0);

// Quality 0 to 100. What is transparent turns white.
std::vector<uint8_t> EncodeJpeg(const Pixels& pixels, int quality, double dpiX = 0,
                                double dpiY = 0);

}  // namespace korvo::raster
