#pragma once

#include "raster/pixels.h"
#include "scanner/imaging/gray_image.h"

// What happens to an image before anybody looks for symbols in it.
namespace korvo::scanner {

class ScanContext;

// Makes the colour image black and white, by its five main colours.
struct ColorReduceStage {
  static void Process(ScanContext& context);
};

// Makes the context's grey image from its colour image, which it drops: the mean of red, green and
// blue on white paper, or its opposite.
struct PixelReaderStage {
  static void Process(ScanContext& context);
  static GrayImage Read(const raster::Pixels& pixels, bool invert = false);
};

// The median of the window around each pixel. The image's edge repeats outside.
struct MedianFilterStage {
  static void Process(ScanContext& context);
  static GrayImage Filter(const GrayImage& image, int window);
};

// A way to tell dark from light that readers can choose.
using Binarizer = GrayImage (*)(const GrayImage& image);
GrayImage OtsuBinarizer(const GrayImage& image);
GrayImage LocalMeanBinarizer(const GrayImage& image);

}  // namespace korvo::scanner
