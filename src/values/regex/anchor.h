#pragma once

#include "common/text.h"

namespace korvo::values::regex {

enum class Anchor { kStart, kEnd, kFinalLineEnd, kLineStart, kLineEnd, kLastMatch, kWord, kNoWord };

// Whether the anchor holds between the units before and behind `place`. kLastMatch is the
// searcher's to know.
bool IsAt(Anchor anchor, TextView text, int place);

}  // namespace korvo::values::regex
