#pragma once

#include "common/text.h"

namespace korvo {

// Comparison of texts without regard to letter case, the same in every culture.
struct StringCompare {
  // Tab, line feed, carriage return and space.
  static bool IsBlank(char16_t unit);

  // The difference of the first code units that differ, else that of the lengths.
  static int CompareIgnoreCase(TextView a, TextView b);
  static bool EqualsIgnoreCase(TextView a, TextView b);

  // One spelling for all texts that EqualsIgnoreCase finds equal: a key for hash maps.
  static Text FoldCase(TextView text);
};

// Orders the keys of a std::map or std::set without regard to letter case.
struct IgnoreCaseStringComparer {
  using is_transparent = void;
  bool operator()(TextView a, TextView b) const {
    return StringCompare::CompareIgnoreCase(a, b) < 0;
  }
};

}  // namespace korvo
