/*
 * Turns a picture by building each row of the result from a row or column of the source, four
 * bytes a pixel, and then taking the result's place.
 */
#include "scanner/context/scan_image.h"

#include <cstring>
#include <string>
#include <utility>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

// Source pixels of one row of the result stand `step` bytes apart, from `first` on.
void CopyPixels(const uint8_t* first, ptrdiff_t step, int count, uint8_t* target) {
  for (int i = 0; i < count; ++i, first += step) std::memcpy(target + 4 * i, first, 4);
}

}  // namespace

void ScanImage::Rotate(int degrees) {
  if (degrees == 0) return;
  // Angles aren't reduced first, so -90 and 360 throw too.
  if (degrees != 90 && degrees != 180 && degrees != 270) {
    throw ArgumentException("An image turns by 90, 180 or 270 degrees, not by " +
                            std::to_string(degrees) + ".");
  }
  const raster::Pixels& source = pixels;
  const int width = source.Width(), height = source.Height();
  const ptrdiff_t stride = source.Stride();
  raster::Pixels turned =
      degrees == 180 ? raster::Pixels(width, height) : raster::Pixels(height, width);
  for (int y = 0; y < turned.Height(); ++y) {
    uint8_t* row = turned.Row(y);
    // The first row is the source's first column read upwards, hence the negative stride: with
    // three rows, it takes them as 2, 1, 0.
    if (degrees == 90) CopyPixels(source.Row(height - 1) + 4 * y, -stride, height, row);
    if (degrees == 180) CopyPixels(source.Row(height - 1 - y) + 4 * (width - 1), -4, width, row);
    // The first row is the source's last column, read downwards.
    if (degrees == 270) CopyPixels(source.Row(0) + 4 * (width - 1 - y), stride, height, row);
  }
  pixels = std::move(turned);
  // After a quarter turn, 200 by 100 dots per inch are 100 by 200.
  if (degrees != 180) std::swap(horizontalResolution, verticalResolution);
}

}  // namespace korvo::scanner
