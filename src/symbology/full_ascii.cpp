#include "symbology/full_ascii.h"

#include <iterator>
#include <string>

#include "common/errors.h"
#include "symbology/element_patterns.h"

namespace korvo::symbology {
namespace {

// The characters `first` to `last` are written as `shift` and the letters from `letter` on.
struct ShiftRange {
  char16_t first, last, shift, letter;
};

constexpr ShiftRange kShiftRanges[] = {
    {0, 0, u'%', u'U'},     {1, 26, u'$', u'A'},    {27, 31, u'%', u'A'},   {33, 44, u'/', u'A'},
    {47, 47, u'/', u'O'},   {58, 58, u'/', u'Z'},   {59, 63, u'%', u'F'},   {64, 64, u'%', u'V'},
    {91, 95, u'%', u'K'},   {96, 96, u'%', u'W'},   {97, 122, u'+', u'A'},  {123, 127, u'%', u'P'},
    {127, 127, u'%', u'X'}, {127, 127, u'%', u'Y'}, {127, 127, u'%', u'Z'},
};

constexpr TextView kCode93Shifts[] = {u"($)", u"(%)", u"(/)", u"(+)"};
constexpr int kFirstCode93Shift = 43;

bool IsCode39Character(char16_t c) { return kCode39Alphabet.find(c) != TextView::npos; }
bool IsShift(char16_t c) { return TextView(u"$%/+").find(c) != TextView::npos; }

const ShiftRange& ShiftRangeOf(char16_t c) {
  for (const ShiftRange& range : kShiftRanges) {
    if (c >= range.first && c <= range.last) return range;
  }
  throw BarcodeException("The character \"" + ToUtf8(TextView(&c, 1)) + "\" is not ASCII.");
}

}  // namespace

Text ExpandFullAscii39(TextView text) {
  Text expanded;
  for (const char16_t c : text) {
    if (IsCode39Character(c) && !IsShift(c)) {
      expanded += c;
      continue;
    }
    const ShiftRange& range = ShiftRangeOf(c);
    expanded += range.shift;
    expanded += static_cast<char16_t>(range.letter + c - range.first);
  }
  return expanded;
}

Text ExpandFullAscii93(TextView text) {
  Text expanded;
  for (const char16_t c : text) {
    if (IsCode39Character(c)) {
      expanded += c;
      continue;
    }
    const ShiftRange& range = ShiftRangeOf(c);
    expanded += {u'(', range.shift, u')', static_cast<char16_t>(range.letter + c - range.first)};
  }
  return expanded;
}

std::optional<char16_t> FromFullAscii(char16_t shift, char16_t letter) {
  for (const ShiftRange& range : kShiftRanges) {
    const int last = range.letter + range.last - range.first;
    if (shift == range.shift && letter >= range.letter && letter <= last) {
      return static_cast<char16_t>(range.first + letter - range.letter);
    }
  }
  return std::nullopt;
}

std::vector<int> Code93Values(TextView text) {
  std::vector<int> values;
  while (!text.empty()) {
    size_t length = 1;
    size_t value = kCode39Alphabet.find(text.front());
    for (int i = 0; i < std::ssize(kCode93Shifts); ++i) {
      if (!text.starts_with(kCode93Shifts[i])) continue;
      value = kFirstCode93Shift + i;
      length = kCode93Shifts[i].size();
    }
    if (value == TextView::npos) {
      throw BarcodeException("\"" + ToUtf8(text.substr(0, 3)) +
                             "\" does not begin with a Code 93 character.");
    }
    values.push_back(static_cast<int>(value));
    text.remove_prefix(length);
  }
  return values;
}

Text Code93Character(int value) {
  if (value < kFirstCode93Shift) return Text(kCode39Alphabet.substr(value, 1));
  return Text(kCode93Shifts[value - kFirstCode93Shift]);
}

}  // namespace korvo::symbology
