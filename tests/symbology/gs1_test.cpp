/*
 * Tests splitting GS1 text into elements, joining them for encoding, and the rules for identifiers
 * and their data. The expected results are fixed at first; the last test instead asks zint about
 * every identifier number below 10000 and compares its verdict with the table's entry.
 */
#include "symbology/gs1.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/errors.h"
#include "symbology/function_characters.h"
#include "tests/support/zint_peer.h"

namespace korvo::symbology {
namespace {

using testing::HasSubstr;
using testing::Not;

// A separator follows an element only if another comes after it and its identifier is not one of
// those with predefined length. So (01) and (3103) need none, while (8005) gets one although its
// data has six digits.
TEST(Gs1, JoinsElementsWithSeparatorsWhereNeeded) {
  const Text fnc1(1, kFnc1);
  const struct {
    TextView text;
    Text joined;
  } cases[] = {
      {u"(01)04012345123456(10)AB", u"010401234512345610AB"},
      {u"(10)ABC(21)123", u"10ABC" + fnc1 + u"21123"},
      {u"(10)A(X)(1)(12345)b(21)1", u"10A(X)(1)(12345)b" + fnc1 + u"211"},  // other brackets
      {u"(3103)001750(8005)000123(410)4012345000009(21)1",
       u"31030017508005000123" + fnc1 + u"4104012345000009211"},
      {u"0104012345123456(10)AB", u"010401234512345610AB"},
      {u"(21", u"(21"},
      {u"", u""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(JoinGs1Elements(SplitGs1Elements(c.text)), c.joined) << ToUtf8(c.text);
  }
}

// Data that breaks a rule throws BarcodeException: 21 characters for (10), 13 digits for (01), an
// unknown identifier. Empty data or a missing identifier throws ArgumentOutOfRangeException.
TEST(Gs1, ChecksIdentifiersAndLengths) {
  const auto check = [](TextView text) { CheckGs1Elements(SplitGs1Elements(text)); };
  EXPECT_NO_THROW(check(u"(01)04012345123456(3925)12(91)x"));
  EXPECT_THROW(check(u"(10)ABCDEFGHIJKLMNOPQRSTU"), BarcodeException);
  EXPECT_THROW(check(u"(01)4012345123456"), BarcodeException);
  EXPECT_THROW(check(u"(05)1"), BarcodeException);
  EXPECT_THROW(check(u"(10)A$"), BarcodeException);
  EXPECT_THROW(check(u"(10)"), ArgumentOutOfRangeException);
  EXPECT_THROW(check(u"10ABC"), ArgumentOutOfRangeException);
}

// 0 means that no known identifier was found, also where the text is too short to hold one.
TEST(Gs1, FindsTheIdentifierThatDataBeginsWith) {
  EXPECT_EQ(Gs1IdentifierLength(u"0104012345123456"), 2u);
  EXPECT_EQ(Gs1IdentifierLength(u"4104012345000009"), 3u);
  EXPECT_EQ(Gs1IdentifierLength(u"3103001750"), 4u);
  EXPECT_EQ(Gs1IdentifierLength(u"0504012345123456"), 0u);
  EXPECT_EQ(Gs1IdentifierLength(u"3"), 0u);
}

// What zint says about one element of GS1 data, of ones only.
std::string ZintObjection(const std::string& identifier, int length) {
  try {
    // Zint takes identifiers in square brackets here. With warnings refused, breaches of content
    // rules come back as objections, too; an empty answer means acceptance.
    peers::ZintModules({.symbology = 71, .inputMode = 2, .refusesWarnings = true},
                       "[" + identifier + "]" + std::string(length, '1'));
    return "";
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

TEST(Gs1, KnowsTheIdentifiersAndLengthsThatZintKnows) {
  for (int number = 0; number < 10000; ++number) {
    // Only numbers below 10 get a zero in front: 7 becomes 07, while 410 and 3103 stay as they
    // are.
    const std::string identifier = (number < 10 ? "0" : "") + std::to_string(number);
    const Gs1AiEntry* entry = FindGs1Identifier(FromUtf8(identifier));
    if (!entry) {
      // An identifier absent from the table must be unknown to zint as well, not merely refused
      // for its data.
      ASSERT_THAT(ZintObjection(identifier, 6), HasSubstr("Invalid AI")) << identifier;
      continue;
    }
    // Ones break other rules of some identifiers; then only their length is judged.
    for (const int length : {entry->minLength, entry->maxLength}) {
      EXPECT_THAT(ZintObjection(identifier, length), Not(HasSubstr("data length"))) << length;
    }
    // One character beyond either limit must be refused, for whatever reason; a minimum of 1 gives
    // empty data here.
    for (const int length : {entry->minLength - 1, entry->maxLength + 1}) {
      EXPECT_NE(ZintObjection(identifier, length), "") << "(" << identifier << ") " << length;
    }
  }
}

}  // namespace
}  // namespace korvo::symbology
