#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"

// Thresholds that are worked out at several resolutions, for symbols on pages with pictures and
// shadows, and the steps that they are made of. A radius r stands for a window of 2r + 1 pixels.
namespace korvo::scanner::LocalStats {

// 255 where the darkest and lightest pixels of the window differ little, 0 at edges.
GrayImage LowContrastMask(const GrayImage& image, int radius);

// The threshold at each pixel that is dark against the edge pixels around it; 0 at all others, and
// where less than the share `fraction` of radius * radius are edge pixels.
GrayImage EdgeStatisticsThreshold(const GrayImage& image, int edgeRadius, int radius,
                                  float fraction);

// The means of blocks of n by n pixels; an incomplete last block is left out.
GrayImage ReduceByBlocks(const GrayImage& image, int n);

struct Background {
  GrayImage mask;        // 255 where the pixel is brighter than ...
  GrayImage difference;  // ... the estimate of the background there
};
Background BackgroundDifference(const GrayImage& image, int radius, float weight);

// Sets the pixels of value 0 that hang together with `seed`, at corners too, to 255, adds them to
// `points`, and returns their number.
int FloodFill(GrayImage& visited, Point seed, std::vector<Point>& points);
// Whitens what hangs together and has fewer or more pixels than this.
void RemoveComponentsBySize(GrayImage& mask, int minimum, int maximum);

// For each dark pixel of the small mask, its difference becomes the threshold of a whole block.
void SpreadThresholds(GrayImage& thresholds, const Background& small, int scale);
// Light above the threshold.
GrayImage CompareWithThresholds(const GrayImage& image, const GrayImage& thresholds);

// Thresholds from the edges at full size, then from backgrounds at `levels` - 1 sizes, each
// `factor` times smaller than the last.
GrayImage MultiScaleThreshold(const GrayImage& image, int radius, int factor, int levels,
                              float backgroundWeight, float edgeFraction);

}  // namespace korvo::scanner::LocalStats
