/*
 * Reads four places in turn through GrayImage::Bilinear, which also copes with the image's edges.
 */
#include "scanner/imaging/four_places.h"

namespace korvo::scanner {

FourFloats FourSampler::OneByOne(const GrayImage& image, const FourPlaces& places) {
  FourFloats grays;
  for (int i = 0; i < 4; ++i) grays[i] = image.Bilinear(places.x[i], places.y[i]);
  return grays;
}

}  // namespace korvo::scanner
