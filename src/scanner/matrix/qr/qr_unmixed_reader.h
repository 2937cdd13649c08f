#pragma once

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/drawn_squares.h"
#include "scanner/matrix/qr/qr_decoder.h"
#include "scanner/matrix/symbol_attempt.h"

// Reads upright QR Codes and Micro QR Codes whose modules are hardly larger than pixels, as a
// computer drew them. One finder pattern is enough: the symbol ends where its quiet zone begins.
namespace korvo::scanner::QrUnmixedReader {

SymbolAttempt<QrSymbol> Read(const GrayImage& image, const DrawnSquares::Place& finder, bool qr,
                             bool micro);

}  // namespace korvo::scanner::QrUnmixedReader
