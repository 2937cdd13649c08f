#include "generator/renderer_factory.h"

#include <string>

#include "common/errors.h"
#include "generator/code128_renderer.h"

namespace korvo::generator {

std::unique_ptr<SymbologyRenderer> CreateRenderer(const GeneratorSettings& settings) {
  switch (settings.symbology) {
    case SymbologyType::Code128:
      return std::make_unique<Code128Renderer>(settings);
    default:
      throw BarcodeException("There is no renderer for the symbology " +
                             std::to_string(static_cast<int64_t>(settings.symbology)) + ".");
  }
}

}  // namespace korvo::generator
