/*
 * Computes check characters. Most symbologies are described by a CheckSum constant, from which
 * Check gets the remainder through Rest and turns it into text. Code 93 calls Rest directly
 * because its second sum also covers the first result, while Code 128, Code 16K and RM4SCC have
 * loops of their own. ComputeCheckText picks the function for a symbology from kRows and answers
 * empty data itself, so the functions it calls get at least one character.
 */
#include "symbology/check_characters.h"

#include <array>
#include <numeric>
#include <span>
#include <string>
#include <vector>

#include "common/errors.h"
#include "common/numbers.h"
#include "symbology/element_patterns.h"
#include "symbology/full_ascii.h"
#include "symbology/text_filter.h"

namespace korvo::symbology {
namespace {

// Each character's value times its weight, added up. The weights come again and again.
struct CheckSum {
  enum From { Left, Right };

  TextView characters;  // each one's place is its value; without any, its code is
  From from;            // where the weights begin
  std::span<const int> weights;
  int modulus;
  TextView written;         // the check character for each rest; a number where there is none
  bool addsDigits = false;  // a product of two digits counts as their sum
};

constexpr int kOnes[] = {1};
constexpr int kThreeAndOne[] = {3, 1};
constexpr int kTwoAndOne[] = {2, 1};
constexpr int kFourAndNine[] = {4, 9};
// Counted from the right, six digits get the weights 2 to 7 and seven get 1 to 7, so one table
// serves both lengths.
constexpr int kOfPzn[] = {7, 6, 5, 4, 3, 2, 1};
constexpr int kOfParcel[] = {8, 6, 4, 2, 3, 5, 9, 7};
// The 0 is at the ninth place, so the check character inside the number has no influence on its
// own result.
constexpr int kOfVin[] = {8, 7, 6, 5, 4, 3, 2, 10, 0, 9, 8, 7, 6, 5, 4, 3, 2};
constexpr auto kRising = [] {
  std::array<int, 20> weights{};
  std::iota(weights.begin(), weights.end(), 1);
  return weights;
}();
// Weights 1 to `last`, after which Rest starts over at 1. `last` can be 20 at most, the length of
// kRising.
constexpr std::span<const int> UpTo(size_t last) { return std::span(kRising).first(last); }

// Indexed by the remainder: 3 gives 7, and 0 gives 0 rather than 10.
constexpr TextView kToTen = u"0987654321";  // what lifts the sum to a multiple of 10

using enum CheckSum::From;

constexpr CheckSum kGtinSum{kDigits, Right, kThreeAndOne, 10, kToTen};
constexpr CheckSum kIdentcodeSum{kDigits, Left, kFourAndNine, 10, kToTen};
constexpr CheckSum kMsiSum{kDigits, Right, kTwoAndOne, 10, kToTen, true};
constexpr CheckSum kOpcSum{kDigits, Left, kTwoAndOne, 10, kToTen, true};
constexpr CheckSum kPostnetSum{kDigits, Right, kOnes, 10, kToTen};
constexpr CheckSum kPznSum{kDigits, Right, kOfPzn, 11, kDigits};
// A remainder r is written as 11 - r, except that 0 gives 5 and 1 gives 0.
constexpr CheckSum kParcelSum{kDigits, Left, kOfParcel, 11, u"50987654321"};
constexpr CheckSum kVinSum{kDigits, Left, kOfVin, 11, u"0123456789X"};
constexpr CheckSum kCode39Sum{kCode39Alphabet, Right, kOnes, 43, kCode39Alphabet};
// Both tables are empty because the data are already values and only Rest is called with these
// two.
constexpr CheckSum kCode93FirstSum{{}, Right, UpTo(20), 47, {}};
constexpr CheckSum kCode93SecondSum{{}, Right, UpTo(15), 47, {}};
constexpr CheckSum kCode11FirstSum{kCode11Alphabet, Right, UpTo(10), 11, kCode11Alphabet};

int ValueOf(char16_t c, TextView characters) {
  if (characters.empty()) return c;
  const size_t value = characters.find(c);
  if (value != TextView::npos) return static_cast<int>(value);
  throw FormatException("\"" + ToUtf8(TextView(&c, 1)) + "\" is not among " + ToUtf8(characters) +
                        ".");
}

int Rest(const CheckSum& check, TextView data) {
  int64_t sum = 0;
  for (size_t i = 0; i < data.size(); ++i) {
    // From the right, the last character has place 0. GTIN data "12" give 2 * 3 + 1 * 1 = 7, which
    // kToTen writes as 3.
    const size_t place = check.from == CheckSum::Left ? i : data.size() - 1 - i;
    const int product =
        ValueOf(data[i], check.characters) * check.weights[place % check.weights.size()];
    // A product of 14 counts as 1 + 4 = 5.
    sum += check.addsDigits ? product / 10 + product % 10 : product;
  }
  return static_cast<int>(sum % check.modulus);
}

Text Check(const CheckSum& check, TextView data) {
  const auto rest = static_cast<size_t>(Rest(check, data));
  return rest < check.written.size() ? Text(1, check.written[rest])
                                     : FromUtf8(std::to_string(rest));
}

}  // namespace

Text GtinCheck(TextView digits) { return Check(kGtinSum, digits); }
Text IdentcodeCheck(TextView digits) { return Check(kIdentcodeSum, digits); }
Text MsiCheck(TextView digits) { return Check(kMsiSum, digits); }
Text OpcCheck(TextView digits) { return Check(kOpcSum, digits); }
Text PostnetCheck(TextView digits) { return Check(kPostnetSum, digits); }
Text PznCheck(TextView digits) { return Check(kPznSum, digits); }
Text Code39Check(TextView data) { return Check(kCode39Sum, data); }
Text Code39ExtendedCheck(TextView text) { return Code39Check(ExpandFullAscii39(text)); }

Text SwissPostParcelCheck(TextView digits) {
  // substr would quietly take fewer than eight digits, so the eighth is asked for first.
  At(digits, std::size(kOfParcel) - 1);
  return Check(kParcelSum, digits.substr(0, std::size(kOfParcel)));
}

Text VinCheck(TextView vin) {
  constexpr TextView kLetters = u"12345678012345070923456789";  // of A to Z; I, O and Q don't occur
  if (vin.size() != std::size(kOfVin)) return {};
  Text digits(vin);
  for (char16_t& c : digits) {
    // Letters become digits before the sum. Other characters, lower case letters among them, count
    // as 0 instead of raising an error.
    if (!IsDigit(c)) c = c >= u'A' && c <= u'Z' ? kLetters[c - u'A'] : u'0';
  }
  return Check(kVinSum, digits);
}

Text Code11Check(TextView data) {
  return Code11Checks(9, data).substr(0, data.size() > 9 ? 2 : 1);  // as it has always been here
}

Text Code11Checks(int secondModulus, TextView data) {
  const CheckSum second{kCode11Alphabet, Right, UpTo(9), secondModulus, kCode11Alphabet};
  const Text first = Check(kCode11FirstSum, data);
  // The second sum includes the first check character, which gets weight 1 and moves the last
  // character of the data to weight 2.
  return first + Check(second, Text(data) + first);
}

Text Code93Check(TextView data) {
  const std::vector<int> found = Code93Values(data);
  Text values(found.begin(), found.end());
  const int first = Rest(kCode93FirstSum, values);
  // Must come before the second sum, in which this value has weight 1.
  values += static_cast<char16_t>(first);
  return Code93Character(first) + Code93Character(Rest(kCode93SecondSum, values));
}

// The weights of the others have no end, or are none at all.

Text Code128Check(TextView codewords) {
  // The start character and the one after it both have weight 1: 104, 33, 34 give 104 + 33 + 68 =
  // 205, so 102. Empty input is not allowed, as front() needs an element.
  int64_t sum = codewords.front();
  for (size_t i = 1; i < codewords.size(); ++i) sum += static_cast<int64_t>(codewords[i] * i);
  return Text(1, static_cast<char16_t>(sum % 103));
}

Text Code16KCheck(TextView values) {
  int64_t first = 0, second = 0;
  for (size_t i = 0; i < values.size(); ++i) {
    first += static_cast<int64_t>(values[i] * (i + 2));
    second += static_cast<int64_t>(values[i] * (i + 1));
  }
  first %= 107;
  // The first check value is the last term of the second sum. Values 5 and 7 give 10 + 21 = 31,
  // then 5 + 14 + 31 * 3 = 112, so "31;5".
  second += first * (std::ssize(values) + 1);
  return FromUtf8(std::to_string(first) + ";" + std::to_string(second % 107));
}

Text Rm4sccCheck(TextView data) {
  constexpr TextView kTable = kCode39Alphabet.substr(0, 36);  // six rows of six
  size_t row = 0, column = 0;
  for (const char16_t c : data) {
    const size_t index = kTable.find(c);
    if (index == TextView::npos) continue;
    row += index / 6 + 1;
    column += index % 6 + 1;
  }
  // Rows and columns count from 1 in the sums, and adding 5 before the modulo brings them back to
  // 0 to 5. Indexes 0 and 35 add up to row 7 and column 7, which gives index 0.
  return Text(1, kTable[(row + 5) % 6 * 6 + (column + 5) % 6]);
}

Text CheckSumFactory::ComputeCheckText(SymbologyType type, TextView data) {
  const auto* row = std::ranges::find(kRows, type, &Row::symbology);
  return row == std::end(kRows) || data.empty() ? Text() : row->compute(data);
}

Text CheckSumFactory::ComputeCheckText(BarCodeReadType type, TextView data) {
  return ComputeCheckText(ToSymbologyFlag(type), data);
}

}  // namespace korvo::symbology
