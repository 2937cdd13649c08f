#pragma once

#include "common/text.h"

namespace korvo::symbology {

// The eleven UPC-A digits that a UPC-E number stands for, without check digit. `digits` are the
// number system and the six digits of the symbol. Empty where no UPC-A number is written so.
Text ExpandToUpca(TextView digits);

}  // namespace korvo::symbology
