#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "scanner/matrix/codewords.h"
#include "scanner/matrix/qr/qr_version_estimator.h"

namespace korvo::scanner {

// The data of a symbol behind its error correction.
struct QrData {
  std::vector<uint8_t> codewords;
  // So many errors that the standard would rather not correct them: another proof is wanted.
  bool doubtful = false;
};

// Modules are those that QrDecoder takes, of the size that belongs to the format. Codewords come
// without the data mask.
namespace QrCodewordDecoder {

Codewords ReadCodewords(const GrayImage& modules, const QrSymbolInfo& info);
// None where a block holds more errors than can be corrected. Codewords that were hard to see count
// half where they are too many.
std::optional<QrData> Correct(const Codewords& codewords, const QrInfoCandidate& info);

}  // namespace QrCodewordDecoder

// How the data of a Micro QR Code is written.
struct MicroQrFormat {
  int symbolNumber = 0;  // its version and level, see symbology::MicroQrTable
  int mask = 0;
};

struct MicroQrCodewords : QrData {
  int dataBits = 0;  // the last codeword may have only four
};

// The same for Micro QR.
namespace MicroQrDecoder {

// By the format information; up to three of its 15 bits may be wrong, none for M1, which cannot
// correct its data either. None, too, where it belongs to a symbol of another size.
std::optional<MicroQrFormat> ReadFormat(const GrayImage& modules);

Codewords ReadCodewords(const GrayImage& modules, const MicroQrFormat& format);
std::optional<MicroQrCodewords> Correct(const Codewords& codewords, const MicroQrFormat& format);

}  // namespace MicroQrDecoder
}  // namespace korvo::scanner
