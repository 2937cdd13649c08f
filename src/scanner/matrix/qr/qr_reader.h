#pragma once

#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/matrix/qr/qr_decoder.h"

namespace korvo::scanner::QrReader {

// All QR Codes, then all Micro QR Codes of the image, as far as asked for. Ends early, with what it
// has, once the time is up.
std::vector<QrSymbol> ReadAll(ScanContext& context, bool qr, bool micro);
// The same for a picture that showed nothing to any reader: looks for finder patterns that only
// other views of it show. Not in large pictures, where that takes long.
std::vector<QrSymbol> ReadHard(ScanContext& context, bool qr, bool micro);

// How far the side from `from` to `to` is turned counter-clockwise, in degrees from 0 to 360; up to
// 5 degrees both ways count as counter-clockwise.
double SymbolAngle(PointF from, PointF to);

}  // namespace korvo::scanner::QrReader
