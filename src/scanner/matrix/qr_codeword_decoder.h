#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "scanner/matrix/qr_version_estimator.h"

namespace korvo::scanner {

// The data of a symbol behind its error correction.
struct QrData {
  std::vector<uint8_t> codewords;
  int bits = 0;  // that are data; less than the codewords hold for Micro QR
  // So many errors that the standard would rather not correct them: another proof is wanted.
  bool doubtful = false;
};

// Modules are those that QrDecoder takes, of the size that belongs to the format.
namespace QrCodewordDecoder {

// All codewords in the order in which they stand in the symbol, without the data mask.
std::vector<uint8_t> ReadCodewords(const GrayImage& modules, const QrSymbolInfo& info);
// None where a block holds more errors than can be corrected.
std::optional<QrData> Correct(const std::vector<uint8_t>& codewords, const QrSymbolInfo& info);

}  // namespace QrCodewordDecoder

// The same for Micro QR.
namespace MicroQrDecoder {

std::vector<uint8_t> ReadCodewords(const GrayImage& modules, const MicroQrFormat& format);
std::optional<QrData> Correct(const std::vector<uint8_t>& codewords, const MicroQrFormat& format);

}  // namespace MicroQrDecoder
}  // namespace korvo::scanner
