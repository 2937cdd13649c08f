/*
 * Brings the output of the renderers and that of zint to one notation and compares the strings.
 * Encode runs a renderer; Modules, for codes of bars or rows, and ZintRows write one character per
 * module, while ZintBars writes one per bar or gap for codes that differ in height. Light margins
 * are cut off on the way, so they are not compared. Where a text can be encoded in several valid
 * ways, zxing reads the symbol back instead. The last tests need no peer: they hold the text shown
 * to people and the data to be refused.
 */
#include <gtest/gtest.h>
#include <zint.h>

#include <random>

#include "common/errors.h"
#include "extras/generator/more_renderers.h"
#include "generator/renderer_factory.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

// DataBar, Code 16K and the codes of the posts, judged by zint module for module.
namespace korvo::generator {
namespace {

using S = SymbologyType;

struct Encoded {
  std::string pattern;
  Text displayText;
};

// Assigns data directly and not through SetData, so its checks are passed by and a refusal comes
// from the factory or the renderer.
Encoded Encode(S symbology, TextView data, CheckSumMode checksum = CheckSumMode::BySymbology) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = symbology;
  settings.data = data;
  settings.useChecksum = checksum;
  const auto renderer = SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  return {renderer->GetPattern(), renderer->GetDisplayText()};
}

// Without light modules at either end.
std::string Trim(const std::string& row) {
  // The row needs a character other than 0: with none, first is npos and substr throws. ZintRows
  // therefore leaves out rows without a dark module.
  const size_t first = row.find_first_not_of('0');
  return row.substr(first, row.find_last_not_of('0') + 1 - first);
}

// Rows of modules; wide elements are three modules wide.
std::string Modules(std::string_view pattern) {
  std::string modules, row;
  // The added line end closes the last row. The pattern must not bring one of its own, since Trim
  // would throw on the empty row behind it.
  for (const char element : std::string(pattern) + "\n") {
    if (element == '\n') {
      modules += Trim(row) + "\n";
      row.clear();
    } else {
      // 1 and 0 are narrow dark and light elements, 2 and * the wide ones: 1*20 becomes 10001110,
      // which Trim cuts to 1000111.
      row.append(element == '2' || element == '*' ? 3 : 1,
                 element == '1' || element == '2' ? '1' : '0');
    }
  }
  return modules;
}

std::string ZintRows(const peers::ZintSettings& settings, std::string_view text) {
  std::string modules;
  for (const auto& row : peers::ZintModules(settings, text)) {
    std::string line;
    for (const bool dark : row) line += dark ? '1' : '0';
    if (line.find('1') != std::string::npos) modules += Trim(line) + "\n";
  }
  return modules;
}

// The same for bars that differ in height: three rows, or two, tell which part of each is dark.
std::string ZintBars(const peers::ZintSettings& settings, std::string_view text) {
  const auto rows = peers::ZintModules(settings, text);
  std::string bars;
  // Of two rows, a bar dark in the upper one is tall and becomes 1, and one dark only in the lower
  // is short and becomes a dot. Of three, the middle row tells bars from gaps: A rises, D
  // descends, 1 does both and T neither.
  for (size_t x = 0; x < rows[0].size(); ++x) {
    const bool rises = rows.front()[x], descends = rows.back()[x];
    if (rows.size() == 2) {
      bars += rises ? '1' : descends ? '.' : '0';
    } else {
      bars += !rows[1][x] ? '0' : rises ? (descends ? '1' : 'A') : (descends ? 'D' : 'T');
    }
  }
  return Trim(bars);
}

constexpr TextView kDigits = u"0123456789";
constexpr TextView kCapitals = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ";

TEST(Postal, DataBarHasTheModulesThatZintDraws) {
  std::mt19937 random(1);
  for (int i = 0; i < 200; ++i) {
    const Text gtin = RandomText(random, 13, kDigits);
    // DataBar Limited holds only numbers that begin with 0 or 1, so the first digit alternates
    // between them.
    const std::string text = ToUtf8(gtin), limited = std::string("01"[i % 2] + text.substr(1));
    EXPECT_EQ(Modules(Encode(S::DatabarOmniDirectional, gtin).pattern),
              ZintRows({.symbology = BARCODE_DBAR_OMN}, text));
    EXPECT_EQ(Modules(Encode(S::DatabarLimited, FromUtf8(limited)).pattern),
              ZintRows({.symbology = BARCODE_DBAR_LTD}, limited));
  }
}

std::string ZintExpanded(std::string text) {
  // zint wants element numbers in square brackets. Every round bracket is changed, so the values
  // must not contain any, and kSigns has none.
  for (char& c : text) c = c == '(' ? '[' : c == ')' ? ']' : c;
  return ZintRows({.symbology = BARCODE_DBAR_EXP, .inputMode = GS1_MODE}, text);
}

// There are many ways to write a text. Ours may be shorter, and the same text is read from it.
TEST(Postal, DataBarExpandedIsAsShortAsZints) {
  constexpr TextView kSigns = u"ABCXYZ0123456789abcxyz*,-./!%&+:;<=>?_";
  constexpr TextView kAlphabets[] = {kDigits, kCapitals, u"ABC0123456789", kSigns};
  std::vector<std::string> texts = {"(10)W6gA+e<faS(37)65(420)0OGBBPLPXI(410)4773398320406"};
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    const TextView alphabet = kAlphabets[i % 4];
    // The lengths stay within the symbol: 70 digits and the 2 of element 91 make 72 of at most 74,
    // and 36 letters with them 38 of at most 41.
    const size_t longest = alphabet == kDigits ? 70 : alphabet == kSigns ? 25 : 36;
    texts.push_back("(91)" + ToUtf8(RandomText(random, 1 + random() % longest, alphabet)));
    const auto piece = [&] { return ToUtf8(RandomText(random, 1 + random() % 6, alphabet)); };
    // Elements 10 and 21 have no fixed length and need a separator behind them; 15 is followed by
    // six digits and needs none.
    texts.push_back("(10)" + piece() + "(21)" + piece() + "(15)991231(91)" + piece());
  }
  for (const std::string& text : texts) {
    const std::string pattern = Encode(S::DatabarExpanded, FromUtf8(text)).pattern;
    // Both strings have one character per module, so their sizes compare the widths. Whether the
    // content is right is left to the reader below.
    EXPECT_LE(Modules(pattern).size(), ZintExpanded(text).size()) << text;
    const auto readings = peers::ReadZxing(DrawPattern(pattern), "DataBarExpanded");
    ASSERT_EQ(readings.size(), 1u) << text;
    EXPECT_EQ(readings[0].text, text);
  }
}

