/*
 * Turns the symbols that a reader finds into entries of the scan's results. Both entry points hand
 * a reading function to ReadAndReport, which takes the wanted kinds from the context, calls the
 * function unless neither kind is wanted, and appends one result for each symbol. ProcessHard does
 * so only while the results are still empty, so it has to run after the ordinary readers.
 */
#include "scanner/matrix/qr/qr_recognizer.h"

#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/qr/qr_reader.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

DecodeResult ToResult(QrSymbol symbol) {
  const bool isMicro = symbol.kind == QrSymbol::MicroQrSymbol;
  // Only the text is moved out of the symbol; its corners, bytes and version are still read below.
  DecodeResult result(std::move(symbol.text),
                      isMicro ? BarCodeReadType::MicroQR : BarCodeReadType::QR);
  for (const PointF corner : symbol.corners) result.points.push_back(Geometry::RoundPoint(corner));
  const int modules = isMicro ? symbology::MicroQrTable::Size(symbol.version)
                              : symbology::QrVersionTable::Size(symbol.version);
  // Corners 0 and 1 span one whole side: 105 pixels over 21 modules make a module of 5 pixels.
  result.module = Length(symbol.corners[1] - symbol.corners[0]) / static_cast<float>(modules);
  result.angle = static_cast<float>(QrReader::SymbolAngle(symbol.corners[0], symbol.corners[1]));
  result.rawData.assign(symbol.bytes.begin(), symbol.bytes.end());
  if (!isMicro) result.appendFields = symbol.appendFields;
  return result;
}

using ReadSymbols = std::vector<QrSymbol>(ScanContext& context, bool qr, bool micro);

void ReadAndReport(ScanContext& context, ReadSymbols& read) {
  const BarCodeReadType types = context.ReadTypeMask();
  const bool qr = Contains(types, BarCodeReadType::QR);
  const bool micro = Contains(types, BarCodeReadType::MicroQR);
  if (!qr && !micro) return;
  for (QrSymbol& symbol : read(context, qr, micro)) {
    context.Results().push_back(ToResult(std::move(symbol)));
  }
}

}  // namespace

void QrRecognizer::Process(ScanContext& context) { ReadAndReport(context, QrReader::ReadAll); }

void QrRecognizer::ProcessHard(ScanContext& context) {
  if (context.Results().empty()) ReadAndReport(context, QrReader::ReadHard);
}

}  // namespace korvo::scanner
