#pragma once

#include "scanner/imaging/gray_image.h"

// The modules of finder patterns in upright QR Codes, and in Micro QR Codes, which have one.
namespace korvo::scanner::QrFinderModules {

constexpr int kLargestMicro = 17;  // modules a side

// Those of a symbol of this size and the paper around them, and nothing else.
GrayImage Draw(int size);

// Whether a symbol's modules have them, but for a few.
bool AreIn(const GrayImage& modules);
// Whether these are clearly the modules of a QR Code. The one finder pattern of a Micro QR Code
// doesn't tell its size.
bool AreInPlain(const GrayImage& modules);

}  // namespace korvo::scanner::QrFinderModules
