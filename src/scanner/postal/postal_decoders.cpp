/*
 * Turns a row of bar letters into text, or into nothing as soon as a stage fails. Rows are sorted
 * out by length first, as later steps index tables and cut off end bars relying on it. Intelligent
 * Mail gathers its bars into one large number and splits that into digits; the others look up
 * groups of bars in pattern tables, Australia Post after error correction. Those two try the bars
 * as they stand and then turned, while FourStateGroups tells the way up from the end bars and
 * PostnetDigitTables never turns a row.
 */
#include "scanner/postal/postal_decoders.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <vector>

#include "scanner/coding/reed_solomon_decoder.h"
#include "symbology/check_characters.h"
#include "symbology/galois_field.h"
#include "symbology/intelligent_mail.h"
#include "symbology/postal_tables.h"

namespace korvo::scanner {
namespace {

bool Rises(char bar) { return bar == 'F' || bar == 'A'; }
bool Descends(char bar) { return bar == 'F' || bar == 'D'; }

// Zeros fill up from the left, so 42 in a width of 5 gives 00042. A value with more digits than
// that is not cut.
Text Digits(int64_t value, size_t width) {
  const std::string digits = std::to_string(value);
  return Text(width - std::min(width, digits.size()), u'0') + FromUtf8(digits);
}

bool IsAustralianLength(size_t bars) { return bars == 37 || bars == 52 || bars == 67; }

// Four bars a character and one at each end. Shorter rows are patterns and words.
bool IsRoyalLength(size_t bars) { return bars % 4 == 2 && bars >= 18 && bars <= 250; }

// The last character checks the others.
std::optional<PostalText> SplitCheck(Text text, Text (*check)(TextView)) {
  // The text must have at least one character here, or back() has nothing to return. A text of the
  // check character alone is refused below.
  const Text checkText(1, text.back());
  text.pop_back();
  if (text.empty() || check(text) != checkText) return std::nullopt;
  return PostalText{std::move(text), checkText};
}

}  // namespace

bool IsPostalLength(size_t bars) {
  return bars == symbology::kIntelligentMailBars || IsAustralianLength(bars) ||
         IsRoyalLength(bars) || PostnetDigitTables::IsLength(bars);
}

// Seen upside down, the last bar comes first and ascenders become descenders, while F and T look
// the same: ADT turns into TAD. Turning twice gives the first row again.
std::string TurnFourState(std::string_view bars) {
  std::string turned(bars.rbegin(), bars.rend());
  for (char& bar : turned) bar = bar == 'A' ? 'D' : bar == 'D' ? 'A' : bar;
  return turned;
}

std::optional<PostalText> IntelligentMailDecoder::DecodeOriented(std::string_view bars) {
  if (bars.size() != symbology::kIntelligentMailBars) return std::nullopt;
  if (auto text = Decode(bars)) return PostalText{std::move(*text), {}};
  if (auto text = Decode(TurnFourState(bars))) return PostalText{std::move(*text), {}, true};
  return std::nullopt;
}

namespace {

constexpr int kAllBits = 0x1FFF;  // of a character

// 2048 more where it is the character's complement that has one; -1 for none.
int CharacterToCodeword(int character) {
  // Built once, at the first call. All codewords are below 2048, so the added 2048 can be told
  // apart and taken off again with a remainder.
  static const auto codewords = [] {
    std::array<int16_t, kAllBits + 1> table{};
    table.fill(-1);
    const auto& characters = symbology::IntelligentMailCharacterTable();
    for (int i = 0; i < symbology::kIntelligentMailCodewords; ++i) {
      table[characters[i]] = static_cast<int16_t>(i);
      table[characters[i] ^ kAllBits] = static_cast<int16_t>(i + 2048);
    }
    return table;
  }();
  return codewords[character];
}

// ZIP codes of 5, 9 and 11 digits follow each other in one range.
std::optional<Text> ZipCode(int64_t value) {
  // How many of each there are.
  constexpr int64_t kFives = 100'000, kNines = 1'000'000'000, kElevens = 100'000'000'000;
  // Zero means no ZIP code, so the ranges start at 1: 1 is 00000, 100000 is 99999, and 100001 is
  // the first of nine digits, 000000000.
  if (value == 0) return Text();
  if (--value < kFives) return Digits(value, 5);
  if ((value -= kFives) < kNines) return Digits(value, 9);
  if ((value -= kNines) < kElevens) return Digits(value, 11);
  return std::nullopt;
}

}  // namespace

// Each bar's index goes straight into the bar table, so the number of bars must have been checked
// before, as DecodeOriented() does.
std::optional<Text> IntelligentMailDecoder::Decode(std::string_view bars) {
  using symbology::kIntelligentMailCodewords;
  std::array<int, symbology::kIntelligentMailCharacters> words{};
  for (size_t i = 0; i < bars.size(); ++i) {
    // A bar carries two independent bits, one for reaching up and one for reaching down, and the
    // table tells which bit of which character each one sets.
    const auto& [ascender, descender] = symbology::IntelligentMailBarTable()[i];
    if (Rises(bars[i])) words[ascender.character] |= 1 << ascender.bit;
    if (Descends(bars[i])) words[descender.character] |= 1 << descender.bit;
  }
  int check = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    const int codeword = CharacterToCodeword(words[i]);
    if (codeword < 0) return std::nullopt;
    // Whether a character came as its complement is one bit of the frame check: character i gives
    // bit i.
    if (codeword >= 2048) check |= 1 << i;
    words[i] = codeword % 2048;
  }
  // How many values the first codeword and the last one have.
  constexpr int kFirstRange = 659, kLastRange = 636;
  // The first codeword hides bit 10 of the check. 700, for example, stands for 41 with that bit
  // set, and 1318 or more is still too large afterwards and refused.
  if (words[0] >= kFirstRange) {
    words[0] -= kFirstRange;
    check |= 1 << 10;
  }
  // The last codeword is always even and counts by its half: 1270 gives 635, the largest allowed,
  // and 1272 is refused.
  if (words[0] >= kFirstRange || words[9] % 2 != 0 || words[9] / 2 >= kLastRange) {
    return std::nullopt;
  }
  symbology::IntelligentMailValue value = 0;
  for (int i = 0; i < 9; ++i) value = value * kIntelligentMailCodewords + words[i];
  value = value * kLastRange + words[9] / 2;
  // The check is over the whole number, so it must come before the divisions below take that
  // apart. It is also what refuses most rows read the wrong way up.
  if (symbology::IntelligentMailFrameCheck(value) != check) return std::nullopt;

