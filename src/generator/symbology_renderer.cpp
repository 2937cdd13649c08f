#include "generator/symbology_renderer.h"

#include <string_view>

#include "common/errors.h"
#include "generator/ean_pattern.h"
#include "symbology/check_characters.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

constexpr size_t kMaxLinearData = 32767;

// One digit is completed by a zero, other texts are cut to two or five digits.
Text NormalizeSupplement(Text text) {
  if (text.size() == 1) text += u'0';
  return text.substr(0, text.size() < 5 ? 2 : 5);
}

std::string NameOf(SymbologyType symbology) {
  const BarCodeType type = FromSymbologyFlag(symbology);
  return ToSymbologyFlag(type) == symbology ? std::string(korvo::NameOf(type)) : "this symbology";
}

}  // namespace

void SymbologyRenderer::PrepareEncoding() {
  displayText_ = GetText();
  const Text valid = ValidateData(displayText_);
  // Without a digit there is no number: filled up with zeros, it would be somebody else's.
  const bool isMadeUp =
      symbology::IsAllDigits(valid) && symbology::DigitsOnly(displayText_).empty();
  if (valid.empty() || isMadeUp) ThrowInvalidData();
  pattern_ = Encode(valid);
  if (pattern_.empty()) ThrowInvalidData();
  if (IsSplitTextType()) supplementText_ = NormalizeSupplement(settings_.supData);
  supplementPattern_ = EncodeSupplement(supplementText_);
}

Text SymbologyRenderer::GetText() const {
  if (settings_.IsTwoDimensional()) {
    return settings_.data2D.empty() ? settings_.data : settings_.data2D;
  }
  if (settings_.data.size() > kMaxLinearData) {
    throw BarcodeException("The data has " + std::to_string(settings_.data.size()) +
                           " characters; a linear symbol takes at most " +
                           std::to_string(kMaxLinearData) + ".");
  }
  return symbology::ToByteText(settings_.data);
}

Text SymbologyRenderer::GetDisplayText() const {
  const bool showsCheckText =
      settings_.showCheckSumChar && (settings_.symbology == SymbologyType::Code128 ||
                                     settings_.symbology == SymbologyType::GS1Code128);
  return showsCheckText ? displayText_ + checkText_ : displayText_;
}

bool SymbologyRenderer::IsSplitTextType() const {
  switch (settings_.symbology) {
    case SymbologyType::EAN8:
    case SymbologyType::EAN13:
    case SymbologyType::UPCA:
    case SymbologyType::UPCE:
    case SymbologyType::ISBN:
    case SymbologyType::Standard2of5:
    case SymbologyType::Interleaved2of5:
      return true;
    default:
      return false;
  }
}

bool SymbologyRenderer::WantsCheckSum(bool bySymbology) const {
  return settings_.useChecksum == CheckSumMode::Always ||
         (bySymbology && settings_.useChecksum == CheckSumMode::BySymbology);
}

void SymbologyRenderer::RequireCheckSum() const {
  if (settings_.useChecksum != CheckSumMode::Never ||
      !symbology::CheckSumFactory::IsMandatory(settings_.symbology)) {
    return;
  }
  throw BarcodeException("UseChecksum is Never; the check characters of " +
                         NameOf(settings_.symbology) + " cannot be left out.");
}

Text SymbologyRenderer::ComputeCheckText(TextView data) {
  const auto calculator =
      symbology::CheckSumFactory::CreateForSymbologyIfApplicable(settings_.symbology, data);
  SetCheckText(calculator ? calculator->ComputeCheckText().value_or(Text()) : Text());
  return checkText_;
}

void SymbologyRenderer::ThrowInvalidData() const {
  throw InvalidCodeException("The data cannot be encoded as " + NameOf(settings_.symbology) + ".");
}

}  // namespace korvo::generator
