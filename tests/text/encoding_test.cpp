/*
 * Compares the code page conversions with the codecs of Python and checks what happens to input
 * that has no counterpart. A script prints the meaning of the bytes in each page, which is read
 * into a map and then run through Decode and Encode. Fixed cases cover replacement, lookup by
 * name, and long texts in every known page.
 */
#include "text/encoding.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <map>
#include <set>

#include "common/errors.h"

namespace korvo::text {
namespace {

using namespace std::string_literals;

// Numbers above 0xFF become two bytes with the high one first, so 0x93FA gives 93 FA, and smaller
// ones a single byte.
std::string ToBytes(int number) {
  const char bytes[] = {static_cast<char>(number >> 8), static_cast<char>(number)};
  return number > 0xFF ? std::string(bytes, 2) : std::string(1, bytes[1]);
}

// By code page, what bytes mean there.
std::map<int, std::map<std::string, Text>> AskPython() {
  std::map<int, std::map<std::string, Text>> pages;
  FILE* python = popen("python3 tests/text/python_codecs.py", "r");
  int page, bytes, character;
  // A line that is not three numbers ends the loop as the end of the output does.
  while (fscanf(python, "%d %d %d", &page, &bytes, &character) == 3) {
    // Appending lets several lines with the same bytes build a text of more than one character.
    AppendCodePoint(pages[page][ToBytes(bytes)], character);
  }
  // A script that fails, or is not found, would leave the map short or empty, so its exit status
  // counts as well.
  EXPECT_EQ(pclose(python), 0);
  return pages;
}

// Where Python follows another edition of a page, or reads bytes that have no character.
bool IsReadOtherwise(int page, const std::string& bytes) {
  static const std::map<int, std::set<std::string>> kBytes = {
      {720, {"\x80", "\x81", "\x84", "\x86", "\x8D", "\x8E", "\x8F", "\x90"}},
      {864, {"\x25", "\xD7", "\xD8", "\xF1"}},
      {869, {"\x88", "\xEF"}},
      {875, {"\xDC", "\xE1", "\xEC", "\xED", "\xFC", "\xFD"}},
      {932, {"\x80", "\xA0", "\xFD", "\xFE", "\xFF"}},
      {1026, {"\x9A"}},
      {20273, {"\xBC"}},
      {20424, {"\xB3", "\xBC"}},
      {20936, {"\xA3\xA7"}},
      {51932, {"\xA1\xC1", "\xA1\xC2", "\xA1\xDD", "\xA1\xF1", "\xA1\xF2", "\xA2\xCC"}},
      {51949, {"\xA2\xE6", "\xA2\xE7"}},
      {54936, {"\xA8\xBC"}},
  };
  // Strings compare as unsigned bytes, so this takes in what lies between C6 A1 and C7 FC.
  if (page == 950) return bytes >= "\xC6\xA1" && bytes <= "\xC7\xFC";
  const auto found = kBytes.find(page);
  return found != kBytes.end() && found->second.contains(bytes);
}

TEST(Encoding, ReadsAndWritesEveryCharacterLikePython) {
  const auto pages = AskPython();
  // The count keeps the test from passing with pages missing from the script's output.
  EXPECT_EQ(pages.size(), 63u);
  for (const auto& [page, characters] : pages) {
    const Encoding encoding(page);
    for (const auto& [bytes, character] : characters) {
      if (IsReadOtherwise(page, bytes)) continue;
      EXPECT_EQ(encoding.Decode(bytes), character) << page;
      // Some characters stand in two places.
      const auto written = characters.find(encoding.Encode(character));
      // Encode may choose other bytes than those read, so the test looks up what its bytes mean
      // instead of comparing them.
      EXPECT_TRUE(written != characters.end() && written->second == character)
          << page << " " << ToUtf8(character);
    }
  }
}

TEST(Encoding, ReplacesWhatCannotBeConverted) {
  // One question mark stands for a whole surrogate pair, hence three in the first case. It is
  // written in the target page, 6F in page 37, and page 50220 first switches back to ASCII. The
  // Unicode pages write U+FFFD instead.
  const struct {
    int page;
    Text text;
    std::string bytes;
  } written[] = {
      {1252, u"a\u4E2D\U0001F600\xD800z", "a???z"},
      {932, u"\u65E5\u0E01\xDC00", "\x93\xFA??"},
      {37, u"A\u4E2D", "\xC1\x6F"},
      {50220, u"\u65E5\u0E01", "\x1B$BF|\x1B(B?"},
      {1200, u"a\xD800z", "a\0\xFD\xFFz\0"s},
      {65001, u"a\xD800z", "a\xEF\xBF\xBDz"},
  };
  EXPECT_EQ(Encoding(932).Encode({}), "");
  for (const auto& c : written) EXPECT_EQ(Encoding(c.page).Encode(c.text), c.bytes) << c.page;

  // A sequence cut short gives one U+FFFD, whether at the end of the input or before a character,
  // and the z after it survives. The byte order mark is kept as a character.
  const struct {
    int page;
    std::string bytes;
    Text text;
  } read[] = {
      {20127, "a\x80z", u"a\uFFFDz"},
      {932, "a\xA0z\x93", u"a\uFFFDz\uFFFD"},
      {1200, "a\0z"s, u"a\uFFFD"},
      {65001, "\xEF\xBB\xBF\xE4\xB8z", u"\uFEFF\uFFFDz"},
  };
  EXPECT_EQ(Encoding(932).Decode({}), u"");
  for (const auto& c : read) EXPECT_EQ(Encoding(c.page).Decode(c.bytes), c.text) << c.page;
}

TEST(Encoding, IsFoundByPageAndName) {
  const struct {
    const char* name;
    int page;
  } cases[] = {{"Latin1", 28591},     {"shift-jis", 932},      {"UTF-16", 1200},
               {"utf-16le", 1200},    {"cp1252", 1252},        {"GB2312", 936},
               {"ISO_8859-6", 28596}, {"iso-8859-8-i", 38598}, {"EUC-KR", 51949}};
  for (const auto& c : cases) EXPECT_EQ(Encoding(c.name).CodePage(), c.page) << c.name;
  for (const char* name : {"", "klingon"}) {
    EXPECT_THROW(Encoding{name}, NotSupportedException) << name;
  }
  EXPECT_THROW(Encoding(42), NotSupportedException);
}

TEST(Encoding, BringsLongTextsBackFromEveryPage) {
  Text text;
  // The pattern has 12 characters, so the text is 250 repeats of it, in ASCII that every known
  // page must be able to hold.
  for (int i = 0; i < 3000; ++i) text += u"Korvo 0123, "[i % 12];
  int count = 0;
  for (int page = 0; page <= 65535; ++page) {
    if (!Encoding::IsKnown(page)) continue;
    ++count;
    const Encoding encoding(page);
    const std::string bytes = encoding.Encode(text);
    EXPECT_EQ(encoding.Decode(bytes), text) << page;
    // Callers can size a buffer from MaxBytesPerUnit, which must therefore also cover any escape
    // sequences.
    EXPECT_LE(bytes.size(), text.size() * encoding.MaxBytesPerUnit()) << page;
  }
  EXPECT_GT(count, 100);
}

}  // namespace
}  // namespace korvo::text
