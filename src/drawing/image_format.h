#pragma once

#include <cstdint>
#include <span>

#include "common/stream.h"

namespace korvo::drawing {

enum class ImageFormat : int32_t {
  None = 0,
  Emf = 2,
  Wmf = 3,
  Pict = 4,
  Jpeg = 5,
  Png = 6,
  Bmp = 7,
  Tiff = 8,
  Gif = 9,
  Pdf = 32,
  TextImage = 36,
  BrandedContainer = 42,
  Icon = 43,
};

// The size and resolution that an image file declares.
struct ImageInfo {
  int32_t left = 0, top = 0, width = 0, height = 0;
  double horizontalResolution = 96, verticalResolution = 96;  // dots per inch
  // The resolution was not known, and 96 x 96 was put in its place.
  bool defaultResolution = true;

  ImageInfo() = default;

  // A resolution of 0 in either direction becomes 96 x 96.
  static ImageInfo FromBounds(int32_t left, int32_t top, int32_t right, int32_t bottom,
                              double horizontalDpi, double verticalDpi);
  // The extents are the size on paper in English Metric Units, 914400 to the inch.
  static ImageInfo FromExtent(int32_t left, int32_t top, int32_t right, int32_t bottom,
                              int64_t horizontalExtent, int64_t verticalExtent);
};

}  // namespace korvo::drawing
