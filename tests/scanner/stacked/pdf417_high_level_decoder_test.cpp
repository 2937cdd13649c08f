/*
 * Feeds codewords straight to the high-level decoder, without error correction or pictures, and
 * compares the text and the macro fields that it returns. The cases spell out by hand what follows
 * latches, shifts, interpretations and control blocks, also where the data breaks off. A last test
 * only wants the decoder to return from random input.
 */
#include "scanner/stacked/pdf417_high_level_decoder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using testing::ElementsAre;

std::string TextOf(const std::vector<int>& data) {
  return ToUtf8(Pdf417HighLevelDecoder::Decode(data).text.GetText());
}

auto FieldsOf(const std::vector<int>& data) {
  return Pdf417HighLevelDecoder::Decode(data).macroFields;
}

// What writers seldom do.
TEST(Pdf417HighLevelDecoder, FollowsEveryCodeword) {
  // In text mode a codeword is 30 * first + second: 1 is 0 and 1, "AB", while 89 is 2 and 29, "C"
  // and a shift that the 900 behind it must cancel. Behind 902 codewords are digits to the base of
  // 900 with a 1 in front: 1 and 223 make 1123, hence "123".
  const struct {
    const char* what;
    std::vector<int> data;
    std::string text;
  } cases[] = {
      {"900 begins anew, without the shift before it", {1, 89, 900, 1}, "ABCAB"},
      {"a byte cancels a shift and keeps the sub-mode", {27 * 30, 29, 913, 33, 1}, "aa!ab"},
      {"so does a character set", {27 * 30, 29, 927, 3, 1}, "aaab"},
      {"a general interpretation has two codewords", {1, 926, 1, 1, 1}, "ABAB"},
      {"a user's interpretation has one", {1, 925, 1, 1}, "ABAB"},
      {"a byte outside text leads to text", {902, 1, 223, 913, 65, 1}, "123AAB"},
      {"an interpretation parts groups of digits", {902, 1, 223, 925, 0, 1, 223}, "123123"},
      {"five small codewords at the end are bytes", {901, 65, 66, 67, 68, 69}, "ABCDE"},
      {"... also before a latch", {901, 65, 66, 67, 68, 69, 900, 1}, "ABCDEAB"},
      {"... but not behind 924", {1, 924, 205, 92, 6, 106, 100}, "ABzctbal"},
      {"nothing behind a control block is text", {1, 928, 111, 100, 5, 922, 1, 1}, "AB"},
      {"reserved codewords say nothing", {1, 903, 1}, "ABAB"},
      {"data may end anywhere", {1, 927}, "AB"},
  };
  for (const auto& c : cases) EXPECT_EQ(TextOf(c.data), c.text) << c.what;
}

TEST(Pdf417HighLevelDecoder, ReadsMacroFields) {
  // The fields are segment index, file index and segment count, with -1 for what is not told. An
  // index is written like digits with a 1 in front: 111 * 900 + 103 is 100003, so segment 3.
  EXPECT_THAT(FieldsOf({1}), ElementsAre(-1, -1, -1));
  EXPECT_THAT(FieldsOf({1, 928, 111, 100, 17}), ElementsAre(0, 17, -1));
  EXPECT_THAT(FieldsOf({1, 928, 111, 103, 1, 5, 923, 1, 111, 107, 922}), ElementsAre(3, 1005, 7));
  // Another field before, which says 900.
  EXPECT_THAT(FieldsOf({1, 928, 111, 100, 899, 1, 923, 0, 900, 5, 923, 1, 111, 102}),
              ElementsAre(0, 900, 2));
  EXPECT_THAT(FieldsOf({1, 928, 111, 100, 9, 898, 898, 898}), ElementsAre(0, -1, -1));
  EXPECT_THAT(FieldsOf({1, 928}), ElementsAre(-1, -1, -1));
}

TEST(Pdf417HighLevelDecoder, SurvivesAnything) {
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    std::vector<int> data(random() % 60);
    // A third of the codewords are drawn from 900 to 928 alone, so that modes change far more
    // often than evenly spread numbers would make them. The data may be empty.
    for (int& codeword : data) codeword = random() % 3 ? random() % 929 : 900 + random() % 29;
    Pdf417HighLevelDecoder::Decode(data);
  }
}

}  // namespace
}  // namespace korvo::scanner
