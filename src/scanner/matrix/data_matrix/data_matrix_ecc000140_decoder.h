#pragma once

#include <optional>

#include "scanner/coding/eci_bytes.h"
#include "scanner/imaging/gray_image.h"

// Reads Data Matrix symbols of the older kind, ECC 000 to 140 (ISO/IEC 16022:2000), from modules as
// DataMatrixEcc200Decoder takes them: an odd number a side, from 9 to 49.
namespace korvo::scanner::DataMatrixEcc000140Decoder {

inline constexpr int kLeastSide = 9, kMostSide = 49;  // modules

// None where the modules hold no text whose check sum is right.
std::optional<EciBytes> Decode(const GrayImage& modules);

// Over a format, from 1, and the text that is written in it.
int Crc16(int format, std::string_view text);

}  // namespace korvo::scanner::DataMatrixEcc000140Decoder
