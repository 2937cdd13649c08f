#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner::GrayFilters {

// Dark (0) and light (255) by the middle between the darkest and lightest pixels around, looking
// as far as it takes to find a contrast. Follows shadows, keeps large dark areas whole, and costs
// about as much as copying the image: for readers that look at every row.
GrayImage BlockThreshold(const GrayImage& image);

}  // namespace korvo::scanner::GrayFilters
