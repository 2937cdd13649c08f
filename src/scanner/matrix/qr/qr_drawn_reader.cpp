/*
 * Reads symbols by fitting a drawing of their fixed patterns to the gray image and decoding the
 * modules that the drawing settles on. Read() starts from the corners of a whole symbol,
 * ReadMicro() from a lone finder pattern, from which it guesses whole grids; both end in Draw().
 * Places already tried are remembered for the life of the reader, so one reader should serve all
 * views of an image.
 */
#include "scanner/matrix/qr/qr_drawn_reader.h"

#include <algorithm>
#include <span>

#include "scanner/imaging/gray_image_ops.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/module_drawing.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr/micro_qr_detector.h"
#include "scanner/matrix/qr/qr_edge_refiner.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner {
namespace {

constexpr int kFinderSize = MicroQrDetector::kFinderSize;
// Of a drawing to the picture. No symbol that could be read had less than 0.67.
// One round of moving its corners tells what is no finder pattern.
constexpr float kLeastLikeness = 0.65f, kLeastAtFirst = 0.5f;

GrayImage FixedModules(int size) {
  const bool isMicro = size < symbology::QrVersionTable::Size(1);
  return isMicro ? MicroQrDetector::FixedModules(size) : QrEdgeRefiner::FixedModules(size);
}

}  // namespace

std::optional<QrSymbol> QrDrawnReader::Read(const ImageView& view, int size, PointQuad corners) {
  // Known places are compared in the coordinates of the scanned image; otherwise the same symbol
  // seen in two views would be drawn twice.
  for (PointF& corner : corners) corner = view.ToScanned(corner);
  if (IsKnown(size, corners)) return std::nullopt;
  auto symbol = Draw(size, corners);
  if (!symbol) return std::nullopt;
  for (PointF& corner : symbol->corners) corner = corner * view.Scale();
  return symbol;
}

std::optional<QrSymbol> QrDrawnReader::ReadMicro(const PointQuad& pattern) {
  constexpr size_t kMostGuesses = 4;  // all sixteen read 1 in 100 more
  if (IsKnown(kFinderSize, pattern)) return std::nullopt;
  // Light modules surround the pattern, whatever the symbol says.
  constexpr int kSize = kFinderSize + 2;
  const GrayImage fixed =
      GrayImageOps::Pad(MicroQrDetector::FixedModules(kFinderSize), 1, ModuleGrid::kLight);
  // The pattern fills the middle of a square one module wider on each side: with 7 modules, it
  // runs from 1 to 8 of 9.
  const ModuleGrid seen({kSize, kSize}, MiddleSquare(kSize, kFinderSize), pattern);
  ModuleDrawing drawing(context_.Gray(), seen.Corners(), fixed, ModuleGrid::kUnknown);
  if (!drawing.SettleIfAlike(3, kLeastAtFirst, kLeastLikeness)) return std::nullopt;
  // The way back: the drawing's corners include the light border, so in modules of the pattern
  // they lie at -1 and 8.
  const ModuleGrid finder({kFinderSize, kFinderSize}, MiddleSquare(kFinderSize, kSize),
                          drawing.Corners());
  const auto guesses = MicroQrDetector::GuessAll(finder, context_.Gray());
  // first() requires that at least kMostGuesses guesses exist.
  for (const auto& [grid, score] : std::span(guesses).first(kMostGuesses)) {
    if (auto symbol = Draw(grid.Modules().width, grid.Corners())) return symbol;
  }
  return std::nullopt;
}

bool QrDrawnReader::IsKnown(int size, const PointQuad& corners) {
  constexpr float kNear = 0.25f;  // modules
  // A quarter of a module in pixels: a side of 42 pixels with 21 modules gives 0.5.
  const float near = kNear * Length(corners[1] - corners[0]) / static_cast<float>(size);
  const auto isSame = [&](const Place& other) {
    const auto isNear = [&](int i) { return Length(corners[i] - other.corners[i]) < near; };
    // Corner 2 is left out because Draw() replaces it by one worked out from the other three.
    return size == other.size && isNear(0) && isNear(1) && isNear(3);
  };
  if (std::ranges::any_of(known_, isSame)) return true;
  // Noted before any reading, so a place that fails is not tried again either.
  known_.push_back({size, corners});
  return false;
}

std::optional<QrSymbol> QrDrawnReader::Draw(int size, PointQuad corners) const {
  // Blurred patterns do not show where the corner without one lies. Most symbols are tilted little.
  corners[2] = corners[1] + corners[3] - corners[0];
  ModuleDrawing drawing(context_.Gray(), corners, FixedModules(size));
  drawing.Settle(2);
  // Each round improves the drawing and decodes anew; it stops early once the likeness is too low
  // for a symbol.
  for (int round = 0; round < 3 && drawing.Likeness() > kLeastLikeness; ++round) {
    drawing.Improve();
    auto symbol = QrDecoder::Decode(drawing.DecidedModules());
    if (!symbol) continue;
    symbol->PlaceAt(drawing.Corners());
    return symbol;
  }
  context_.Note([&] {
    return ScanNote("QR Code", "a drawing of it that cannot be read", context_.Plain(), corners);
  });
  return std::nullopt;
}

}  // namespace korvo::scanner
