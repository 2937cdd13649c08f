/*
 * Tests how full ASCII is written with the shift pairs of Code 39 and the bracketed shifts of Code
 * 93, and how both are read back.
 */
#include "symbology/full_ascii.h"

#include <gtest/gtest.h>

#include "common/errors.h"
#include "symbology/element_patterns.h"

namespace korvo::symbology {
namespace {

TEST(FullAscii, WritesEveryCharacterInItsOwnWay) {
  EXPECT_EQ(ExpandFullAscii39(u"Az $-/@\x7F"), u"A+Z /D-/O%V%T");
  EXPECT_EQ(ExpandFullAscii93(u"Az $-/@\x7F"), u"A(+)Z $-/(%)V(%)T");
  EXPECT_THROW(ExpandFullAscii39(u"caf\u00E9"), BarcodeException);
  // Characters that stand for themselves expand to one sign and are skipped. Text(1, c) keeps
  // character 0, too.
  for (char16_t c = 0; c < 128; ++c) {
    const Text pair = ExpandFullAscii39(Text(1, c));
    if (pair.size() == 2) {
      EXPECT_EQ(FromFullAscii(pair[0], pair[1]), c);
    }
  }
  // Expansion writes 127 as %T, so the loop above never tries this second spelling.
  EXPECT_EQ(FromFullAscii(u'%', u'Z'), 127);
  EXPECT_FALSE(FromFullAscii(u'/', u'P'));
}

TEST(FullAscii, Code93ShiftsToAllSignsFromExclamationMarkToSlash) {
  // The letter counts on from the exclamation mark: C gives 2 + 33 = 35, the number sign.
  for (char16_t letter = u'A'; letter <= u'O'; ++letter) {
    EXPECT_EQ(Code93FullAsciiTable::Lookup(u"(/)" + Text(1, letter)), letter - u'A' + u'!');
  }
  EXPECT_FALSE(Code93FullAsciiTable::Lookup(u"(/)P"));
}

TEST(FullAscii, Code93ReadsBackItsOwnCharacters) {
  for (int value = 0; value < kCode93Guard; ++value) {
    EXPECT_EQ(Code93Values(Code93Character(value)), std::vector<int>{value});
  }
}

}  // namespace
}  // namespace korvo::symbology