  constexpr int64_t kEighteenDigits = 1'000'000'000'000'000'000;
  const auto service = static_cast<int64_t>(value % kEighteenDigits);
  value /= kEighteenDigits;
  // The second digit goes only from 0 to 4, hence 5 and 50 instead of 10 and 100. If 67 is left,
  // the digits are 3 and 2, and 1 remains for the ZIP code.
  const int second = static_cast<int>(value % 5), first = static_cast<int>(value / 5 % 10);
  const auto zip = ZipCode(static_cast<int64_t>(value / 50));
  if (!zip) return std::nullopt;
  return Digits(first * 10 + second, 2) + Digits(service, 18) + *zip;
}

std::optional<PostalText> FourStateCustomerDecoder::DecodeOriented(std::string_view bars) {
  if (auto text = Decode(bars)) return PostalText{std::move(*text), {}};
  if (auto text = Decode(TurnFourState(bars))) return PostalText{std::move(*text), {}, true};
  return std::nullopt;
}

namespace {

constexpr int kParitySymbols = 4;

// The bars between the guards, three a symbol, without those for checking; damage is mended.
std::optional<std::string> CorrectAustralianBars(std::string_view bars) {
  std::vector<int> symbols;
  for (size_t i = 0; i + 3 <= bars.size(); i += 3) {
    // Three digits of base 4 make a symbol from 0 to 63: 213 gives 2 * 16 + 1 * 4 + 3 = 39.
    symbols.push_back((bars[i] - '0') * 16 + (bars[i + 1] - '0') * 4 + (bars[i + 2] - '0'));
  }
  const auto mended =
      ReedSolomonDecoder(symbology::AztecField(6), 1).Decode(symbols, kParitySymbols);
  if (!mended) return std::nullopt;
  std::string corrected;
  // The checking symbols are the last ones. The others become digits again, highest first, so 39
  // is 213 once more.
  for (const int symbol : std::span(*mended).first(mended->size() - kParitySymbols)) {
    for (const int shift : {4, 2, 0}) corrected += static_cast<char>('0' + (symbol >> shift & 3));
  }
  return corrected;
}

}  // namespace

std::optional<Text> FourStateCustomerDecoder::LookUp(std::string_view bars,
                                                     std::span<const std::string_view> patterns,
                                                     TextView characters) {
  // All patterns must be as long as the first, and there must be one. A pattern's place in the
  // list is that of its character; an incomplete group at the end is ignored.
  const size_t size = patterns[0].size();
  Text text;
  for (size_t i = 0; i + size <= bars.size(); i += size) {
    const auto found = std::ranges::find(patterns, bars.substr(i, size));
    if (found == patterns.end()) return std::nullopt;
    text += characters[found - patterns.begin()];
  }
  return text;
}

