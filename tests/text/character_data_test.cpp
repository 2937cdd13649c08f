/*
 * Checks that MapCodePage turns certain numbers into fixed code pages, while 2 yields the page
 * given as second argument.
 */
#include <gtest/gtest.h>

#include "text/encoding_tables.h"

namespace korvo::text {
namespace {

TEST(CharacterData, MapsCharacterSetsToCodePages) {
  EXPECT_EQ(EncodingTables::MapCodePage(128, 1252), 932);
  EXPECT_EQ(EncodingTables::MapCodePage(2, 1252), 1252);
  EXPECT_EQ(EncodingTables::MapCodePage(65535, 0), 1200);
}

}  // namespace
}  // namespace korvo::text
