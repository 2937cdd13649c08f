/*
 * Turns the stacked symbols that StackedReader finds into results appended to the scan context.
 * Both passes share one template, which derives two flags from the read type mask, hands them to
 * the given reader and converts what comes back. The quick pass reads the whole image once; the
 * hard one reads place by place.
 */
#include "scanner/stacked/pdf417_recognizer.h"

#include <cmath>
#include <cstdlib>
#include <functional>
#include <numbers>

#include "scanner/context/read_types.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/vectors.h"
#include "scanner/stacked/dense_places.h"
#include "scanner/stacked/stacked_reader.h"

namespace korvo::scanner {
namespace {

DecodeResult ToResult(const StackedSymbol& symbol) {
  DecodeResult result(symbol.text.text.GetText(),
                      symbol.isMicro ? BarCodeReadType::MicroPdf417 : BarCodeReadType::Pdf417);
  for (const PointD corner : symbol.corners) {
    result.points.push_back(Geometry::RoundPoint(Geometry::ToPointF(corner)));
  }
  // Taken from the rounded corners, since the test for upright symbols compares whole pixels for
  // equality.
  result.angle = Pdf417Recognizer::SymbolAngle(result.points);
  const std::vector<uint8_t> bytes = symbol.text.text.GetBytes();
  result.rawData.assign(bytes.begin(), bytes.end());
  result.macroFields = symbol.text.macroFields;
  return result;
}

// Reads the image, or a part of it.
template <typename Read>
void ReadAndReport(ScanContext& context, Read read) {
  const bool pdf417 = ReadTypeMask::IsStacked(context.ReadTypeMask());
  const bool micro = Contains(context.ReadTypeMask(), BarCodeReadType::MicroPdf417);
  // The reader finishes before the first result is added, so ReadHard, which asks whether there
  // are results, sees those of earlier calls alone.
  for (const StackedSymbol& symbol : read(context, pdf417, micro)) {
    context.Results().push_back(ToResult(symbol));
  }
}

}  // namespace

void Pdf417Recognizer::Process(ScanContext& context) {
  ReadAndReport(context, StackedReader::ReadAll);
}

void Pdf417Recognizer::ProcessHard(ScanContext& context) {
  LookHarder(context, true, [&](const Rectangle& place) {
    // Binding the place first leaves the same three parameters as ReadAll has.
    ReadAndReport(context, std::bind_front(StackedReader::ReadHard, place));
  });
}

// Needs at least four corners, clockwise.
float Pdf417Recognizer::SymbolAngle(std::span<const Point> corners) {
  const Point topLeft = corners[0], topRight = corners[1], bottomRight = corners[2],
              bottomLeft = corners[3];
  const int down = std::abs(topLeft.y - bottomLeft.y), aside = std::abs(topLeft.x - bottomLeft.x);
  const bool isUpright = topLeft.y == topRight.y && bottomLeft.y == bottomRight.y && aside == 0 &&
                         topRight.x == bottomRight.x;
  // 200 wide and 80 high gives 0; a square gives 90.
  if (isUpright) return down < std::abs(topLeft.x - topRight.x) ? 0 : 90;
  // Both lengths are absolute, so this stays within 0 to 90: 30 aside and 30 down give 45,
  // whichever way the edge leans.
  return static_cast<float>(std::atan2(aside, down) * 180 / std::numbers::pi);
}

}  // namespace korvo::scanner
