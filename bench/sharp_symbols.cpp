/*
 * Draws random symbols of many kinds and knows the texts that a reader may report for them.
 * MakeKinds builds a table once, in which each kind holds its quiet zones and a function that
 * turns a random engine into a picture and its texts. Nearly all of these functions end in ByZint
 * or ByKorvo, which draw one pixel a module and expect the text as given; where a reader tells it
 * otherwise, the function replaces the texts afterwards. Tells then compares a result with these
 * texts and forgives an added check character, so the functions need not work out what the writer
 * appends.
 */
#include "bench/sharp_symbols.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "bench/random_symbols.h"
#include "common/text.h"
#include "generator/renderer_factory.h"
#include "symbology/full_ascii.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/postal_symbols.h"
#include "tests/support/random_texts.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::bench {
namespace {

using enum BarCodeReadType;
using Random = std::mt19937;

constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kCapitals = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
// I, O and Q are left out, as in real vehicle numbers. Vin depends on this: they are missing from
// its kValues too, where find would return npos and count a senseless value instead of failing.
constexpr std::string_view kVinLetters = "0123456789ABCDEFGHJKLMNPRSTUVWXYZ";
constexpr std::string_view kMixed =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-/.";

std::string Digits(Random& random, size_t least, size_t most) {
  return RandomText(random, least, most, kDigits);
}

// An even number of them.
std::string Pairs(Random& random, size_t least, size_t most) {
  // The number of pairs is drawn first and then doubled, so `least` and `most` count pairs, not
  // digits: 0 and 20 give up to 40 digits, or an empty text.
  return RandomText(random, 2 * (least + random() % (most - least + 1)), kDigits);
}

// Appends the GS1 check digit. Weights 3 and 1 alternate from the last digit backwards, so it
// serves any length. For "1234" the sum is 12 + 3 + 6 + 1 = 22, which gives 8. The outer % 10
// turns a 10 into 0 when the sum is a multiple of ten.
std::string Gtin(std::string digits) {
  int sum = 0, weight = 3;
  for (size_t i = digits.size(); i-- > 0; weight = 4 - weight) sum += weight * (digits[i] - '0');
  return digits + static_cast<char>('0' + (10 - sum % 10) % 10);
}

// With the check character in the ninth place.
std::string Vin(std::string text) {
  // A letter stands in the column of its value.
  constexpr std::string_view kValues = "0123456789.ABCDEFGH..JKLMN.P.R..STUVWXYZ";
  // One weight for each of the 17 places, so the text must not be longer. The ninth has weight 0:
  // whatever stands there does not count, and may be overwritten after summing.
  constexpr int kWeights[] = {8, 7, 6, 5, 4, 3, 2, 10, 0, 9, 8, 7, 6, 5, 4, 3, 2};
  int sum = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    // The place modulo ten is the value: S stands at 32 and counts 2.
    sum += kWeights[i] * static_cast<int>(kValues.find(text[i]) % 10);
  }
  // A remainder of ten is written as X.
  text[8] = "0123456789X"[sum % 11];
  return text;
}

SharpSymbol ByZint(const peers::ZintSettings& settings, const std::string& text) {
  return {peers::DrawZint(settings, text, 1, 0), {{text}}};
}

// By our own writer, for what zint does not draw or draws wrongly.
SharpSymbol ByKorvo(SymbologyType symbology, const std::string& text, int rowHeight = 1) {
  generator::GeneratorSettings settings;
  settings.symbology = symbology;
  settings.data = FromUtf8(text);
  const auto renderer = generator::SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  // Measuring and laying out must get the same sizes, or bars would be painted beyond the edge of
  // the picture.
  const generator::ElementSizes sizes{1, 3, rowHeight, 1, 1};
  const Size size = generator::MeasurePattern(renderer->GetPattern(), sizes);
  peers::GrayPicture modules(size.width, size.height);
  for (const Rectangle& bar : generator::LayOutBars(renderer->GetPattern(), sizes)) {
    for (int y = bar.y; y < bar.Bottom(); ++y) std::fill_n(&modules.At(bar.x, y), bar.width, 0);
  }
  return {modules, {{text}}};
}

