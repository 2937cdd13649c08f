#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/drawn_squares.h"
#include "scanner/matrix/qr/qr_decoder.h"

// Reads upright QR Codes and Micro QR Codes whose modules are hardly larger than pixels, as a
// computer drew them. One finder pattern is enough: the symbol ends where its quiet zone begins.
namespace korvo::scanner::QrUnmixedReader {

struct Attempt {
  std::optional<QrSymbol> symbol;
  // The corners of one whose modules are all clear to see: if they say nothing now, they never
  // will, to no reader.
  std::optional<PointQuad> unreadable;
};

Attempt Read(const GrayImage& image, const DrawnSquares::Place& finder, bool qr, bool micro);

}  // namespace korvo::scanner::QrUnmixedReader
