#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner::GrayFilters {

// Dark (0) and light (255) by the middle between the darkest and lightest pixels around, looking
// as far as it takes to find a contrast. Follows shadows, keeps large dark areas whole, and costs
// about as much as copying the image: for readers that look at every row. With a `level` of 0.7,
// say, pale ink counts as dark beside black.
GrayImage BlockThreshold(const GrayImage& image, float level = 0.5f);

}  // namespace korvo::scanner::GrayFilters
