/*
 * Builds images whose modules are dark, light or kUnknown, for the reader to fit grids to and
 * check samples against. Rings() serves while only the core is sought, FixedModules() once the
 * layout is known. As the reader grows its grid outwards, Complete() mends each sample before the
 * next fit.
 */
#include "scanner/matrix/aztec/aztec_patterns.h"

#include <algorithm>
#include <cstdlib>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner::AztecPatterns {

int RingOf(int x, int y, int side) {
  // With a side of 5 the middle is 2, so (4, 1) lies in ring 2.
  return std::max(std::abs(x - side / 2), std::abs(y - side / 2));
}

GrayImage Rings(int count) {
  constexpr int kSide = AztecSymbolCandidate::kFullCore;
  GrayImage fixed(kSide, kSide, ModuleGrid::kUnknown);
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < kSide; ++x) {
      const int ring = RingOf(x, y, kSide);
      // Ring 0, the middle module, is dark; beyond `count` nothing is claimed.
      if (ring <= count) fixed.Row(y)[x] = ring % 2 ? ModuleGrid::kLight : ModuleGrid::kDark;
    }
  }
  return fixed;
}

GrayImage FixedModules(const symbology::AztecLayout& layout) {
  GrayImage fixed(layout.size, layout.size, ModuleGrid::kLight);
  for (const uint16_t module : layout.darkModules) fixed.Data()[module] = ModuleGrid::kDark;
  // Only these vary between symbols; what stays light is as certain as the dark modules.
  for (const auto* modules : {&layout.modeMessageModules, &layout.dataModules}) {
    for (const uint16_t module : *modules) fixed.Data()[module] = ModuleGrid::kUnknown;
  }
  return fixed;
}

GrayImage CutMiddle(const GrayImage& modules, int side) {
  const int edge = (modules.Width() - side) / 2;
  return GrayImageOps::Crop(modules, {edge, edge, side, side});
}

bool Complete(GrayImage& modules, const GrayImage& fixed, float radius) {
  int wrong = 0, all = 0;
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) {
      uint8_t& module = modules.Row(y)[x];
      const uint8_t known = fixed.Row(y)[x];
      const int ring = RingOf(x, y, modules.Width());
      if (ring > radius) {
        module = ModuleGrid::kUnknown;
      } else if (known != ModuleGrid::kUnknown) {
        // Modules of the core are mended too, but don't count as proof.
        const bool isProof = ring > AztecSymbolCandidate::kFullCore / 2;
        all += isProof;
        wrong += isProof && (module < ModuleGrid::kUnknown) != (known < ModuleGrid::kUnknown);
        module = known;
      }
    }
  }
  // Fewer than 20 prove nothing; of 30, 10 may be wrong, but not 11.
  return all < 20 || 3 * wrong <= all;
}

}  // namespace korvo::scanner::AztecPatterns
