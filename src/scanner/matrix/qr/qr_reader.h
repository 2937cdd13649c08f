#pragma once

#include <functional>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/qr_decoder.h"

namespace korvo::scanner::QrReader {

// All QR Codes, then all Micro QR Codes of an image, as far as asked for. Ends early, with what it
// has, once `stop` says so.
std::vector<QrSymbol> ReadAll(
    const GrayImage& image, bool qr, bool micro,
    const std::function<bool()>& stop = [] { return false; });

// How far the side from `from` to `to` is turned counter-clockwise, in degrees from 0 to 360; up to
// 5 degrees both ways count as counter-clockwise.
double SymbolAngle(PointF from, PointF to);

}  // namespace korvo::scanner::QrReader
