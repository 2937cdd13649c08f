#pragma once

#include "interface/barcode_generator.h"

namespace korvo::generator {

// What a caller has who sets nothing but the data. The generator's own defaults are others, so its
// tests begin here: they draw what callers get.
inline GeneratorSettings CallerSettings() {
  interface::BarcodeSettings settings;
  settings.data = u"1234567890";
  return interface::ToGeneratorSettings(settings);
}

}  // namespace korvo::generator
