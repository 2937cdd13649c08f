#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner::QrGridSampler {

// What the modules are by the grey values that GridSampler::SampleCentres gives. In a blurred
// picture the finder patterns tell how much modules share with their neighbours.
GrayImage Threshold(const GrayImage& centres, bool isBlurred = false);

}  // namespace korvo::scanner::QrGridSampler
