#pragma once

#include <memory>

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// A new renderer of the settings' symbology. Throws BarcodeException for one that cannot be drawn.
std::unique_ptr<SymbologyRenderer> CreateRenderer(const GeneratorSettings& settings);

}  // namespace korvo::generator
