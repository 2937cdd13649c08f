/*
 * Checks how encodings are found by page or name, what they tell about themselves, how they
 * convert and which of them can be changed. Old code pages such as 1252 are unknown until the
 * first barcode settings exist, so one test watches that change in a fresh process and the fixture
 * brings it about for the others. Failed calls return 0 or null and leave their message in the
 * fixture's error_.
 */
#include <gtest/gtest.h>

#include <string>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

// Runs in a process of its own: no other test may have drawn or read a barcode before.
TEST(EncodingsDeathTest, OldCodePagesAreKnownFromTheFirstSettingsOn) {
  // This style starts the test program anew for the child instead of only forking, so nothing that
  // earlier tests set up is carried over.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // The child reports through its exit code, because failed expectations inside it would not reach
  // the parent. It ends with 0 only if page 1252 was missing before the settings were created and
  // present afterwards.
  EXPECT_EXIT(
      {
        const bool before = Encoding_GetEncoding(1252, nullptr) != 0;
        BarcodeSettings_CreateBarcodeSettings(nullptr);
        const bool after = Encoding_GetEncoding(1252, nullptr) != 0;
        _exit(!before && after ? 0 : 1);
      },
      testing::ExitedWithCode(0), "");
}

class Encodings : public testing::Test {
 protected:
  // Without this, Page(1252) and Page(932) would return 0 whenever these tests run alone.
  static void SetUpTestSuite() { BarcodeSettings_CreateBarcodeSettings(nullptr); }

  KorvoHandle Page(int32_t codePage) { return Encoding_GetEncoding(codePage, error_); }
  std::string Bytes(KorvoHandle encoding, const char* text) {
    const IntPtrArray bytes = Encoding_GetBytesS(encoding, text, error_);
    const auto* first = reinterpret_cast<const char*>(Entry(bytes, 0));
    // The length comes from the record and not from a closing zero, so zero bytes within the
    // result are kept.
    return {first, first + bytes.count};
  }

  Error error_;
};

TEST_F(Encodings, TellTheirPropertiesByPageAndName) {
  const struct {
    const char* name;
    int32_t codePage, windowsCodePage;
    bool isSingleByte, isShown, isSaved, isMailed, isAlwaysC, isAlwaysD;
  } cases[] = {
      {"us-ascii", 20127, 1252, true, false, false, true, true, true},
      {"iso-8859-1", 28591, 1252, true, true, true, true, true, false},
      {"utf-16", 1200, 1200, false, false, true, false, false, false},
      {"utf-8", 65001, 1200, false, true, true, true, false, false},
      {"windows-1252", 1252, 1252, true, false, false, false, true, false},
      {"windows-1258", 1258, 1258, true, false, false, false, false, false},
      {"shift_jis", 932, 932, false, false, false, false, false, false},
  };
  for (const auto& c : cases) {
    const KorvoHandle encoding = Encoding_GetEncodingN(c.name, error_);
    EXPECT_TRUE(Encoding_Equals(encoding, Page(c.codePage), error_)) << c.name;
    EXPECT_EQ(Taken(Encoding_get_WebName(encoding, error_)), c.name);
    EXPECT_EQ(Encoding_get_CodePage(encoding, error_), c.codePage);
    EXPECT_EQ(Encoding_get_WindowsCodePage(encoding, error_), c.windowsCodePage) << c.name;
    EXPECT_EQ(Encoding_get_IsSingleByte(encoding, error_), c.isSingleByte) << c.name;
    EXPECT_EQ(Encoding_get_IsBrowserDisplay(encoding, error_), c.isShown) << c.name;
    EXPECT_EQ(Encoding_get_IsBrowserSave(encoding, error_), c.isSaved) << c.name;
    EXPECT_EQ(Encoding_get_IsMailNewsSave(encoding, error_), c.isMailed) << c.name;
    EXPECT_EQ(Encoding_IsAlwaysNormalized(encoding, error_), c.isAlwaysC) << c.name;
    EXPECT_EQ(Encoding_IsAlwaysNormalizedF(encoding, 2, error_), c.isAlwaysD) << c.name;
    EXPECT_TRUE(Encoding_get_IsReadOnly(encoding, error_));
    EXPECT_EQ(error_.Text(), "none") << c.name;
  }
}

TEST_F(Encodings, RefusePagesThatAreNone) {
  const std::pair<int32_t, std::string> cases[] = {
      {42, "Argument_CodepageNotSupported, 42 Arg_ParamName_Name, codepage"},
      {65000, "NotSupported_NoCodepageData, 65000"},
      {1234, "NotSupported_NoCodepageData, 1234"}};
  for (const auto& [page, message] : cases) {
    EXPECT_EQ(Page(page), 0U);
    EXPECT_EQ(error_.Text(), message);
  }
  EXPECT_EQ(Page(65536), 0U);
  EXPECT_EQ(error_.Text().find("ArgumentOutOfRange_Range, 0, 65535"), 0U);
  // UTF-7 is refused by name here and by its number 65000 above, yet its own property still gives
  // it.
  EXPECT_EQ(Encoding_GetEncodingN("utf-7", error_), 0U);
  EXPECT_NE(error_.Text(), "none");
  EXPECT_NE(Encoding_get_UTF7(error_), 0U);
}

