#include "generator/renderer_factory.h"

#include <string>

#include "common/errors.h"

namespace korvo::generator {

std::unique_ptr<SymbologyRenderer> CreateRenderer(const GeneratorSettings& settings) {
  switch (settings.symbology) {
    default:
      throw BarcodeException("There is no renderer for the symbology " +
                             std::to_string(static_cast<int64_t>(settings.symbology)) + ".");
  }
}

}  // namespace korvo::generator
