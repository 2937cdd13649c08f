#include "generator/matrix/qr_renderer.h"

#include "common/errors.h"
#include "generator/byte_text.h"
#include "generator/matrix/qr_encoder.h"

namespace korvo::generator {
namespace {

// A logo hides more modules than small symbols of the lowest level can correct.
QRCodeECL ChooseLevel(const GeneratorSettings& settings, QRCodeDataMode mode, size_t length) {
  const QRCodeECL level = settings.qrCodeEcl;
  if (level < QRCodeECL::L || level > QRCodeECL::H) {
    throw BarcodeException("QRCodeECL is " + std::to_string(static_cast<int>(level)) +
                           ", outside 0 to 3.");
  }
  const bool raises = settings.qrCodeLogoImage && level == QRCodeECL::L &&
                      length <= static_cast<size_t>(QrEncoderCore::Capacity(mode, QRCodeECL::M));
  return raises ? QRCodeECL::M : level;
}

}  // namespace

std::string QrCodeRenderer::Encode(const Text& text) {
  const Text bytes = ToLatin1OrUtf8(text);
  const QRCodeDataMode mode = QrEncoderCore::ChooseMode(bytes, settings_.qrCodeDataMode);
  const QRCodeECL level = ChooseLevel(settings_, mode, bytes.size());
  QrEncoderCore::CheckCapacity(mode, level, bytes);
  const int version = QrEncoderCore::ChooseVersion(mode, bytes.size(), level);
  const auto codewords = QrEncoderCore::Interleave(
      QrEncoderCore::BuildBitStream(mode, version, level, bytes), version, level);
  const int mask = QrEncoderCore::ChooseMask(codewords, level, version);
  const auto modules = QrEncoderCore::PlaceSymbol(codewords, level, version, mask);

  std::string pattern;
  pattern.reserve(modules.size() * (modules.size() + 1));
  for (const auto& row : modules) {
    for (size_t column = 0; column < modules.size(); ++column) pattern += row[column] ? '1' : '0';
    pattern += '\n';
  }
  return pattern;
}

}  // namespace korvo::generator