TEST_F(Encodings, TellUtf8WithAndWithoutItsMark) {
  // Both have code page 65001 and differ in the byte order mark, which counts for equality but is
  // not written by GetBytes.
  const KorvoHandle plain = Encoding_get_Default(error_), marked = Encoding_get_UTF8(error_);
  EXPECT_TRUE(Encoding_Equals(plain, Page(0), error_));
  EXPECT_EQ(Encoding_get_CodePage(plain, error_), 65001);
  EXPECT_FALSE(Encoding_Equals(plain, marked, error_));
  EXPECT_EQ(Bytes(marked, "\u00E9"), "\u00E9");
}

TEST_F(Encodings, ConvertTextsAndBytes) {
  const KorvoHandle latin = Page(1252), japanese = Page(932), wide = Page(1200);
  EXPECT_EQ(Bytes(latin, "\u20AC \u65E5"), "\x80 ?");
  EXPECT_EQ(Encoding_GetByteCountS(japanese, "\u65E5\u672C", error_), 4);
  const uint8_t sign[] = {'a', 0x93, 0xFA, '!'};
  EXPECT_EQ(Taken(Encoding_GetString(japanese, sign, 4, error_)), "a\u65E5!");

  // UTF-16 holds zeros: four of them end it.
  char* converted = Encoding_ConvertSDBIC(japanese, wide, sign, 4, 1, 3, error_);
  // Index 1 and count 3 leave out the 'a'. The bytes 93 FA become E5 65, the '!' becomes 21 00,
  // and the four closing zeros make 8 bytes.
  EXPECT_EQ(std::string(converted, 8), std::string("\xE5\x65!\0\0\0\0\0", 8));
  Korvo_FreeHGlobal(converted);
  // An empty input gives null without an error, so null alone does not mean failure.
  EXPECT_EQ(Encoding_Convert(japanese, wide, sign, 0, error_), nullptr);
  EXPECT_EQ(error_.Text(), "none");

  // Index 2 and count 3 would end at 5, beyond the 4 bytes.
  EXPECT_EQ(Encoding_ConvertSDBIC(japanese, wide, sign, 4, 2, 3, error_), nullptr);
  EXPECT_NE(error_.Text(), "none");
  EXPECT_EQ(Encoding_GetString(japanese, nullptr, 0, error_), nullptr);
  EXPECT_NE(error_.Text(), "none");
}

TEST_F(Encodings, LetOnlyClonesChange) {
  const KorvoHandle shared = Page(1252), clone = Encoding_Clone(shared, error_);
  const KorvoHandle fallback = Encoding_get_EncoderFallback(Page(65001), error_);
  Encoding_set_EncoderFallback(shared, fallback, error_);
  EXPECT_EQ(error_.Text(), "InvalidOperation_ReadOnly");
  EXPECT_TRUE(Encoding_Equals(shared, clone, error_));
  Encoding_set_EncoderFallback(clone, fallback, error_);
  EXPECT_FALSE(Encoding_Equals(shared, clone, error_));
  EXPECT_EQ(Bytes(clone, "\u65E5"), "?");  // it cannot write U+FFFD either
  EXPECT_EQ(error_.Text(), "none");
  // The handle holds an encoder fallback, which does not pass for a decoder fallback.
  Encoding_set_DecoderFallback(clone, fallback, error_);
  EXPECT_EQ(error_.Text(), "Arg_InvalidCastException");
}

TEST_F(Encodings, TellRoomForAnyText) {
  const char* text = "\u65E5\U0001F600";  // three UTF-16 units
  for (const int32_t page : {1200, 12000, 65001, 54936}) {
    // The counts are 6, 8, 7 and 6 bytes in the order of the pages. The maxima need not be exact,
    // but a buffer of that size must never be too small.
    const int32_t count = Encoding_GetByteCountS(Page(page), text, error_);
    EXPECT_GE(Encoding_GetMaxByteCount(Page(page), 3, error_), count) << page;
    EXPECT_GE(Encoding_GetMaxCharCount(Page(page), count, error_), 3) << page;
  }
  EXPECT_EQ(error_.Text(), "none");
  EXPECT_EQ(Encoding_GetMaxByteCount(Page(1200), -1, error_), 0);
  EXPECT_NE(error_.Text(), "none");
}

}  // namespace
}  // namespace korvo
