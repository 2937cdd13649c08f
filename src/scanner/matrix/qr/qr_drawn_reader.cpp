#include "scanner/matrix/qr/qr_drawn_reader.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

#include "scanner/context/failures.h"
#include "scanner/imaging/vectors.h"
#include "scanner/matrix/corners.h"
#include "scanner/matrix/module_drawing.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr/micro_qr_detector.h"
#include "scanner/matrix/qr/qr_edge_refiner.h"
#include "symbology/qr_tables.h"

namespace korvo::scanner::QrDrawnReader {
namespace {

// A scan gives up after so many modules that were drawn in vain. Photographs are full of things
// like finder patterns; a small picture hardly shows anything but the symbol.
int MostInVain(const ScanContext& context) { return context.IsCutOut() ? 20'000 : 8'000; }

GrayImage FixedModules(int size) {
  const bool isMicro = size < symbology::QrVersionTable::Size(1);
  return isMicro ? MicroQrDetector::FixedModules(size) : QrEdgeRefiner::FixedModules(size);
}

// `left` tells how many modules may still be drawn.
std::optional<QrSymbol> Draw(const GrayImage& image, const UnclearQrSymbol& unclear, int& left) {
  PointQuad corners = unclear.corners;
  // Blurred patterns do not show where the corner without one lies. Most symbols are tilted little.
  corners[2] = corners[1] + corners[3] - corners[0];
  ModuleDrawing drawing(image, corners, FixedModules(unclear.size));
  for (int round = 0; round < 5 && left >= 0; ++round) {
    left -= unclear.size * unclear.size;
    drawing.Improve();
    if (drawing.Likeness() < (round == 0 ? 0.6f : 0.75f)) break;
    auto symbol = QrDecoder::Decode(drawing.DecidedModules());
    if (!symbol) continue;
    symbol->PlaceAt(drawing.Corners());
    return symbol;
  }
  return std::nullopt;
}

bool IsSame(const UnclearQrSymbol& a, const UnclearQrSymbol& b) {
  const float near = 0.25f * a.Module();
  const auto isNear = [&](int i) { return Length(a.corners[i] - b.corners[i]) < near; };
  return a.size == b.size && isNear(0) && isNear(1) && isNear(3);
}

// Whether the finder pattern at the first corner belongs to a symbol.
bool IsIn(const UnclearQrSymbol& unclear, const QrSymbol& symbol) {
  const ModuleGrid grid({unclear.size, unclear.size}, unclear.corners);
  return IsInside(grid.At(3.5f, 3.5f), symbol.corners);
}

}  // namespace

std::vector<QrSymbol> Read(const ScanContext& context, std::vector<UnclearQrSymbol> unclear) {
  std::ranges::stable_sort(unclear, std::greater(), &UnclearQrSymbol::likeness);
  std::vector<QrSymbol> symbols;
  // Several views show the same patterns, and each pattern may belong to several symbols.
  std::vector<UnclearQrSymbol> known;
  const auto isKnown = [&](const UnclearQrSymbol& next) {
    return std::ranges::any_of(known, [&](const auto& other) { return IsSame(next, other); }) ||
           std::ranges::any_of(symbols, [&](const auto& symbol) { return IsIn(next, symbol); });
  };
  int left = MostInVain(context);
  Failures failures;
  for (const UnclearQrSymbol& next : unclear) {
    if (left < 0 || context.IsTimedOut()) break;
    if (isKnown(next)) continue;
    known.push_back(next);
    failures.Guard([&] {
      auto symbol = Draw(context.Gray(), next, left);
      if (!symbol) {
        context.Note([&] {
          return ScanNote("QR Code", "no drawing of it looks like the picture", context.Plain(),
                          next.corners);
        });
        return;
      }
      symbols.push_back(std::move(*symbol));
      left = MostInVain(context);
    });
  }
  return symbols;
}

}  // namespace korvo::scanner::QrDrawnReader