// zint draws number and add-on as one symbol from "number+addOn", but readers tell them as two
// results, so each gets an entry of its own in texts.
SharpSymbol Ean(const std::string& text, const std::string& addOn = "") {
  SharpSymbol symbol = ByZint({.symbology = 13}, addOn.empty() ? text : text + "+" + addOn);
  symbol.texts = {{text}};
  if (!addOn.empty()) symbol.texts.push_back({addOn});
  return symbol;
}

// Two of its four bars are wide. Narrow bars are two pixels wide here, wide ones five.
SharpSymbol DrawPatch(Random& random) {
  // The last column is the patch that the same bars show from the other end: WWNN becomes NNWW,
  // which is 6. Patches 2 and 4 look alike from both ends.
  constexpr struct {
    const char *name, *bars, *backwards;
  } kPatches[] = {{"1", "WWNN", "6"}, {"2", "WNNW", "2"}, {"3", "WNWN", "T"},
                  {"4", "NWWN", "4"}, {"T", "NWNW", "3"}, {"6", "NNWW", "1"}};
  const auto& [name, bars, backwards] = kPatches[random() % std::size(kPatches)];
  // Two wide bars, two narrow ones and three gaps of two pixels: 10 + 4 + 6 = 20.
  peers::GrayPicture modules(20, 1);
  int x = 0;
  for (const char bar : std::string_view(bars)) {
    const int width = bar == 'W' ? 5 : 2;
    std::fill_n(&modules.At(x, 0), width, 0);
    x += width + 2;
  }
  return {modules, {{name, backwards}}};
}

