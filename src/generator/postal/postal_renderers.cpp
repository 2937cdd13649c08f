/*
 * Turns postal texts into bar patterns in two stages: ValidateData reduces a text to the
 * characters to encode or throws, and Encode relies on that when it indexes tables by character.
 * Postnet and its inverse write tall and short bars, the four-state codes go through AppendBar.
 * The size methods fill metrics_ from settings_, within the limits of each code. Who adds the
 * check character differs: ValidateData does for Rm4sccRenderer, Encode for Postnet and Singapore
 * Post, so those two cut a matching one off the input.
 */
#include "generator/postal/postal_renderers.h"

#include <array>
#include <string>
#include <vector>

#include "common/errors.h"
#include "common/numbers.h"
#include "generator/typed_text.h"
#include "generator/units.h"
#include "symbology/check_characters.h"
#include "symbology/galois_field.h"
#include "symbology/intelligent_mail.h"
#include "symbology/postal_tables.h"
#include "symbology/reed_solomon_encoder.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// Least, most and usual width in inches. An asked 0.03 becomes 0.02, the usual width, not the
// nearer limit of 0.025.
constexpr PostalLength kUsModuleInches{0.015f, 0.025f, 0.02f};

// The same in the pixels of a picture, rounded.
int ToWholePixels(GraphicsUnit unit, float dpi, float length) {
  return ToInt(BarcodeUnitConverter::ToPixels(unit, dpi, length) + 0.5f);
}

// One bar and the space behind it.
void AppendBar(std::string& pattern, bool rises, bool descends) {
  // Both halves make a full bar, neither a tracker. The space also follows the last bar, so
  // callers that end with one remove it.
  pattern += rises ? (descends ? '1' : 'A') : (descends ? 'D' : 'T');
  pattern += '0';
}

std::string EncodeRm4scc(TextView text) {
  // The frame is an ascender in front and a full bar at the end, which has no space behind it.
  std::string pattern = "A0";
  for (const char16_t c : text) {
    // The index splits into two table rows: 13 takes pattern 2 for the rising halves and pattern 1
    // for the descending ones. The text must hold none but the group characters, since a failed
    // find has no place in the table.
    const size_t index = symbology::kRm4sccGroupCharacters.find(c);
    const int rising = symbology::kRm4sccGroupPatterns[index / 6];
    const int descending = symbology::kRm4sccGroupPatterns[index % 6];
    for (int bar = 3; bar >= 0; --bar) {
      AppendBar(pattern, rising >> bar & 1, descending >> bar & 1);
    }
  }
  return pattern + "1";
}

}  // namespace

Text PostnetRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  const auto most = static_cast<size_t>(symbology_.digits);
  // Up to the full number of digits is taken as it is. One digit more counts as a check digit,
  // which must match and is dropped, because Encode computes it again.
  if (digits.size() <= most) return digits;
  if (digits.size() > most + 1) ThrowWrongLength(digits);
  const Text number = digits.substr(0, most);
  if (digits != number + symbology::PostnetCheck(number))
    ThrowInvalidData("has a wrong check digit");
  return number;
}

std::string PostnetRenderer::Encode(const Text& digits) {
  SetDisplayText(digits);

  // The framing bars are tall for the inverted code as well; the exchange below touches digits
  // alone.
  std::string pattern = "10";
  for (const char16_t digit : digits + ComputeCheckText(digits)) {
    // The exclusive or swaps tall and short: 0b11000 becomes 0b00111. The highest of the five bits
    // is the first bar.
    const int bars = symbology::kPostnetDigits[digit - u'0'] ^ (IsInverted() ? 0b11111 : 0);
    for (int bar = 4; bar >= 0; --bar) pattern += bars >> bar & 1 ? "10" : ".0";
  }
  return pattern + "1";
}

void PostnetRenderer::ComputeModuleWidthPixels() {
  const float dpi = settings_.resolution.dpiX;
  const float inches =
      kUsModuleInches.Choose(BarcodeUnitConverter::ToInches(settings_.unit, dpi, settings_.x));
  metrics_.moduleWidth = ToInt(inches * dpi + 0.5f);
}

void PostnetRenderer::ComputeBarHeightPixels() {
  constexpr PostalLength kTall{0.115f, 0.135f, 0.125f};
  constexpr PostalLength kShort{0.04f, 0.06f, 0.05f};
  // Taken in the unit of the settings, like the tall height: 5 millimetres are about 0.197 inch,
  // over the limit of 0.06, so 0.05 is drawn.
  constexpr float kAskedShort = 5;
  const float dpi = settings_.resolution.dpiY;
  metrics_.barHeight = WholePixels(
      kTall.Choose(BarcodeUnitConverter::ToInches(settings_.unit, dpi, settings_.barHeight)) * dpi);
  metrics_.shortBarHeight = WholePixels(
      kShort.Choose(BarcodeUnitConverter::ToInches(settings_.unit, dpi, kAskedShort)) * dpi);
}

