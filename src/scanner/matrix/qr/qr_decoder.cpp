/*
 * Turns a square of modules into text, trying it as it stands and then with rows and columns
 * exchanged. The size alone decides between QR and Micro QR. Either way the format is read first,
 * since it tells how to read and correct the codewords; the mode machine then runs over the
 * corrected data, and its result is accepted or dropped here.
 */
#include "scanner/matrix/qr/qr_decoder.h"

#include "scanner/matrix/qr/qr_codeword_decoder.h"
#include "scanner/matrix/qr/qr_mode_machine.h"
#include "scanner/matrix/qr/qr_version_estimator.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::MicroQrTable;

// Fills `why` only when the machine throws. Data that is corrected and parsed but then refused for
// want of padding leaves `why` as it was.
std::optional<QrSymbol> Decode(QrModeMachine machine, bool isDoubtful, std::string* why) {
  try {
    machine.Run();
  } catch (const UnreadableException& error) {
    if (why) *why = error.what();
    return std::nullopt;
  }
  QrSymbol symbol;
  symbol.text = machine.State().bytes.GetText();
  // Codewords of zeros are correct, too, and say nothing: but so do many damaged symbols.
  if ((isDoubtful || symbol.text.empty()) && !machine.EndsWithPadding()) return std::nullopt;
  symbol.bytes = machine.State().bytes.GetBytes();
  symbol.appendFields = machine.State().appendFields;
  return symbol;
}

std::optional<QrSymbol> DecodeText(QrData data, int version, std::string* why) {
  // Counted before the codewords are moved out, which may leave the vector empty. 26 codewords
  // make 208 bits.
  const int bits = 8 * static_cast<int>(data.codewords.size());
  auto symbol =
      Decode(QrModeMachine({false, version}, std::move(data.codewords), bits), data.doubtful, why);
  if (symbol) symbol->version = version;
  return symbol;
}

std::optional<QrSymbol> DecodeMicroText(MicroQrCodewords data, int version, std::string* why) {
  auto symbol = Decode(QrModeMachine({true, version}, std::move(data.codewords), data.dataBits),
                       data.doubtful, why);
  // Nobody draws one without a text.
  if (!symbol || symbol->text.empty()) return std::nullopt;
  symbol->kind = QrSymbol::MicroQrSymbol;
  symbol->version = version;
  return symbol;
}

std::optional<QrSymbol> DecodeQr(const GrayImage& modules, std::string* why) {
  // Candidates are tried in the estimator's order and the first with a readable text wins, so
  // after a failure `why` holds the last message written.
  for (const QrInfoCandidate& info : QrVersionEstimator::Estimate(modules)) {
    auto data = QrCodewordDecoder::Correct(QrCodewordDecoder::ReadCodewords(modules, info), info);
    if (!data) continue;
    if (auto symbol = DecodeText(std::move(*data), info.version, why)) return symbol;
  }
  return std::nullopt;
}

std::optional<QrSymbol> DecodeMicroQr(const GrayImage& modules, std::string* why) {
  const auto format = MicroQrDecoder::ReadFormat(modules);
  if (!format) return std::nullopt;
  auto data = MicroQrDecoder::Correct(MicroQrDecoder::ReadCodewords(modules, *format), *format);
  if (!data) return std::nullopt;
  return DecodeMicroText(std::move(*data), MicroQrTable::Records()[format->symbolNumber].version,
                         why);
}

GrayImage ExchangeRowsAndColumns(const GrayImage& modules) {
  GrayImage exchanged(modules.Height(), modules.Width());
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) exchanged.Row(x)[y] = modules.Row(y)[x];
  }
  return exchanged;
}

}  // namespace

std::optional<QrSymbol> QrDecoder::Decode(const GrayImage& modules, std::string* why) {
  // Version 1 has 21 modules a side and the largest Micro QR Code 17, so the width is enough to
  // tell them apart.
  const bool micro = modules.Width() < symbology::QrVersionTable::Size(1);
  const auto decode = micro ? DecodeMicroQr : DecodeQr;
  if (auto symbol = decode(modules, why)) return symbol;
  auto symbol = decode(ExchangeRowsAndColumns(modules), why);
  // Must be set before PlaceAt() is called, which swaps two corners by it.
  if (symbol) symbol->mirrored = true;
  return symbol;
}

}  // namespace korvo::scanner
