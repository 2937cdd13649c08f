/*
 * Reads, checks and writes GS1 data, which is a row of elements, each an application identifier
 * and its data. SplitGs1Elements cuts text with bracketed identifiers into elements,
 * CheckGs1Lengths or the stricter CheckGs1Elements tests them, and JoinGs1Elements writes them
 * without brackets, with kFnc1 where a reader could not tell the end of an element. Joining checks
 * nothing itself, so errors have to be caught before it. What identifiers exist and how long their
 * data may be comes from one table, which is indexed at compile time.
 */
#include "symbology/gs1.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <string_view>

#include "common/errors.h"
#include "symbology/function_characters.h"
#include "symbology/text_filter.h"

namespace korvo::symbology {
namespace {

// The entry holds the least and the greatest length of the data, without the identifier's own
// digits.
struct AiRow {
  Gs1AiEntry entry;
  std::string_view identifiers;  // single ones and ranges
};

// Identifiers are parted by one space, and both ends of a range have the same number of digits,
// since the parser below takes the length from the number it read last. Row numbers are stored in
// a byte, which allows 255 rows.
constexpr AiRow kAiTable[] = {
    {{1, 1}, "4321-4323"},
    {{1, 2}, "7010"},
    {{1, 3}, "427 7008"},
    {{1, 4}, "7004"},
    {{1, 6}, "242"},
    {{1, 8}, "30 37"},
    {{1, 10}, "7009 8019"},
    {{1, 12}, "7005 8011"},
    {{1, 15}, "3900-3909 3920-3929"},
    {{1, 20}, "10 21 22 243 254 420 710-715 4318 7020-7022 7240 8002 8012"},
    {{1, 25}, "8020"},
    {{1, 28}, "235"},
    {{1, 30}, "90 240 241 250 251 400 403 4308 4319 7002"},
    {{1, 35}, "4300 4301 4310 4311 4320"},
    {{1, 50}, "8009"},
    {{1, 70}, "4302-4306 4312-4316 8200"},
    {{1, 90}, "91-99"},
    {{2, 2}, "20 4307 4317"},
    {{2, 25}, "8013"},
    {{2, 30}, "401 7023 8004 8010"},
    {{3, 3}, "422 424 426"},
    {{3, 15}, "423 425"},
    {{3, 30}, "7230-7239"},
    {{4, 4}, "3940-3943 7040 8111"},
    {{4, 12}, "421"},
    {{4, 18}, "3910-3919 3930-3939"},
    {{4, 30}, "7030-7039"},
    {{5, 34}, "8007"},
    {{6, 6},
     "11-13 15-17 3100-3105 3110-3115 3120-3125 3130-3135 3140-3145 3150-3155 3160-3165 "
     "3200-3205 3210-3215 3220-3225 3230-3235 3240-3245 3250-3255 3260-3265 3270-3275 "
     "3280-3285 3290-3295 3300-3305 3310-3315 3320-3325 3330-3335 3340-3345 3350-3355 "
     "3360-3365 3370-3375 3400-3405 3410-3415 3420-3425 3430-3435 3440-3445 3450-3455 "
     "3460-3465 3470-3475 3480-3485 3490-3495 3500-3505 3510-3515 3520-3525 3530-3535 "
     "3540-3545 3550-3555 3560-3565 3570-3575 3600-3605 3610-3615 3620-3625 3630-3635 "
     "3640-3645 3650-3655 3660-3665 3670-3675 3680-3685 3690-3695 3950-3955 4326 7006 8005"},
    {{6, 12}, "7007"},
    {{8, 12}, "8008"},
    {{10, 10}, "4324 4325 7003"},
    {{13, 13}, "410-417 7001"},
    {{13, 25}, "255"},
    {{13, 30}, "253"},
    {{14, 14}, "01 02 8001"},
    {{14, 30}, "8003"},
    {{17, 17}, "402"},
    {{18, 18}, "00 8006 8017 8018 8026"},
    {{20, 20}, "4309"},
    {{21, 36}, "8112"},
    {{21, 70}, "8110"},
};

// Identifiers of two, three and four digits do not mix: 11 is not 011. They stand behind one
// another.
constexpr size_t kIndexSize = 100 + 1000 + 10000;
// "11" is at 11, "011" at 100 + 11 = 111 and "0011" at 1100 + 11 = 1111.
constexpr size_t IndexOf(size_t length, size_t number) {
  return number + (length == 2 ? 0 : length == 3 ? 100 : 1100);
}

// For each identifier the number of its row, from 1 on; 0 for what is none.
constexpr auto kRowOf = [] {
  std::array<uint8_t, kIndexSize> rowOf{};
  for (size_t row = 0; row < std::size(kAiTable); ++row) {
    const std::string_view text = kAiTable[row].identifiers;
    size_t first = 0, number = 0, length = 0;
    bool isRange = false;
    // Runs one step past the end, so that the last identifier, which no space follows, is entered
    // as well.
    for (size_t i = 0; i <= text.size(); ++i) {
      if (i < text.size() && text[i] >= '0' && text[i] <= '9') {
        number = number * 10 + (text[i] - '0');
        ++length;
        continue;
      }
      // For "91-99" the hyphen sets `first` to 91 and enters 91 alone; at the end `isRange` still
      // holds, `first` stays 91 and 91 to 99 are entered. After a space `first` is the number
      // itself.
      if (!isRange) first = number;
      isRange = i < text.size() && text[i] == '-';
      for (size_t k = first; k <= number; ++k) rowOf[IndexOf(length, k)] = row + 1;
      number = length = 0;
    }
  }
  return rowOf;
}();

// The length of the bracketed identifier that `text` begins with, brackets included, or 0.
size_t BracketLength(TextView text) {
  // Two brackets and at most four digits.
  constexpr size_t kLongest = 6;
  if (!text.starts_with(u'(')) return 0;
  const size_t end = text.substr(0, kLongest).find(u')');
  // A closing bracket at index 2 leaves one digit, as in "(1)", which is too short. Whether the
  // identifier exists is not asked here: "(05)" counts as one.
  if (end == TextView::npos || end < 3) return 0;
  return IsAllDigits(text.substr(1, end - 1)) ? end + 1 : 0;
}

}  // namespace

// The result points into the static table, so it stays valid and nobody has to free it. Null means
// that there is no such identifier.
const Gs1AiEntry* FindGs1Identifier(TextView identifier) {
  if (identifier.size() < 2 || identifier.size() > 4 || !IsAllDigits(identifier)) return nullptr;
  size_t number = 0;
  for (const char16_t c : identifier) number = number * 10 + (c - u'0');
  const int row = kRowOf[IndexOf(identifier.size(), number)];
  return row == 0 ? nullptr : &kAiTable[row - 1].entry;
}

size_t Gs1IdentifierLength(TextView data) {
  // The shortest match can be taken, because no identifier in the table begins with a shorter one.
  // A new row must keep to this.
  for (size_t length = 2; length <= 4 && length <= data.size(); ++length) {
    if (FindGs1Identifier(data.substr(0, length))) return length;
  }
  return 0;
}

// Decided by the first two digits alone, as GS1 fixes it for readers, and not by the table: 7003
// takes exactly 10 characters and needs a separator all the same, while 11 needs none.
bool Gs1NeedsSeparator(TextView element) {
  if (element.size() < 2 || !IsAllDigits(element.substr(0, 2))) return true;
  const int start = (element[0] - u'0') * 10 + (element[1] - u'0');
  return !(start <= 4 || (start >= 11 && start <= 20) || (start >= 31 && start <= 36) ||
           start == 41);
}

Text GtinDigits(TextView text) {
  Text digits = DigitsOnly(text);
  // A GTIN has at most 14 digits, so more of them mean that an identifier stands in front: 16
  // digits from "01" on lose the first two. Just 14 digits that begin with "01" and have no "(01)"
  // before them stay whole.
  const bool hasIdentifier = text.starts_with(u"(01)") || digits.size() > 14;
  if (hasIdentifier && digits.starts_with(u"01")) digits.erase(0, 2);
  return digits;
}

Text WithFnc1(TextView text, TextView mark) {
  // A text that is nothing but the mark has no data to follow it and is returned as it is.
  if (!text.starts_with(mark) || text.size() == mark.size()) return Text(text);
  Text data = kFnc1 + Text(text.substr(mark.size()));
  // With the mark "]C1", "]C110AB", U+001D, "21X" becomes kFnc1, "10AB", kFnc1, "21X".
  std::ranges::replace(data, kGroupSeparator, kFnc1);
  return data;
}

// "(01)123(10)AB" gives {"01", "123"} and {"10", "AB"}. Two to four digits in brackets begin a new
// element wherever they stand, even within data. Text before the first bracket becomes an element
// with an empty identifier, which CheckGs1Elements rejects.
std::vector<Gs1Element> SplitGs1Elements(TextView text) {
  std::vector<Gs1Element> elements;
  while (!text.empty()) {
    const size_t bracket = BracketLength(text);
    // Without a bracket at the start the loop below still moves on by at least one character, so
    // the outer loop ends.
    size_t end = bracket;
    while (end < text.size() && BracketLength(text.substr(end)) == 0) ++end;
    elements.push_back({Text(text.substr(bracket == 0 ? 0 : 1, bracket == 0 ? 0 : bracket - 2)),
                        Text(text.substr(bracket, end - bracket))});
    text.remove_prefix(end);
  }
  return elements;
}

namespace {

// The one length that an identifier's data has; 0 where it varies or the identifier is unknown.
size_t FixedLength(TextView identifier) {
  const Gs1AiEntry* entry = FindGs1Identifier(identifier);
  return entry && entry->IsFixed() ? entry->maxLength : 0;
}

}  // namespace

Text JoinGs1Elements(const std::vector<Gs1Element>& elements) {
  Text joined;
  for (size_t i = 0; i < elements.size(); ++i) {
    const auto& [identifier, data] = elements[i];
    const Text element = identifier + data;
    joined += element;
    // Data of a wrong length would mix with the next element's.
    const size_t fixed = FixedLength(identifier);
    const bool isWrong = fixed != 0 && data.size() != fixed;
    // "(11)1234" has 4 of its 6 characters; with no separator a reader would take the missing 2
    // from the next element. Nothing follows the last element, so it gets none.
    if (i + 1 < elements.size() && (isWrong || Gs1NeedsSeparator(element))) joined += kFnc1;
  }
  return joined;
}

// The lenient check: an unknown identifier passes with one character or more, and data that is too
// long passes where the length may vary. Batch data of 25 characters behind (10) is accepted here,
// but not by CheckGs1Elements, which stops at 20.
void CheckGs1Lengths(const std::vector<Gs1Element>& elements) {
  for (const auto& [identifier, data] : elements) {
    const Gs1AiEntry* entry = FindGs1Identifier(identifier);
    // For a fixed length this is also the greatest one, so the test below asks for equality.
    const size_t least = entry ? entry->minLength : 1;
    if (data.size() >= least && (!entry || !entry->IsFixed() || data.size() == least)) continue;
    throw BarcodeException("The application identifier (" + ToUtf8(identifier) + ") takes " +
                           (entry && entry->IsFixed() ? "" : "at least ") + std::to_string(least) +
                           " characters, not " + std::to_string(data.size()) + ".");
  }
}

// The strict check. A missing identifier or missing data throws ArgumentOutOfRangeException; an
// unknown identifier, a character outside kGs1Characters or a wrong length throws
// BarcodeException. The first error found ends the check, and an empty list passes.
void CheckGs1Elements(const std::vector<Gs1Element>& elements) {
  for (const auto& [identifier, data] : elements) {
    if (identifier.empty()) {
      throw ArgumentOutOfRangeException("\"" + ToUtf8(data) +
                                        "\" has no application identifier in brackets before it.");
    }
    const std::string name = "The application identifier (" + ToUtf8(identifier) + ")";
    if (data.empty()) throw ArgumentOutOfRangeException(name + " has no data.");
    const Gs1AiEntry* entry = FindGs1Identifier(identifier);
    // Has to come before the length test, which reads the entry.
    if (!entry) throw BarcodeException(name + " does not exist.");
    const size_t foreign = data.find_first_not_of(kGs1Characters);
    if (foreign != Text::npos) {
      throw BarcodeException(name + " does not take \"" + ToUtf8(data.substr(foreign, 1)) + "\".");
    }
    const auto length = static_cast<int>(data.size());
    if (length < entry->minLength || length > entry->maxLength) {
      // Reads "takes 6 characters, not 5" for a fixed length and "takes 1 to 20 characters, not
      // 21" for a varying one.
      throw BarcodeException(
          name + " takes " + (entry->IsFixed() ? "" : std::to_string(entry->minLength) + " to ") +
          std::to_string(entry->maxLength) + " characters, not " + std::to_string(length) + ".");
    }
  }
}

}  // namespace korvo::symbology
