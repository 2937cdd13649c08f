/*
 * Checks the exported regular expressions: matches, groups and captures are walked by member name,
 * and wrong calls must give the exact message. Calls that bring their own pattern work beside
 * those that use the handle of an expression.
 */
#include <gtest/gtest.h>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

TEST(RegexExports, GiveMatchesThatAreReadByName) {
  Error error;
  // Named groups are numbered after the unnamed ones, so "(!)?" is group 1 and "word" is group 2;
  // with the whole match that makes three.
  const KorvoHandle regex = Regex_CreateRegexP("(?<word>\\w)+(!)?", error);
  KorvoHandle match = Regex_MatchI(regex, "ab cd!", error);
  Korvo_FreeHandle(regex);  // the match needs no handle of it
  EXPECT_EQ(Korvo_GetIntValue(match, "Length", ""), 2);
  match = Korvo_GetIntPtr(match, "NextMatch", "");
  EXPECT_TRUE(Korvo_GetBoolValue(match, "Success", ""));
  EXPECT_EQ(Korvo_GetIntValue(match, "Index", ""), 3);
  EXPECT_EQ(Taken(Korvo_GetStringValue(match, "Value", "")), "cd!");

  const KorvoHandle groups = Korvo_GetIntPtr(match, "Groups", "");
  EXPECT_EQ(Korvo_GetIntValue(groups, "Count", ""), 3);
  const KorvoHandle word = Korvo_GetIntPtr(groups, "get_Item", "int : 2");
  // The group matches once per letter and keeps each repetition, "c" and then "d".
  const KorvoHandle captures = Korvo_GetIntPtr(word, "Captures", "");
  EXPECT_EQ(Korvo_GetIntValue(captures, "Count", ""), 2);
  const KorvoHandle first = Korvo_GetIntPtr(captures, "get_Item", "int : 0");
  EXPECT_EQ(Taken(Korvo_GetStringValue(first, "Value", "")), "c");

  const KorvoHandle matches = Regex_MatchesIP(0, "a1b22", "\\d+", error);
  EXPECT_EQ(Korvo_GetIntValue(matches, "Count", ""), 2);
  const KorvoHandle second = Korvo_GetIntPtr(matches, "get_Item", "int : 1");
  EXPECT_EQ(Taken(Korvo_GetStringValue(second, "Value", "")), "22");
  EXPECT_EQ(error.Text(), "none");
}

TEST(RegexExports, TellWhatIsWrong) {
  Error error;
  const KorvoHandle regex = Regex_CreateRegexP("a", error), color = Color_get_Red(error);
  // The first parameter only makes the call run before the text is read; its value is ignored.
  const auto fails = [&](auto, const std::string& message) { EXPECT_EQ(error.Text(), message); };
  const std::string range = "Arg_ArgumentOutOfRangeException Arg_ParamName_Name, ";
  fails(Regex_CreateRegexPO("a", 2048, error), range + "options");
  fails(Regex_IsMatch("a", "a", 0, 0, error), range + "matchTimeout");
  fails(Regex_IsMatchI(0, "a", error), "Arg_NullReferenceException");
  fails(Regex_MatchIP(color, "a", "a", error), "Arg_InvalidCastException");
  // The text has one character, so 2 is too far; 0 works below.
  fails(Regex_IsMatchIS(regex, "a", 2, error), "BeginIndexNotNegative Arg_ParamName_Name, startat");
  // Start 2 and length 3 reach 5, beyond the four characters.
  fails(Regex_MatchIBL(regex, "aaaa", 2, 3, error), range + "start");
  // The value -1 would mean no limit, so -2 is the first that is refused.
  fails(Regex_ReplaceIRC(regex, "a", "b", -2, error), "CountTooSmall Arg_ParamName_Name, count");
  fails(Regex_ReplaceIE(regex, "a", 0, error),
        "ArgumentNull_Generic Arg_ParamName_Name, evaluator");
  fails(Regex_Unescape("\\q", error), "MakeException, \\q, 2, UnrecognizedEscape, q");
  // Option 1024 asks for matching without backtracking, which cannot handle the back reference \1.
  fails(Regex_CreateRegexPO("(a)\\1", 1024, error),
        "NotSupported_NonBacktrackingConflictingExpression, ExpressionDescription_Backreference");
  EXPECT_TRUE(Regex_IsMatchIS(regex, "a", 0, error));
  EXPECT_EQ(error.Text(), "none");
}

}  // namespace
}  // namespace korvo
