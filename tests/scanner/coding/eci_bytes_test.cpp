/*
 * Checks how bytes gathered piece by piece, each with a character set number or none, become one
 * text. Pieces with a number are decoded by it, while those without share one guess between UTF-8,
 * ISO 8859-1 and Shift JIS. The tests press on that guess from both sides: random western bytes
 * must not turn into Japanese, and short Japanese texts must not turn into accented letters.
 * Function characters travel in the same sequence.
 */
#include "scanner/coding/eci_bytes.h"

#include <gtest/gtest.h>

#include "scanner/coding/eci_text_decoder.h"
#include "symbology/function_characters.h"
#include "tests/support/random_texts.h"
#include "text/encoding.h"

namespace korvo::scanner {
namespace {

constexpr int kNoEci = EciBytes::kNoEci, kGreek = 9;

TEST(EciBytes, BecomeTextByTheirCharacterSets) {
  EciBytes bytes;
  // The two bytes of ï, C3 AF, come in two pieces, so neighbours have to be joined before they are
  // decoded.
  bytes.Add(kNoEci, "na\xC3");
  bytes.Add(kNoEci, "\xAFve ");
  bytes.Add(kGreek, "\xE1");
  bytes.Add(EciTextDecoder::kLatin1, "\xE1");
  EXPECT_EQ(bytes.GetText(), u"naïve αá");
  EXPECT_EQ(bytes.GetBytes(),
            (std::vector<uint8_t>{'n', 'a', 0xC3, 0xAF, 'v', 'e', ' ', 0xE1, 0xE1}));
}

// A single é of ISO 8859-1 at the end tells that nothing before it is UTF-8.
TEST(EciBytes, ThatNameNoCharacterSetShareOne) {
  EciBytes bytes;
  bytes.Add(kNoEci, "\xC3\xA9");
  bytes.Add(kGreek, "\xE1");
  bytes.Add(kNoEci, "\xE9");
  EXPECT_EQ(bytes.GetText(), u"Ã©αé");
}

Text ReadUnnamed(std::string_view text) {
  EciBytes bytes;
  bytes.Add(kNoEci, text);
  return bytes.GetText();
}

// Signs and capital letters of ISO 8859-1 are katakana in Shift JIS, small letters and control
// codes begin characters of two bytes.
TEST(EciBytes, OfWesternTextsAndAnyDataAreNotTakenForJapanese) {
  // The last of these has the bytes 93 FA 96 7B, which would be 日本 in Shift JIS.
  std::vector<std::u16string> texts = {u"£££",
                                       u"±½°C",
                                       u"«¡Ándale!»",
                                       u"»Þór« ÆÞ ÍÞ",
                                       u"ÍÞRÓTTAFÉLAG OG ÍÞRÓTTIR",
                                       u"ÁÞEKK ÍÞYNGJANDI",
                                       u"\u0093ú\u0096{"};
  std::mt19937 random(1);
  while (texts.size() < 80000) {
    constexpr char16_t kFirsts[] = {u'\u00A0', u'\u0080', u' ', u'\0'};
    // The length changes after every four texts, so each length from 1 to 60 meets all four ranges
    // of characters.
    const size_t length = 1 + texts.size() / 4 % 60;
    texts.push_back(RandomText(random, length, kFirsts[texts.size() % 4], u'\u00FF'));
  }
  for (const std::u16string& text : texts) {
    const std::string latin(text.begin(), text.end());
    // Random bytes that happen to be valid UTF-8 are rightly read as that, so they prove nothing
    // here.
    if (FromUtf8(latin).find(u'\uFFFD') == Text::npos) continue;
    ASSERT_EQ(ToUtf8(ReadUnnamed(latin)), ToUtf8(text));
  }
}

TEST(EciBytes, OfTextsThatCanOnlyBeJapaneseAreReadAsSuch) {
  const text::Encoding shiftJis(932);
  for (const TextView text :
       {u"こんにちは", u"東京都港区芝公園4-2-8", u"〒105-0011 日本語の住所\r\n", u"データ 15 本",
        u"髙橋さんへ、瀧本より", u"東京都 100 ﾎﾃﾙ", u"ﾃﾞｻﾞｲﾝ 5",
        u"*ﾃﾞｻﾞｲﾝQR*\r\nhttp://korvo.example/", u"ﾊﾞｰｺｰﾄﾞ"}) {
    EXPECT_EQ(ToUtf8(ReadUnnamed(shiftJis.Encode(text))), ToUtf8(text));
  }
}

// What a text holds where something went wrong before it was drawn.
TEST(EciBytes, OfUtf8MayHoldItsReplacementCharacter) {
  // The literal is split since an e right after \xBD would count as one more hex digit.
  EXPECT_EQ(ReadUnnamed("Stra\xEF\xBF\xBD"
                        "e"),
            u"Stra\uFFFDe");
}

// Function characters show up in the text as U+F8F1 but leave no byte behind, so the bytes hold
// the data alone.
TEST(EciBytes, HoldFunctionCharactersInTheirPlaces) {
  EciBytes bytes;
  bytes.AddFunction(symbology::kFnc1);
  bytes.Add(kNoEci, "10AB");
  bytes.AddFunction(symbology::kFnc1);
  bytes.Add(kNoEci, "21\xE9");
  EXPECT_EQ(bytes.GetText(),
            u"\uF8F1"
            u"10AB\uF8F1"
            u"21é");
  EXPECT_EQ(bytes.GetBytes(), (std::vector<uint8_t>{'1', '0', 'A', 'B', '2', '1', 0xE9}));
}

}  // namespace
}  // namespace korvo::scanner
