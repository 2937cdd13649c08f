#pragma once

#include "scanner/imaging/gray_image.h"

// The modules of finder patterns in upright QR Codes, and in Micro QR Codes, which have one.
namespace korvo::scanner::QrFinderModules {

// Those of a symbol of this size and the paper around them, and nothing else.
GrayImage Draw(int size);

// Whether these are clearly the modules of a QR Code, with all of its finder patterns. The one of a
// Micro QR Code doesn't tell its size.
bool AreInPlain(const GrayImage& modules);

}  // namespace korvo::scanner::QrFinderModules