TEST(Postal, DataBarExpandedHasTheModulesThatZintDraws) {
  // Weights are tried at their limits. 3202 ends at 9999, and 3203 follows from 10000 in the same
  // 15 bits, so 22767 is stored as 32767, the highest value there.
  for (const char* text :
       {"(01)09521234543213", "(01)99521234543216", "(01)99521234543216(3103)001750",
        "(01)99521234543216(3202)009999", "(01)99521234543216(3203)022767",
        "(01)99521234543216(3922)1234", "(01)99521234543216(3932)0401234",
        "(01)99521234543216(3102)012345(11)991231", "(01)99521234543216(3205)000001(17)240229"}) {
    EXPECT_EQ(Modules(Encode(S::DatabarExpanded, FromUtf8(text)).pattern), ZintExpanded(text));
  }
}

TEST(Postal, DataBarExpandedKeepsAllElements) {
  // These do not fit the compact forms as a whole: element 01 does not stand first, further
  // elements follow, or a weight such as 040000 is above the 32767 of 15 bits. Nothing may be lost
  // when another form is taken.
  for (const char* text : {"(01)09521234543213(10)ABC123(21)x-9", "(10)A1(01)09521234543213(21)77",
                           "(01)99521234543216(3922)1234(10)AB", "(01)99521234543216(3103)040000",
                           "(01)99521234543216(3103)001750(10)L1", "(10)ABCDEF(21)123456(91)e/f",
                           "(15)991231(37)5(20)01", "(01)99521234543216(3932)0401234(21)abc"}) {
    const auto readings = peers::ReadZxing(
        DrawPattern(Encode(S::DatabarExpanded, FromUtf8(text)).pattern), "DataBarExpanded");
    ASSERT_EQ(readings.size(), 1u) << text;
    EXPECT_EQ(readings[0].text, text);
  }
}

