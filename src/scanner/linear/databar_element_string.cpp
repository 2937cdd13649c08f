/*
 * Turns the bits of a DataBar Expanded symbol into a GS1 element string. The first bits choose a
 * method, which takes its fixed fields in order; some methods hand the remainder to a general
 * purpose field. All of them consume the same Bits object, so the order of the calls is the order
 * of the data. Bits that end within a fixed field, or numbers out of range, throw ScanException.
 */
#include <string>

#include "scanner/linear/databar_expanded_reader.h"
#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/text_filter.h"

namespace korvo::scanner {
namespace {

// Bits as "0" and "1", read from the front.
class Bits {
 public:
  explicit Bits(TextView bits) : rest_(bits) {}

  int Remaining() const { return static_cast<int>(rest_.size()); }
  // Consumes the code only where it matches. Too few bits are no match, not an error, unlike in
  // Peek.
  bool TakeIf(TextView code) {
    if (!rest_.starts_with(code)) return false;
    rest_.remove_prefix(code.size());
    return true;
  }
  int Peek(int count) const {
    if (count > Remaining()) throw ScanException("The data of a DataBar symbol ends too early.");
    int value = 0;
    for (int i = 0; i < count; ++i) value = 2 * value + (rest_[i] == u'1');
    return value;
  }
  // A number that must not be greater than `most`.
  int Take(int count, int most) {
    const int value = Peek(count);
    if (value > most) {
      throw ScanException("The data of a DataBar symbol holds " + std::to_string(value) +
                          " where at most " + std::to_string(most) + " makes sense.");
    }
    rest_.remove_prefix(count);
    return value;
  }

 private:
  TextView rest_;
};

// Pads with zeros, 7 to "007" for a width of 3. The value must not have more digits than `width`,
// or the count of zeros wraps.
Text Digits(int value, int width) {
  const Text digits = FromUtf8(std::to_string(value));
  return Text(width - digits.size(), u'0') + digits;
}

// ISO/IEC 24724, 7.2.5.5: digits in pairs, capital letters, or all characters of ISO/IEC 646.
class GeneralPurposeField {
 public:
  explicit GeneralPurposeField(Bits& bits) : bits_(bits) {}

  // Each call takes one code or changes the mode, until one returns false at the end of the data.
  // The text is moved out, so a field decodes once.
  Text Decode() {
    while (mode_ == Mode::Numeric ? TakeNumeric() : TakeCharacter()) {
    }
    // An odd digit at the end has it for a partner.
    if (text_.ends_with(symbology::kGroupSeparator)) text_.pop_back();
    return std::move(text_);
  }

 private:
  enum class Mode { Numeric, Alphanumeric, Iso646 };

  void AppendDigit(int value) {
    text_ += value == 10 ? symbology::kGroupSeparator : static_cast<char16_t>(u'0' + value);
  }

  bool TakeNumeric() {
    if (bits_.TakeIf(u"0000")) {
      mode_ = Mode::Alphanumeric;
      return true;
    }
    if (bits_.Remaining() >= 7) {
      // A pair is 11 * first + second + 8, where 10 stands for the separator: 0010101 is 21, less
      // 8 is 13, so "1" and "2". Values below 8 begin with 0000 and were taken as a change of mode
      // above.
      const int pair = bits_.Take(7, 127) - 8;
      AppendDigit(pair / 11);
      AppendDigit(pair % 11);
      return true;
    }
    // A last single digit; less than four bits, or zeros, fill the symbol up.
    if (bits_.Remaining() >= 4) AppendDigit(bits_.Take(4, 10) - 1);
    return false;
  }

  // The short codes must be tried before the characters, whose arithmetic relies on them being
  // gone. Repeated 00100 at the end only switches the mode and adds no text.
  bool TakeCharacter() {
    if (bits_.TakeIf(u"000")) {
      mode_ = Mode::Numeric;
      return true;
    }
    if (bits_.Remaining() < 5) return false;
    if (bits_.TakeIf(u"00100")) {
      mode_ = mode_ == Mode::Iso646 ? Mode::Alphanumeric : Mode::Iso646;
      return true;
    }
    if (bits_.TakeIf(u"01111")) {
      text_ += symbology::kGroupSeparator;
      mode_ = Mode::Numeric;
      return true;
    }
    // 000 and 00100 are ruled out by now, so the value is 5 to 14: 00111 is 7, the digit 2.
    if (bits_.Peek(5) < 15) {
      AppendDigit(bits_.Take(5, 14) - 5);
      return true;
    }
    return mode_ == Mode::Iso646 ? TakeIso646() : TakeAlphanumeric();
  }

  bool TakeAlphanumeric() {
    constexpr TextView kCharacters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ*,-./";
    if (bits_.Remaining() < 6) return false;
    // The first five bits are at least 16 here, so six bits are at least 32 and the index runs
    // from 0 to 30.
    text_ += kCharacters[bits_.Take(6, 62) - 32];
    return true;
  }

