#pragma once

#include <optional>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// How the data of a QR Code is written.
struct QrSymbolInfo {
  int version = 0;  // 1 to 40
  int level = 0;    // 0 to 3 for L, M, Q and H
  int mask = 0;
  int errors = 0;  // wrong bits in the format information that told so
};

// The same for Micro QR.
struct MicroQrFormat {
  int symbolNumber = 0;  // its version and level, see symbology::MicroQrTable
  int mask = 0;
};

// Reads format information. Up to three of its 15 bits may be wrong. Modules are those that
// QrDecoder takes.
namespace QrVersionEstimator {

// One for each of the two copies, the better one first; once where both agree. Empty where neither
// can be read, and for a size that QR Code does not have.
std::vector<QrSymbolInfo> Estimate(const GrayImage& modules);

// None, too, where it belongs to a symbol of another size.
std::optional<MicroQrFormat> EstimateMicro(const GrayImage& modules);

}  // namespace QrVersionEstimator
}  // namespace korvo::scanner
