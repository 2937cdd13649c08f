// How DataBar Expanded packs GS1 elements into bits (ISO/IEC 24724, 7.2.5).
#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "common/errors.h"
#include "generator/linear/databar_renderers.h"
#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::Gs1Element;
using symbology::IsDigit;
using symbology::kFnc1;
using symbology::ToBinaryChars;

constexpr int kCharacterBits = 12, kFewestBits = 36;

int64_t ToNumber(TextView digits) {
  int64_t value = 0;
  for (const char16_t digit : digits) value = value * 10 + (digit - u'0');
  return value;
}

// Pairs of digits, capital letters, or all characters of ISO/IEC 646. A field begins with digits
// and may change between the three modes everywhere; of all ways to write it this finds the
// shortest.
class GeneralPurposeField {
 public:
  // `used` bits stand before the field.
  GeneralPurposeField(TextView text, size_t used)
      : text_(text), used_(static_cast<int>(used)), steps_(kModes * (text.size() + 1)) {}

  std::string Encode() {
    StepAt(0, kNumeric).total = 0;
    for (size_t position = 0; position < text_.size(); ++position) {
      ChangeModes(position);
      TakeNumeric(position);
      TakeCharacter(position);
    }
    int mode = kNumeric;
    for (const int other : {kAlphanumeric, kIso646}) {
      if (StepAt(text_.size(), other).total < StepAt(text_.size(), mode).total) mode = other;
    }
    std::string bits = BitsUpTo(&StepAt(text_.size(), mode));
    Pad(bits, mode);
    return bits;
  }

 private:
  enum Mode { kNumeric, kAlphanumeric, kIso646, kModes };

  static constexpr int kUnreached = 1'000'000'000;
  static constexpr TextView kAlphanumericSigns = u"*,-./";
  static constexpr TextView kIso646Signs = u"!\"%&'()*+,-./:;<=>?_ ";

  // The last code on the shortest way to a place in the text and a mode.
  struct Step {
    int total = kUnreached;  // bits up to here
    const Step* previous = nullptr;
    int value = 0, width = 0;
  };

  static bool IsDigitOrFnc1(char16_t c) { return IsDigit(c) || c == kFnc1; }
  static int ValueOf(char16_t c) { return c == kFnc1 ? 10 : c - u'0'; }

  Step& StepAt(size_t position, int mode) { return steps_[kModes * position + mode]; }

  void Offer(const Step& from, Step& to, int value, int width) {
    if (from.total + width < to.total) to = {from.total + width, &from, value, width};
  }

  void ChangeModes(size_t position) {
    Step* const at = &StepAt(position, 0);
    for (int round = 0; round < 2; ++round) {  // from digits to ISO/IEC 646 it takes two codes
      Offer(at[kNumeric], at[kAlphanumeric], 0, 4);
      Offer(at[kAlphanumeric], at[kNumeric], 0, 3);
      Offer(at[kAlphanumeric], at[kIso646], 4, 5);
      Offer(at[kIso646], at[kAlphanumeric], 4, 5);
      Offer(at[kIso646], at[kNumeric], 0, 3);
    }
  }

  void TakeNumeric(size_t position) {
    const TextView rest = text_.substr(position, 2);
    const Step& from = StepAt(position, kNumeric);
    if (rest.size() == 2 && IsDigitOrFnc1(rest[0]) && IsDigitOrFnc1(rest[1]) &&
        rest != Text(2, kFnc1)) {
      Offer(from, StepAt(position + 2, kNumeric), 11 * ValueOf(rest[0]) + ValueOf(rest[1]) + 8, 7);
    }
    if (rest.size() > 1 || !IsDigit(rest[0])) return;
    // The shorter form of a last digit can only be told apart by how few bits follow it.
    const int digit = ValueOf(rest[0]), left = BitsLeft(from.total);
    const bool isShort = left >= 4 && left <= 6;
    Offer(from, StepAt(position + 1, kNumeric), isShort ? digit + 1 : 11 * digit + 18,
          isShort ? 4 : 7);
  }

  void TakeCharacter(size_t position) {
    const char16_t c = text_[position];
    const auto offer = [&](Mode mode, Mode next, int value, int width) {
      Offer(StepAt(position, mode), StepAt(position + 1, next), value, width);
    };
    if (IsDigitOrFnc1(c)) {  // a separator leads back to digits
      for (const Mode mode : {kAlphanumeric, kIso646}) {
        offer(mode, c == kFnc1 ? kNumeric : mode, ValueOf(c) + 5, 5);
      }
      return;
    }
    const size_t plainSign = kAlphanumericSigns.find(c), sign = kIso646Signs.find(c);
    const bool isCapital = c >= u'A' && c <= u'Z';
    if (isCapital) offer(kAlphanumeric, kAlphanumeric, c - u'A' + 32, 6);
    if (plainSign != TextView::npos) {
      offer(kAlphanumeric, kAlphanumeric, static_cast<int>(plainSign) + 58, 6);
    }
    if (symbology::IsLetter(c)) {
      offer(kIso646, kIso646, isCapital ? c - u'A' + 64 : c - u'a' + 90, 7);
    } else if (sign != TextView::npos) {
      offer(kIso646, kIso646, static_cast<int>(sign) + 232, 8);
    } else {
      throw BarcodeException("DataBar Expanded cannot hold the character '" + ToUtf8(Text(1, c)) +
                             "'.");
    }
  }

