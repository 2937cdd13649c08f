#pragma once

#include <string>
#include <string_view>

#include "common/text.h"

// The digits of the EAN and UPC symbols as patterns.
namespace korvo::generator {

// Appends each digit in the set, 'A', 'B' or 'C', that stands at its place in `sets`.
void AppendEanDigits(std::string& pattern, TextView digits, std::string_view sets);

// The small symbol of two or five digits to the right of an EAN or UPC symbol; empty for an empty
// text. Throws InvalidCodeException for anything else.
std::string EncodeSupplement(TextView digits);

}  // namespace korvo::generator
