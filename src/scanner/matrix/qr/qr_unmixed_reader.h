#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/finder_records.h"
#include "scanner/matrix/qr/qr_decoder.h"

// Reads upright QR Codes and Micro QR Codes whose modules are hardly larger than pixels, as a
// computer drew them. One finder pattern is enough: the symbol ends where its quiet zone begins.
namespace korvo::scanner::QrUnmixedReader {

// Larger modules are told one by one.
inline constexpr float kLargestModule = 1.8f;

// `module` is the side of one in the finder pattern around `middle`, more or less.
std::optional<QrSymbol> Read(const GrayImage& image, PointF middle, float module, bool qr,
                             bool micro);

}  // namespace korvo::scanner::QrUnmixedReader
