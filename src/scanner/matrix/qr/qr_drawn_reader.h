#pragma once

#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/perspective.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/qr_decoder.h"

namespace korvo::scanner {

// Something with the fixed patterns of a QR Code or Micro QR Code whose modules say nothing when
// they are judged one by one.
struct UnclearQrSymbol {
  int size;           // modules a side
  PointQuad corners;  // as ModuleGrid takes them, in the scanned image
  float likeness;     // of those patterns: 1 at best

  // The side of one, in pixels.
  float Module() const { return Length(corners[1] - corners[0]) / static_cast<float>(size); }
};

namespace QrDrawnReader {

// Reads those whose modules are only too small, blurred or noisy for that, by drawing them.
std::vector<QrSymbol> Read(const ScanContext& context, std::vector<UnclearQrSymbol> unclear);

}  // namespace QrDrawnReader
}  // namespace korvo::scanner