  bool TakeIso646() {
    constexpr TextView kCharacters = u"!\"%&'()*+,-./:;<=>?_ ";
    if (bits_.Remaining() < 7) return false;
    const int value = bits_.Peek(7);
    // From 64 on come the capitals, 64 + 1 being "A"; from 90 on the small letters, 90 + 7 being
    // "a". Seven bits of 116 or more begin an eight-bit code of at least 232, the first
    // punctuation mark.
    if (value < 116) {
      text_ += static_cast<char16_t>(value < 90 ? value + 1 : value + 7);
      bits_.Take(7, 115);
      return true;
    }
    if (bits_.Remaining() < 8) return false;
    text_ += kCharacters[bits_.Take(8, 252) - 232];
    return true;
  }

  Bits& bits_;
  Mode mode_ = Mode::Numeric;
  Text text_;
};

// Four numbers of three digits behind the first one.
Text TakeGtin(Bits& bits, int first) {
  Text digits = Digits(first, 1);
  for (int i = 0; i < 4; ++i) digits += Digits(bits.Take(10, 999), 3);
  // One digit and four groups make thirteen: 9, 001, 234, 567 and 890 get the check digit 8.
  return u"(01)" + digits + *symbology::GtinCheck(digits);
}

// The other methods are for goods whose measure varies.
Text TakeVariableGtin(Bits& bits) { return TakeGtin(bits, 9); }

Text TakeWeighedGoods(Bits& bits, bool inPounds) {
  const Text gtin = TakeVariableGtin(bits);
  const int weight = bits.Take(15, 32767);
  if (!inPounds) return gtin + u"(3103)" + Digits(weight, 6);
  // Pounds have two decimals below 10000 and three from there on, with 10000 taken off: 12345
  // becomes "(3203)002345".
  if (weight < 10000) return gtin + u"(3202)" + Digits(weight, 6);
  return gtin + u"(3203)" + Digits(weight - 10000, 6);
}

Text TakePricedGoods(Bits& bits, bool hasCurrency) {
  bits.Take(2, 3);
  Text text = TakeVariableGtin(bits);
  text += hasCurrency ? u"(393" : u"(392";
  // The last digit of the identifier is the number of decimals of the price, which follows in the
  // general purpose field.
  text += Digits(bits.Take(2, 3), 1) + u")";
  if (hasCurrency) text += Digits(bits.Take(10, 999), 3);
  return text + GeneralPurposeField(bits).Decode();
}

Text TakeDatedGoods(Bits& bits) {
  constexpr int kNoDate = 38400;
  constexpr TextView kDates[] = {u"(11)", u"(13)", u"(15)", u"(17)"};
  const int method = bits.Take(3, 7);
  Text text = TakeVariableGtin(bits);
  const int weight = bits.Take(20, 999999);
  text += method % 2 == 0 ? u"(310" : u"(320";
  // The first of six digits is the number of decimals and completes the identifier: 301750 in
  // kilograms gives "(3103)001750".
  text += Digits(weight / 100000, 1) + u")" + Digits(weight % 100000, 6);
  const int date = bits.Take(16, kNoDate);
  if (date == kNoDate) return text;
  text += kDates[method / 2];
  // A date is year * 384 + (month - 1) * 32 + day: 9295 gives 24, 3 and 15, so "240315".
  return text + Digits(date / 384, 2) + Digits(date / 32 % 12 + 1, 2) + Digits(date % 32, 2);
}

}  // namespace

Text DataBarExpandedSymbology::DecodeElementString(TextView data) {
  Bits bits(data);
  bits.Take(1, 1);  // whether a two-dimensional component belongs to the symbol
  // Two bits behind some methods repeat what the number of characters tells.
  if (bits.TakeIf(u"1")) {
    bits.Take(2, 3);
    const int first = bits.Take(4, 9);
    // Taken in a statement of its own, because the operands of + may be evaluated in either order
    // and both consume bits.
    const Text gtin = TakeGtin(bits, first);
    return gtin + GeneralPurposeField(bits).Decode();
  }
  if (bits.TakeIf(u"00")) {
    bits.Take(2, 3);
    return GeneralPurposeField(bits).Decode();
  }
  if (bits.TakeIf(u"0100")) return TakeWeighedGoods(bits, false);
  if (bits.TakeIf(u"0101")) return TakeWeighedGoods(bits, true);
  if (bits.TakeIf(u"01100")) return TakePricedGoods(bits, false);
  if (bits.TakeIf(u"01101")) return TakePricedGoods(bits, true);
  // After the codes above only 0111 is left, unless the data ends too early.
  bits.Take(4, 7);  // 0111
  return TakeDatedGoods(bits);
}

}  // namespace korvo::scanner
