#pragma once

#include <cstdint>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

// Small operations on whole images. Everything returns new images.
namespace korvo::scanner::GrayImageOps {

// Twice as wide and high: each pixel becomes four that lean towards their neighbours.
GrayImage Enlarge(const GrayImage& image);
// With a border of so many pixels all around.
GrayImage Pad(const GrayImage& image, int border, uint8_t fill);
int CeilDiv(int a, int b);
// One pixel for each block of n by n, cut off at the edges: its mean.
GrayImage BlockMean(const GrayImage& image, int n);
// Without light rows, columns and specks of a single pixel: what a print head left out, and noise.
GrayImage FillGaps(const GrayImage& image);
// BlockMean(FillGaps(image), 2) without the large image between the two.
GrayImage FillAndHalve(const GrayImage& image);
// Each pixel three times as far from those two pixels away: blurred edges become steep.
GrayImage Sharpen(const GrayImage& image);
// The mean of the window of 2r + 1 pixels.
GrayImage BoxMean(const GrayImage& image, int radius);

// The part inside; its width or height may come out 0 or negative.
Rectangle ClampRectToSize(const Rectangle& area, int width, int height);
Rectangle ClampRect(const GrayImage& image, const Rectangle& area);
// Throws ArgumentException unless the whole area lies inside.
GrayImage Crop(const GrayImage& image, const Rectangle& area);

// Blackens every pixel with more than `limit` black ones among itself and its eight neighbours.
GrayImage DarkNeighbourCounts(const GrayImage& image, int limit);

// How many bits differ.
int BitDistance(int32_t a, int32_t b);

}  // namespace korvo::scanner::GrayImageOps
