#pragma once

namespace korvo::symbology {

// Function 1, as it stands in the text of a symbol: a private code point that no typed text
// contains. Writers encode it as the symbology's FNC1; readers find it in what they decoded and
// turn it into what callers see ("]C1", U+001D).
inline constexpr char16_t kFnc1 = u'\uF8F1';
inline constexpr char16_t kFnc2 = u'\uF8F2';
inline constexpr char16_t kFnc3 = u'\uF8F3';
inline constexpr char16_t kFnc4 = u'\uF8F4';

// What separates two GS1 elements for a caller.
inline constexpr char16_t kGroupSeparator = u'\u001D';

}  // namespace korvo::symbology
