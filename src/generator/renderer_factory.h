#pragma once

#include <memory>

#include "generator/symbology_renderer.h"

namespace korvo::generator {

struct SymbologyFactory {
  // A new renderer of the settings' symbology. Throws BarcodeException for one that cannot be
  // drawn.
  static std::unique_ptr<SymbologyRenderer> Create(const GeneratorSettings& settings);
};

}  // namespace korvo::generator
