/*
 * Turns ASCII text into the characters that Code 39 and Code 93 have, and pairs of shift and
 * letter back into ASCII. One table of ranges serves both directions: EntryOf searches it by
 * character, FromFullAscii by shift and letter. In Code 93 text the shifts are tokens such as
 * "(+)", which ExpandFullAscii93 writes and Code93Values turns into symbol values.
 */
#include "symbology/full_ascii.h"

#include <iterator>
#include <string>

#include "common/errors.h"
#include "symbology/element_patterns.h"

namespace korvo::symbology {
namespace {

// The characters `first` to `last` are written as `shift` and the letters from `letter` on.
struct FullAsciiEntry {
  char16_t first, last, shift, letter;
};

// The order matters where ranges overlap: EntryOf finds U+007F in the row from 123 on and so gives
// "%T", while the last three rows serve only reading, where "%X", "%Y" and "%Z" give U+007F too.
// "-" and "." have no row, so a caller must copy them before it asks EntryOf.
constexpr FullAsciiEntry kFullAsciiTable[] = {
    {0, 0, u'%', u'U'},     {1, 26, u'$', u'A'},    {27, 31, u'%', u'A'},   {33, 44, u'/', u'A'},
    {47, 47, u'/', u'O'},   {58, 58, u'/', u'Z'},   {59, 63, u'%', u'F'},   {64, 64, u'%', u'V'},
    {91, 95, u'%', u'K'},   {96, 96, u'%', u'W'},   {97, 122, u'+', u'A'},  {123, 127, u'%', u'P'},
    {127, 127, u'%', u'X'}, {127, 127, u'%', u'Y'}, {127, 127, u'%', u'Z'},
};

constexpr TextView kCode93Shifts[] = {u"($)", u"(%)", u"(/)", u"(+)"};
constexpr int kFirstCode93Shift = 43;

bool IsCode39Character(char16_t c) { return kCode39Alphabet.find(c) != TextView::npos; }
bool IsShift(char16_t c) { return TextView(u"$%/+").find(c) != TextView::npos; }

const FullAsciiEntry& EntryOf(char16_t c) {
  for (const FullAsciiEntry& entry : kFullAsciiTable) {
    if (c >= entry.first && c <= entry.last) return entry;
  }
  throw BarcodeException("The character \"" + ToUtf8(TextView(&c, 1)) + "\" is not ASCII.");
}

}  // namespace

Text ExpandFullAscii39(TextView text) {
  Text expanded;
  for (const char16_t c : text) {
    // A shift copied as it is would read as the start of a pair. "+" (43) falls in the row from 33
    // and becomes "/K": 'A' + 43 - 33.
    if (IsCode39Character(c) && !IsShift(c)) {
      expanded += c;
      continue;
    }
    const FullAsciiEntry& entry = EntryOf(c);
    expanded += entry.shift;
    expanded += static_cast<char16_t>(entry.letter + c - entry.first);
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
    const FullAsciiEntry& entry = EntryOf(c);
    // A bracket in the text is written as a pair too, "(" as "(/)H", so in the result a bracket
    // belongs to a token.
    expanded += {u'(', entry.shift, u')', static_cast<char16_t>(entry.letter + c - entry.first)};
  }
  return expanded;
}

std::optional<char16_t> FromFullAscii(char16_t shift, char16_t letter) {
  for (const FullAsciiEntry& entry : kFullAsciiTable) {
    const int last = entry.letter + entry.last - entry.first;
    if (shift == entry.shift && letter >= entry.letter && letter <= last) {
      return static_cast<char16_t>(entry.first + letter - entry.letter);
    }
  }
  return std::nullopt;
}

std::optional<char16_t> Code93FullAsciiTable::Lookup(TextView key) {
  constexpr size_t kLength = 4;
  if (key.size() != kLength || key[0] != u'(' || key[2] != u')') return std::nullopt;
  // Some writers shift to "-" and ".", too, which have characters of their own.
  if (key[1] == u'/' && key[3] >= u'A' && key[3] <= u'O') {
    // "(/)M" gives 33 + 12 = 45, the "-" that no row of the table covers.
    return static_cast<char16_t>(key[3] - u'A' + u'!');
  }
  return FromFullAscii(key[1], key[3]);
}

std::vector<int> Code93Values(TextView text) {
  std::vector<int> values;
  while (!text.empty()) {
    size_t length = 1;
    // No bracket is in the alphabet, so at a token this is npos until the loop below finds which
    // one it is.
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

// Takes 0 to 46: 43 gives "($)", 46 gives "(+)". The guard, 47, has no token.
Text Code93Character(int value) {
  if (value < kFirstCode93Shift) return Text(kCode39Alphabet.substr(value, 1));
  return Text(kCode93Shifts[value - kFirstCode93Shift]);
}

}  // namespace korvo::symbology
