/*
 * Takes modules all the way to text. Decode chooses QR Code or Micro QR by the width and tries the
 * modules as they are, then mirrored. For each format that the estimator offers, the codewords are
 * read, corrected and run through QrModeMachine in DecodeText. A failure at any of these steps
 * yields no content rather than an exception, so that the next candidate gets its turn.
 */
#include "scanner/matrix/qr_decoder.h"

#include "common/errors.h"
#include "scanner/matrix/qr_codeword_decoder.h"
#include "scanner/matrix/qr_mode_machine.h"
#include "scanner/matrix/qr_version_estimator.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

using symbology::MicroQrTable;

std::optional<QrContent> DecodeText(QrData data, QrModeMachine::Symbol symbol) {
  QrModeMachine machine(symbol, std::move(data.codewords), data.bits);
  try {
    machine.Run();
  } catch (const IndexOutOfRangeException&) {
    return std::nullopt;
  }
  // A correction that is in doubt counts only if the data also end in proper padding, which wrong
  // codewords would hardly do.
  if (data.doubtful && !machine.EndsWithPadding()) return std::nullopt;
  QrContent content;
  content.text = machine.GetText();
  content.bytes = machine.GetBytes();
  content.micro = symbol.micro;
  content.version = symbol.version;
  content.appendFields = machine.AppendFields();
  return content;
}

std::optional<QrContent> DecodeQr(const GrayImage& modules) {
  for (const QrSymbolInfo& info : QrVersionEstimator::Estimate(modules)) {
    // The mask is part of the format, so each candidate needs its codewords read anew.
    auto data = QrCodewordDecoder::Correct(QrCodewordDecoder::ReadCodewords(modules, info), info);
    if (!data) continue;
    if (auto content = DecodeText(std::move(*data), {false, info.version})) return content;
  }
  return std::nullopt;
}

std::optional<QrContent> DecodeMicroQr(const GrayImage& modules) {
  const auto format = QrVersionEstimator::EstimateMicro(modules);
  if (!format) return std::nullopt;
  auto data = MicroQrDecoder::Correct(MicroQrDecoder::ReadCodewords(modules, *format), *format);
  if (!data) return std::nullopt;
  const int version = MicroQrTable::Records()[format->symbolNumber].version;
  auto content = DecodeText(std::move(*data), {true, version});
  // Nobody draws one without a text.
  return content && !content->text.empty() ? content : std::nullopt;
}

// Turns a mirrored symbol into a plain one: the module at column x of row y goes to column y of
// row x. The finder pattern in the upper left corner stays there.
GrayImage ExchangeRowsAndColumns(const GrayImage& modules) {
  GrayImage exchanged(modules.Height(), modules.Width());
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) exchanged.Row(x)[y] = modules.Row(y)[x];
  }
  return exchanged;
}

}  // namespace

std::optional<QrContent> QrDecoder::Decode(const GrayImage& modules) {
  // Fewer than 21 modules a side can only be Micro QR.
  const bool micro = modules.Width() < symbology::QrVersionTable::Size(1);
  const auto decode = micro ? DecodeMicroQr : DecodeQr;
  if (auto content = decode(modules)) return content;
  auto content = decode(ExchangeRowsAndColumns(modules));
  if (content) content->mirrored = true;
  return content;
}

}  // namespace korvo::scanner
