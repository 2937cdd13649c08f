#pragma once

#include <cstdint>
#include <vector>

#include "drawing/image.h"
#include "generator/settings.h"

// One call from settings to a picture. All throw BarcodeException where the data cannot be encoded
// or the symbol does not fit.
namespace korvo::generator {

drawing::Bitmap GenerateImage(const GeneratorSettings& settings);
std::vector<uint8_t> GeneratePng(const GeneratorSettings& settings);

// `size` in the unit of the settings. Rows from the top, R, G, B, A, premultiplied, without gaps.
std::vector<uint8_t> GenerateRawPixels(const GeneratorSettings& settings, Size size);

}  // namespace korvo::generator
