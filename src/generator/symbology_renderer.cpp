/*
 * Takes the data of the settings to a pattern of bars. The constructor picks the symbology's row,
 * which steers the checks. PrepareEncoding reads the typed text, has ValidateData drop separators
 * and fit the length, hands the result to the derived class's Encode and adds the supplement.
 * Encode may replace the display and check texts, so patterns and texts are complete only after
 * PrepareEncoding has returned.
 */
#include "generator/symbology_renderer.h"

#include <algorithm>
#include <string_view>

#include "common/errors.h"
#include "generator/ean_pattern.h"
#include "generator/typed_text.h"
#include "symbology/check_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

constexpr size_t kMaxLinearData = 32767;

// One digit is completed by a zero.
Text NormalizeSupplement(Text text) {
  if (text.size() == 1) text += u'0';
  return text;
}

bool IsEanOrUpc(const Symbology& symbology) {
  return symbology.options.takesSupplement && symbology.digits > 0;  // 2 of 5 takes any number
}

// A number and the digits beside it are often written with a plus between them.
bool HoldsSupplement(TextView text) {
  // Clamped to the length, since substr throws for a start beyond it. Without a plus the second
  // part is then empty and the answer false.
  const size_t plus = std::min(text.find(u'+'), text.size());
  return !symbology::DigitsOnly(text.substr(0, plus)).empty() &&
         !symbology::DigitsOnly(text.substr(plus)).empty();
}

std::string NameOf(SymbologyType symbology) {
  if (symbology == SymbologyType::GS1DataMatrix) return "GS1 Data Matrix";
  const BarCodeType type = FromSymbologyFlag(symbology);
  return ToSymbologyFlag(type) == symbology ? std::string(korvo::NameOf(type)) : "this symbology";
}

// Of 255, as an eye sees a colour on white paper.
int BrightnessOf(drawing::ArgbColor color) {
  // The weights add up to 1000, so white gives 255 and pure red 76. The next step mixes in white
  // by transparency: black with alpha 128 counts as 127, fully transparent black as 255.
  const int opaque = (299 * color.Red() + 587 * color.Green() + 114 * color.Blue()) / 1000;
  return (opaque * color.Alpha() + 255 * (255 - color.Alpha())) / 255;
}

// A character as a message shows it.
std::string Show(TextView character) {
  const char16_t c = character[0];
  // Blanks and control characters could not be made out between quotes, so they appear by code: a
  // tab as U+0009.
  if (!symbology::IsBlank(character) && c > 0x20 && c != 0x7F) return '"' + ToUtf8(character) + '"';
  constexpr std::string_view kHex = "0123456789ABCDEF";
  std::string name = "U+";
  for (const int shift : {12, 8, 4, 0}) name += kHex[c >> shift & 15];
  return name;
}

}  // namespace

// Throws if the symbology cannot be drawn. The row is fixed here: a later change of
// settings_.symbology would not exchange it.
SymbologyRenderer::SymbologyRenderer(const GeneratorSettings& settings)
    : settings_(settings), symbology_(FindSymbology(settings.symbology)) {}

void SymbologyRenderer::PrepareEncoding() {
  if (symbology_.check == CheckDigits::Required && settings_.useChecksum == CheckSumMode::Never) {
    throw BarcodeException("UseChecksum is Never; the check characters of " +
                           NameOf(settings_.symbology) + " cannot be left out.");
  }
  displayText_ = ReadTypedText(GetText(), symbology_);
  // Asked before ValidateData, whose result has no plus any more to part the number from its
  // supplement.
  if (IsEanOrUpc(symbology_) && HoldsSupplement(displayText_)) ThrowInvalidData("holds \"+\"");
  const Text valid = ValidateData(displayText_);
  // FitNumber refuses an empty number only where the row has a length; this catches the others,
  // such as Code 11 data of nothing but spaces.
  if (valid.empty()) ThrowInvalidData("has no character that counts");
  pattern_ = Encode(valid);
  if (IsSplitTextType()) supplementText_ = NormalizeSupplement(settings_.supData);
  supplementPattern_ = EncodeSupplement(supplementText_);
  CheckReadability();
}

void SymbologyRenderer::CheckReadability() const {
  // Where no reader tells bars of one width from those of the other any more.
  constexpr float kTooWide = 5.5f;
  const bool hasWideElements = pattern_.find_first_of("2*") != std::string::npos;
  if (hasWideElements && settings_.wideNarrowRatio >= kTooWide) {
    throw BarcodeException("WideNarrowRatio is " + std::to_string(settings_.wideNarrowRatio) +
                           "; nobody can read bars that are 5.5 times as wide as others.");
  }
  // Bars are black, and the darkest paper that all readers tell from them is a little lighter.
  constexpr int kLeastBrightness = 24;
  // A grey of 24 in each channel just passes and 23 is refused; pure blue comes to 29.
  if (BrightnessOf(settings_.backColor) < kLeastBrightness) {
    throw BarcodeException(
        "BackColor is black, or nearly so, as the bars are: nobody can read them.");
  }
}

