/*
 * Finds the entry of the symbology that the settings name and has it create the renderer.
 */
#include "generator/renderer_factory.h"

#include "generator/symbologies.h"

namespace korvo::generator {

std::unique_ptr<SymbologyRenderer> SymbologyFactory::Create(const GeneratorSettings& settings) {
  return FindSymbology(settings.symbology).create(settings);
}

}  // namespace korvo::generator
