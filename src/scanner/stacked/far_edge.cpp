#include "scanner/stacked/far_edge.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "scanner/imaging/geometry.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/stacked/pattern_matcher.h"

namespace korvo::scanner {
namespace {

using symbology::Pdf417RowIndicators;
using symbology::Widths;

constexpr int kCodeword = symbology::kPdf417CodewordModules;
constexpr int kStart = symbology::ModuleCount(symbology::kPdf417Start);
constexpr int kStop = symbology::ModuleCount(symbology::kPdf417Stop);

// The part of a symbol that is known, from the guard at one of its ends on. Modules count from the
// left row indicators on, places in a row from its upper end.
class KnownPart {
 public:
  KnownPart(const GrayImage& image, const SymbolFrame& frame, const RowPlaces& rows, int blur,
            const Pdf417RowIndicators& size)
      : image_(image),
        blur_(blur),
        isFromLeft_(frame.hasLeft),
        first_(isFromLeft_ ? -kStart : kCodeword * (size.columns + 1)),
        modules_(kCodeword + (isFromLeft_ ? kStart : kStop), size.rows, ModuleGrid::kUnknown),
        grid_({modules_.Width(), size.rows}, Corners(frame, rows, size)) {
    for (int row = 0; row < size.rows; ++row) {
      const int indicator = isFromLeft_ ? size.Left(row) : size.Right(row);
      Draw(isFromLeft_ ? symbology::kPdf417Start : symbology::kPdf417Stop, row,
           isFromLeft_ ? -kStart : first_ + kCodeword);
      Draw(symbology::kPdf417Patterns[row % 3][indicator], row, isFromLeft_ ? 0 : first_);
    }
  }

  // Moves it to where its edges are in the image, `least` times and more if they are not there yet;
  // returns the share of them that are.
  float Fit(int least) {
    float share = 0;
    for (int round = 0; round < 3 && (round < least || share < 0.97f); ++round) {
      share = grid_.Fit(image_, modules_);
    }
    return share;
  }

  // Adds the next column of codewords. Those farthest behind are left out: paper may be bent.
  void Grow() {
    const int rows = modules_.Height(), before = modules_.Width();
    const int width = std::min(before + kCodeword, 5 * kCodeword);
    const int first = isFromLeft_ ? first_ + before + kCodeword - width : first_ - kCodeword;
    const int next = isFromLeft_ ? first_ + before : first;
    const ModuleGrid grids[] = {Continue(first, width, true), Continue(first, width, false)};
    GrayImage modules(width, rows, ModuleGrid::kUnknown);
    const int from = std::max(first, first_), end = std::min(first + width, first_ + before);
    for (int row = 0; row < rows; ++row) {
      std::copy(modules_.Row(row) + from - first_, modules_.Row(row) + end - first_,
                modules.Row(row) + from - first);
    }
    modules_ = std::move(modules);
    first_ = first;
    Column column;
    for (const ModuleGrid& grid : grids) {
      Column seen = ReadColumn(grid, next);
      if (seen.score <= column.score) continue;
      column = std::move(seen);
      grid_ = grid;
    }
    // What is hard to tell is left out.
    for (int row = 0; row < rows; ++row) {
      const LikelyPattern& codeword = column.codewords[row];
      if (codeword.Certainty() < 0.3f) continue;
      Draw(symbology::kPdf417Patterns[row % 3][codeword.pattern], row, next);
    }
  }

  SymbolEdge EdgeAt(int module) const {
    const int rows = modules_.Height();
    return {At(module, 0), At(module, rows),
            Length(At(module + 0.5, rows / 2.0) - At(module - 0.5, rows / 2.0))};
  }

  // As a curve through three of them.
  RowPlaces RowsAt(int module) const {
    const PointD top = At(module, 0), way = At(module, modules_.Height()) - top;
    const double last = modules_.Height() - 1;
    const auto place = [&](double row) {
      return Dot(At(module, row + 0.5) - top, way) / Dot(way, way);
    };
    const double begin = place(0), middle = place(last / 2) - begin, end = place(last) - begin;
    return {{begin, (4 * middle - end) / last, 2 * (end - 2 * middle) / (last * last)}};
  }

