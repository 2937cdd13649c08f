#pragma once

#include <cstdint>

#include "tests/peers/gray_picture.h"

// What happens to a printed symbol on its way into an image. Everything random comes from a seed.
namespace korvo::peers {

// By area coverage, so that fractional factors give grey edges.
GrayPicture Resize(const GrayPicture& picture, double factor);
// Clockwise about the centre; the result is as large as needed, white around.
GrayPicture Turn(const GrayPicture& picture, double degrees);
// `corners` of the picture (top left, top right, bottom right, bottom left) move to these places
// on a white picture of the given size.
GrayPicture Tilt(const GrayPicture& picture, int width, int height,
                 const std::array<std::pair<double, double>, 4>& corners);
GrayPicture Blur(const GrayPicture& picture, double sigma);
GrayPicture AddNoise(const GrayPicture& picture, double sigma, uint32_t seed);
// Brightness falls from left to right to `darkest` (0 to 1) of what it was.
GrayPicture Shade(const GrayPicture& picture, double darkest);
// Copies `picture` onto `page` with its top left corner at (x, y), cut at the edges.
void Paste(GrayPicture& page, const GrayPicture& picture, int x, int y);

}  // namespace korvo::peers
