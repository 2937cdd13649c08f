#include "scanner/matrix/data_matrix/data_matrix_reader.h"

#include <algorithm>
#include <array>
#include <optional>

#include "scanner/context/decode_result.h"
#include "scanner/context/failures.h"
#include "scanner/imaging/geometry.h"
#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"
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

// Looks at one view of the image.
class Pass {
 public:
  Pass(const ImageView& view, const ScanContext& context) : Pass(view, view.Threshold(), context) {}
  Pass(const ImageView& view, const GrayImage& binary, const ScanContext& context)
      : view_(view), image_(view.Image()), binary_(binary), context_(context) {}

  std::vector<DataMatrixSymbol> ReadAll() {
    const auto stop = [&] { return context_.IsTimedOut(); };
    Failures failures;
    for (const DataMatrixFinderL& finder : DataMatrixFinder::Find(binary_, stop)) {
      if (stop()) break;
      if (!IsRead(finder)) failures.Guard([&] { Read(finder); });
    }
    for (DataMatrixSymbol& symbol : symbols_) {
      for (PointF& corner : symbol.corners) corner = view_.ToScanned(corner);
    }
    return std::move(symbols_);
  }

  // Whether something has the edges of a symbol, but could not be read.
  bool SawUnread() const { return sawUnread_; }

 private:
  // Symbols are full of smaller corners.
  bool IsRead(const DataMatrixFinderL& finder) const {
    const Point middle = Geometry::RoundPoint(
        {(finder.upper.x + finder.right.x) / 2, (finder.upper.y + finder.right.y) / 2});
    return std::ranges::any_of(symbols_, [&](const DataMatrixSymbol& symbol) {
      std::array<Point, 4> corners;
      std::ranges::transform(symbol.corners, corners.begin(), Geometry::RoundPoint);
      return PolygonMath::PointInPolygon(middle, corners);
    });
  }

  void Read(const DataMatrixFinderL& finder) {
    constexpr float kHopeless = 0.5f, kLeastShare = 0.65f, kPlainShare = 0.75f;
    constexpr float kLeastAlternation = 0.5f, kPlainAlternation = 0.6f;
    for (ModuleGrid& grid : DataMatrixTimingReader::FindGrids(image_, binary_, finder)) {
      const GrayImage fixed = FixedModules(grid.Modules());
      float share = grid.Fit(image_, fixed);
      for (int round = 0; round < 3 && share > kHopeless && share < 0.97f; ++round) {
        share = grid.Fit(image_, fixed);
      }
      const float alternation = DataMatrixTimingReader::Alternation(grid, image_);
      if (share < kLeastShare || alternation < kLeastAlternation) continue;
      if (auto symbol = Decode(grid, fixed)) {
        symbols_.push_back(std::move(*symbol));
        return;
      }
      if (share > kPlainShare && alternation > kPlainAlternation) sawUnread_ = true;
    }
  }

  // Where the grid cannot be read, its own edges may still move it to where it can: paper bends.
  std::optional<DataMatrixSymbol> Decode(ModuleGrid& grid, const GrayImage& fixed) const {
    constexpr int kRounds = 3;
    constexpr float kLeastShare = 0.6f;
    for (int round = 1;; ++round) {
      const GrayImage centres = GridSampler::SampleCentres(grid, image_);
      GrayImage modules;
      for (const bool isBlurred : {false, true}) {
        modules = isBlurred ? GridSampler::ThresholdBlurred(centres, fixed)
                            : GridSampler::Threshold(centres);
        if (!DataMatrixEcc200Decoder::Validate(modules)) continue;
        auto text = modules.Width() % 2 ? DataMatrixEcc000140Decoder::Decode(modules)
                                        : DataMatrixEcc200Decoder::Decode(modules);
        if (!text) continue;
        const auto [topLeft, topRight, bottomRight, bottomLeft] = grid.Corners();
        return DataMatrixSymbol{std::move(*text), {topRight, topLeft, bottomLeft, bottomRight}};
      }
      if (!DataMatrixEcc200Decoder::Validate(modules)) return std::nullopt;
      if (round == kRounds || grid.Bend(image_, modules) < kLeastShare) return std::nullopt;
    }
  }

  const ImageView& view_;
  const GrayImage &image_, &binary_;
  const ScanContext& context_;
  std::vector<DataMatrixSymbol> symbols_;
  bool sawUnread_ = false;
};

}  // namespace

std::vector<DataMatrixSymbol> ReadAll(ScanContext& context) {
  Pass plain(context.Plain(), context);
  auto symbols = plain.ReadAll();
  if (!symbols.empty()) return symbols;
  if (!context.Plain().Contrast().IsPaperEven()) {
    // Nobody else looks at this one.
    const GrayImage shaded = context.Plain().Contrast().Threshold(0.2f);
    symbols = Pass(context.Plain(), shaded, context).ReadAll();
    if (!symbols.empty()) return symbols;
  }
  if (!plain.SawUnread()) return symbols;
  if (const ImageView* enlarged = context.Enlarged()) symbols = Pass(*enlarged, context).ReadAll();
  return symbols.empty() ? Pass(context.Sharpened(), context).ReadAll() : symbols;
}

}  // namespace korvo::scanner::DataMatrixReader