 private:
  PointQuad Corners(const SymbolFrame& frame, const RowPlaces& rows,
                    const Pdf417RowIndicators& size) const {
    // Where it begins in the frame.
    const double first = isFromLeft_ ? first_ : frame.modules - kCodeword;
    const auto at = [&](double module, double row) {
      const double place = rows.At(row - 0.5);
      return Geometry::ToPointF(frame.LineAt(place, place).At(module));
    };
    const double end = first + modules_.Width();
    return {at(first, 0), at(end, 0), at(end, size.rows), at(first, size.rows)};
  }

  PointD At(double module, double row) const {
    return ToDouble(grid_.At(static_cast<float>(module - first_), static_cast<float>(row)));
  }

  // Blur moves the edges of single modules: they count as unknown where there is much of it.
  void Draw(Widths pattern, int row, int from) {
    const int least = blur_ < 3 ? 1 : 2;
    uint8_t* module = modules_.Row(row) + from - first_;
    for (int i = 0; i < symbology::ElementCount(pattern); ++i) {
      const int width = symbology::ElementWidth(pattern, i);
      const auto colour = i % 2 == 0 ? ModuleGrid::kDark : ModuleGrid::kLight;
      module = std::fill_n(module, width, width < least ? ModuleGrid::kUnknown : colour);
    }
  }

  // The grid of so many modules from `first` on, some of which lie beyond those that are known:
  // straight on from the last ones, or as these show perspective. Of few modules that is mostly
  // chance, and grows with the distance.
  ModuleGrid Continue(int first, int width, bool isStraight) const {
    const int end = first_ + modules_.Width(), rows = modules_.Height();
    const auto place = [&](int module, double row) {
      if (!isStraight || (module >= first_ && module <= end)) return At(module, row);
      const int known = module < first_ ? first_ : end;
      return Between(At(3 * known - 2 * module, row), At(known, row), 1.5);
    };
    const auto at = [&](int module, double row) { return Geometry::ToPointF(place(module, row)); };
    return {{width, rows},
            {at(first, 0), at(first + width, 0), at(first + width, rows), at(first, rows)}};
  }

  // The codewords of all rows.
  struct Column {
    std::vector<LikelyPattern> codewords;
    float score = -1;  // of all
  };
  Column ReadColumn(const ModuleGrid& grid, int from) const {
    Column column{{}, 0};
    for (int row = 0; row < modules_.Height(); ++row) {
      Modules modules{};
      for (const double height : {0.3, 0.5, 0.7}) {
        const ModuleGrid::Line line(grid, static_cast<float>(row + height));
        for (int i = 0; i < kCodeword; ++i) {
          for (const double part : {0.25, 0.75}) {
            const PointF place = line.At(static_cast<float>(from - first_ + i + part));
            modules[i] += 255 - image_.Bilinear(place.x, place.y);
          }
        }
      }
      column.codewords.push_back(StackedPatterns::Codewords(blur_, row % 3).Match(modules));
      column.score += column.codewords.back().score;
    }
    return column;
  }

  const GrayImage& image_;
  const int blur_;
  const bool isFromLeft_;
  int first_;
  GrayImage modules_;  // as ModuleGrid takes them
  ModuleGrid grid_;
};

}  // namespace

std::optional<RowFrame> FindFarEdge(const GrayImage& image, const SymbolFrame& frame,
                                    const RowPlaces& rows, int blur,
                                    const Pdf417RowIndicators& size) {
  constexpr float kLeastShare = 0.6f;
  KnownPart part(image, frame, rows, blur, size);
  // All that follows goes on from these few modules.
  if (part.Fit(3) < kLeastShare) return std::nullopt;
  const int modules = kCodeword * (size.columns + 2);
  const int near = frame.hasLeft ? 0 : modules, far = modules - near;
  const SymbolEdge nearEdge = part.EdgeAt(near);
  const RowPlaces nearRows = part.RowsAt(near);
  for (int column = 0; column < size.columns; ++column) {
    part.Grow();
    if (part.Fit(1) < kLeastShare) return std::nullopt;
  }
  RowFrame whole{
      {nearEdge, part.EdgeAt(far), static_cast<double>(modules)}, nearRows, part.RowsAt(far)};
  if (frame.hasRight) {
    std::swap(whole.frame.left, whole.frame.right);
    std::swap(whole.left, whole.right);
  }
  return whole;
}

}  // namespace korvo::scanner
