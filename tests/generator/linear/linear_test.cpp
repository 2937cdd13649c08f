/*
 * Checks linear symbols as strings of bars and spaces, before a picture is laid out. Encode runs
 * the factory's renderer and returns the pattern with the text to show; Modules spells the pattern
 * out so that it can be compared with the one from Zint, while ZXing reads drawn patterns back as
 * a scanner would. Data that would lose a character or name another number has to end in a
 * BarcodeException. Random texts come from generators with fixed seeds, so a failure can be
 * repeated.
 */
#include <gmock/gmock.h>
#include <zint.h>

#include <random>

#include "common/errors.h"
#include "generator/ean_pattern.h"
#include "generator/renderer_factory.h"
#include "symbology/text_filter.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

// The linear symbologies as bars and spaces, judged by what nobody here wrote.
namespace korvo::generator {
namespace {

using S = SymbologyType;
using enum CheckSumMode;

struct Encoded {
  std::string pattern;
  Text displayText;
};

// The pattern and the text exist only after PrepareEncoding. Refusals leave this function as
// exceptions, which several tests below rely on.
Encoded Encode(S symbology, TextView data, CheckSumMode checksum = BySymbology) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = symbology;
  settings.data = data;
  settings.useChecksum = checksum;
  const auto renderer = SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  return {renderer->GetPattern(), renderer->GetDisplayText()};
}

// '1' is a dark module, '0' a light one; without light modules at the end.
std::string Modules(std::string_view pattern, int wide) {
  std::string modules;
  for (const char element : pattern) {
    const bool isBar = element == '1' || element == '2';
    // "1" and "2" are bars, "0" and "*" spaces, and "2" and "*" are the wide ones. With wide = 3
    // the pattern "12*1" becomes "111100" and then "01", that is "11110001".
    modules.append(element == '2' || element == '*' ? wide : 1, isBar ? '1' : '0');
  }
  // Both sides of a comparison lose their light end, since encoders differ in whether they write
  // the last space. Without any bar find_last_of gives npos, npos + 1 is 0, and the result is
  // empty.
  return modules.substr(0, modules.find_last_of('1') + 1);
}

std::string ZintBars(const peers::ZintSettings& settings, std::string_view text) {
  std::string modules;
  const auto rows = peers::ZintModules(settings, text);
  // A linear symbol has the same modules in each row, so the first is enough; at() throws if Zint
  // drew none.
  for (const bool dark : rows.at(0)) modules += dark ? '1' : '0';
  return modules.substr(0, modules.find_last_of('1') + 1);
}

// Built in a loop because the text begins with U+0000, at which a conversion from a plain literal
// would stop.
const Text kAscii = [] {
  Text text;
  for (char16_t c = 0; c < 128; ++c) text += c;
  return text;
}();
constexpr TextView kDigits = u"0123456789";
// The asterisk is left out: Code 39 uses it to start and stop, so it is no data.
constexpr TextView kCode39 = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";

TEST(Linear, HasTheModulesThatZintDraws) {
  const struct {
    S symbology;
    CheckSumMode checksum;
    int wide;
    TextView alphabet;
    // Numbers with a fixed length use the same value twice and leave out the check digit: 12
    // digits for EAN-13, 7 for EAN-8. Pharmacode uses 1 to 5 digits from 3 to 9, so the value
    // stays between 3 and 99999 and within its range.
    size_t shortest, longest;
    // The options have to ask Zint for the same check characters as the checksum mode on our side.
    // For Code 11, option2 = 1 means one check digit and 2 means none, hence a BySymbology and a
    // Never row.
    peers::ZintSettings zint;
  } cases[] = {
      {S::Code11,
       BySymbology,
       2,
       u"0123456789-",
       1,
       9,
       {.symbology = BARCODE_CODE11, .option2 = 1}},
      {S::Code11, Never, 2, u"0123456789-", 1, 30, {.symbology = BARCODE_CODE11, .option2 = 2}},
      {S::Code39Standard, BySymbology, 2, kCode39, 1, 20, {.symbology = BARCODE_CODE39}},
      {S::Code39Standard, Always, 2, kCode39, 1, 20, {.symbology = BARCODE_CODE39, .option2 = 1}},
      {S::Code39Extended, Always, 2, kAscii, 1, 20, {.symbology = BARCODE_EXCODE39, .option2 = 1}},
      {S::Code93Standard, BySymbology, 1, kCode39, 1, 40, {.symbology = BARCODE_CODE93}},
      {S::Code93Extended, BySymbology, 1, kAscii, 1, 40, {.symbology = BARCODE_CODE93}},
      {S::EAN8, BySymbology, 1, kDigits, 7, 7, {.symbology = BARCODE_EANX}},
      {S::EAN13, BySymbology, 1, kDigits, 12, 12, {.symbology = BARCODE_EANX}},
      {S::UPCA, BySymbology, 1, kDigits, 11, 11, {.symbology = BARCODE_UPCA}},
      {S::Standard2of5, BySymbology, 3, kDigits, 1, 20, {.symbology = BARCODE_C25IND}},
      {S::Standard2of5, Always, 3, kDigits, 1, 20, {.symbology = BARCODE_C25IND, .option2 = 1}},
      {S::IATA2of5, BySymbology, 3, kDigits, 1, 20, {.symbology = BARCODE_C25IATA, .option2 = 1}},
      {S::Matrix2of5, BySymbology, 3, kDigits, 1, 20, {.symbology = BARCODE_C25STANDARD}},
      {S::Interleaved2of5, BySymbology, 3, kDigits, 1, 20, {.symbology = BARCODE_C25INTER}},
      {S::Interleaved2of5,
       Always,
       3,
       kDigits,
       1,
       20,
       {.symbology = BARCODE_C25INTER, .option2 = 1}},
      {S::ITF14, BySymbology, 3, kDigits, 13, 13, {.symbology = BARCODE_ITF14}},
      {S::MSI, BySymbology, 1, kDigits, 1, 18, {.symbology = BARCODE_MSI_PLESSEY}},
      {S::MSI, Always, 1, kDigits, 1, 18, {.symbology = BARCODE_MSI_PLESSEY, .option2 = 1}},
      {S::Pharmacode, BySymbology, 3, u"3456789", 1, 5, {.symbology = BARCODE_PHARMA}},
  };
  std::mt19937 random(1);
  for (const auto& c : cases) {
    for (int i = 0; i < 50; ++i) {
      const Text text = RandomText(random, c.shortest, c.longest, c.alphabet);
      // Zint draws wide elements two or three modules wide depending on the symbology, which is
      // why each row brings its own number for them.
      ASSERT_EQ(Modules(Encode(c.symbology, text, c.checksum).pattern, c.wide),
                ZintBars(c.zint, ToUtf8(text)))
          << static_cast<int64_t>(c.symbology) << " " << ToUtf8(text);
    }
  }
}

TEST(Linear, ReadsAsTheNumberThatWasTyped) {
  // Data as people paste it, with labels, hyphens, line ends or invisible marks. A missing check
  // digit is added and a wrong last one of an EAN-13 replaced: 5901234123450 is drawn with 7. For
  // PZN 123456 the sum 1*2 + 2*3 + 3*4 + 4*5 + 5*6 + 6*7 is 112, and 112 % 11 gives the 2 behind
  // it.
  const struct {
    S symbology;
    // The text below the bars may differ from the reading: brackets, points and the letters PZN
    // are shown but not encoded, while the start and stop letters of Codabar are encoded but not
    // shown.
    TextView data, displayText;
    // "\x1D" separates GS1 elements of variable length. It stands in a literal of its own because
    // a hexadecimal escape takes in all hexadecimal digits that follow, so "\x1D211" would be one
    // character.
    std::string_view reading;
  } cases[] = {
      {S::Codabar, u"12 -34", u"12-34", "A12-34A"},
      {S::Codabar, u"A1234A", u"1234", "A1234A"},
      {S::Codabar, u"b12 d\r\n", u"12", "B12D"},
      {S::Code39Standard, u"*Korvo 39*", u"*Korvo 39*", "KORVO 39"},
      {S::Code39Standard, u"\uFEFFPART\u00A04711\r\n", u"PART 4711", "PART 4711"},
      {S::Code39Standard, u"*PART\u20114711*\t", u"*PART-4711*", "PART-4711"},
      {S::Code93Standard, u"PART-4711\n", u"PART-4711", "PART-4711"},
      {S::Code93Standard, u"*ABC*", u"*ABC*", "ABC"},
      {S::Code128, u"\uFEFFPARCEL 42 ", u"PARCEL 42 ", "PARCEL 42 "},
      {S::VIN, u"1m8gdm9ax-Kp042788", u"I1M8GDM9AXKP042788", "I1M8GDM9AXKP042788"},
      {S::VIN, u"1M8GDM9AXKP042788", u"I1M8GDM9AXKP042788", "I1M8GDM9AXKP042788"},
      {S::VIN, u"WVWZZZ1JZ3W386752", u"IWVWZZZ1JZ3W386752", "IWVWZZZ1JZ3W386752"},
      {S::PZN, u"27580899", u"PZN-27580899", "-27580899"},
      {S::PZN, u"PZN-1234562", u"PZN-1234562", "-1234562"},
      {S::PZN, u"123456", u"PZN-1234562", "-1234562"},
      {S::PZN, u"pzn-01234562", u"PZN-01234562", "-01234562"},
      {S::PZN, u"PZN: 4908802", u"PZN-4908802", "-4908802"},
      {S::EAN13, u"590123412345", u"5901234123457", "5901234123457"},
      {S::EAN13, u"5901234123450", u"5901234123457", "5901234123457"},
      {S::EAN13, u"04012345123456", u"4012345123456", "4012345123456"},
      {S::EAN13, u"(01)04012345123456", u"4012345123456", "4012345123456"},
      {S::EAN13, u"4012345123456,00", u"4012345123456", "4012345123456"},  // from a spreadsheet
      {S::EAN13, u"EAN/GTIN: 4012345123456", u"4012345123456", "4012345123456"},
      {S::EAN13, u"ISBN 978-3-16-148410-0", u"9783161484100", "9783161484100"},
      {S::EAN13, u"ISBN-13 \u200F : \u200E 978-3161484100", u"9783161484100", "9783161484100"},
      {S::EAN13, u"isbn-10: 0-8044-2957-X", u"9780804429573", "9780804429573"},
      {S::EAN13, u"ISSN 0317-8471", u"9770317847001", "9770317847001"},
      {S::EAN8, u"EAN-8: 1234 5670", u"12345670", "12345670"},
      {S::EAN8, u"00000012345670", u"12345670", "12345670"},
      {S::UPCA, u"0036000291452", u"036000291452", "036000291452"},
      {S::UPCE, u"01234565", u"01234565", "01234565"},
      {S::UPCE, u"0123456", u"01234565", "01234565"},
      {S::UPCE, u"0493956", u"04939566", "04939566"},  // 049395 with its check digit, too
      {S::UPCE, u"123456", u"01234565", "01234565"},
      {S::UPCE, u"4252614", u"04252614", "04252614"},
      {S::ISBN, u"3-16-148410-0", u"9783161484100", "9783161484100"},
      {S::ISBN, u"978-3-16-148410-0", u"9783161484100", "9783161484100"},
      {S::ISBN, u"979-10-90636-07-1", u"9791090636071", "9791090636071"},
      {S::ISSN, u"0317-847X", u"9770317847001", "9770317847001"},
      {S::ISMN, u"M-2306-7118-7", u"9790230671187", "9790230671187"},
      {S::ISMN, u"9790230671187", u"9790230671187", "9790230671187"},
      {S::ITF6, u"123456", u"123456", "123456"},
      {S::SwissPostParcel, u"RR473124829CH", u"RR 473 124 829 CH", "RR473124829CH"},
      {S::OPC, u"123456789", u"1234567897", "1234567897"},
      {S::GS1Code128, u"(01)04012345123456(10)foo(21)1", u"(01)04012345123456(10)foo(21)1",
       "010401234512345610foo\x1D"
       "211"},
      {S::EAN128, u"(10)ABC(21)123", u"(10)ABC(21)123",
       "10ABC\x1D"
       "21123"},
      {S::EAN128, u"(00) 3 4043416 109401590 2", u"(00)340434161094015902", "00340434161094015902"},
      {S::EAN128, u"(10)AB12\r\n", u"(10)AB12", "10AB12"},
      {S::EAN128, u"(01)0401234(10)AB", u"(01)0401234(10)AB",
       "010401234\x1D"
       "10AB"},
      {S::ITF14, u"(01)04012345123456", u"04012345123456", "04012345123456"},
      {S::EAN14, u"(01)04012345123456", u"(01)04012345123456", "0104012345123456"},
      {S::SCC14, u"0401234512345", u"(01)04012345123456", "0104012345123456"},
      {S::SSCC18, u"340123450000000000", u"(00)340123450000000000", "00340123450000000000"},
      {S::SSCC18, u"(00)340123450000000000", u"(00)340123450000000000", "00340123450000000000"},
      {S::SwissPostParcel, u"RM47312482 CH", u"RM 473 124 829 CH", "RM473124829CH"},
      {S::SwissPostParcel, u"99.12.345678.90123456", u"99.12.345678.90123456",
       "991234567890123456"},
      {S::SwissPostParcel, u"12345", u"99.12.345000.00000000", "991234500000000000"},
      {S::AustralianPosteParcel, u"A1b12345AB11234567123456-7890", u"AB11234567123456",
       "A1b12345AB11234567123456-7890"},
  };
  for (const auto& c : cases) {
    const Encoded symbol = Encode(c.symbology, c.data);
    EXPECT_EQ(symbol.displayText, c.displayText) << ToUtf8(c.data);
    // No format is named, so the bars also have to be recognised as their symbology.
    const auto readings = peers::ReadZxing(DrawPattern(symbol.pattern));
    ASSERT_EQ(readings.size(), 1u) << ToUtf8(c.data);
    EXPECT_EQ(readings[0].text, c.reading);
  }
}

// Any printable data, digits in runs of every length among it, keeps its elements apart.
TEST(Linear, Gs1ElementsKeepTheirData) {
  std::mt19937 random(2);
  for (int i = 0; i < 200; ++i) {
    // The alphabet is rich in digits so that switches into and out of code set C fall at many
    // places, also right beside the ends of elements.
    const Text batch = RandomText(random, 1, 20, u"0123456789012345678901234567fiAz!%_");
    const Text serial = RandomText(random, 1, 20, u"0123456789012345678901234567fiAz!%_");
    const Text text = u"(10)" + batch + u"(3102)000150(21)" + serial;
    const std::string expected = ToUtf8(u"10" + batch + u"\u001D3102000150" + u"21" + serial);
    for (const S symbology : {S::GS1Code128, S::EAN128}) {
      const auto readings =
          peers::ReadZxing(DrawPattern(Encode(symbology, text).pattern), "Code128");
      ASSERT_EQ(readings.size(), 1u) << ToUtf8(text);
      EXPECT_EQ(readings[0].text, expected);
      // This identifier tells GS1-128 from plain Code 128 and shows that the symbol begins with
      // FNC1.
      EXPECT_EQ(readings[0].identifier, "]C1");
    }
  }
}

// Only a BarcodeException counts as a refusal; another exception goes on and fails the test.
// "none" means that the data was encoded.
std::string MessageFor(S symbology, TextView data) {
  try {
    Encode(symbology, data);
    return "none";
  } catch (const BarcodeException& error) {
    return error.what();
  }
}

// Each message names what would be lost and what the symbology takes.
TEST(Linear, RefusesToLoseALetterOrDigit) {
  const struct {
    S symbology;
    TextView data;
    std::string_view message;
  } cases[] = {
      {S::Code93Standard, u"Hello World",
       "The data cannot be encoded as Code93: it holds \"e\". Code93 takes digits, capitals, "
       "spaces "
       "and -.$/+%."},
      {S::Code39Standard, u"Gr\u00F6\u00DFe 5", "holds \"\u00F6\". Code39 takes digits, letters"},
      {S::Code39Standard, u"A_B", "holds \"_\""},
      {S::Code39Standard, u"A\tB", "holds U+0009"},
      {S::Code93Extended, u"caf\u00E9", "holds \"\u00E9\""},
      {S::Code39Extended, u"caf\u00E9", "holds \"\u00E9\""},
      {S::Codabar, u"A12-34", "holds \"A\". Codabar takes digits and -$:/.+"},
      {S::Code11, u"12,5", "holds \",\""},
      {S::Code128, u"5 \u20AC", "holds \"\u20AC\". Code128 takes characters up to U+00FF"},
      {S::Code128, u"\U0001F600", "holds \"\U0001F600\""},
      {S::EAN128, u"(10)caf\u00E9", "holds \"\u00E9\""},
      {S::EAN128, u"(10)AB$12", "holds \"$\""},
      {S::RM4SCC, u"BX1 1L\u00D6", "holds \"\u00D6\""},
      {S::EAN13, u"40063813339E1",
       "holds \"E\". EAN13 takes 12 digits; the check digit is computed"},
      {S::EAN13, u"\uFF11\uFF12", "holds \"\uFF11\""},  // fullwidth digits
      {S::EAN13, u"15901234123457", "has 14 digits"},
      {S::EAN13, u"EAN 12345670", "holds \"E\""},            // no EAN-13
      {S::ITF14, u"GTIN-13: 4012345123456", "holds \"G\""},  // lacks its first 0, not a check digit
      {S::EAN13, u"9771234567003+12", "holds \"+\""},
      {S::EAN13, u"97712345670+12", "The digits of a supplement belong in SupData"},
      {S::EAN8, u"123456789", "has 9 digits"},
      {S::UPCA, u"5901234123457", "has 13 digits. UPCA takes 11 digits"},
      {S::UPCE, u"1123456", "does not begin with 0"},  // 6 checks the others, too
      {S::UPCE, u"4252613", "nor is it six digits and their check digit"},
      {S::UPCE, u"012345000065", "has 12 digits. UPCE takes digits: 6, or 7 that begin with 0"},
      {S::UPCE, u"11234500006", "has 11 digits"},
      {S::ITF6, u"1234567", "has 7 digits"},
      {S::ITF14, u"154001412887631", "has 15 digits"},
      {S::SSCC18, u"3401234500000000001", "has 19 digits"},
      {S::DeutschePostIdentcode, u"5631024303134", "has 13 digits"},
      {S::OPC, u"12345678901", "has 11 digits"},
      {S::VIN, u"WVWZZZ1JZ3W386O52", "holds \"O\""},
      {S::VIN, u"WVWZZZ1JZ3W38652", "has 16 characters"},
      // 27580899 as a scan tells it without its check digit. 2758089 is an old number, too.
      {S::PZN, u"-2758089", "may be an old number with its check digit or a new one without"},
      {S::SwissPostParcel, u"QX123456785CH", "holds \"Q\""},
  };
  for (const auto& c : cases) {
    // The rows hold only the telling part of a message, so its other words can change without
    // touching the table.
    EXPECT_THAT(MessageFor(c.symbology, c.data), testing::HasSubstr(std::string(c.message)));
  }
}

// Letters, as capitals, and digits.
std::string WhatCounts(TextView text) {
  std::string kept;
  for (const char16_t c : text) {
    // Drops what the filter itself calls a sign, so typed and read texts are compared by the same
    // rule as the encoders use.
    if (!symbology::IsSign(c)) kept += ToUtf8(Text(1, c));
  }
  // Changes only a to z. The bytes of other characters in UTF-8 lie outside that range and stay as
  // they are.
  std::ranges::transform(kept, kept.begin(),
                         [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });
  return kept;
}

// Whatever is drawn of random data holds all of it, but for a check digit that is computed anew.
TEST(Linear, HoldsEveryLetterAndDigitOfItsData) {
  // Zeros are frequent so that numbers with leading zeros turn up, and the last two characters are
  // letters outside ASCII, which a symbology has to encode or refuse but may not drop.
  constexpr TextView kTyped = u"00000111222333444555666777888999 -./()AZbx\u00E9\u0416";
  std::mt19937 random(4);
  int read = 0;
  for (const S symbology : {S::Codabar,
                            S::Code39Standard,
                            S::Code93Standard,
                            S::Code128,
                            S::EAN8,
                            S::EAN13,
                            S::EAN14,
                            S::SSCC18,
                            S::UPCA,
                            S::UPCE,
                            S::ISBN,
                            S::ISSN,
                            S::ISMN,
                            S::Interleaved2of5,
                            S::ITF14,
                            S::ITF6,
                            S::VIN,
                            S::DeutschePostIdentcode,
                            S::DeutschePostLeitcode,
                            S::OPC,
                            S::PZN,
                            S::SwissPostParcel,
                            S::DatabarOmniDirectional}) {
    for (int i = 0; i < 150; ++i) {
      // Every other text is digits alone, as symbologies for numbers would refuse nearly all the
      // mixed ones.
      const TextView alphabet = i % 2 == 0 ? kDigits : kTyped;
      const Text data = RandomText(random, 1, 20, alphabet);
      std::string pattern;
      try {
        pattern = Encode(symbology, data).pattern;
      } catch (const BarcodeException&) {
        // A refusal loses nothing silently, so it is no failure here.
        continue;
      }
      const auto readings = peers::ReadZxing(DrawPattern(pattern));
      if (readings.empty()) continue;  // the judge passes over the shortest ones
      ++read;
      const std::string held = WhatCounts(FromUtf8(readings[0].text));
      std::string typed = WhatCounts(data);
      // Leading zeros may be dropped or added by a symbology and do not count. If the text is
      // nothing but zeros, the search gives npos, min turns that into the length, and an empty
      // text is left, which is found in any reading.
      typed.erase(0, std::min(typed.find_first_not_of('0'), typed.size()));
      const bool holdsAll = held.find(typed) != std::string::npos;
      // The last digit may differ because it can be a check digit that was computed anew:
      // 5901234123450 is read as 5901234123457, which still holds 590123412345. Any other missing
      // character fails both searches.
      EXPECT_TRUE(holdsAll || held.find(typed.substr(0, typed.size() - 1)) != std::string::npos)
          << static_cast<int64_t>(symbology) << " " << ToUtf8(data) << " " << readings[0].text;
    }
  }
  // Refused and unread texts are skipped, so without this bound the test could pass having
  // compared nothing. 23 symbologies with 150 texts each make 3450 tries.
  EXPECT_GT(read, 700);
}

TEST(Linear, Code128DrawsGs1DataAgain) {
  // What a scanner reports for a GS1-128 symbol can be given back as data: the identifier "]C1"
  // has to become the leading FNC1 and U+001D the separator, which yields the same bars as the
  // bracketed form.
  EXPECT_EQ(Encode(S::Code128, u"]C110AB\u001D2112").pattern,
            Encode(S::EAN128, u"(10)AB(21)12").pattern);
}

TEST(Linear, LeavesAWholeItf14AsItIs) {
  // All 14 digits are there and the last is right: the weighted sum of the others is 97, and 3
  // leads to 100. With Never nothing is added, and the bars are those of plain Interleaved 2 of 5.
  EXPECT_EQ(Encode(S::ITF14, u"15400141288763", Never).displayText, u"15400141288763");
  EXPECT_EQ(Encode(S::ITF14, u"15400141288763", Never).pattern,
            Encode(S::Interleaved2of5, u"15400141288763").pattern);
}

TEST(Linear, RefusesWhatWouldNameAnotherNumber) {
  const struct {
    S symbology;
    TextView data;
    // Rows that name no mode get BySymbology; the others show that some symbologies do not let
    // their check digit be switched off.
    CheckSumMode checksum = BySymbology;
  } cases[] = {
      {S::Code93Standard, u"abc"},            // nothing is left
      {S::Interleaved2of5, u"abc"},           //
      {S::EAN13, u"abc"},                     // no number of zeros
      {S::ISBN, u"-"},                        //
      {S::SwissPostParcel, u" "},             //
      {S::Code39Extended, u"caf\u00E9"},      //
      {S::EAN13, u"590123412345", Never},     // no EAN without its check digit
      {S::Code93Standard, u"A", Never},       //
      {S::PZN, u"27580890"},                  // wrong check digit
      {S::PZN, u"1234567"},                   // a new number without its check digit
      {S::PZN, u"000003"},                    // check 10 is never assigned
      {S::UPCE, u"11234562"},                 // number system 1
      {S::UPCE, u"120453"},                   // no UPC-A is written so
      {S::ISBN, u"5901234123457"},            // no book
      {S::GS1Code128, u"(10)A(05)1"},         //
      {S::GS1Code128, u"(01)4012345123456"},  //
      {S::SSCC18, u"10340123450000000000"},   //
      {S::SwissPostParcel, u"12345678901234567"},
      {S::AustralianPosteParcel, u"A1b12345aB11234567123456-7890"},
      {S::Pharmacode, u"2"},
      {S::Pharmacode, u"131071"},
      {S::Pharmacode, u"12a"},
      {S::MicroQR, u"1"},
  };
  for (const auto& c : cases) {
    EXPECT_THROW(Encode(c.symbology, c.data, c.checksum), BarcodeException) << ToUtf8(c.data);
  }
  // These always get their check digit.
  for (const S symbology : {S::ISSN, S::ISMN, S::PZN, S::EAN128}) {
    // For these symbologies Never is ignored and not refused, unlike for EAN-13 and Code 93 above,
    // so both calls have to give the same bars.
    EXPECT_EQ(Encode(symbology, u"123456", Never).pattern, Encode(symbology, u"123456").pattern);
  }
}

TEST(Linear, CodabarStartsAndStopsWithItsLetters) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = S::Codabar;
  // The data holds all characters of Codabar but the letters, which come from the two settings.
  settings.data = u"0123456789-$:/.+";
  settings.showStartCharAndStopChar = true;
  // In these four pairs each letter from A to D starts one symbol and stops another.
  for (const TextView letters : {u"AB", u"BC", u"CD", u"DA"}) {
    settings.codabarStartChar = letters[0];
    settings.codabarStopChar = letters[1];
    const auto renderer = SymbologyFactory::Create(settings);
    renderer->PrepareEncoding();
    const auto readings = peers::ReadZxing(DrawPattern(renderer->GetPattern()));
    ASSERT_EQ(readings.size(), 1u);
    EXPECT_EQ(readings[0].text, ToUtf8(letters[0] + settings.data + letters[1]));
    // With showStartCharAndStopChar on, the letters belong to the text as well, so it equals the
    // reading.
    EXPECT_EQ(ToUtf8(renderer->GetDisplayText()), readings[0].text);
  }
  settings.codabarStopChar = u'E';
  EXPECT_THROW(SymbologyFactory::Create(settings)->PrepareEncoding(), BarcodeException);
}

TEST(Linear, SupplementsReadBesideTheirSymbol) {
  std::mt19937 random(3);
  for (const size_t length : {2, 5}) {
    for (int i = 0; i < 20; ++i) {
      const Text digits = RandomText(random, 12, kDigits);
      const Text supplement = RandomText(random, length, kDigits);
      // The nine light modules are the gap before the supplement, which has to match option2 = 9
      // in the call to Zint below. Modules has cut off any light end, so the gap is exactly nine.
      const std::string modules = Modules(Encode(S::EAN13, digits).pattern, 1) +
                                  std::string(9, '0') + EncodeSupplement(supplement);
      EXPECT_EQ(modules, ZintBars({.symbology = BARCODE_EANX, .option2 = 9},
                                  ToUtf8(digits + u"+" + supplement)));
    }
  }
  // No supplement is no error and gives no bars, while a letter or a length other than 2 or 5,
  // such as 3, is refused.
  EXPECT_EQ(EncodeSupplement(u""), "");
  EXPECT_THROW(EncodeSupplement(u"1a"), InvalidCodeException);
  EXPECT_THROW(EncodeSupplement(u"123"), InvalidCodeException);
}

}  // namespace
}  // namespace korvo::generator
