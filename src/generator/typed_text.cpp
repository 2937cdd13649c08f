#include "generator/typed_text.h"

#include <algorithm>
#include <string>

#include "common/string_compare.h"
#include "generator/symbologies.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// What a space or a hyphen that keeps words on one line looks like.
char16_t PlainOf(char16_t c) {
  constexpr char16_t kHyphen = 0x2010, kNoBreakHyphen = 0x2011, kNoBreakSpace = 0xA0;
  if (c == kHyphen || c == kNoBreakHyphen) return u'-';
  return c >= kNoBreakSpace && symbology::IsBlank({&c, 1}) ? u' ' : c;
}

Text WithoutUnseen(TextView text, const Alphabet& alphabet) {
  const auto isUnseen = [&alphabet](char16_t c) {
    return !alphabet.Holds(c) && (symbology::IsBlank({&c, 1}) || symbology::IsInvisible(c));
  };
  while (!text.empty() && isUnseen(text.front())) text.remove_prefix(1);
  while (!text.empty() && isUnseen(text.back())) text.remove_suffix(1);

  Text seen;
  for (const char16_t c : text) {
    if (alphabet.Holds(c)) {
      seen += c;
    } else if (!symbology::IsInvisible(c)) {
      seen += alphabet.Holds(PlainOf(c)) ? PlainOf(c) : c;
    }
  }
  return seen;
}

bool BeginsWithWord(TextView text, TextView word) {
  const bool goesOn = text.size() > word.size() && symbology::IsLetter(text[word.size()]);
  return !goesOn && StringCompare::EqualsIgnoreCase(text.substr(0, word.size()), word);
}

// Up to a digit, a letter or the bracket of an identifier.
TextView WithoutSigns(TextView text) {
  while (!text.empty() && symbology::IsSign(text[0]) && text[0] != u'(') text.remove_prefix(1);
  return text;
}

// Without the "13" of "13: 978...", which tells how many digits follow. The last may be an X.
TextView WithoutCount(TextView text) {
  constexpr size_t kFewest = 7;
  const auto end = std::ranges::find_if_not(text, symbology::IsDigit);
  const TextView number(end, text.end());
  const size_t digits = symbology::DigitsOnly(number).size();
  for (const size_t count : {digits, digits + 1}) {
    if (count >= kFewest && TextView(text.begin(), end) == FromUtf8(std::to_string(count))) {
      return WithoutSigns(number);
    }
  }
  return text;
}

// Without the fraction that a spreadsheet shows of a whole number.
TextView WithoutFraction(TextView text) {
  for (const TextView fraction : {u".0", u",0", u".00", u",00"}) {
    const TextView number = text.substr(0, text.size() - std::min(text.size(), fraction.size()));
    if (text.ends_with(fraction) && symbology::IsAllDigits(number)) return number;
  }
  return text;
}

}  // namespace

Text ReadTypedText(TextView text, const Symbology& symbology) {
  const Text seen = WithoutUnseen(text, symbology.alphabet);
  const bool isNumber = symbology.alphabet.IsSeparator(u'.');
  if (!isNumber) return seen;
  // Behind a word, the number is whole: "EAN 12345670" is no EAN-13 that lacks digits.
  const TextView number = WithoutFraction(WithoutWords(seen, symbology.options.words));
  const bool isWhole = symbology::DigitsOnly(number).size() > static_cast<size_t>(symbology.digits);
  return Text(isWhole ? number : WithoutFraction(seen));
}

TextView WithoutWords(TextView text, TextView words) {
  for (TextView left = words; !left.empty();) {
    const TextView word = left.substr(0, left.find(u' '));
    left.remove_prefix(std::min(left.size(), word.size() + 1));
    if (!BeginsWithWord(text, word)) continue;
    text = WithoutCount(WithoutSigns(text.substr(word.size())));
    left = words;
  }
  return text;
}

TextView WithoutAsterisks(TextView text) {
  const bool isFramed = text.size() > 2 && text.starts_with(u'*') && text.ends_with(u'*');
  return isFramed ? text.substr(1, text.size() - 2) : text;
}

}  // namespace korvo::generator