Text SymbologyRenderer::ValidateData(const Text& text) const {
  return FitNumber(KeepCharacters(text));
}

Text SymbologyRenderer::KeepCharacters(TextView text) const {
  const Alphabet& alphabet = symbology_.alphabet;
  Text kept;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = alphabet.makesCapitals ? symbology::ToCapital(text[i]) : text[i];
    if (alphabet.Holds(c)) {
      kept += c;
    } else if (!alphabet.IsSeparator(c)) {
      // The first half of a surrogate pair takes the second along, so that the message shows a
      // whole character. At the end of the text substr gives what is left.
      const bool isPair = c >= 0xD800 && c < 0xDC00;
      ThrowInvalidData("holds " + Show(text.substr(i, isPair ? 2 : 1)));
    }
  }
  return kept;
}

Text SymbologyRenderer::FitNumber(Text digits) const {
  const auto length = static_cast<size_t>(symbology_.digits);
  if (length == 0) return digits;
  // Without a digit there is no number: filled up with zeros, it would be somebody else's.
  if (digits.empty()) ThrowInvalidData("has no digit");
  if (digits.size() > length + (symbology_.check == CheckDigits::None ? 0 : 1)) {
    ThrowWrongLength(digits);
  }
  // With a length of 12, 13 digits lose the last one, to be computed anew. Where no check digit is
  // wanted, it stays as data.
  if (digits.size() > length && WantsCheckSum()) digits.pop_back();
  // Without the min, 14 digits for a length of 13 would wrap around to a huge count of zeros.
  const size_t missing = length - std::min(length, digits.size());
  return digits.insert(symbology_.options.hasZerosInFront ? 0 : digits.size(), missing, u'0');
}

Text SymbologyRenderer::FitGtin(const Text& text) const {
  // Called for its refusals alone; the kept text is not used.
  KeepCharacters(text);
  Text digits = symbology::GtinDigits(text);
  const size_t surplus = digits.size() - std::min<size_t>(digits.size(), symbology_.digits + 1);
  // Only leading zeros go, and no more than are too many: for a length of 13, 16 digits with three
  // zeros in front lose two and keep 14. Any other surplus remains, and FitNumber refuses it.
  digits.erase(0, std::min(surplus, digits.find_first_not_of(u'0')));
  return FitNumber(digits);
}

Text SymbologyRenderer::GetText() const {
  if (symbology_.options.takesData2D) {
    return settings_.data2D.empty() ? settings_.data : settings_.data2D;
  }
  if (settings_.data.size() > kMaxLinearData) {
    throw BarcodeException("The data has " + std::to_string(settings_.data.size()) +
                           " characters; a linear symbol takes at most " +
                           std::to_string(kMaxLinearData) + ".");
  }
  return settings_.data;
}

Text SymbologyRenderer::GetDisplayText() const {
  const bool showsCheckText = settings_.showCheckSumChar && symbology_.options.showsCheckText;
  return showsCheckText ? displayText_ + checkText_ : displayText_;
}

bool SymbologyRenderer::WantsCheckSum() const {
  const bool isAsked = settings_.useChecksum == CheckSumMode::Always;
  switch (symbology_.check) {
    case CheckDigits::None:
      return false;
    case CheckDigits::Asked:
      return isAsked;
    case CheckDigits::Usual:
      return isAsked || settings_.useChecksum == CheckSumMode::BySymbology;
    case CheckDigits::Always:
    case CheckDigits::Required:
      // CheckSumMode::Never has no effect on Always; with Required, PrepareEncoding has refused it
      // already.
      return true;
  }
  return false;
}

Text SymbologyRenderer::ComputeCheckText(TextView data) {
  SetCheckText(symbology::CheckSumFactory::ComputeCheckText(settings_.symbology, data));
  return checkText_;
}

// For EAN13 the message goes on with "takes 12 digits; the check digit is computed." and the hint
// at SupData. Code 11 has no fixed length and gets neither addition.
void SymbologyRenderer::ThrowInvalidData(std::string_view why) const {
  const std::string name = NameOf(settings_.symbology);
  const bool addsDigit = symbology_.digits > 0 && symbology_.check != CheckDigits::None;
  throw InvalidCodeException(
      "The data cannot be encoded as " + name + ": it " + std::string(why) + ". " + name +
      " takes " + symbology_.DescribeData() + (addsDigit ? "; the check digit is computed." : ".") +
      (IsEanOrUpc(symbology_) ? " The digits of a supplement belong in SupData." : ""));
}

void SymbologyRenderer::ThrowWrongLength(TextView digits) const {
  ThrowInvalidData("has " + std::to_string(digits.size()) + " digits");
}

}  // namespace korvo::generator
