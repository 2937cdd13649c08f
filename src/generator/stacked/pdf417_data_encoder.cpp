/*
 * Packs text into PDF417 codewords, numbers from 0 to 899. Pdf417DataEncoder tries digits first,
 * then text, and falls back on bytes. The numeric and byte compactors convert fixed groups to base
 * 900 and put a latch or shift codeword in front. The text compactor cuts the text into segments,
 * picks a switch between sub-modes for each, and writes two values per codeword. It has no leading
 * latch, because a symbol starts in text mode.
 */
#include "generator/stacked/pdf417_data_encoder.h"

#include <algorithm>
#include <bit>

#include "symbology/pdf417_tables.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::Pdf417Codeword;

// With the 1 in front, 44 digits stay below 2 * 10^44, which is just under 900^15, so 15 codewords
// hold them.
constexpr size_t kDigitGroup = 44;
constexpr size_t kByteGroup = 6, kByteGroupCodewords = 5;
// As the last value it only switches the sub-mode, with no character behind it to be affected.
constexpr int kPadValue = 29;

// In the order of the bits of SubModes, since ValueOf takes the number of the bit as the index.
constexpr TextView kSubModes[] = {symbology::kPdf417Alpha, symbology::kPdf417Lower,
                                  symbology::kPdf417Mixed, symbology::kPdf417Punctuation};

// With a 1 before them, as a number to the base of 900.
void AppendDigitGroup(TextView digits, Pdf417Codewords& codewords) {
  // The 1 keeps leading zeros: "05" becomes 105, not 5. "123" becomes 1123, that is 1 * 900 + 223,
  // and is written as 1, 223.
  Pdf417Codewords group{1};  // from the lowest
  for (const char16_t digit : digits) {
    int carry = digit - u'0';
    for (uint16_t& codeword : group) {
      carry += 10 * codeword;
      codeword = static_cast<uint16_t>(carry % 900);
      carry /= 900;
    }
    // One new place is enough: the carry is at most (10 * 899 + 9) / 900, which is 9.
    if (carry > 0) group.push_back(static_cast<uint16_t>(carry));
  }
  codewords.insert(codewords.end(), group.rbegin(), group.rend());
}

}  // namespace

Pdf417Codewords Pdf417DataEncoder::Encode(TextView text, Pdf417DataMode asked) {
  if (asked == Pdf417DataMode::Text || asked == Pdf417DataMode::Numeric) {
    if (symbology::IsAllDigits(text)) return Pdf417NumericCompactor::Encode(text);
    if (!symbology::IsBlank(text)) {
      // No result means that text mode cannot write it, and the bytes below take over.
      if (const auto codewords = Pdf417TextCompactor::Encode(text)) return *codewords;
    }
  }
  return Pdf417ByteCompactor::Encode(text);
}

Pdf417Codewords Pdf417NumericCompactor::Encode(TextView digits) {
  Pdf417Codewords codewords = EncodeDigits(digits);
  codewords.insert(codewords.begin(), Pdf417Codeword::kNumericLatch);
  return codewords;
}

Pdf417Codewords Pdf417NumericCompactor::EncodeDigits(TextView digits) {
  Pdf417Codewords codewords;
  // Each group is a number of its own: 50 digits are converted as 44 and 6.
  for (size_t i = 0; i < digits.size(); i += kDigitGroup) {
    AppendDigitGroup(digits.substr(i, kDigitGroup), codewords);
  }
  return codewords;
}

Pdf417Codewords Pdf417ByteCompactor::Encode(TextView bytes) {
  if (bytes.size() == 1) return {Pdf417Codeword::kByteShift, bytes[0]};
  // The latch tells a reader whether single bytes follow the groups of six. Eight bytes take the
  // latch, 5 codewords and 2 more.
  Pdf417Codewords codewords{bytes.size() % kByteGroup == 0 ? Pdf417Codeword::kFullByteLatch
                                                           : Pdf417Codeword::kByteLatch};
  size_t i = 0;
  for (; i + kByteGroup <= bytes.size(); i += kByteGroup) {
    uint64_t value = 0;
    for (const char16_t byte : bytes.substr(i, kByteGroup)) value = value << 8 | byte;
    codewords.resize(codewords.size() + kByteGroupCodewords);
    // Filled from the back, since the remainder is the lowest place. The bytes 1 to 6 give 1, 620,
    // 89, 74, 846.
    for (size_t place = 1; place <= kByteGroupCodewords; ++place) {
      codewords[codewords.size() - place] = value % 900;
      value /= 900;
    }
  }
  codewords.insert(codewords.end(), bytes.begin() + i, bytes.end());
  return codewords;
}

