/*
 * Tests that DataBar values and element widths convert into each other without loss, and that
 * widths which form no character give -1. DataBarElements goes from value to widths,
 * CharacterValue back.
 */
#include "symbology/databar.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

TEST(DataBar, CharactersCountOnFromGroupToGroup) {
  const struct {
    const DataBarCharacterSet& set;
    int count, step;
  } sets[] = {{kDataBarOutside, 2841, 1},
              {kDataBarInside, 1597, 1},
              {kDataBarExpanded, 4192, 1},
              {kDataBarLimited, 2013571, 97}};
  // Limited has too many values to try each, so it goes in steps of 97. These end at 2013526,
  // which is why the last value, 2013570, is tested apart.
  for (const auto& [set, count, step] : sets) {
    for (int value = 0; value < count; value += step) {
      const DataBarWidths widths = DataBarElements(set, value);
      ASSERT_EQ(CharacterValue(set, widths), value);
    }
    // The last value of the last group.
    EXPECT_EQ(CharacterValue(set, DataBarElements(set, count - 1)), count - 1);
    EXPECT_THROW(DataBarElements(set, count), ArgumentOutOfRangeException);
  }
}

// All three sets of widths add up to 16 modules, so the total alone cannot tell a character from a
// wrong one.
TEST(DataBar, RefusesWhatIsNoCharacter) {
  EXPECT_EQ(CharacterValue(kDataBarOutside, DataBarWidths{1, 1, 1, 1, 2, 1, 8, 1}), 0);
  EXPECT_EQ(CharacterValue(kDataBarOutside, DataBarWidths{9, 1, 1, 1, 1, 1, 1, 1}), -1);
  EXPECT_EQ(CharacterValue(kDataBarOutside, DataBarWidths{2, 2, 2, 2, 2, 2, 2, 2}), -1);
}

}  // namespace
}  // namespace korvo::symbology
