#pragma once

#include "extras/scanner/histogram.h"
#include "scanner/imaging/gray_image_ops.h"

// Further operations on whole images, and comparisons of bit patterns.
namespace korvo::scanner::GrayImageOps {

// From one type to another, cut to 0 to 255. (A ShortImage or FloatImage is made of a GrayImage by
// its constructor.)
GrayImage FloatToGray(const FloatImage& image);
GrayImage ShortToGray(const ShortImage& image);

// Stretched to 0 to 255, with the range the values had; a flat image stays as it is.
std::pair<FloatImage, float> NormalizeFloat(const FloatImage& image);
ShortImage NormalizeShort(const ShortImage& image);
// Stretched so that the share `tail` of the pixels falls on each end. `levels` steps are told
// apart.
GrayImage StretchFloat(const FloatImage& image, int levels, float tail);
GrayImage ContrastStretch(const GrayImage& image, float tail);

GrayHistogram Histogram(const GrayImage& image);
GrayHistogram RectHistogram(const GrayImage& image, const Rectangle& area);

GrayImage ResizeBilinear(const GrayImage& image, int width, int height);
GrayImage ResizeNearest(const GrayImage& image, int width, int height);
// The top left pixel of each block of n by n, cut off at the edges.
GrayImage Subsample(const GrayImage& image, int n);
// Counter-clockwise: the right column becomes the top row.
GrayImage RotateQuarterLeft(const GrayImage& image);

// The image turned by `angle`, clockwise where the flag is set, so that its pixel at `offset` comes
// to the top left corner. What lies outside is `fill`.
GrayImage Rotate(const GrayImage& image, Size size, uint8_t fill, bool clockwise, PointF offset,
                 double angle);

// The median of a pixel and its four neighbours; beyond the edge the pixel itself counts again.
uint8_t CrossMedian(const GrayImage& image, int x, int y);

// How much each row differs from the next, summed over the columns; the last one from the one
// before. And the same for columns.
std::vector<int> RowTransitions(const GrayImage& image);
std::vector<int> ColumnTransitions(const GrayImage& image);

// Both ends included, also outside any image. Throws for lines of more than a million pixels.
std::vector<Point> LinePoints(Point a, Point b);
// One row of the pixels on that line, `fill` outside.
GrayImage LineProfile(const GrayImage& image, Point a, Point b, uint8_t fill);

// Bits, bytes and edits that differ. The second list must be as long as the first, and both as long
// as `count`: IndexOutOfRangeException otherwise.
int BitDistanceBytes(std::span<const uint8_t> a, std::span<const uint8_t> b);
int HammingDistance(std::span<const uint8_t> a, std::span<const uint8_t> b);
int CountDifferent(std::span<const uint8_t> a, std::span<const uint8_t> b, int count);
int EditDistance(std::span<const uint8_t> a, std::span<const uint8_t> b);
// One point for each place where `pattern` agrees, less `penalty` for each where it does not.
int MatchCount(std::span<const uint8_t> samples, std::span<const uint8_t> pattern, int penalty);

}  // namespace korvo::scanner::GrayImageOps
