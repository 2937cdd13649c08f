#pragma once

#include <vector>

#include "tests/support/gray_picture.h"

namespace korvo::peers {

// All symbols that zbar finds; it gives no corners for linear symbols.
std::vector<Reading> ReadZbar(const GrayPicture& picture);

}  // namespace korvo::peers
