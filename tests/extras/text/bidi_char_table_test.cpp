/*
 * Compares single entries of the character table with fixed words and classes. The character
 * itself is the index into Properties(), and ClassOf is tried up to the last 16-bit value.
 * Characters newer than the table's Unicode version keep the class L.
 */
#include "extras/text/bidi_char_table.h"

#include <gtest/gtest.h>

namespace korvo::text {
namespace {

TEST(BidiCharTable, HoldsThePropertiesOfUnicode) {
  const struct {
    char16_t character;
    uint32_t word;
  } cases[] = {{0x0041, 0x00000000}, {0x0020, 0x0000160C}, {0x00A0, 0x02001607},
               {0x0300, 0x00E60508}, {0x05D0, 0x00000401}, {0x0627, 0x00000402},
               {0x0661, 0x00000806}, {0x202C, 0x00001A0E}, {0xFB50, 0x06000402}};
  for (const auto& c : cases) EXPECT_EQ(BidiCharTable::Properties()[c.character], c.word);
  EXPECT_EQ(BidiCharTable::ClassOf(0x0610), BidiClass::NSM);
  EXPECT_EQ(BidiCharTable::ClassOf(0x0620), BidiClass::L);  // younger than Unicode 5.1
  EXPECT_EQ(BidiCharTable::ClassOf(0xFFFF), BidiClass::BN);
}

}  // namespace
}  // namespace korvo::text
