/*
 * Encodes sample texts, hands the bytes to CharsetDetector as a stream and compares the name of
 * the encoding it returns. Most cases offer no mark at the start, so the bytes of the text itself
 * must decide. Further checks cover UTF-7, empty input, the stream's position and a closed stream.
 */
#include "extras/text/charset_detector.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::text {
namespace {

// Turns a null result into "none", so that a failed detection shows up as a readable mismatch.
std::string NameOf(std::string_view bytes) {
  MemoryStream stream({bytes.begin(), bytes.end()});
  const auto encoding = CharsetDetector::Detect(stream);
  return encoding ? std::string(encoding->Name()) : "none";
}

TEST(CharsetDetector, TellsPagesInTheirOldEncodings) {
  // The Japanese text is the same in both of its encodings, and the two Russian texts begin alike,
  // so only the byte values can tell them apart. The UTF-16 case is a single letter and relies on
  // the mark before it.
  const struct {
    std::string encoding;
    TextView text;
  } cases[] = {
      {"windows-1252",
       u"Die Stra\u00DFenbahn f\u00E4hrt \u00FCber die Br\u00FCcke, und der Schaffner fragt "
       u"h\u00F6flich nach den Fahrkarten der G\u00E4ste \u2013 \u201Ewie immer\u201C."},
      {"windows-1251",
       u"\u0421\u0435\u0433\u043E\u0434\u043D\u044F \u043D\u0430 \u0441\u043A\u043B\u0430\u0434 "
       u"\u043F\u0440\u0438\u0432\u0435\u0437\u043B\u0438 \u043D\u043E\u0432\u044B\u0435 "
       u"\u043F\u043E\u0441\u044B\u043B\u043A\u0438 \u0434\u043B\u044F \u0432\u0441\u0435\u0445 "
       u"\u0433\u043E\u0440\u043E\u0434\u043E\u0432 \u0441\u0442\u0440\u0430\u043D\u044B."},
      {"koi8-r",
       u"\u0421\u0435\u0433\u043E\u0434\u043D\u044F \u043D\u0430 \u0441\u043A\u043B\u0430\u0434 "
       u"\u043F\u0440\u0438\u0432\u0435\u0437\u043B\u0438 \u043D\u043E\u0432\u044B\u0435 "
       u"\u043F\u043E\u0441\u044B\u043B\u043A\u0438 \u0434\u043B\u044F \u0432\u0441\u0435\u0445."},
      {"windows-1256",
       u"\u0648\u0635\u0644\u062A \u0627\u0644\u0637\u0631\u0648\u062F \u0625\u0644\u0649 "
       u"\u0627\u0644\u0645\u062E\u0632\u0646 \u0641\u064A \u0627\u0644\u0645\u062F\u064A\u0646"
       u"\u0629 \u0648\u0633\u0648\u0641 \u062A\u0631\u0633\u0644 \u0625\u0644\u0649 \u0627"
       u"\u0644\u0646\u0627\u0633 \u0641\u064A \u0627\u0644\u0635\u0628\u0627\u062D."},
      {"shift_jis",
       u"\u4ECA\u65E5\u306F\u8377\u7269\u304C\u305F\u304F\u3055\u3093\u5C4A\u304D\u307E\u3057"
       u"\u305F\u3002\u3042\u3057\u305F\u306E\u671D\u306B\u306F\u5168\u90E8\u306E\u304A\u5BA2"
       u"\u69D8\u306B\u304A\u9001\u308A\u3057\u307E\u3059\u3002"},
      {"euc-jp",
       u"\u4ECA\u65E5\u306F\u8377\u7269\u304C\u305F\u304F\u3055\u3093\u5C4A\u304D\u307E\u3057"
       u"\u305F\u3002\u3042\u3057\u305F\u306E\u671D\u306B\u306F\u5168\u90E8\u306E\u304A\u5BA2"
       u"\u69D8\u306B\u304A\u9001\u308A\u3057\u307E\u3059\u3002"},
      {"utf-8", u"Gr\u00FC\u00DFe an die \u00FCbrigen H\u00E4user"},
      {"utf-16", u"\uFEFFa"},
  };
  for (const auto& c : cases) {
    // One name serves both to encode the text and as the expected answer.
    EXPECT_EQ(NameOf(Encoding(c.encoding).Encode(c.text)), c.encoding);
  }
  // These bytes begin with the UTF-7 form of the byte order mark. In the phone numbers below, plus
  // and minus signs also enclose characters, but that alone must not count as UTF-7.
  EXPECT_EQ(NameOf("+/v8-1"), "utf-7");
  EXPECT_NE(NameOf("Phone: +49 30 1234-5678, +1 212 555-0100"), "utf-7");
  EXPECT_EQ(NameOf(""), "utf-8");
}

TEST(CharsetDetector, LeavesTheStreamWhereItWas) {
  // Starting at 100 shows that the old position is restored, not simply set to zero.
  MemoryStream stream(std::vector<uint8_t>(600, 'a'));
  stream.SetPosition(100);
  EXPECT_TRUE(CharsetDetector::Detect(stream));
  EXPECT_EQ(stream.Position(), 100);
  stream.Close();
  // A closed stream gives null and no exception.
  EXPECT_FALSE(CharsetDetector::Detect(stream));
}

}  // namespace
}  // namespace korvo::text