  static std::string BitsUpTo(const Step* last) {
    std::vector<const Step*> way;
    for (; last->previous; last = last->previous) way.push_back(last);
    std::string bits;
    for (auto step = way.rbegin(); step != way.rend(); ++step) {
      bits += ToBinaryChars((*step)->value, (*step)->width);
    }
    return bits;
  }

  // From the bits of this field up to the end of the symbol as it stands.
  int BitsLeft(int bits) const {
    const int total = used_ + bits;
    return total < kFewestBits ? kFewestBits - total
                               : (kCharacterBits - total % kCharacterBits) % kCharacterBits;
  }

  void Pad(std::string& bits, int mode) const {
    const int left = BitsLeft(static_cast<int>(bits.size()));
    std::string padding = mode == kNumeric ? "0000" : "";
    while (static_cast<int>(padding.size()) < left) padding += "00100";
    bits += padding.substr(0, left);
  }

  const TextView text_;
  const int used_;
  std::vector<Step> steps_;  // for each place in the text and each mode
};

// A GTIN of 13 or 14 digits from its digit `first` on; the check digit is left out.
std::string EncodeGtin(TextView gtin, size_t first) {
  std::string bits = first == 0 ? ToBinaryChars(gtin[0] - u'0', 4) : "";
  for (size_t i = 1; i < 13; i += 3) bits += ToBinaryChars(ToNumber(gtin.substr(i, 3)), 10);
  return bits;
}

// What stands before the general purpose field, and which elements it holds already.
struct Method {
  std::string code;
  bool tellsLength = false;  // two bits behind the code
  std::string fields;
  size_t elements = 0;
  Text rest;  // data of the last element that no field holds
};

bool IsMeasure(const Gs1Element& element, TextView family) {
  return element.identifier.size() == 4 && element.identifier.starts_with(family);
}

// Weight and date of goods that are weighed, in all 16 combinations of identifiers.
std::optional<Method> DatedGoods(const Gs1Element& gtin, const Gs1Element& weight,
                                 const Gs1Element& date) {
  constexpr TextView kDates[] = {u"11", u"13", u"15", u"17"};
  const int64_t number = ToNumber(weight.data);
  for (int i = 0; i < 4; ++i) {
    if (date.identifier != kDates[i] || number > 99999) continue;
    const int64_t year = ToNumber(TextView(date.data).substr(0, 2));
    const int64_t month = ToNumber(TextView(date.data).substr(2, 2));
    const int64_t day = ToNumber(TextView(date.data).substr(4, 2));
    if (month < 1 || month > 12 || day > 31) return std::nullopt;
    const int64_t places = weight.identifier[3] - u'0';
    return Method{"0111" + ToBinaryChars(i * 2 + (weight.identifier[1] - u'1'), 3),
                  false,
                  EncodeGtin(gtin.data, 1) + ToBinaryChars(places * 100000 + number, 20) +
                      ToBinaryChars(year * 384 + (month - 1) * 32 + day, 16),
                  3,
                  {}};
  }
  return std::nullopt;
}

std::optional<Method> WeighedGoods(const Gs1Element& gtin, const Gs1Element& weight) {
  const struct {
    TextView identifier;
    int64_t most, offset;
    std::string_view code;
  } kinds[] = {
      {u"3103", 32767, 0, "0100"}, {u"3202", 9999, 0, "0101"}, {u"3203", 22767, 10000, "0101"}};
  const int64_t number = ToNumber(weight.data);
  for (const auto& kind : kinds) {
    if (weight.identifier != kind.identifier || number > kind.most) continue;
    return Method{std::string(kind.code),
                  false,
                  EncodeGtin(gtin.data, 1) + ToBinaryChars(number + kind.offset, 15),
                  2,
                  {}};
  }
  return std::nullopt;
}

std::optional<Method> PricedGoods(const Gs1Element& gtin, const Gs1Element& price) {
  const bool hasCurrency = IsMeasure(price, u"393");
  if ((!hasCurrency && !IsMeasure(price, u"392")) || price.identifier[3] > u'3')
    return std::nullopt;
  Method method{hasCurrency ? "01101" : "01100", true,
                EncodeGtin(gtin.data, 1) + ToBinaryChars(price.identifier[3] - u'0', 2), 2,
                price.data};
  if (hasCurrency) {
    method.fields += ToBinaryChars(ToNumber(TextView(price.data).substr(0, 3)), 10);
    method.rest.erase(0, 3);
  }
  return method;
}

