/*
 * Draws symbols with the zint library, wears or distorts some of them, and compares what the
 * scanner tells with the text that was drawn. A picture goes through one of the two Read helpers
 * or through ScanPicture, and Describe turns the results into a string: type, text, a bar, then
 * the check characters that were split off. An empty string stands for no result, so that an exact
 * comparison also notices one too many. Where edges shall lie on whole pixels, DrawRounded and
 * DrawFat take a symbol of one pixel per module from zint and enlarge it themselves.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "extras/scanner/scan_options.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/random_texts.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// The readers of symbols with narrow and wide elements.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// Zint's own numbers for its symbologies. The enum is unscoped so that its values convert to the
// int that DrawZint's settings and the tables below hold.
enum Zint {
  kCode11 = 1,
  kMatrix2of5 = 2,
  kInterleaved2of5 = 3,
  kIata2of5 = 4,
  kDataLogic2of5 = 6,
  kIndustrial2of5 = 7,
  kCode39 = 8,
  kFullAsciiCode39 = 9,
  kCodabar = 18,
  kMsi = 47,
  kItf14 = 89,
  kHibcCode39 = 99,
};

constexpr std::string_view kDigits = "0123456789";
// These are the 43 characters that Code 39 can carry as data. The asterisk is left out, since it
// begins and ends a symbol.
constexpr std::string_view kCode39Characters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";

std::string AsciiText(std::mt19937& random, int length) {
  std::string text(length, ' ');
  // The remainder is 0 to 126, so this gives the characters 1 to 127 and never a null character.
  for (char& c : text) c = static_cast<char>(1 + random() % 127);
  return text;
}

// The pipeline is built from the types that the context was given, and leaves its results in that
// context.
std::string Read(const peers::GrayPicture& picture, BarCodeReadType types) {
  ScanContext context(GrayImage(picture.pixels, picture.width), types);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  return Describe(context.Results());
}

std::string Read(int symbology, std::string_view text, BarCodeReadType types) {
  return Read(peers::DrawZint({.symbology = symbology}, text, 2), types);
}

// The text function is a plain pointer, which the lambdas below convert to because they capture
// nothing.
struct RandomCase {
  const char* name;
  peers::ZintSettings settings;
  std::string (*text)(std::mt19937& random, int length);
  BarCodeReadType type;
};

class NarrowWide : public testing::TestWithParam<RandomCase> {};

TEST_P(NarrowWide, ReadsWhatZintDraws) {
  const auto& [name, settings, text, type] = GetParam();
  // A fixed seed gives the same texts and sizes in each run, so a failure can be repeated. Another
  // call of random() in the loop changes all the cases after it.
  std::mt19937 random(5);
  for (int i = 0; i < 60; ++i) {
    // Lengths run from 3 to 12, and modules below from 2.0 to 5.9 pixels in steps of a tenth.
    std::string data = text(random, 3 + random() % 10);
    auto picture = peers::DrawZint(settings, data, 2 + random() % 40 / 10.0);
    // Of three rounds, the first leaves the drawing as it is, the second turns it by whole
    // degrees, and the third blurs it and adds noise.
    if (i % 3 == 1) picture = peers::Turn(picture, random() % 360);
    if (i % 3 == 2) picture = peers::AddNoise(peers::Blur(picture, 0.7), 10, random());
    // Zint must be given the start and stop letters of Codabar, but the reader doesn't report
    // them: "A1234B" is read as "1234".
    if (type == Codabar) data = data.substr(1, data.size() - 2);
    EXPECT_EQ(Read(picture, type), std::string(NameOf(type)) + " " + data + "|\n");
  }
}

// Interleaved 2 of 5 codes digits in pairs, hence its lambda makes the length even: 3 becomes 4,
// and 12 becomes 14. The last argument names each test after its case, so the names must differ
// and be valid in a test's name.
INSTANTIATE_TEST_SUITE_P(
    Symbologies, NarrowWide,
    testing::Values(
        RandomCase{"Code39",
                   {.symbology = kCode39},
                   [](auto& r, int length) { return RandomText(r, length, kCode39Characters); },
                   Code39Standard},
        RandomCase{"Code39FullAscii", {.symbology = kFullAsciiCode39}, AsciiText, Code39Extended},
        RandomCase{"Codabar",
                   {.symbology = kCodabar},
                   [](auto& r, int length) {
                     // The letters at both ends come on top of the length, so the drawn text has
                     // two characters more.
                     return RandomText(r, 1, "ABCD") + RandomText(r, length, "0123456789-$:/.+") +
                            RandomText(r, 1, "ABCD");
                   },
                   Codabar},
        RandomCase{"Standard2of5",
                   {.symbology = kIndustrial2of5},
                   [](auto& r, int length) { return RandomText(r, length, kDigits); },
                   Standard2of5},
        RandomCase{"Matrix2of5",
                   {.symbology = kMatrix2of5},
                   [](auto& r, int length) { return RandomText(r, length, kDigits); },
                   Matrix2of5},
        RandomCase{"Interleaved2of5",
                   {.symbology = kInterleaved2of5},
                   [](auto& r, int length) { return RandomText(r, length / 2 * 2 + 2, kDigits); },
                   Interleaved2of5},
        RandomCase{"Msi",
                   {.symbology = kMsi},
                   [](auto& r, int length) { return RandomText(r, length, kDigits); },
                   MSI}),
    [](const auto& info) { return info.param.name; });

// Their bars run into each other; only the whole looks like a symbol. Code 11's characters are not
// equally wide, which leaves too much open.
TEST(NarrowWideDrawings, AreReadWhereNoBarCanBeMeasured) {
  const std::pair<int, BarCodeReadType> symbologies[] = {{kCode39, Code39Standard},
                                                         {kInterleaved2of5, Interleaved2of5},
                                                         {kIndustrial2of5, Standard2of5},
                                                         {kMatrix2of5, Matrix2of5},
                                                         {kMsi, MSI},
                                                         {kCodabar, Codabar}};
  for (const auto& [zint, type] : symbologies) {
    const std::string expected = std::string(NameOf(type)) + " 31415926|\n";
    // Codabar can't be drawn without a start and a stop letter. They are not reported, so one
    // expected text serves for each type.
    const char* drawn = type == Codabar ? "A31415926B" : "31415926";
    // A narrow bar is hardly more than a pixel wide here. The second picture has bars of 3 pixels,
    // but its blur is strong against them. All types are asked for, so no other reader may claim
    // what is left.
    const auto tiny = peers::DrawZint({.symbology = zint, .height = 40}, drawn, 1.2);
    EXPECT_EQ(Read(tiny, AllSupportedTypes), expected);
    const auto sharp = peers::DrawZint({.symbology = zint, .height = 40}, drawn, 3);
    EXPECT_EQ(Read(peers::Blur(sharp, 2), AllSupportedTypes), expected);
  }
}

// Both expected texts leave out the type's name and the line's end, which the test adds. An empty
// one means that no result remains.
struct CheckCase {
  int zint;
  const char* drawn;
  BarCodeReadType type;
  const char* read;
  const char* verified;  // what is left where optional check characters are verified, too
};

TEST(NarrowWideChecks, AreVerifiedWhereTheyMustBeAndWhereAsked) {
  // Most right check characters stand beside a wrong one. In "CODE39" the values 12, 24, 13, 14, 3
  // and 9 add up to 75, and 75 modulo 43 is 32, which is W; X fails. A lone "W" has no text left
  // to check. For "1234567" a pharmaceutical number adds 1*1 + 2*2 and so on to 7*7, which is 140,
  // and 140 modulo 11 is 8. The check character of a VIN stands in its middle, so it is shown
  // after the bar and stays in the text as well.
  const CheckCase cases[] = {
      {kCode39, "CODE39W", Code39Standard, "CODE39W|", "CODE39|W"},
      {kCode39, "CODE39X", Code39Standard, "CODE39X|", ""},
      {kCode39, "W", Code39Standard, "W|", ""},
      {kCodabar, "A1234B", Codabar, "1234|", ""},
      {kInterleaved2of5, "12345656", Interleaved2of5, "12345656|", "1234565|6"},
      {kInterleaved2of5, "12345657", Interleaved2of5, "12345657|", ""},
      {kInterleaved2of5, "12345656", ItalianPost25, "12345656|", "1234565|6"},
      {kInterleaved2of5, "12345678901231", ITF14, "1234567890123|1", "1234567890123|1"},
      {kInterleaved2of5, "12345678901232", ITF14, "", ""},
      {kInterleaved2of5, "000512", ITF6, "000512|", "000512|"},
      {kInterleaved2of5, "00051234", ITF6, "", ""},
      {kInterleaved2of5, "123456789016", DeutschePostIdentcode, "12345678901|6", "12345678901|6"},
      {kInterleaved2of5, "123456789017", DeutschePostIdentcode, "", ""},
      {kInterleaved2of5, "12345678901236", DeutschePostLeitcode, "1234567890123|6",
       "1234567890123|6"},
      {kInterleaved2of5, "1234567897", OPC, "123456789|7", "123456789|7"},
      {kInterleaved2of5, "1234567898", OPC, "", ""},
      {kIndustrial2of5, "12345656", Standard2of5, "12345656|", "1234565|6"},
      {kMatrix2of5, "12345657", Matrix2of5, "12345657|", ""},
      {kIata2of5, "12345656", IATA2of5, "1234565|6", "1234565|6"},
      {kIata2of5, "12345657", IATA2of5, "", ""},
      {kMsi, "12345674", MSI, "12345674|", "1234567|4"},
      {kMsi, "12345675", MSI, "12345675|", ""},
      // Pharmaceutical numbers: the new ones, the old ones, and those without a hyphen.
      {kCode39, "-12345678", PZN, "-1234567|8", "-1234567|8"},
      {kCode39, "-1234562", PZN, "-123456|2", "-123456|2"},
      {kCode39, "1234562", PZN, "123456|2", "123456|2"},
      {kCode39, "-1234563", PZN, "", ""},
      {kCode39, "12345678", PZN, "", ""},
      {kCode39, "-12A4562", PZN, "", ""},
      {kCode39, "1M8GDM9AXKP042788", VIN, "1M8GDM9AXKP042788|X", "1M8GDM9AXKP042788|X"},
      {kCode39, "I1M8GDM9AXKP042788", VIN, "1M8GDM9AXKP042788|X", "1M8GDM9AXKP042788|X"},
      {kCode39, "1M8GDM9A1KP042788", VIN, "", ""},
      {kCode39, "1M8GDM9AXKPO42788", VIN, "", ""},
  };
  for (const auto& [zint, drawn, type, read, verified] : cases) {
    // An empty text stays empty, without a type's name, as Describe gives nothing for an empty
    // list.
    const auto expected = [&](const std::string& text) {
      return text.empty() ? "" : std::string(NameOf(type)) + " " + text + "\n";
    };
    DecodeResultList results = ScanPicture(peers::DrawZint({.symbology = zint}, drawn, 2), type);
    EXPECT_EQ(Describe(results), expected(read)) << drawn;
    // This changes the list itself: a right check character moves behind the bar, and a result
    // with a wrong one is dropped. The list must therefore be described before as well.
    VerifyOptionalChecks(results);
    EXPECT_EQ(Describe(results), expected(verified)) << drawn;
  }
}

// Up to eleven characters end in one, longer texts in two. The second is taken modulo 9 or 11; zint
// takes 11.
TEST(Code11, EndsInOneOrTwoCheckCharacters) {
  // These are the values that zint takes as its second option for Code 11. With kNoCheck the text
  // brings its own check characters, which allows a wrong one.
  constexpr int kTwoChecks = 0, kOneCheck = 1, kNoCheck = 2;
  // The weights count from the right, up to 10 for the first check character and up to 9 for the
  // second, then begin again at 1. For "1234567890-" the first sum is 255, and 255 modulo 11 is 2.
  // With that 2 appended the second sum is 268, which is 4 modulo 11 and 7 modulo 9. So both 24
  // and 27 are accepted, and 28 is not.
  const struct {
    const char* text;
    int option;
    const char* found;
  } cases[] = {
      {"123-45", kOneCheck, "Code11 123-45|5\n"},
      // The last of these and its check character are what two would be.
      {"033", kOneCheck, "Code11 033|9\n"},
      {"123456789", kTwoChecks, "Code11 123456789|03\n"},
      {"1234567890", kOneCheck, "Code11 1234567890|1\n"},
      {"1234567890", kTwoChecks, "Code11 1234567890|19\n"},
      {"1234567890-", kTwoChecks, "Code11 1234567890-|24\n"},
      {"1234567890-27", kNoCheck, "Code11 1234567890-|27\n"},
      {"1234567890-28", kNoCheck, ""},
  };
  for (const auto& [text, option, found] : cases) {
    EXPECT_EQ(Read(peers::DrawZint({.symbology = kCode11, .option2 = option}, text, 2), Code11),
              found)
        << text;
  }
}

// As a program draws it that moves all edges to the nearest pixel.
peers::GrayPicture DrawRounded(int symbology, const char* text, double module) {
  // At one pixel per module and without a margin, column i of the first row is module i.
  const auto modules = peers::DrawZint({.symbology = symbology, .height = 20}, text, 1, 0);
  peers::GrayPicture page(static_cast<int>(std::round(modules.width * module)) + 60, 60);
  for (int x = 30; x < page.width - 30; ++x) {
    for (int y = 10; y < 50; ++y) {
      // Each pixel takes the colour of the module under its middle. With modules of 1.906 pixels
      // the first five get two pixels each, but the sixth gets just one: pixel 10 has its middle
      // at 10.5 / 1.906 = 5.5, and pixel 11 is already at 6.03.
      page.At(x, y) = modules.At(static_cast<int>((x - 30 + 0.5) / module), 0);
    }
  }
  return page;
}

// That may take one of two pixels from the last bar.
TEST(RoundedNarrowWide, IsReadWhereItsLastBarLostAPixel) {
  const struct {
    int zint;
    const char* text;
    double module;
    BarCodeReadType type;
  } cases[] = {{kMsi, "7926873", 1.906, MSI},
               {kMsi, "31415926", 1.966, MSI},
               {kMatrix2of5, "6769", 1.921, Matrix2of5}};
  for (const auto& c : cases) {
    EXPECT_EQ(Read(DrawRounded(c.zint, c.text, c.module), c.type),
              std::string(NameOf(c.type)) + " " + c.text + "|\n");
  }
}

// Its characters differ in width, so that such bars may be those of several texts.
TEST(RoundedNarrowWide, IsTheCode11WhoseCheckCharacterIsRight) {
  // Zint adds two check characters, but texts this short are taken to end in one, so the first of
  // the two is told as text: "453" is drawn as 45337 and read as 4533 with 7. "712" is drawn as
  // 71235. The sum for 7123 is 38 and that for 0129 is 16, both 5 modulo 11, so nothing decides
  // between them and neither may be told.
  const struct {
    const char* text;
    double module;
    const char* found;
  } cases[] = {{"453", 1.982, "Code11 4533|7\n"},
               {"1234", 1.982, "Code11 12349|6\n"},
               {"62730", 2.02, "Code11 62730-|5\n"},
               {"712", 1.956, ""}};  // or "0129", whose check character is right, too
  for (const auto& c : cases) {
    EXPECT_EQ(Read(DrawRounded(kCode11, c.text, c.module), Code11), c.found);
  }
}

TEST(RoundedNarrowWide, IsReadWhereThePictureWasTurned) {
  const struct {
    int zint;
    const char* text;
    double module, degrees;
    const char* found;
  } cases[] = {{kMsi, "352774", 2.24, 290, "MSI 352774|\n"},
               {kMsi, "870532", 2.26, 220, "MSI 870532|\n"},
               {kCode11, "660277", 2.26, 220, "Code11 6602775|5\n"},
               {kCode39, "KORVO-1234567", 3.4, 11, "Code39Standard KORVO-1234567|\n"}};
  for (const auto& c : cases) {
    // The edges are rounded before the turn, so bars keep their uneven widths and get grey edges
    // as well.
    const auto page = peers::Turn(DrawRounded(c.zint, c.text, c.module), c.degrees);
    EXPECT_EQ(Read(page, AllSupportedTypes), c.found);
  }
}

// As a program draws it that darkens every pixel that a bar touches.
peers::GrayPicture DrawFat(int symbology, const char* text, double module) {
  const auto modules = peers::DrawZint({.symbology = symbology, .height = 20}, text, 1, 0);
  peers::GrayPicture page(static_cast<int>(std::ceil(modules.width * module)) + 60, 60);
  for (int i = 0; i < modules.width; ++i) {
    // Only dark modules are drawn. The page is white already, and a light module must not clear a
    // pixel that a bar beside it touches.
    if (modules.At(i, 0) != 0) continue;
    const int end = 30 + static_cast<int>(std::ceil((i + 1) * module));
    // From the pixel in which the module begins to the one in which it ends. With modules of 2.13
    // pixels, a dark module 1 covers pixels 2 to 4 and a dark module 3 covers 6 to 8. The light
    // one between them keeps pixel 5 alone, a third of a bar of the same nominal width.
    for (int x = 30 + static_cast<int>(i * module); x < end; ++x) {
      for (int y = 10; y < 50; ++y) page.At(x, y) = 0;
    }
  }
  return page;
}

TEST(RoundedNarrowWide, IsReadWhereBarsAreAPixelTooWide) {
  for (const double module : {2.13, 2.36, 2.58, 2.9, 3.24}) {
    for (const char* text : {"7926873", "31415926", "470815"}) {
      EXPECT_EQ(Read(DrawFat(kMsi, text, module), AllSupportedTypes),
                std::string("MSI ") + text + "|\n")
          << module;
    }
  }
}

// Lines across it show bars without width.
TEST(Iata2of5, IsNotFoundInATurnedSymbolOfAnotherKind) {
  const auto symbol = peers::DrawZint({.symbology = kDataLogic2of5, .height = 15}, "1234567", 3);
  // Its relatives are asked for as well, and none of them may take the symbol either.
  EXPECT_EQ(Read(peers::Turn(symbol, 3), IATA2of5 | Standard2of5 | Matrix2of5), "");
}

// Three elements of a digit and its neighbour's gap look like a guard whose wide bar is narrower.
TEST(Matrix2of5, EndsInTheGuardThatItBeganWith) {
  // In modules: the start guard with the first digit, and the piece of the second digit that stays
  // visible. The 10 added below is the margin that DrawZint leaves. So 36 modules, or 144 pixels,
  // remain, and white covers the rest.
  constexpr int kModule = 4, kGuardAndDigit = 19, kPartOfNext = 7;
  const auto symbol = peers::DrawZint({.symbology = kMatrix2of5, .height = 20}, "212", kModule);
  // Shows that the whole symbol is readable. Without this, the empty result below would prove
  // nothing.
  EXPECT_EQ(Read(symbol, AllSupportedTypes), "Matrix2of5 212|\n");
  peers::GrayPicture covered = symbol;
  const int left = (10 + kGuardAndDigit + kPartOfNext) * kModule;
  peers::Paste(covered, peers::GrayPicture(symbol.width - left, symbol.height), left, 0);
  EXPECT_EQ(Read(covered, Matrix2of5), "");
}

// Who asks for all types is told the one that the content proves, and no digit is lost where it
// proves none.
TEST(Code39, IsToldByItsContent) {
  // A wrong check digit, as in "-12345679", leaves plain Code 39 with all its digits. "1234562"
  // would pass as a pharmaceutical number if that type were asked for alone, but without the
  // hyphen its content is no proof. Zint adds the plus and the G to the last text, whose "+A" must
  // not become an "a".
  const struct {
    int zint;
    const char *text, *found;
  } cases[] = {
      {kCode39, "-12345678", "PZN -1234567|8"},
      {kCode39, "-12345679", "Code39Standard -12345679|"},
      {kCode39, "1234562", "Code39Standard 1234562|"},
      {kCode39, "1M8GDM9AXKP042788", "VIN 1M8GDM9AXKP042788|X"},
      {kFullAsciiCode39, "9uzK2X282AX8D33", "Code39Extended 9uzK2X282AX8D33|"},
      {kHibcCode39, "A123BJC5D6E71", "Code39Standard +A123BJC5D6E71G|"},
  };
  for (const auto& [zint, text, found] : cases) {
    EXPECT_EQ(Read(zint, text, AllSupportedTypes), std::string(found) + "\n");
  }
  EXPECT_EQ(Read(kCode39, "-12345678", Code39Standard), "Code39Standard -12345678|\n");
}

TEST(Code39, LeavesFullAsciiToItsReaderWhereBothAreAsked) {
  const auto both = Code39Standard | Code39Extended;
  EXPECT_EQ(Read(kFullAsciiCode39, "a+b=c", both), "Code39Extended a+b=c|\n");
  // Full ASCII writes a small letter as a plus and the capital. Who asks for the standard type
  // alone gets these pairs as they were drawn.
  EXPECT_EQ(Read(kFullAsciiCode39, "abc", Code39Standard), "Code39Standard +A+B+C|\n");
  // One pass: the decoded "+" takes no letter with it.
  EXPECT_EQ(Read(kFullAsciiCode39, "A+B", Code39Extended), "Code39Extended A+B|\n");
  // Whose percent sign shifts nothing, its dollar sign does not either.
  EXPECT_EQ(Read(kCode39, "B3% $DAD$", both), "Code39Standard B3% $DAD$|\n");
}

TEST(Itf14, HasFourteenDigits) {
  // Another length gives nothing here, unlike the Deutsche Post types below, which fall back to
  // Interleaved2of5.
  EXPECT_EQ(Read(kInterleaved2of5, "12345656", ITF14), "");
  EXPECT_EQ(Read(kInterleaved2of5, "12345656", AllSupportedTypes), "Interleaved2of5 12345656|\n");
  EXPECT_EQ(Read(kInterleaved2of5, "12345678901231", AllSupportedTypes), "ITF14 1234567890123|1\n");
}

// Its frame stands where bars of a longer symbol might.
TEST(Itf14, IsReadInsideItsFrame) {
  // Zint gets thirteen digits and adds the check digit 1 itself.
  const auto framed = peers::DrawZint({.symbology = kItf14}, "1234567890123", 2);
  EXPECT_EQ(Read(framed, AllSupportedTypes), "ITF14 1234567890123|1\n");
  EXPECT_EQ(Read(peers::Turn(framed, 33), AllSupportedTypes), "ITF14 1234567890123|1\n");
}

// One in ten of all other numbers ends in a digit that would be their check digit: it must not be
// taken off where nobody asked for them.
TEST(DeutschePost, IsOnlyToldWhereItWasAskedFor) {
  // In this order they are right as Identcode, Leitcode and OPC, as the table of checks above
  // shows.
  for (const char* digits : {"123456789016", "12345678901236", "1234567897"}) {
    EXPECT_EQ(Read(kInterleaved2of5, digits, AllSupportedTypes),
              "Interleaved2of5 " + std::string(digits) + "|\n");
  }
}

TEST(DeutschePost, ReportsOtherLengthsAsInterleaved2of5) {
  // The result has a type that was not asked for, so a caller can't rely on getting the requested
  // one.
  EXPECT_EQ(Read(kInterleaved2of5, "1234567890", DeutschePostIdentcode),
            "Interleaved2of5 1234567890|\n");
  // These twelve digits would be a right Identcode, but that type wasn't asked for either.
  EXPECT_EQ(Read(kInterleaved2of5, "123456789016", DeutschePostLeitcode),
            "Interleaved2of5 123456789016|\n");
}

}  // namespace
}  // namespace korvo::scanner
