#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// A grain of dust before a scanner's sensors darkens the same pixel of every line: a grey streak
// from one end of the page to the other, which looks like a bar beside those of a symbol. The image
// without its streaks, if there are any.
std::optional<GrayImage> WithoutStreaks(const GrayImage& image);

}  // namespace korvo::scanner