int Pdf417TextCompactor::SubModesOf(char16_t character) {
  int subModes = 0;
  for (const SubModes subMode : {kAlpha, kLower, kMixed, kPunctuation}) {
    if (ValueOf(subMode, character) >= 0) subModes |= subMode;
  }
  return subModes;
}

int Pdf417TextCompactor::ValueOf(SubModes subMode, char16_t character) {
  // A NUL counts as absent from all sub-modes, even where a table has one.
  if (character == 0) return -1;
  const size_t value = kSubModes[std::countr_zero<unsigned>(subMode)].find(character);
  return value == TextView::npos ? -1 : static_cast<int>(value);
}

std::vector<Pdf417TextCompactor::Segment> Pdf417TextCompactor::DivideIntoSegments(TextView text) {
  std::vector<Segment> segments;
  while (!text.empty()) {
    const int subModes = SubModesOf(text[0]);
    // The first character sets the sub-modes, and later ones may stand in more but not in fewer.
    // If it stands in none, the rest of the text becomes one segment with 0, for which
    // ChooseTransition finds nothing.
    const auto isOfAll = [=](char16_t c) { return (SubModesOf(c) & subModes) == subModes; };
    const size_t length = std::ranges::find_if_not(text, isOfAll) - text.begin();
    const TextView segment = text.substr(0, length);
    text.remove_prefix(length);

    // Capitals behind small letters, or behind these and a sign, are shifted to one by one.
    const size_t count = segments.size();
    const auto before = [&](size_t distance) {
      return distance > count ? 0 : segments[count - distance].subModes;
    };
    const bool followsLower =
        before(1) == kLower || (before(1) == kPunctuation && before(2) == kLower);
    if (subModes != kAlpha || !followsLower) {
      segments.push_back({segment, subModes});
      continue;
    }
    // ChooseTransition has a way from small letters to capitals for one character only, so a
    // longer segment would make Encode give up. In "aBC", B and C each get their own shift.
    for (size_t i = 0; i < length; ++i) segments.push_back({segment.substr(i, 1), subModes});
  }
  return segments;
}

std::optional<Pdf417TextCompactor::Transition> Pdf417TextCompactor::ChooseTransition(
    SubModes from, const Segment& segment) {
  // This may be a set of several sub-modes. The tests run from capitals to punctuation, and the
  // first that fits decides.
  const int to = segment.subModes;
  const bool isOne = segment.text.size() == 1;
  if (to & kAlpha) {
    if (from == kMixed) return Transition{kAlpha, false, 28};
    if (from == kPunctuation) return Transition{kAlpha, false, 29};
    if (from == kLower && isOne) return Transition{kAlpha, true, 27};
  }
  if (to & kLower && (from == kAlpha || from == kMixed)) return Transition{kLower, false, 27};
  if (to & kMixed && (from == kAlpha || from == kLower)) return Transition{kMixed, false, 28};
  if (to & kPunctuation) {
    // Longer runs of punctuation are reached from the mixed sub-mode alone. From letters there is
    // only the shift for a single sign, and the text ends up as bytes.
    if (from == kMixed && !isOne) return Transition{kPunctuation, false, 25};
    if (from != kPunctuation && isOne) return Transition{kPunctuation, true, 29};
  }
  return std::nullopt;
}

std::optional<Pdf417Codewords> Pdf417TextCompactor::Encode(TextView text) {
  std::vector<int> values;
  SubModes latched = kAlpha;
  for (const Segment& segment : DivideIntoSegments(text)) {
    SubModes subMode = latched;
    if (segment.subModes != latched) {
      const auto transition = ChooseTransition(latched, segment);
      if (!transition) return std::nullopt;
      values.push_back(transition->code);
      subMode = transition->subMode;
      // After a shift the next segment starts from the old sub-mode again.
      if (!transition->isShift) latched = subMode;
    }
    for (const char16_t c : segment.text) values.push_back(ValueOf(subMode, c));
  }
  if (values.size() % 2 != 0) values.push_back(kPadValue);
  Pdf417Codewords codewords;
  for (size_t i = 0; i < values.size(); i += 2) {
    // "Ab1" gives 0, then 27 and 1 for b, 28 and 1 for the digit, and 29 as padding: the codewords
    // 27, 58 and 59.
    codewords.push_back(static_cast<uint16_t>(30 * values[i] + values[i + 1]));
  }
  return codewords;
}

}  // namespace korvo::generator