void FourStateRenderer::ComputeModuleWidthPixels() {
  const float dpi = settings_.resolution.dpiX;
  // The limits come from the virtual ModuleWidth, so a derived code changes them without a method
  // of its own here.
  const float millimetres =
      ModuleWidth().Choose(BarcodeUnitConverter::ToMillimetres(settings_.unit, dpi, settings_.x));
  metrics_.moduleWidth = ToWholePixels(GraphicsUnit::Millimeter, dpi, millimetres);
}

void FourStateRenderer::ComputeBarHeightPixels() {
  const float dpi = settings_.resolution.dpiY;
  const float millimetres = BarHeight().Choose(
      BarcodeUnitConverter::ToMillimetres(settings_.unit, dpi, settings_.barHeight));
  metrics_.barHeight = ToWholePixels(GraphicsUnit::Millimeter, dpi, millimetres);
  // The ascender is rounded and the offset is the rest, so the two add up to the full bar: 100
  // pixels at a share of 0.63 give 63 and 37.
  metrics_.fourStateOffset =
      metrics_.barHeight - ToInt(metrics_.barHeight * AscenderShare() + 0.5f);
}

// Who ends the text with the control code for its end has put in the check character, too.
Text Rm4sccRenderer::ValidateData(const Text& text) const {
  constexpr char16_t kStopMarker = 3;
  const Text code = KeepCharacters(text);
  // Looks at the text as given, not at the filtered code. The check character is added here, so
  // Encode must not add another.
  const bool isFramed = text.ends_with(kStopMarker);
  return code.empty() || isFramed ? code : code + symbology::Rm4sccCheck(code);
}

std::string Rm4sccRenderer::Encode(const Text& text) { return EncodeRm4scc(text); }

Text SingaporePostRenderer::ValidateData(const Text& text) const {
  const auto length = static_cast<size_t>(symbology_.digits);
  // As it stands below the bars, with a check character that may be a letter.
  const Text code = text.substr(0, length);
  // Comes before the filtering for digits, which has no use for a letter at the end. The code is
  // returned without its check character, as Encode appends that.
  if (symbology::IsAllDigits(code) && text == code + symbology::Rm4sccCheck(code)) return code;
  const Text digits = KeepCharacters(WithoutWords(text, u"S SG SINGAPORE"));
  if (digits.size() > length) ThrowWrongLength(digits);
  return FitNumber(digits);
}

std::string SingaporePostRenderer::Encode(const Text& code) {
  const Text text = code + ComputeCheckText(code);
  SetDisplayText(text);
  return EncodeRm4scc(text);
}

namespace {

constexpr size_t kDeliveryPointDigits = 8;

std::string EncodeAustralianDigits(TextView digits) {
  // One character from '0' to '3' for each bar, the form that ComputeParity and EncodeFields work
  // on.
  std::string bars;
  for (const char16_t digit : digits)
    bars += symbology::kAustraliaPostNumericPatterns[digit - u'0'];
  return bars;
}

// Three bars are one symbol of a Reed-Solomon code over 64 values.
std::vector<uint16_t> ComputeParity(std::string_view bars) {
  static const symbology::ReedSolomonEncoder encoder(symbology::AztecField(6), 1);
  std::vector<uint16_t> symbols, parity(4);
  // Reads three bars at a time, so their number must be a multiple of three. Each bar is a digit
  // to base 4: "213" is 2 * 16 + 1 * 4 + 3 = 39.
  for (size_t i = 0; i < bars.size(); i += 3) {
    symbols.push_back(static_cast<uint16_t>((bars[i] - '0') * 16 + (bars[i + 1] - '0') * 4 +
                                            (bars[i + 2] - '0')));
  }
  encoder.Encode(symbols, parity);
  return parity;
}

}  // namespace

Text AustraliaPostRenderer::ValidateData(const Text& text) const {
  if (text.size() == kDeliveryPointDigits && symbology::IsAllDigits(text)) return text;
  ThrowInvalidData("does not consist of the 8 digits of a delivery point");
}

std::string AustraliaPostRenderer::Encode(const Text& deliveryPoint) {
  return EncodeFields(u"11", deliveryPoint, {}, std::string(1, symbology::kAustraliaPostFiller));
}

std::string AustraliaPostRenderer::EncodeFields(TextView formatCode, TextView deliveryPoint,
                                                TextView information, std::string_view field) {
  std::string bars = EncodeAustralianDigits(formatCode) + EncodeAustralianDigits(deliveryPoint);
  // The field has to fill the bars up to a multiple of three before the parity is computed; where
  // there is no information, the single filler bar does so.
  bars += field;
  Text displayText = Text(formatCode) + u" " + Text(deliveryPoint);
  if (!information.empty()) displayText += u" " + Text(information);
  for (const int symbol : ComputeParity(bars)) {
    displayText += u" " + FromUtf8(std::to_string(symbol));
    // The way back from symbol to bars: 39 gives 2, 1 and 3.
    for (const int shift : {4, 2, 0}) bars += static_cast<char>('0' + (symbol >> shift & 3));
  }
  SetDisplayText(displayText);

  std::string pattern;
  const std::string guard(symbology::kAustraliaPostGuard);
  // State '0' is the full bar, '1' the ascender, '2' the descender and '3' the tracker.
  for (const char bar : guard + bars + guard)
    AppendBar(pattern, bar < '2', bar == '0' || bar == '2');
  pattern.pop_back();
  return pattern;
}

