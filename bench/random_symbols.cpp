/*
 * Makes random but valid texts for many symbologies, draws them with zint and decides whether a
 * reading tells the same text. Each row of kSymbologies joins a generator with the settings that
 * Draw hands to zint, and a caller goes through them by Symbologies. Says then compares a reading
 * with the generated text, allowing for the forms in which readers differ. All randomness comes
 * from the caller's generator, so nothing is remembered here between calls.
 */
#include "bench/random_symbols.h"

#include <algorithm>
#include <cstring>

#include "symbology/check_characters.h"
#include "symbology/upce.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"

namespace korvo::bench {
namespace {

using enum BarCodeReadType;

constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kCapitals = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-.";
// The order matters: Code 93 takes the first 36 characters, which must be the digits and capitals.
constexpr std::string_view kLetters =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-/.";

// `length` digits and their GTIN check digit, worked out apart from the library that it judges.
// With a leading 0 EAN-13 would be UPC-A.
std::string Gtin(std::mt19937& random, int length, char first = 0) {
  std::string digits = RandomText(random, length, kDigits);
  if (digits[0] == '0') digits[0] = '4';
  // Comes after the replacement of a leading zero, so a given first digit wins; DataBar Limited
  // asks for '1' this way.
  if (first) digits[0] = first;
  int sum = 0;
  // Weights 3 and 1 alternate from the right. "4006381" sums to 38, so the check digit is 2; the
  // outer remainder turns 10 into 0 when the sum ends in 0.
  for (int i = 0; i < length; ++i) sum += (digits[length - 1 - i] - '0') * (i % 2 == 0 ? 3 : 1);
  return digits + static_cast<char>('0' + (10 - sum % 10) % 10);
}

// Number system, six digits and check digit.
std::string UpceNumber(std::mt19937& random) {
  std::string digits = RandomText(random, 7, kDigits);
  digits[0] = static_cast<char>('0' + random() % 2);
  // Zeros before those that were left out have a shorter form.
  const int last = digits[6] - '0';
  // The last digit tells where the zeros were left out, and the digit before them must not allow
  // another form. With 3 it is the third of the six, where 0 to 2 would belong to the forms ending
  // in 0 to 2; with 4 it is the fourth, and from 5 on the fifth, which must not be 0. Drawing 3 to
  // 9 meets all these cases.
  if (last > 2) digits[std::min(last, 5)] = static_cast<char>('3' + random() % 7);
  // The check digit is that of the expanded number, not of the seven short digits.
  return digits + ToUtf8(symbology::GtinCheck(symbology::ExpandToUpca(FromUtf8(digits))));
}

// zbar tells the whole number.
std::string ToUpca(const std::string& upce) {
  // Both forms share their check digit, so only the first seven characters are expanded and the
  // last is carried over: "04210007" gives "042000001007".
  return ToUtf8(symbology::ExpandToUpca(FromUtf8(upce.substr(0, 7)))) + upce.back();
}

// Texts are written as zint expects them, with GS1 identifiers in square brackets. Generators must
// yield only characters that their symbology can hold, or there is nothing to draw.
constexpr Symbology kSymbologies[] = {
    {"Code128", 20, Code128, "Code128",
     [](std::mt19937& r) { return RandomText(r, 4, 16, kLetters); }},
    {"GS1Code128", 16, GS1Code128, "Code128",
     [](std::mt19937& r) {
       return "[01]" + Gtin(r, 13) + "[10]" + RandomText(r, 1, 6, kLetters) + "[21]" +
              RandomText(r, 1, 6, kDigits);
     },
     2},
    {"EAN13", 13, EAN13, "EAN13", [](std::mt19937& r) { return Gtin(r, 12); }},
    {"EAN8", 14, EAN8, "EAN8", [](std::mt19937& r) { return Gtin(r, 7); }},
    {"UPCA", 34, UPCA, "UPCA", [](std::mt19937& r) { return Gtin(r, 11); }},
    {"UPCE", 37, UPCE, "UPCE", UpceNumber},
    {"Code39", 8, Code39Standard, "Code39",
     [](std::mt19937& r) { return RandomText(r, 3, 14, kCapitals); }},
    {"Codabar", 18, Codabar, "Codabar",
     [](std::mt19937& r) { return "A" + RandomText(r, 4, 14, kDigits) + "B"; }},
    {"Code11", 1, Code11, "", [](std::mt19937& r) { return RandomText(r, 3, 8, kDigits); }, 1, 1},
    {"Interleaved2of5", 3, Interleaved2of5, "ITF",
     [](std::mt19937& r) { return RandomText(r, 12, kDigits); }},
    {"ITF14", 3, ITF14, "ITF", [](std::mt19937& r) { return Gtin(r, 13); }},
    {"Standard2of5", 7, Standard2of5, "",
     [](std::mt19937& r) { return RandomText(r, 4, 12, kDigits); }},
    {"Matrix2of5", 2, Matrix2of5, "",
     [](std::mt19937& r) { return RandomText(r, 4, 12, kDigits); }},
    {"IATA2of5", 4, IATA2of5, "", [](std::mt19937& r) { return Gtin(r, 4 + r() % 9); }},
    {"MSI", 47, MSI, "", [](std::mt19937& r) { return RandomText(r, 4, 12, kDigits); }},
    {"Code93", 25, Code93Standard, "Code93",
     [](std::mt19937& r) { return RandomText(r, 4, 14, kLetters.substr(0, 36)); }},
    {"DataBar", 29, DatabarOmniDirectional, nullptr, [](std::mt19937& r) { return Gtin(r, 13); }, 1,
     0, "01"},
    {"DataBarLimited", 30, DatabarLimited, nullptr,
     [](std::mt19937& r) { return Gtin(r, 13, '1'); }, 1, 0, "01"},
    {"DataBarExpanded", 31, DatabarExpanded, nullptr,
     [](std::mt19937& r) { return "[01]" + Gtin(r, 13) + "[10]" + RandomText(r, 1, 6, kLetters); },
     2},
    {"QRCode", 58, QR, "QRCode", [](std::mt19937& r) { return RandomText(r, 5, 60, kLetters); }},
    {"MicroQR", 97, MicroQR, "MicroQRCode",
     [](std::mt19937& r) { return RandomText(r, 4, 14, kCapitals); }},
    {"DataMatrix", 71, DataMatrix, "DataMatrix",
     [](std::mt19937& r) { return RandomText(r, 5, 60, kLetters); }},
    {"GS1DataMatrix", 71, GS1DataMatrix, "DataMatrix",
     [](std::mt19937& r) {
       return "[01]" + Gtin(r, 13) + "[10]" + RandomText(r, 1, 20, kLetters) + "[21]" +
              RandomText(r, 1, 20, kDigits);
     },
     2},
    {"Aztec", 92, Aztec, "Aztec", [](std::mt19937& r) { return RandomText(r, 5, 60, kLetters); }},
    {"Pdf417", 55, Pdf417, "PDF417",
     [](std::mt19937& r) { return RandomText(r, 5, 60, kLetters); }},
    {"MicroPdf417", 84, MicroPdf417, "",
     [](std::mt19937& r) { return RandomText(r, 5, 40, kLetters); }},
};

// Unlike the function of the same name in photograph_index, this one also drops Codabar's start
// and stop letters and leading zeros, but keeps line ends.
std::string Plain(std::string text) {
  // Only digits may stand between the letters: "A1234B" becomes "1234", while "AX12B" stays whole.
  const bool isCodabar = text.size() > 2 && text.front() == 'A' && text.back() == 'B' &&
                         text.find_first_not_of(kDigits, 1) == text.size() - 1;
  if (isCodabar) text = text.substr(1, text.size() - 2);
  if (text.starts_with("]C1") || text.starts_with("]d2")) text.erase(0, 3);
  std::erase_if(text, [](char c) { return std::strchr("[]()\x1d", c) != nullptr; });
  // Makes a UPC-A number equal to the same number told as EAN-13 with a 0 in front. It comes last,
  // since zeros may lead only after identifiers and brackets are gone. A text of nothing but zeros
  // becomes empty.
  return text.erase(0, text.find_first_not_of('0'));
}

}  // namespace

// The span views a static table and stays valid throughout the program.
std::span<const Symbology> Symbologies() { return kSymbologies; }

peers::GrayPicture Draw(const Symbology& symbology, const std::string& text, double moduleSize) {
  // A height of 0 leaves the choice to zint, whose stacked symbols have many rows to share it.
  const bool isStacked = Contains(Pdf417 | MicroPdf417, symbology.type);
  return peers::DrawZint({.symbology = symbology.zint,
                          .option2 = symbology.option2,
                          .inputMode = symbology.inputMode,
                          .height = isStacked ? 0.0f : 40.0f},
                         text, moduleSize);
}

bool AreSame(const std::string& reading, const std::string& text) {
  return Plain(reading) == Plain(text);
}

// `implied` is what a reader may tell although the text lacks it: the DataBar row generates a bare
// GTIN, and a reading with "01" before it is right too. UPC-E may come in its short form or
// expanded.
bool Says(const std::string& reading, const Symbology& symbology, const std::string& text) {
  return AreSame(reading, text) || AreSame(reading, symbology.implied + text) ||
         (symbology.type == UPCE && AreSame(reading, ToUpca(text)));
}

}  // namespace korvo::bench
