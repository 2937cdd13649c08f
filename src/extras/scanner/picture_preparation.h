#pragma once

#include "raster/pixels.h"
#include "scanner/imaging/gray_image.h"

// What may happen to a picture before anybody looks for symbols in it.
namespace korvo::scanner {

struct PictureSettings {
  int rotation = 0;           // clockwise: 0, 90, 180 or 270 degrees
  bool reduceColors = false;  // to dark and light, by the five main colours
  bool invert = false;        // for light bars on a dark ground
  bool medianFilter = false;
  int medianWindow = 3;
};

struct ScanImage {
  raster::Pixels pixels;
  float horizontalResolution = 96, verticalResolution = 96;  // dots per inch

  // Clockwise by 0, 90, 180 or 270 degrees; throws ArgumentException for other angles.
  void Rotate(int degrees);
};

GrayImage Prepare(ScanImage image, const PictureSettings& settings);

// The mean of red, green and blue on white paper, or its opposite.
GrayImage ReadGray(const raster::Pixels& pixels, bool invert = false);
// The median of the window around each pixel. The image's edge repeats outside.
GrayImage MedianFilter(const GrayImage& image, int window);

// A way to tell dark from light that readers can choose.
using Binarizer = GrayImage (*)(const GrayImage& image);
GrayImage OtsuBinarizer(const GrayImage& image);
GrayImage LocalMeanBinarizer(const GrayImage& image);

}  // namespace korvo::scanner