namespace {

constexpr size_t kTrackingDigits = 20;

// Routing codes of different lengths follow each other in one range of numbers.
int64_t RoutingValue(TextView digits) {
  int64_t value = 0;
  for (const char16_t digit : digits) value = value * 10 + (digit - u'0');
  // No code is 0, five digits take 1 to 100,000, nine digits go on from 100,001 and eleven from
  // 1,000,100,001. So "00000" gives 1 and stays distinct from no code at all.
  switch (digits.size()) {
    case 0:
      return 0;
    case 5:
      return value + 1;
    case 9:
      return value + 100'001;
    default:  // 11
      return value + 1'000'100'001;
  }
}

symbology::IntelligentMailValue MailValue(TextView digits) {
  symbology::IntelligentMailValue value = RoutingValue(digits.substr(kTrackingDigits));
  // The second digit is at most 4, which ValidateData ensures, so a factor of 5 is enough for it.
  // Without a routing code, "53" at the start gives 5 and then 5 * 5 + 3 = 28.
  for (size_t i = 0; i < kTrackingDigits; ++i)
    value = value * (i == 1 ? 5 : 10) + (digits[i] - u'0');
  return value;
}

using MailCharacters = std::array<int, symbology::kIntelligentMailCharacters>;

MailCharacters EncodeMailValue(symbology::IntelligentMailValue value) {
  constexpr int kLastModulus = 636;
  // Must be taken from the whole value, before the divisions below use it up.
  const int check = symbology::IntelligentMailFrameCheck(value);
  MailCharacters codewords{};
  // Codewords are split off from the last to the first. The last has its own modulus and is
  // doubled, so it is even and at most 1270.
  codewords[9] = static_cast<int>(value % kLastModulus) * 2;
  value /= kLastModulus;
  for (int i = 8; i > 0; --i) {
    codewords[i] = static_cast<int>(value % symbology::kIntelligentMailCodewords);
    value /= symbology::kIntelligentMailCodewords;
  }
  // Bit 10 of the check goes into the first codeword; bits 0 to 9 each invert the 13 bits of one
  // character below.
  codewords[0] = static_cast<int>(value) + (check >> 10 & 1 ? 659 : 0);
  for (int i = 0; i < symbology::kIntelligentMailCharacters; ++i) {
    const int character = symbology::IntelligentMailCharacterTable()[codewords[i]];
    codewords[i] = check >> i & 1 ? character ^ 0x1FFF : character;
  }
  return codewords;
}

}  // namespace

Text OneCodeRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  // Wraps around to a huge number when there are fewer than 20 digits; the first test below
  // catches that case.
  const size_t routing = digits.size() - kTrackingDigits;
  if (digits.size() < kTrackingDigits ||
      (routing != 0 && routing != 5 && routing != 9 && routing != 11)) {
    ThrowWrongLength(digits);
  }
  if (digits[1] > u'4') ThrowInvalidData("begins with " + ToUtf8(digits.substr(0, 2)));
  return digits;
}

std::string OneCodeRenderer::Encode(const Text& digits) {
  Text displayText = digits;
  // Inserted from the back so that the smaller positions stay valid. The bound is strict, so 20
  // digits without a routing code get no space at their end.
  for (const size_t position : {29, 25, 20, 11, 5, 2}) {
    if (position < digits.size()) displayText.insert(position, 1, u' ');
  }
  SetDisplayText(displayText);

  const MailCharacters characters = EncodeMailValue(MailValue(digits));
  const auto isSet = [&characters](symbology::IntelligentMailBar::Bit at) {
    return (characters[at.character] >> at.bit & 1) != 0;
  };
  std::string pattern;
  // The table names, for each bar from left to right, the character and bit that decide its upper
  // and its lower half.
  for (const auto& bar : symbology::IntelligentMailBarTable()) {
    AppendBar(pattern, isSet(bar.ascender), isSet(bar.descender));
  }
  pattern.pop_back();
  return pattern;
}

void OneCodeRenderer::ComputeModuleWidthPixels() {
  const float dpi = settings_.resolution.dpiX;
  // Replaces the inherited method because the limits of this code are in inches.
  const float inches =
      kUsModuleInches.Choose(BarcodeUnitConverter::ToInches(settings_.unit, dpi, settings_.x));
  metrics_.moduleWidth = ToWholePixels(GraphicsUnit::Inch, dpi, inches);
}

void OneCodeRenderer::ComputeBarHeightPixels() {
  constexpr PostalLength kHeight{0.125f, 0.165f, 0.145f};
  const float dpi = settings_.resolution.dpiY;
  metrics_.barHeight = WholePixels(
      kHeight.Choose(BarcodeUnitConverter::ToInches(settings_.unit, dpi, settings_.barHeight)) *
      dpi);
  // A bar of 125 pixels has an offset of 43, which leaves 82 for ascenders and 39 for trackers.
  metrics_.fourStateOffset = ToInt(metrics_.barHeight * 43.0f / 125 + 0.5f);
}

}  // namespace korvo::generator
