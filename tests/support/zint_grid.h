#pragma once

#include "scanner/imaging/gray_image.h"
#include "tests/support/zint_peer.h"

namespace korvo::peers {

// One pixel for each module, dark is 0: what the decoders of matrix symbols take.
inline scanner::GrayImage ZintGrid(const ZintSettings& settings, std::string_view text) {
  const auto rows = ZintModules(settings, text);
  scanner::GrayImage modules(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()), 255);
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) {
      if (rows[y][x]) modules.Row(y)[x] = 0;
    }
  }
  return modules;
}

}  // namespace korvo::peers