TEST(Postal, Code16KHasTheModulesThatZintDraws) {
  std::mt19937 random(1);
  const peers::ZintSettings zint{.symbology = BARCODE_CODE16K};
  for (int length = 1; length <= 70; ++length) {
    // zint loses a row of some lengths.
    if (length % 5 == 3) continue;
    const Text letters = RandomText(random, length, kCapitals);
    // Two digits share a codeword, so twice as many digits as letters give a symbol of similar
    // size.
    const Text digits = RandomText(random, 2 * length, kDigits);
    EXPECT_EQ(Modules(Encode(S::Code16K, letters).pattern), ZintRows(zint, ToUtf8(letters)));
    EXPECT_EQ(Modules(Encode(S::Code16K, digits).pattern), ZintRows(zint, ToUtf8(digits)));
  }
}

TEST(Postal, BarsHaveTheHeightsThatZintDraws) {
  const struct {
    S symbology;
    TextView alphabet;
    size_t shortest, longest;
    // The code that zint is asked for. Singapore's bars are those of RM4SCC, so they share its
    // number.
    int zint;
  } cases[] = {
      {S::Postnet, kDigits, 5, 11, BARCODE_POSTNET},
      {S::Planet, kDigits, 11, 13, BARCODE_PLANET},
      {S::RM4SCC, u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ", 1, 12, BARCODE_RM4SCC},
      {S::SingaporePost, kDigits, 6, 6, BARCODE_RM4SCC},
      {S::AustraliaPost, kDigits, 8, 8, BARCODE_AUSPOST},
  };
  std::mt19937 random(1);
  for (const auto& c : cases) {
    for (int i = 0; i < 100; ++i) {
      // Both ends are included: 5 and 11 give 5 + 0 to 6. With equal ends the remainder is 0 and
      // one length is left.
      const size_t length = c.shortest + random() % (c.longest - c.shortest + 1);
      const Text text = RandomText(random, length, c.alphabet);
      EXPECT_EQ(Encode(c.symbology, text).pattern, ZintBars({.symbology = c.zint}, ToUtf8(text)))
          << ToUtf8(text);
    }
  }
}

// Which decides zint's format code.
TEST(Postal, CustomersHaveTheBarsThatZintDraws) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = S::AustraliaPost;
  std::mt19937 random(1);
  for (int i = 0; i < 100; ++i) {
    const bool isLong = i % 2 == 1;
    settings.data =
        RandomText(random, 8, kDigits) + RandomText(random, isLong ? 10 : 5, u"ABCDEFGXYZabcxyz #");
    // Five characters behind the 8 digits go with format code 59 and ten with 62. This renderer is
    // told the code, while zint finds it from the length.
    CustomerPostRenderer renderer(settings, isLong ? 62 : 59);
    renderer.PrepareEncoding();
    EXPECT_EQ(renderer.GetPattern(),
              ZintBars({.symbology = BARCODE_AUSPOST}, ToUtf8(settings.data)))
        << ToUtf8(settings.data);
  }
  // The last pass, i = 99, left 8 digits and 10 characters, as many as format 62 is filled with
  // here, so one more must be refused.
  settings.data += u"1";
  EXPECT_THROW(CustomerPostRenderer(settings, 62).PrepareEncoding(), BarcodeException);
}

TEST(Postal, IntelligentMailHasTheBarsThatZintDraws) {
  std::mt19937 random(1);
  for (int i = 0; i < 200; ++i) {
    constexpr size_t kRouting[] = {0, 5, 9, 11};
    Text tracking = RandomText(random, 20, kDigits);
    // The second digit of a tracking code must lie between 0 and 4; a 5 is among the refused data
    // below.
    tracking[1] = u'0' + random() % 5;
    const Text routing = RandomText(random, kRouting[i % 4], kDigits);
    // zint wants a hyphen before the routing code. The renderer gets the digits in one run, of
    // which the first 20 are the tracking code.
    const std::string text = ToUtf8(tracking) + (routing.empty() ? "" : "-" + ToUtf8(routing));
    EXPECT_EQ(Encode(S::OneCode, tracking + routing).pattern,
              ZintBars({.symbology = BARCODE_USPS_IMAIL}, text))
        << text;
  }
}

TEST(Postal, ParcelCodesHaveTheModulesThatZintDraws) {
  std::mt19937 random(1);
  for (int i = 0; i < 100; ++i) {
    // Both numbers come without their check digit, which either side has to add.
    const Text ident = RandomText(random, 11, kDigits), leit = RandomText(random, 13, kDigits);
    EXPECT_EQ(Modules(Encode(S::DeutschePostIdentcode, ident).pattern),
              ZintRows({.symbology = BARCODE_DPIDENT}, ToUtf8(ident)));
    EXPECT_EQ(Modules(Encode(S::DeutschePostLeitcode, leit).pattern),
              ZintRows({.symbology = BARCODE_DPLEIT}, ToUtf8(leit)));
  }
}