Method ChooseMethod(const std::vector<Gs1Element>& elements) {
  if (elements[0].identifier != u"01") return {"00", true, "", 0, {}};
  const Gs1Element& gtin = elements[0];
  std::optional<Method> method;
  if (elements.size() > 1 && gtin.data[0] == u'9') {
    const bool hasWeight = IsMeasure(elements[1], u"310") || IsMeasure(elements[1], u"320");
    if (elements.size() == 3 && hasWeight) method = DatedGoods(gtin, elements[1], elements[2]);
    if (elements.size() == 2 && hasWeight) method = WeighedGoods(gtin, elements[1]);
    if (!hasWeight) method = PricedGoods(gtin, elements[1]);
  }
  return method.value_or(Method{"1", true, EncodeGtin(gtin.data, 0), 1, {}});
}

// Dates, measures and prices are packed as numbers.
bool IsNumber(TextView identifier) {
  return identifier == u"01" || identifier[0] == u'3' ||
         (identifier >= TextView(u"11") && identifier <= TextView(u"17"));
}

// What an identifier's data is, of a text that begins with it: a fixed length, or all up to the
// next separator.
TextView DataOf(TextView identifier, TextView text) {
  const symbology::Gs1AiEntry* entry = symbology::FindGs1Identifier(identifier);
  return text.substr(
      0, entry && entry->IsFixed() ? entry->maxLength : text.find(symbology::kGroupSeparator));
}

// Elements with and without brackets.
std::vector<Gs1Element> ReadElements(TextView text) {
  std::vector<Gs1Element> elements;
  for (const Gs1Element& bracketed : symbology::SplitGs1Elements(text)) {
    TextView identifier = bracketed.identifier, rest = bracketed.data;
    do {
      if (rest.starts_with(symbology::kGroupSeparator)) rest.remove_prefix(1);
      if (identifier.empty()) {
        identifier = rest.substr(0, symbology::Gs1IdentifierLength(rest));
        rest.remove_prefix(identifier.size());
      }
      const TextView data = identifier.empty() ? rest : DataOf(identifier, rest);
      elements.push_back({Text(identifier), Text(data)});
      rest.remove_prefix(data.size());
      identifier = {};
    } while (!rest.empty());
  }
  return elements;
}

}  // namespace

// Measures belong to numbers that begin with 9.
std::vector<Gs1Element> ReadExpandedElements(TextView text) {
  std::vector<Gs1Element> elements = ReadElements(text);
  bool isVariable = false;
  for (auto& [identifier, data] : elements) {
    if (identifier.empty()) {
      throw BarcodeException("\"" + ToUtf8(data) +
                             "\" has no application identifier before it, such as (01).");
    }
    if (IsNumber(identifier) && !symbology::IsAllDigits(data)) {
      throw BarcodeException("The identifier (" + ToUtf8(identifier) + ") takes digits, not \"" +
                             ToUtf8(data) + "\".");
    }
    if (identifier == u"01" && data.size() >= 13) {
      data.resize(13);
      data += symbology::GtinCheck(data);
    }
    isVariable = isVariable || (identifier == u"01" && data[0] == u'9');
    for (const TextView family : {u"310", u"320", u"392", u"393"}) {
      if (isVariable || identifier.size() != 4 || !identifier.starts_with(family)) continue;
      throw BarcodeException("A weight or price (" + ToUtf8(identifier) +
                             ") needs a GTIN before it that begins with 9.");
    }
  }
  symbology::CheckGs1Lengths(elements);
  return elements;
}

std::string EncodeExpandedData(const std::vector<Gs1Element>& elements) {
  constexpr size_t kManyCharacters = 14;
  const Method method = ChooseMethod(elements);

  Text rest = method.rest;
  if (!rest.empty() && method.elements < elements.size()) rest += kFnc1;
  rest += symbology::JoinGs1Elements(
      {elements.begin() + static_cast<ptrdiff_t>(method.elements), elements.end()});

  // No two-dimensional component belongs to the symbol: 0.
  std::string bits = "0" + method.code;
  const size_t length = bits.size();
  if (method.tellsLength) bits += "00";
  bits += method.fields;
  if (method.tellsLength) bits += GeneralPurposeField(rest, bits.size()).Encode();
  if (method.tellsLength) {
    const size_t characters = bits.size() / kCharacterBits + 1;
    bits[length] = characters % 2 == 0 ? '0' : '1';
    bits[length + 1] = characters <= kManyCharacters ? '0' : '1';
  }
  return bits;
}

}  // namespace korvo::generator
