#pragma once

#include <cstdint>
#include <functional>

#include "tests/support/gray_picture.h"

// What happens to a printed symbol on its way into an image. Everything random comes from a seed.
namespace korvo::peers {

// By area coverage, so that fractional factors give grey edges.
GrayPicture Resize(const GrayPicture& picture, double factor);
// As people enlarge and shrink their photographs: along cubic curves.
GrayPicture ResizeSmoothly(const GrayPicture& picture, double factor);
// As programs do that know no greys: some pixels become one wider than others.
GrayPicture ResizeRounded(const GrayPicture& picture, double factor);
// Each dark pixel becomes a dot `width` wide, `pitch` pixels from the next.
GrayPicture DrawDots(const GrayPicture& modules, int pitch, double width);
// Clockwise about the centre; the result is as large as needed, white around.
GrayPicture Turn(const GrayPicture& picture, double degrees);
// `corners` of the picture (top left, top right, bottom right, bottom left) move to these places
// on a white picture of the given size.
GrayPicture Tilt(const GrayPicture& picture, int width, int height,
                 const std::array<std::pair<double, double>, 4>& corners);
// `from` tells for each place of the result, as large as the picture, where it was before.
GrayPicture Warp(const GrayPicture& picture,
                 const std::function<std::pair<double, double>(double, double)>& from);
// Wound round an upright bottle, of which `degrees` are seen, from a little above it.
GrayPicture Bend(const GrayPicture& picture, double degrees);
// Printed on a bag: `height` pixels of folds, each `length` pixels long, along both axes.
GrayPicture Crumple(const GrayPicture& picture, double height, double length, uint32_t seed);

GrayPicture Blur(const GrayPicture& picture, double sigma);
// A lens out of focus makes a disc of each point.
GrayPicture Defocus(const GrayPicture& picture, double radius);
// The camera moved `length` pixels in this direction.
GrayPicture Move(const GrayPicture& picture, double length, double degrees);
// Taken `factor` times as small and enlarged again, smoothly.
GrayPicture LoseDetail(const GrayPicture& picture, double factor);
GrayPicture AddNoise(const GrayPicture& picture, double sigma, uint32_t seed);
// Brightness falls from left to right to `darkest` (0 to 1) of what it was.
GrayPicture Shade(const GrayPicture& picture, double darkest);
// Behind a straight edge through the middle the light is `darkest` of what it was.
GrayPicture CastShadow(const GrayPicture& picture, double darkest, double degrees);
// A lamp's reflection, white in the middle and gone at `radius`.
GrayPicture Glare(const GrayPicture& picture, double x, double y, double radius);
// Black becomes `dark` and white `light`: coloured inks and grounds, and inverted prints.
GrayPicture Recolor(const GrayPicture& picture, int dark, int light);
// Places that the print head left white: a share of all rows or columns, alone.
GrayPicture DropRows(const GrayPicture& picture, double share, uint32_t seed);
GrayPicture DropColumns(const GrayPicture& picture, double share, uint32_t seed);
// A round tip as wide as `width` reaches down from the upper edge to `depth` (0 to 1).
GrayPicture CoverWithFinger(const GrayPicture& picture, double width, double depth);
// As the file format stores it, quality 1 to 100.
GrayPicture Compress(const GrayPicture& picture, int quality);
// Black and white as Floyd and Steinberg scatter greys: what a pixel is too dark or too light goes
// to those that come after it.
GrayPicture Scatter(GrayPicture picture);
// Copies `picture` onto `page` with its top left corner at (x, y), cut at the edges.
void Paste(GrayPicture& page, const GrayPicture& picture, int x, int y);

}  // namespace korvo::peers
