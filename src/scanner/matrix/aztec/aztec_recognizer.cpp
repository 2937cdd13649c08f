/*
 * Turns the symbols that AztecReader finds into results and appends them to the list in the
 * context, which the quick pass and the slow one share.
 */
#include "scanner/matrix/aztec/aztec_recognizer.h"

#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "scanner/matrix/aztec/aztec_reader.h"
#include "scanner/matrix/corners.h"

namespace korvo::scanner {
namespace {

void Report(const std::vector<AztecSymbol>& symbols, ScanContext& context) {
  for (const AztecSymbol& symbol : symbols) {
    DecodeResult result(symbol.text.GetText(), BarCodeReadType::Aztec);
    const auto corners = RoundCorners(symbol.corners);
    result.points.assign(corners.begin(), corners.end());
    const PointF topLeft = symbol.corners[0], topRight = symbol.corners[1];
    // Uses the unrounded corners, since rounding would tilt a short edge. As y grows downwards, an
    // edge from (10, 10) to (10, 50) gives 90 degrees, a clockwise turn.
    const double turn = std::atan2(topRight.y - topLeft.y, topRight.x - topLeft.x);
    result.angle = static_cast<float>(NormalizeDegrees(turn * 180 / std::numbers::pi));
    const std::vector<uint8_t> bytes = symbol.text.GetBytes();
    result.rawData.assign(bytes.begin(), bytes.end());
    context.Results().push_back(std::move(result));
  }
}

}  // namespace

void AztecRecognizer::Process(ScanContext& context) {
  Report(AztecReader::ReadAll(context), context);
}

void AztecRecognizer::ProcessHard(ScanContext& context) {
  // A result of any type in the list prevents this slower search.
  if (context.Results().empty()) Report(AztecReader::ReadBlurred(context), context);
}

}  // namespace korvo::scanner
