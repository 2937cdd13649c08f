#pragma once

#include <vector>

#include "common/text.h"

namespace korvo {

// The pieces between separators, without the empty ones.
std::vector<Text> SplitToList(TextView text, TextView separator);

}  // namespace korvo
