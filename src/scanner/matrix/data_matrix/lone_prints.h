#pragma once

#include <vector>

#include "common/geometry.h"
#include "scanner/context/image_view.h"
#include "scanner/imaging/gray_image.h"

// Prints that are pale beside what surrounds them, as on the grey bottom of a vial in a bright rim:
// the black and white picture of a view may show their paper and ink in one colour.
namespace korvo::scanner::LonePrints {

// Where such a print may be: patterned areas as large as one symbol at most; or those of any size
// that the black and white picture shows without their pattern in places.
std::vector<Rectangle> FindAreas(const ImageView& view, bool ofAnySize);

// An area in black and white: each pixel is compared with the mean of those around it, up to so
// many away. Even things become noise so.
GrayImage Threshold(const GrayImage& image, const Rectangle& area, int reach);

}  // namespace korvo::scanner::LonePrints
