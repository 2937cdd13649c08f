#include "extras/text/bidi_char_table.h"

#include <unicode/uchar.h>

namespace korvo::text {
namespace {

struct Run {
  uint16_t first, count;
  BidiClass bidiClass;
};

// All that is not L.
constexpr Run kRuns[] = {
#include "extras/text/bidi_classes.inc"
};

// In the order of the Unicode Standard's table of general categories, by ICU's number.
constexpr uint8_t kCategories[] = {29, 0,  1,  2,  3,  4,  5,  7,  6,  8,  9,  10, 22, 23, 24,
                                   25, 26, 28, 27, 12, 13, 14, 11, 17, 18, 19, 20, 21, 15, 16};
// In the order of the Unicode Character Database's table of formatting tags, by ICU's number.
constexpr uint8_t kTags[] = {0, 0, 16, 7, 5, 1, 15, 3, 6, 4, 12, 2, 13, 14, 9, 8, 10, 11};

}  // namespace

const std::array<uint32_t, 0x10000>& BidiCharTable::Properties() {
  static const auto table = [] {
    std::array<uint32_t, 0x10000> words{};
    for (int32_t c = 0; c < 0x10000; ++c) {
      const int tag = u_getIntPropertyValue(c, UCHAR_DECOMPOSITION_TYPE);
      words[c] = uint32_t{kCategories[u_charType(c)]} << 8 |
                 uint32_t{u_getCombiningClass(c)} << 16 | uint32_t{kTags[tag]} << 24;
    }
    for (const Run& run : kRuns) {
      for (int i = 0; i < run.count; ++i)
        words[run.first + i] |= static_cast<uint32_t>(run.bidiClass);
    }
    return words;
  }();
  return table;
}

}  // namespace korvo::text
