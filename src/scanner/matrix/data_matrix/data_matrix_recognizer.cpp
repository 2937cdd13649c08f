/*
 * Turns the symbols that DataMatrixReader finds into results of the scan context. Process and
 * ProcessHard pass what they get to Report, which appends one result for each symbol; ToResult
 * picks GS1 parsing or plain text by the types asked for.
 */
#include "scanner/matrix/data_matrix/data_matrix_recognizer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "scanner/coding/gs1_element_parser.h"
#include "scanner/imaging/geometry.h"
#include "scanner/matrix/data_matrix/data_matrix_reader.h"
#include "symbology/function_characters.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

// Some writers separate elements by U+001D instead of FNC1.
Gs1Text ParseGs1(const Text& text) {
  Text data = text;
  // U+001D is replaced only where the text begins with FNC1; other text reaches the parser
  // unchanged.
  if (!data.empty() && data[0] == symbology::kFnc1) {
    std::ranges::replace(data, symbology::kGroupSeparator, symbology::kFnc1);
  }
  return Gs1ElementParser::Parse(data);
}

DecodeResult ToResult(const DataMatrixSymbol& symbol, BarCodeReadType asked) {
  const Text text = symbol.text.GetText();
  // Where DataMatrix is among the types asked for, even GS1 data stays unparsed and is reported as
  // DataMatrix.
  const bool isPlain = Contains(asked, DataMatrix);
  const Gs1Text data = isPlain ? Gs1Text{text, false} : ParseGs1(text);
  DecodeResult result(ShowFnc1(data.text, u"]d2"), data.isGs1 ? GS1DataMatrix : DataMatrix);
  for (const PointF corner : symbol.corners) result.points.push_back(Geometry::RoundPoint(corner));
  // The solid edge from bottom left to bottom right gives the angle: from (10, 50) to (10, 90),
  // turn is 90, clockwise as y grows downwards.
  const PointF from = symbol.corners[2], to = symbol.corners[3];
  const double turn = std::atan2(to.y - from.y, to.x - from.x) * 180 / std::numbers::pi;
  result.angle = static_cast<float>(NormalizeDegrees(turn));
  result.confidence = 50;
  const std::vector<uint8_t> bytes = symbol.text.GetBytes();
  result.rawData.assign(bytes.begin(), bytes.end());
  return result;
}

void Report(const std::vector<DataMatrixSymbol>& symbols, ScanContext& context) {
  for (const DataMatrixSymbol& symbol : symbols) {
    context.Results().push_back(ToResult(symbol, context.ReadTypeMask()));
  }
}

}  // namespace

void DataMatrixRecognizer::Process(ScanContext& context) {
  Report(DataMatrixReader::ReadAll(context), context);
}

void DataMatrixRecognizer::ProcessHard(ScanContext& context) {
  // Skipped once the context holds a result, whatever its type.
  if (context.Results().empty()) Report(DataMatrixReader::ReadHard(context), context);
}

}  // namespace korvo::scanner
