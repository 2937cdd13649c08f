#pragma once

#include "common/text.h"

namespace korvo::scanner {

// Whether bytes that Shift JIS turned into this text can hardly be anything else. Without a named
// character set most are Western texts or data of any kind, and whoever drew them wants them back:
// of a million random ones, two pass. Nor do one or two kanji alone, which look like any other
// data.
bool IsSurelyJapanese(TextView text);

}  // namespace korvo::scanner
