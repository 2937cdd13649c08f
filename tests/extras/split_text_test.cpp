/*
 * Checks that splitting cuts at whole separators only, drops empty pieces and keeps the text whole
 * when the separator is empty.
 */
#include "extras/split_text.h"

#include <gtest/gtest.h>

namespace korvo {
namespace {

TEST(SplitToList, LeavesOutEmptyPieces) {
  EXPECT_EQ(SplitToList(u"--a--b-c--", u"--"), (std::vector<Text>{u"a", u"b-c"}));
  EXPECT_EQ(SplitToList(u"abc", u""), std::vector<Text>{u"abc"});
}

}  // namespace
}  // namespace korvo
