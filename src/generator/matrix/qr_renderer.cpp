/*
 * Turns a text into rows of '1' and '0', one character for each module of a QR symbol. Encode
 * strips the GS1 mark, joins bracketed elements, then settles mode, level and version in that
 * order, since each choice feeds the next. Codewords, mask and module grid follow from these. The
 * same mode, level and isGs1 must reach the later steps, or the bit stream would not fit the
 * chosen version.
 */
#include "generator/matrix/qr_renderer.h"

#include <algorithm>

#include "common/errors.h"
#include "generator/byte_text.h"
#include "generator/matrix/qr_encoder.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// A logo hides more modules than small symbols of the lowest level can correct.
QRCodeECL ChooseLevel(const GeneratorSettings& settings, QRCodeDataMode mode, size_t length,
                      bool isGs1) {
  const QRCodeECL level = settings.qrCodeEcl;
  if (level < QRCodeECL::L || level > QRCodeECL::H) {
    throw BarcodeException("QRCodeECL is " + std::to_string(static_cast<int>(level)) +
                           ", outside 0 to 3.");
  }
  // A text too long for level M keeps L, so a logo alone does not make it fail the capacity check.
  const bool raises =
      settings.qrCodeLogoImage && level == QRCodeECL::L &&
      length <= static_cast<size_t>(QrEncoderCore::Capacity(mode, QRCodeECL::M, isGs1));
  return raises ? QRCodeECL::M : level;
}

// Elements in brackets as readers tell them.
Text JoinElements(TextView text) {
  const auto elements = symbology::SplitGs1Elements(text);
  symbology::CheckGs1Elements(elements);
  Text joined = symbology::JoinGs1Elements(elements);
  std::ranges::replace(joined, symbology::kFnc1, symbology::kGroupSeparator);
  return joined;
}

}  // namespace

std::string QrCodeRenderer::Encode(const Text& text) {
  constexpr TextView kGs1Mark = u"]Q3";
  Text bytes = ToLatin1OrUtf8(text);
  // A text that is nothing but the mark is encoded as three ordinary characters.
  const bool isGs1 = bytes.starts_with(kGs1Mark) && bytes.size() > kGs1Mark.size();
  if (isGs1) bytes.erase(0, kGs1Mark.size());
  if (isGs1 && bytes.starts_with(u'(')) {
    // Blanks go before the display text is set, so "(01) 123" is shown as "(01)123".
    std::erase_if(bytes, [](char16_t c) { return symbology::IsBlank({&c, 1}); });
    SetDisplayText(bytes);
    bytes = JoinElements(bytes);
  }
  // Among the alphanumeric characters of GS1 data, a percent sign would be a separator.
  const bool needsBytes = isGs1 && bytes.find(u'%') != Text::npos;
  const QRCodeDataMode mode = QrEncoderCore::ChooseMode(
      bytes, needsBytes ? QRCodeDataMode::Byte : settings_.qrCodeDataMode);
  const QRCodeECL level = ChooseLevel(settings_, mode, bytes.size(), isGs1);
  QrEncoderCore::CheckCapacity(mode, level, bytes, isGs1);
  const int version = QrEncoderCore::ChooseVersion(mode, bytes.size(), level, isGs1);
  const auto codewords = QrEncoderCore::Interleave(
      QrEncoderCore::BuildBitStream(mode, version, level, bytes, isGs1), version, level);
  const int mask = QrEncoderCore::ChooseMask(codewords, level, version);
  const auto modules = QrEncoderCore::PlaceSymbol(codewords, level, version, mask);

  std::string pattern;
  // Each row ends in '\n', the last one too: 21 modules a side take 21 * 22 = 462 characters.
  pattern.reserve(modules.size() * (modules.size() + 1));
  for (const auto& row : modules) {
    for (size_t column = 0; column < modules.size(); ++column) pattern += row[column] ? '1' : '0';
    pattern += '\n';
  }
  return pattern;
}

}  // namespace korvo::generator
