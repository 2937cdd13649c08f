/*
 * Connects a scan's shared context with the QR reader. One pass asks for the wanted kinds of
 * symbol in the grey image, turns each one returned into a result and appends it to those the
 * context already holds.
 */
#include "scanner/matrix/qr_recognizer.h"

#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/matrix/qr_reader.h"

namespace korvo::scanner {
namespace {

DecodeResult ToResult(QrSymbol symbol) {
  const bool micro = symbol.content.micro;
  DecodeResult result(std::move(symbol.content.text),
                      micro ? BarCodeReadType::MicroQR : BarCodeReadType::QR);
  for (const PointF corner : symbol.corners) result.points.push_back(Geometry::RoundPoint(corner));
  // Taken from the unrounded corners, so that rounding the points above costs the angle no
  // precision.
  result.angle = static_cast<float>(QrReader::SymbolAngle(symbol.corners[0], symbol.corners[1]));
  result.rawData.assign(symbol.content.bytes.begin(), symbol.content.bytes.end());
  // A Micro QR result keeps its default append fields.
  if (!micro) result.appendFields = symbol.content.appendFields;
  return result;
}

}  // namespace

void QrRecognizer::Process(ScanContext& context) {
  const bool qr = Contains(context.ReadTypeMask(), BarCodeReadType::QR);
  const bool micro = Contains(context.ReadTypeMask(), BarCodeReadType::MicroQR);
  const auto stop = [&] { return context.IsTimedOut(); };
  for (QrSymbol& symbol : QrReader::ReadAll(context.Gray(), qr, micro, stop)) {
    context.Results().push_back(ToResult(std::move(symbol)));
  }
}

}  // namespace korvo::scanner
