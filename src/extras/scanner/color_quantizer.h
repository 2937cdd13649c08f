#pragma once

#include "raster/pixels.h"

namespace korvo::scanner::ColorQuantizer {

// Black where a picture is dark and white elsewhere, for symbols printed in colours: quantizes to
// `colors` colours at most and tells the dark ones of these by their lightness. Transparent pixels
// are as light as the white page behind them. The picture comes back unchanged when it has a
// single colour, no dark one, or more than 2,000,000 pixels.
raster::Pixels ReduceToDark(raster::Pixels picture, int colors);

}  // namespace korvo::scanner::ColorQuantizer
