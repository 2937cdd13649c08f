#include <optional>
#include <string>

#include "scanner/linear/readers/databar_expanded_reader.h"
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

Text Digits(int value, int width) {
  const Text digits = FromUtf8(std::to_string(value));
  return Text(width - digits.size(), u'0') + digits;
}

// Ten stands for a separator.
void AppendDigit(int value, Text& text) {
  text += value == 10 ? symbology::kGroupSeparator : static_cast<char16_t>(u'0' + value);
}

// The general-purpose field (ISO/IEC 24724, 7.2.5.5) has digits in pairs, capital letters, or all
// characters of ISO/IEC 646. Each run tells what follows.
enum class Mode { Numeric, Alphanumeric, Iso646, End };

Mode DecodeNumericRun(Bits& bits, Text& text) {
  while (!bits.TakeIf(u"0000")) {
    if (bits.Remaining() >= 7) {
      const int pair = bits.Take(7, 127) - 8;
      AppendDigit(pair / 11, text);
      AppendDigit(pair % 11, text);
      continue;
    }
    // A last single digit; less than four bits, or zeros, fill the symbol up.
    if (bits.Remaining() >= 4) AppendDigit(bits.Take(4, 10) - 1, text);
    return Mode::End;
  }
  return Mode::Alphanumeric;
}

// Both other modes have the same digits and latches; `takeOther` knows their other characters.
Mode DecodeCharacterRun(Bits& bits, Text& text, Mode other,
                        std::optional<char16_t> (*takeOther)(Bits&)) {
  while (!bits.TakeIf(u"000")) {
    if (bits.Remaining() < 5) return Mode::End;
    if (bits.TakeIf(u"00100")) return other;
    if (bits.TakeIf(u"01111")) {
      text += symbology::kGroupSeparator;
      // Many label printers latch to digits once more. An element begins with two of them, and no
      // pair is below 8.
      if (bits.Remaining() >= 7 && bits.Peek(7) < 8) bits.Take(3, 0);
      return Mode::Numeric;
    }
    if (bits.Peek(5) < 15) {
      AppendDigit(bits.Take(5, 14) - 5, text);
      continue;
    }
    const auto character = takeOther(bits);
    if (!character) return Mode::End;
    text += *character;
  }
  return Mode::Numeric;
}

Mode DecodeAlphanumericRun(Bits& bits, Text& text) {
  return DecodeCharacterRun(bits, text, Mode::Iso646, [](Bits& rest) -> std::optional<char16_t> {
    constexpr TextView kCharacters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ*,-./";
    if (rest.Remaining() < 6) return std::nullopt;
    return kCharacters[rest.Take(6, 62) - 32];
  });
}

Mode DecodeIso646Run(Bits& bits, Text& text) {
  return DecodeCharacterRun(
      bits, text, Mode::Alphanumeric, [](Bits& rest) -> std::optional<char16_t> {
        constexpr TextView kCharacters = u"!\"%&'()*+,-./:;<=>?_ ";
        if (rest.Remaining() < 7) return std::nullopt;
        const int value = rest.Peek(7);
        if (value < 116) return static_cast<char16_t>(rest.Take(7, 115) + (value < 90 ? 1 : 7));
        if (rest.Remaining() < 8) return std::nullopt;
        return kCharacters[rest.Take(8, 252) - 232];
      });
}

Text DecodeGeneralPurpose(Bits& bits) {
  Text text;
  for (Mode mode = Mode::Numeric; mode != Mode::End;) {
    mode = mode == Mode::Numeric        ? DecodeNumericRun(bits, text)
           : mode == Mode::Alphanumeric ? DecodeAlphanumericRun(bits, text)
                                        : DecodeIso646Run(bits, text);
  }
  // An odd digit at the end has it for a partner.
  if (text.ends_with(symbology::kGroupSeparator)) text.pop_back();
  return text;
}

// Four numbers of three digits behind the first one.
Text TakeGtin(Bits& bits, int first) {
  Text digits = Digits(first, 1);
  for (int i = 0; i < 4; ++i) digits += Digits(bits.Take(10, 999), 3);
  return u"(01)" + digits + symbology::GtinCheck(digits);
}

// The methods for goods whose measure varies leave that digit out.
Text TakeVariableGtin(Bits& bits) { return TakeGtin(bits, 9); }

Text DecodeGtinAlone(Bits& bits) {
  const int first = bits.Take(4, 9);
  const Text gtin = TakeGtin(bits, first);
  return gtin + DecodeGeneralPurpose(bits);
}

// Kilograms.
Text DecodeGtinWeight(Bits& bits) {
  const Text gtin = TakeVariableGtin(bits);
  return gtin + u"(3103)" + Digits(bits.Take(15, 32767), 6);
}

// Pounds, with two or three decimals.
Text DecodeGtinSplitWeight(Bits& bits) {
  const Text gtin = TakeVariableGtin(bits);
  const int weight = bits.Take(15, 32767);
  if (weight < 10000) return gtin + u"(3202)" + Digits(weight, 6);
  return gtin + u"(3203)" + Digits(weight - 10000, 6);
}

// A price.
Text DecodeGtinDecimal(Bits& bits) {
  const Text gtin = TakeVariableGtin(bits);
  const Text decimals = Digits(bits.Take(2, 3), 1);
  return gtin + u"(392" + decimals + u")" + DecodeGeneralPurpose(bits);
}

Text DecodeGtinDecimalCurrency(Bits& bits) {
  const Text gtin = TakeVariableGtin(bits);
  const Text decimals = Digits(bits.Take(2, 3), 1), currency = Digits(bits.Take(10, 999), 3);
  return gtin + u"(393" + decimals + u")" + currency + DecodeGeneralPurpose(bits);
}

// Eight methods: four kinds of dates, each with kilograms and with pounds.
Text DecodeGtinWeightDate(Bits& bits, int method) {
  constexpr int kNoDate = 38400;  // one more than there are
  constexpr TextView kDates[] = {u"(11)", u"(13)", u"(15)", u"(17)"};
  Text text = TakeVariableGtin(bits);
  const int weight = bits.Take(20, 999999);
  text += method % 2 == 0 ? u"(310" : u"(320";
  text += Digits(weight / 100000, 1) + u")" + Digits(weight % 100000, 6);
  const int date = bits.Take(16, kNoDate);
  if (date == kNoDate) return text;
  text += kDates[method / 2];
  return text + Digits(date / 384, 2) + Digits(date / 32 % 12 + 1, 2) + Digits(date % 32, 2);
}

}  // namespace

Text DataBarExpandedSymbology::DecodeElementString(TextView data) {
  Bits bits(data);
  bits.Take(1, 1);  // whether a two-dimensional component belongs to the symbol
  // Two bits behind some methods repeat what the number of characters tells.
  const auto skipLength = [&] { bits.Take(2, 3); };
  if (bits.TakeIf(u"1")) return skipLength(), DecodeGtinAlone(bits);
  if (bits.TakeIf(u"00")) return skipLength(), DecodeGeneralPurpose(bits);
  if (bits.TakeIf(u"0100")) return DecodeGtinWeight(bits);
  if (bits.TakeIf(u"0101")) return DecodeGtinSplitWeight(bits);
  if (bits.TakeIf(u"01100")) return skipLength(), DecodeGtinDecimal(bits);
  if (bits.TakeIf(u"01101")) return skipLength(), DecodeGtinDecimalCurrency(bits);
  bits.Take(4, 7);  // 0111
  const int method = bits.Take(3, 7);
  return DecodeGtinWeightDate(bits, method);
}

}  // namespace korvo::scanner
