#include "scanner/matrix/data_matrix/data_matrix_reader.h"

#include <algorithm>
#include <array>
#include <optional>

#include "scanner/context/decode_result.h"
#include "scanner/context/failures.h"
#include "scanner/imaging/block_threshold.h"
#include "scanner/imaging/geometry.h"
#include "scanner/matrix/data_matrix/data_matrix_ecc200_decoder.h"
#include "scanner/matrix/data_matrix/data_matrix_finder.h"
#include "scanner/matrix/data_matrix/data_matrix_timing_reader.h"
#include "scanner/matrix/grid_sampler.h"

namespace korvo::scanner::DataMatrixReader {
namespace {

// The modules that all symbols of a size share: the edges round every region.
GrayImage FixedModules(Size modules) {
  const auto* size = symbology::DataMatrixSizeTable::Find(modules.height, modules.width);
  const int regionColumns = size ? size->regionColumns + 2 : modules.width;
  const int regionRows = size ? size->regionRows + 2 : modules.height;
  const auto colour = [](bool isDark) { return isDark ? ModuleGrid::kDark : ModuleGrid::kLight; };
  GrayImage fixed(modules.width, modules.height, ModuleGrid::kUnknown);
  for (int y = 0; y < modules.height; ++y) {
    const int row = regionRows - 1 - y % regionRows;  // from below
    for (int x = 0; x < modules.width; ++x) {
      const int column = x % regionColumns;
      uint8_t& module = fixed.Row(y)[x];
      if (row == regionRows - 1) module = colour(column % 2 == 0);
      if (column == regionColumns - 1) module = colour(row % 2 == 0);
      if (column == 0 || row == 0) module = ModuleGrid::kDark;
    }
  }
  return fixed;
}

class Pass {
 public:
  Pass(const GrayImage& image, const GrayImage& binary) : image_(image), binary_(binary) {}

  std::vector<DataMatrixSymbol> TakeSymbols() { return std::move(symbols_); }

  // Symbols are full of smaller corners.
  bool IsRead(const DataMatrixFinderL& finder) const {
    const PointF middle{(finder.upper.x + finder.right.x) / 2,
                        (finder.upper.y + finder.right.y) / 2};
    return std::ranges::any_of(symbols_, [&](const DataMatrixSymbol& symbol) {
      std::array<Point, 4> corners;
      std::ranges::transform(symbol.corners, corners.begin(), Geometry::RoundPoint);
      return PolygonMath::PointInPolygon(Geometry::RoundPoint(middle), corners);
    });
  }

  void Read(const DataMatrixFinderL& finder) {
    constexpr float kLeastShare = 0.5f;
    for (ModuleGrid& grid : DataMatrixTimingReader::FindGrids(image_, binary_, finder)) {
      const GrayImage fixed = FixedModules(grid.Modules());
      float share = 0;
      for (int round = 0; round < 4 && share < 0.97f; ++round) share = grid.Fit(image_, fixed);
      if (share < kLeastShare) continue;
      if (auto symbol = Decode(grid)) {
        symbols_.push_back(std::move(*symbol));
        return;
      }
    }
  }

 private:
  // Where the grid cannot be read, its own edges may still move it to where it can: paper bends.
  std::optional<DataMatrixSymbol> Decode(ModuleGrid& grid) const {
    constexpr int kRounds = 3;
    constexpr float kLeastShare = 0.6f;
    for (int round = 1;; ++round) {
      const GrayImage centres = GridSampler::SampleCentres(grid, image_);
      GrayImage modules;
      for (const bool isBlurred : {false, true}) {
        modules =
            isBlurred ? GridSampler::ThresholdBlurred(centres) : GridSampler::Threshold(centres);
        auto text = DataMatrixEcc200Decoder::Decode(modules);
        if (!text) continue;
        const auto [topLeft, topRight, bottomRight, bottomLeft] = grid.Corners();
        return DataMatrixSymbol{std::move(*text), {topRight, topLeft, bottomLeft, bottomRight}};
      }
      if (round == kRounds || grid.Bend(image_, modules) < kLeastShare) return std::nullopt;
    }
  }

  const GrayImage& image_;
  const GrayImage& binary_;
  std::vector<DataMatrixSymbol> symbols_;
};

}  // namespace

std::vector<DataMatrixSymbol> ReadAll(const GrayImage& image, const std::function<bool()>& stop) {
  const GrayImage binary = GrayFilters::BlockContrast(image).Threshold();
  Pass pass(image, binary);
  Failures failures;
  for (const DataMatrixFinderL& finder : DataMatrixFinder::Find(binary, stop)) {
    if (stop()) break;
    if (pass.IsRead(finder)) continue;
    failures.Guard([&] { pass.Read(finder); });
  }
  return pass.TakeSymbols();
}

}  // namespace korvo::scanner::DataMatrixReader