std::optional<Text> FourStateCustomerDecoder::Decode(std::string_view bars) {
  constexpr size_t kSortedBars = 20;  // format code and sorting code
  if (!IsAustralianLength(bars.size())) return std::nullopt;
  std::string digits;
  for (const char bar : bars)
    digits += bar == 'F' ? '0' : bar == 'A' ? '1' : bar == 'D' ? '2' : '3';
  const std::string_view guard = symbology::kAustraliaPostGuard;
  // The guards lie outside the error correction, so one damaged bar in them loses the row.
  if (!digits.starts_with(guard) || !digits.ends_with(guard)) return std::nullopt;
  const auto data = CorrectAustralianBars(
      std::string_view(digits).substr(guard.size(), digits.size() - 2 * guard.size()));
  if (!data) return std::nullopt;
  auto text = LookUp(std::string_view(*data).substr(0, kSortedBars),
                     symbology::kAustraliaPostNumericPatterns, u"0123456789");
  if (!text) return std::nullopt;
  // Other formats end with the sorting code, and whatever bars follow it are dropped.
  if (!text->starts_with(u"59") && !text->starts_with(u"62")) return text;
  return *text + FromUtf8(std::string_view(*data).substr(kSortedBars));
}

std::optional<PostalText> FourStateGroups::DecodeOriented(std::string_view bars) {
  if (!IsRoyalLength(bars.size())) return std::nullopt;
  // An upright row starts with A and ends with F. Turned over, the F comes first and the A last,
  // as a D.
  const bool isUpsideDown = bars.front() == 'F' && bars.back() == 'D';
  const std::string upright = isUpsideDown ? TurnFourState(bars) : std::string(bars);
  if (upright.front() != 'A' || upright.back() != 'F') return std::nullopt;
  Text text = Decode(upright);
  if (text.empty()) return std::nullopt;
  auto result = SplitCheck(std::move(text), symbology::Rm4sccCheck);
  if (result) result->isUpsideDown = isUpsideDown;
  return result;
}

Text FourStateGroups::Decode(std::string_view bars) {
  Text text;
  // Starts after the start bar, and the strict comparison keeps the stop bar out.
  for (size_t i = 1; i + 4 < bars.size(); i += 4) {
    // The upper and lower halves of four bars are two separate numbers, first bar highest: TDAF
    // gives 0011 rising and 0101 descending. Their places in the same list are row and column, so
    // row 1 and column 2 is character 8.
    int rising = 0, descending = 0;
    for (const char bar : bars.substr(i, 4)) {
      rising = rising << 1 | Rises(bar);
      descending = descending << 1 | Descends(bar);
    }
    const auto& halves = symbology::kRm4sccGroupPatterns;
    const auto* row = std::ranges::find(halves, rising);
    const auto* column = std::ranges::find(halves, descending);
    if (row == std::end(halves) || column == std::end(halves)) return {};
    text += symbology::kRm4sccGroupCharacters[(row - halves) * 6 + (column - halves)];
  }
  return text;
}

// Five bars a digit, check digit included, and one at each end. The shortest are as long as a ZIP
// code.
bool PostnetDigitTables::IsLength(size_t bars) { return bars % 5 == 2 && bars >= 32; }

// Posts give POSTNET 5, 9 or 11 digits, and PLANET 11 or 13.
bool PostnetDigitTables::IsUsualLength(size_t bars, bool isPlanet) {
  // The check digit and two end bars are counted in: 5 digits take 6 * 5 + 2 = 32 bars, and 13
  // take 72.
  return isPlanet ? bars == 62 || bars == 72 : bars == 32 || bars == 52 || bars == 62;
}

std::optional<PostalText> PostnetDigitTables::Decode(std::string_view bars, bool isPlanet) {
  if (!IsLength(bars.size())) return std::nullopt;
  if (bars.front() != 'H' || bars.back() != 'H') return std::nullopt;
  Text text;
  for (size_t i = 1; i + 5 < bars.size(); i += 5) {
    int pattern = 0;
    // PLANET has tall and short bars swapped, so LLHHH there gives the same 11000 as HHLLL in
    // POSTNET, and one table serves both.
    for (const char bar : bars.substr(i, 5)) pattern = pattern << 1 | ((bar == 'H') != isPlanet);
    const auto& digits = symbology::kPostnetDigits;
    const auto* digit = std::ranges::find(digits, pattern);
    if (digit == std::end(digits)) return std::nullopt;
    text += static_cast<char16_t>(u'0' + (digit - digits));
  }
  return SplitCheck(std::move(text), symbology::PostnetCheck);
}

}  // namespace korvo::scanner
