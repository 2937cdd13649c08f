#pragma once

#include <optional>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/qr/qr_decoder.h"

namespace korvo::scanner {

// Reads QR Codes and Micro QR Codes whose modules are too small, blurred or noisy to be judged one
// by one, by drawing them.
class QrDrawnReader {
 public:
  explicit QrDrawnReader(const ScanContext& context) : context_(context) {}

  // The symbol with so many modules a side whose fixed patterns a view shows there.
  std::optional<QrSymbol> Read(const ImageView& view, int size, PointQuad corners);
  // The Micro QR Code of which nothing but the finder pattern was seen, where the image has it.
  std::optional<QrSymbol> ReadMicro(const PointQuad& pattern);

 private:
  // Whether it was tried before: several views show the same.
  bool IsKnown(int size, const PointQuad& corners);
  std::optional<QrSymbol> Draw(int size, PointQuad corners) const;

  struct Place {
    int size;  // modules a side
    PointQuad corners;
  };
  const ScanContext& context_;
  std::vector<Place> known_;
};

}  // namespace korvo::scanner