TEST(Postal, TextsAreGroupedForPeople) {
  // Missing check digits are added: 56310243031, weighed by 4 and 9 in turn, makes 187 and gets a
  // 3. A GTIN with a wrong one, 0 for 3, is shown corrected. Postnet and Planet accept a check
  // digit but do not show it.
  const struct {
    S symbology;
    TextView data, shown;
  } cases[] = {
      {S::DeutschePostIdentcode, u"563 102 430 31", u"56.310 243.031 3"},
      {S::DeutschePostLeitcode, u"210 401 234 567 8", u"21040.123.456.78 3"},
      {S::OneCode, u"01-234-567094-987654321-01234-5678-91",
       u"01 234 567094 987654321 01234 5678 91"},
      {S::OneCode, u"01234567094987654321", u"01 234 567094 987654321"},
      {S::SingaporePost, u"S123456", u"1234562"},
      {S::SingaporePost, u"s(123456)", u"1234562"},
      {S::SingaporePost, u"1234562", u"1234562"},
      {S::SingaporePost, u"18956", u"018956G"},  // a spreadsheet lost the 0
      {S::Postnet, u"12345-6789-01 4", u"12345678901"},
      {S::Planet, u"12345678901239", u"1234567890123"},
      {S::DatabarOmniDirectional, u"(01)00012345678905", u"(01)00012345678905"},
      {S::DatabarLimited, u"0000000012345", u"(01)00000000123457"},
      {S::DatabarExpanded, u"(01)09521234543210(10)AB", u"(01)09521234543213(10)AB"},
      {S::DatabarExpanded, u"(01)0952123454321310AB\u001D21x", u"(01)09521234543213(10)AB(21)x"},
  };
  for (const auto& c : cases) EXPECT_EQ(Encode(c.symbology, c.data).displayText, c.shown);
}

TEST(Postal, RefusesWhatWouldReachSomebodyElse) {
  // Several rows differ from valid data by one digit. For Postnet 12345678901 adds up to 46 and
  // needs a 4, not the 2 given here. A weight such as 3103 needs a number 01 that begins with 9.
  // Identcode and Code 16K cannot do without their check characters, so Never is refused.
  const struct {
    S symbology;
    TextView data;
    CheckSumMode checksum = CheckSumMode::BySymbology;
  } cases[] = {
      {S::OneCode, u" "},
      {S::SingaporePost, u" "},
      {S::OneCode, u"0123456709498765432"},
      {S::OneCode, u"05234567094987654321"},
      {S::OneCode, u"012345670949876543211234567890"},
      {S::AustraliaPost, u"1234567"},
      {S::AustraliaPost, u"1234567A9"},
      {S::SingaporePost, u"abc"},
      {S::Postnet, u"abc"},
      {S::RM4SCC, u"-.-"},
      {S::DatabarOmniDirectional, u"(x)"},
      {S::DatabarTruncated, u"-"},
      {S::DatabarLimited, u" "},
      {S::DatabarLimited, u"2000000000000"},
      {S::DatabarExpanded, u"(01)90614141000015(3932)97"},  // no price
      {S::DatabarExpanded, u"(01)9061414100001512"},
      {S::Postnet, u"123456789012"},
      {S::Planet, u"12345678901238"},
      {S::SingaporePost, u"1234567"},
      {S::AustraliaPost, u"12345678AB"},
      {S::DatabarExpanded, u"09521234543213"},
      {S::DatabarExpanded, u"(01)09521234543213(3103)001750"},
      {S::DatabarExpanded, u"(11)9912(10)A"},
      {S::DatabarExpanded, u"(10)\u00E9"},
      {S::DeutschePostIdentcode, u"56310243031", CheckSumMode::Never},
      {S::Code16K, u"ABC", CheckSumMode::Never},
      {S::Code16K, u"caf\u00E9"},
  };
  for (const auto& c : cases) {
    EXPECT_THROW(Encode(c.symbology, c.data, c.checksum), BarcodeException) << ToUtf8(c.data);
  }
  // 77 characters are the most, and digits go in pairs, so 154 of them still fit.
  EXPECT_THROW(Encode(S::Code16K, Text(78, u'A')), BarcodeException);
  EXPECT_NO_THROW(Encode(S::Code16K, Text(154, u'1')));
}

}  // namespace
}  // namespace korvo::generator
