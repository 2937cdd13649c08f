#pragma once

#include <unicode/unistr.h>

#include "common/errors.h"
#include "common/text.h"

namespace korvo::values {

inline Text ToText(const icu::UnicodeString& text) {
  return {text.getBuffer(), size_t(text.length())};
}

// Fails where ICU did, which takes a machine without its data or memory.
inline void CheckIcu(UErrorCode status) {
  if (U_FAILURE(status)) {
    throw InvalidOperationException(std::string("ICU fails with ") + u_errorName(status) + ".");
  }
}

}  // namespace korvo::values
