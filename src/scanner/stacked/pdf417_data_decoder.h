#pragma once

#include <optional>
#include <span>

#include "scanner/stacked/pdf417_high_level_decoder.h"

// From the codewords of a symbol, right, wrong and unread, to its text.
namespace korvo::scanner::Pdf417DataDecoder {

inline constexpr int kUnread = -1;

// `codewords` are all of the symbol, row by row, the check codewords last. None where so many are
// unread or wrong that a text might be made up, and where the symbol holds no text.
std::optional<Pdf417Text> Decode(std::span<const int> codewords, int checkCodewords);
// MicroPDF417 does not tell its length.
std::optional<Pdf417Text> DecodeMicro(std::span<const int> codewords, int checkCodewords);

}  // namespace korvo::scanner::Pdf417DataDecoder
