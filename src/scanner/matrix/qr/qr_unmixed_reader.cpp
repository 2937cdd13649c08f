/*
 * Reads a symbol from a single finder pattern when pixels and modules are of nearly the same size.
 * Grow widens the square of the finder pattern until paper surrounds it, which gives the bounds of
 * the symbol. Read then tries each number of modules that fits these bounds, and ReadSize unmixes
 * the pixels for it and tries all four quarter turns. The first text ends the search; without one,
 * the corners of a place with plain finder patterns may come back as unreadable.
 */
#include "scanner/matrix/qr/qr_unmixed_reader.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "common/numbers.h"
#include "scanner/imaging/gray_image_ops.h"
#include "scanner/matrix/qr/qr_finder_modules.h"
#include "scanner/matrix/unmixed_modules.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrUnmixedReader {
namespace {

using symbology::QrVersionTable;

using QrFinderModules::kLargestMicro;

constexpr int kSmallest = 11, kLargest = 177;  // modules a side

// All ink around a part of it, up to `gap` pixels of paper on each side.
Rectangle Grow(const GrayImage& image, const Rectangle& part, int gap, int most) {
  const auto [darkest, lightest] = std::ranges::minmax(GrayImageOps::Crop(image, part).Data());
  // Paper is what lies within a sixteenth of the contrast from the lightest pixel. With 40 and 240
  // the limit is 228, so that a pixel with only a little ink in it still counts as ink.
  const int paper = lightest - (lightest - darkest) / 16;
  const auto hasInk = [&](const Rectangle& line) {
    // Lines that leave the image count as paper, so a symbol may end at its edge.
    if (GrayImageOps::ClampRect(image, line) != line) return false;
    for (int y = line.y; y < line.Bottom(); ++y) {
      const uint8_t* row = image.Row(y);
      if (std::any_of(row + line.x, row + line.Right(), [&](int p) { return p < paper; })) {
        return true;
      }
    }
    return false;
  };
  int left = part.x, top = part.y, right = part.Right(), bottom = part.Bottom();
  // After any growth the distance starts at 1 again, so the loop ends only when all four sides
  // have `gap` clear lines in a row, or when the part is larger than `most`.
  for (int away = 1; away <= gap && std::max(right - left, bottom - top) <= most;) {
    const int width = right - left, height = bottom - top;
    const bool isLeft = hasInk({left - away, top, 1, height});
    const bool isRight = hasInk({right + away - 1, top, 1, height});
    const bool isAbove = hasInk({left, top - away, width, 1});
    const bool isBelow = hasInk({left, bottom + away - 1, width, 1});
    left -= isLeft ? away : 0;
    right += isRight ? away : 0;
    top -= isAbove ? away : 0;
    bottom += isBelow ? away : 0;
    away = isLeft || isRight || isAbove || isBelow ? 1 : away + 1;
  }
  return {left, top, right - left, bottom - top};
}

// The pixels are unmixed once and the modules turned, not the image. The corners turn along, so
// that a symbol is placed the way it stands.
SymbolAttempt<QrSymbol> ReadSize(const GrayImage& image, const Rectangle& square, int side) {
  const GrayImage modules = UnmixModules(image, square, side);
  SymbolAttempt<QrSymbol> attempt;
  for (int quarters = 0; quarters < 4; ++quarters) {
    const GrayImage upright = TurnBack(modules, quarters);
    if (!QrFinderModules::AreIn(upright)) continue;
    const PointQuad corners = CornersOf(square, quarters);
    if (auto symbol = QrDecoder::Decode(upright)) {
      symbol->PlaceAt(corners);
      return {std::move(symbol), std::nullopt};
    }
    if (QrFinderModules::AreInPlain(upright)) attempt.unreadable = corners;
  }
  return attempt;
}

}  // namespace

SymbolAttempt<QrSymbol> Read(const GrayImage& image, const DrawnSquares::Place& finder, bool qr,
                             bool micro) {
  constexpr float kMostError = 0.02f;  // of a module
  const auto [middle, module] = finder;
  const int reach = ToInt(3.5f * module);
  const Rectangle pattern = GrayImageOps::ClampRect(
      image, {ToInt(middle.x) - reach, ToInt(middle.y) - reach, 2 * reach + 1, 2 * reach + 1});
  // The largest symbol at this module size: 1.2 pixels a module allow 213 pixels.
  const int most = ToInt(std::ceil(kLargest * module));
  // The finder pattern has a module of paper around it, too.
  const Rectangle square = Grow(image, pattern, ToInt(module) + 1, most);
  // Grow stops only after it has passed the limit, so a larger part has run into something beside
  // the symbol.
  if (std::max(square.width, square.height) > most) return {};
  if (std::abs(square.width - square.height) > 1) return {};
  const float pixels = static_cast<float>(square.width);
  SymbolAttempt<QrSymbol> best;
  // Micro QR sizes are 2 modules apart, those of QR Code 4. A side never has more modules than
  // pixels.
  for (int side = kSmallest; side <= square.width; side += side < kLargestMicro ? 2 : 4) {
    const bool isMicro = side <= kLargestMicro;
    if (isMicro ? !micro : !qr) continue;
    const float modules = static_cast<float>(side) * module;
    // The square may be up to a pixel too wide, as its edges take in pixels that are only partly
    // ink. For 26 pixels and a module of 1.2, 24.5 to 26.5 pixels fit: 21 modules (25.2) do, 25
    // modules (30) do not.
    if (modules < (pixels - 1) * (1 - kMostError) || modules > pixels * (1 + kMostError)) continue;
    SymbolAttempt<QrSymbol> attempt = ReadSize(image, square, side);
    if (attempt.symbol) return attempt;
    if (attempt.unreadable) best = std::move(attempt);
  }
  return best;
}

}  // namespace korvo::scanner::QrUnmixedReader
