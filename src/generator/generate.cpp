/*
 * Each function lets the factory make a renderer for the settings, asks it for one form of output
 * and drops it at once.
 */
#include "generator/generate.h"

#include "generator/renderer_factory.h"

namespace korvo::generator {

drawing::Bitmap GenerateImage(const GeneratorSettings& settings) {
  return SymbologyFactory::Create(settings)->RenderImage();
}

std::vector<uint8_t> GeneratePng(const GeneratorSettings& settings) {
  return SymbologyFactory::Create(settings)->RenderPng();
}

std::vector<uint8_t> GenerateRawPixels(const GeneratorSettings& settings, Size size) {
  const drawing::Bitmap image = SymbologyFactory::Create(settings)->RenderToSize(size);
  // `image` must stay alive until the return has copied the rows, since `pixels` only refers to
  // it.
  const raster::Pixels& pixels = image.Pixels();
  const uint8_t* first = pixels.Row(0);
  return {first, first + static_cast<size_t>(pixels.Stride()) * pixels.Height()};
}

}  // namespace korvo::generator