SharpSymbol DrawPharmacode(Random& random) {
  // As many of few bars as of many.
  const int bars = 3 + random() % 13;
  // With n bars the numbers run from 2^n - 1, all narrow, to 2^(n+1) - 2, all wide: three bars
  // give 7 to 14.
  const int64_t least = (int64_t{1} << bars) - 1;
  const int64_t number = std::min<int64_t>(least + random() % (least + 1), 131'070);
  // The last bar counts 1 or 2, each one before it twice as much as the next.
  int64_t rest = number, backwards = 0;
  // Takes the bars off from the last to the first and builds the number anew with their order
  // reversed. 8 is the bars 1, 1, 2; from the other side they are 2, 1, 1, which is 11. A reader
  // cannot know the side, so both are accepted.
  for (; rest > 0; rest = (rest - 1) / 2) backwards = 2 * backwards + (rest % 2 ? 1 : 2);
  SharpSymbol symbol = ByZint({.symbology = 51}, std::to_string(number));
  symbol.texts = {{std::to_string(number), std::to_string(backwards)}};
  return symbol;
}

SharpSymbol DrawSwissParcel(Random& random) {
  return ByZint({.symbology = 20}, "99" + RandomText(random, 16, kDigits));
}

// kCapitals holds the digits too, so the two groups of three may mix letters and digits.
SharpSymbol DrawAustralianParcel(Random& random) {
  return ByZint({.symbology = 20}, RandomText(random, 3, kCapitals) + Digits(random, 5, 5) +
                                       RandomText(random, 3, kCapitals) + Digits(random, 18, 18));
}

// With its quiet zones, which lines above and below reach into: ten modules before the rows and one
// behind them.
SharpSymbol DrawCode16K(Random& random) {
  constexpr int kBefore = 10, kBehind = 1;
  const std::string letters = RandomText(random, random() % 36, kMixed);
  // Without letters there is at least one pair, so that the text is never empty.
  const std::string text = letters + Pairs(random, letters.empty() ? 1 : 0, 20);
  const int rowHeight = 8 + random() % 6;
  SharpSymbol symbol = ByKorvo(SymbologyType::Code16K, text, rowHeight);
  const peers::GrayPicture& rows = symbol.modules;
  // One pixel row more than the symbol has, for the line below the last row.
  peers::GrayPicture modules(kBefore + rows.width + kBehind, rows.height + 1);
  peers::Paste(modules, rows, kBefore, 0);
  // Lines between the rows take the first pixel row of each row but the first, and end where the
  // symbol does. Those at the top and the bottom run on through the quiet zones. `rows` refers to
  // symbol.modules, so all this must be done before the new picture is moved there.
  for (int y = rowHeight; y < rows.height; y += rowHeight) {
    std::fill_n(&modules.At(kBefore, y), rows.width, 0);
  }
  std::fill_n(&modules.At(0, 0), modules.width, 0);
  std::fill_n(&modules.At(0, rows.height), modules.width, 0);
  symbol.modules = std::move(modules);
  return symbol;
}

SharpSymbol DrawPostal(BarCodeReadType type, Random& random) {
  // Makes a whole set of random symbols and keeps the first of the wanted type. What zint is given
  // and what a reader tells may differ, hence text and expected.
  for (const auto& symbol : scanner::RandomPostalSymbols(random)) {
    if (symbol.type != type) continue;
    return {peers::DrawZint({.symbology = symbol.zint}, symbol.text, 1, 0), {{symbol.expected}}};
  }
  throw std::logic_error("No such postal code.");
}

SharpSymbol DrawMatrix(Random& random, int zint, size_t longest, int inputMode = 1) {
  // The upper limit is itself random, so small symbols come more often than large ones.
  const size_t most = 1 + random() % longest;
  return ByZint({.symbology = zint, .inputMode = inputMode},
                RandomText(random, 1, most, random() % 2 ? kMixed : kDigits));
}

SharpSymbol DrawDataMatrix(Random& random) {
  // zint's option 3 asks for a square; without it small texts become rectangles, too.
  constexpr int kSquare = 100;
  const size_t most = 1 + random() % 120;
  return ByZint({.symbology = 71, .option3 = random() % 3 ? kSquare : 0},
                RandomText(random, 1, most, random() % 2 ? kMixed : kDigits));
}

SharpSymbol DrawPdf417(Random& random) {
  constexpr int kWhole = 55, kCompact = 56;
  const size_t most = 1 + random() % 200;
  return ByZint({.symbology = random() % 4 ? kWhole : kCompact,
                 .option2 = static_cast<int>(random() % 3 ? 0 : 1 + random() % 8)},
                RandomText(random, 1, most, random() % 2 ? kMixed : kDigits));
}

// Bars and spaces of some symbologies' quiet zones, on the wider side.
int QuietZoneOf(BarCodeReadType type) {
  if (Contains(type, EAN8)) return 7;
  if (Contains(type, EAN13)) return 11;
  if (Contains(type, UPCA | UPCE)) return 9;
  if (Contains(type, MSI)) return 12;
  if (Contains(type, DatabarOmniDirectional | DatabarLimited | DatabarExpanded)) return 1;
  // A new symbology that needs more room than this has to be named above.
  return 10;
}

// Bars of linear symbols are at least so many modules high.
constexpr int kLowest = 6;

std::vector<SharpKind> MakeKinds() {
  std::vector<SharpKind> kinds;
  // The loop stops at the first two-dimensional type instead of skipping it, so Symbologies() must
  // list the linear ones before: whatever follows is not taken from there.
  for (const Symbology& symbology : Symbologies()) {
    // Below in all sizes.
    if (Contains(symbology.type, QR | MicroQR | DataMatrix | Aztec | Pdf417 | MicroPdf417)) break;
    // The function keeps a reference to the entry, which therefore has to live as long as the
    // kinds do.
    kinds.push_back({symbology.name, symbology.type, kLowest, QuietZoneOf(symbology.type), 0,
                     [&symbology](Random& r) {
                       const std::string text = symbology.text(r);
                       SharpSymbol symbol = ByZint({.symbology = symbology.zint,
                                                    .option2 = symbology.option2,
                                                    .inputMode = symbology.inputMode},
                                                   text);
                       symbol.texts = {{symbology.implied + text}};
                       return symbol;
                     }});
  }
  // `lowest` comes last here so that it can be left out, though it stands before `side` in
  // SharpKind.
  const auto linear = [&](const char* name, BarCodeReadType type, int side, auto draw,
                          int lowest = kLowest) {
    kinds.push_back({name, type, lowest, side, 0, draw});
  };
  // Pairs near the end may be characters by themselves, and are told so, too.
  linear("Code39Extended", Code39Extended, 10, [](Random& r) {
    const std::string text = RandomText(r, 2, 10, kMixed);
    SharpSymbol symbol = ByZint({.symbology = 9}, text);
    symbol.texts = {{text, ToUtf8(symbology::ExpandFullAscii39(FromUtf8(text)))}};
    return symbol;
  });
  linear("Code93Extended", Code93Extended, 10,
         [](Random& r) { return ByZint({.symbology = 25}, RandomText(r, 2, 12, kMixed)); });
  // zint is given the digits without the identifier, which readers tell in front of them. The
  // check digit is missing from the expected text as well; Tells lets it pass as a last character.
  const auto gs1 = [](int zint, const std::string& identifier, const std::string& digits) {
    SharpSymbol symbol = ByZint({.symbology = zint}, digits);
    symbol.texts = {{identifier + digits}};
    return symbol;
  };
  linear("EAN14", EAN14, 10, [=](Random& r) { return gs1(72, "01", Digits(r, 13, 13)); });
  // Drawn just like EAN14; what differs is the type that the scanner is asked for.
  linear("SCC14", SCC14, 10, [=](Random& r) { return gs1(72, "01", Digits(r, 13, 13)); });
  linear("SSCC18", SSCC18, 10, [=](Random& r) { return gs1(75, "00", Digits(r, 17, 17)); });
  linear("ISBN", ISBN, 11, [](Random& r) { return Ean(Gtin("978" + Digits(r, 9, 9))); });
  linear("ISSN", ISSN, 11, [](Random& r) {
    const std::string number = Gtin("977" + Digits(r, 9, 9));
    SharpSymbol symbol = Ean(number);
    // As an ISSN the number is told without 977 and what follows its seven digits: 977123456789
    // and its check digit hold 1234567.
    symbol.texts = {{number, number.substr(3, 7)}};
    return symbol;
  });
  linear("ISMN", ISMN, 11, [](Random& r) { return Ean(Gtin("9790" + Digits(r, 8, 8))); });
  linear("EAN13AddOn", EAN13 | Supplement, 11, [](Random& r) {
    // The leading 4 keeps the number clear of the prefixes of books, periodicals and music, which
    // have types of their own.
    return Ean(Gtin("4" + Digits(r, 11, 11)), r() % 2 ? Digits(r, 2, 2) : Digits(r, 5, 5));
  });
  linear("ITF6", ITF6, 10, [](Random& r) { return ByZint({.symbology = 3}, Digits(r, 6, 6)); });
  linear("ItalianPost25", ItalianPost25, 10,
         [](Random& r) { return ByZint({.symbology = 3}, Digits(r, 12, 12)); });
  linear("OPC", OPC, 10, [](Random& r) { return ByKorvo(SymbologyType::OPC, Digits(r, 9, 9)); });
  linear("Identcode", DeutschePostIdentcode, 10,
         [](Random& r) { return ByZint({.symbology = 22}, Digits(r, 11, 11)); });
  linear("Leitcode", DeutschePostLeitcode, 10,
         [](Random& r) { return ByZint({.symbology = 21}, Digits(r, 13, 13)); });
  linear("PZN", PZN, 10, [](Random& r) {
    // With seven digits or, as they have been since 2013, with eight.
    const std::string digits = Digits(r, 6, 7);
    // Neither length counts the check digit: six digits make the old number of seven, seven the
    // new one of eight.
    SharpSymbol symbol = digits.size() == 6 ? ByKorvo(SymbologyType::PZN, digits)
                                            : ByZint({.symbology = 52}, digits);
    symbol.texts = {{"-" + digits}};
    return symbol;
  });
  linear("VIN", VIN, 10, [](Random& r) {
    SharpSymbol symbol = ByKorvo(SymbologyType::VIN, Vin(RandomText(r, 17, kVinLetters)));
    symbol.texts[0].other = "I" + symbol.texts[0].text;
    return symbol;
  });
  linear("Pharmacode", Pharmacode, 12, DrawPharmacode, 16);
  // Quiet zone and height count pixels of the drawing, where a narrow bar has two: 22 are eleven
  // narrow bars, 20 are ten.
  linear("PatchCode", PatchCode, 22, DrawPatch, 20);
  linear("SwissParcel", SwissPostParcel, 10, DrawSwissParcel);
  linear("AustralianParcel", AustralianPosteParcel, 10, DrawAustralianParcel);
  // No quiet zone at the sides, since DrawCode16K has drawn them into the picture already.
  kinds.push_back({"Code16K", Code16K, 0, 0, 1, DrawCode16K});
  // Their bars are half a millimetre wide.
  constexpr struct {
    const char* name;
    BarCodeReadType type;
    int side, above;
  } kPosts[] = {{"OneCode", OneCode, 6, 2},
                {"RM4SCC", RM4SCC, 4, 4},
                {"Postnet", Postnet, 6, 2},
                {"Planet", Planet, 6, 2},
                {"AustraliaPost", AustraliaPost, 12, 4}};
  // `lowest` is 0 because the height of the bars carries the data and must not be stretched.
  for (const auto& [name, type, side, above] : kPosts) {
    kinds.push_back({name, type, 0, side, above, [=](Random& r) { return DrawPostal(type, r); }});
  }
  const auto matrix = [&](const char* name, BarCodeReadType type, int quiet, auto draw) {
    kinds.push_back({name, type, 0, quiet, quiet, draw});
  };
  matrix("QRCode", QR, 4, [](Random& r) { return DrawMatrix(r, 58, 300); });
  matrix("MicroQR", MicroQR, 2, [](Random& r) { return DrawMatrix(r, 97, 14); });
  matrix("DataMatrix", DataMatrix, 1, DrawDataMatrix);
  matrix("GS1DataMatrix", GS1DataMatrix, 1, [](Random& r) {
    // The batch number may have up to 20 characters. It stands last, so nothing has to mark its
    // end. Brackets do not matter to Tells.
    return ByZint({.symbology = 71, .inputMode = 2},
                  "[01]" + Gtin("4" + Digits(r, 12, 12)) + "[10]" + Digits(r, 1, 20));
  });
  matrix("Aztec", Aztec, 0, [](Random& r) { return DrawMatrix(r, 92, 200); });
  matrix("Pdf417", Pdf417 | MacroPdf417, 2, DrawPdf417);
  matrix("MicroPdf417", MicroPdf417, 1, [](Random& r) { return DrawMatrix(r, 84, 60); });
  return kinds;
}

}  // namespace

// Built at the first call and never changed afterwards, so the span and references into it stay
// valid while the program runs.
std::span<const SharpKind> SharpKinds() {
  static const std::vector<SharpKind> kinds = MakeKinds();
  return kinds;
}

// Tries the result with and without its check characters, each time also without the last
// character. For the truth "123", a found "1236" matches once the 6 is dropped, and "12" with the
// check "3" matches when joined. An empty result does no harm: size() - 1 wraps round and substr
// gives an empty text.
bool Tells(const std::string& found, const std::string& check, const SharpText& text) {
  // Check characters stand in the text or beside it, and the writer may have added one.
  for (const std::string& whole : {found, found + check}) {
    for (const std::string& truth : {text.text, text.other}) {
      if (AreSame(whole, truth) || AreSame(whole.substr(0, whole.size() - 1), truth)) return true;
    }
  }
  return false;
}

}  // namespace korvo::bench
