/*
 * Works out which modules of a symbol carry each codeword bit. Placement walks diagonals over the
 * mapping matrix, wraps shapes that cross its edges, marks what they cover and appends their
 * module numbers in the whole symbol. The DataMatrixLayout constructor runs it to the end before
 * it looks for a free lower right corner, and Of keeps one finished layout for each table entry.
 */
#include "symbology/data_matrix_layout.h"

#include <array>
#include <mutex>
#include <optional>
#include <utility>

namespace korvo::symbology {
namespace {

using Shape = std::array<std::pair<int, int>, 8>;  // rows and columns, the highest bit first

// Lays one shape for each codeword over the mapping matrix: the symbol without its borders.
class Placement {
 public:
  Placement(const DataMatrixSize& size, std::vector<uint16_t>& modules)
      : size_(size),
        rows_(size.MappingRows()),
        columns_(size.MappingColumns()),
        taken_(static_cast<size_t>(rows_) * columns_),
        modules_(modules) {}

  void PlaceCodewords() {
    // Diagonals run up to the right, then down to the left. An 8 by 8 matrix gets (4,0), (2,2),
    // (0,4), then (1,7), (3,5), (5,3), (7,1), and last (6,6): eight codewords, 64 modules.
    int row = 4, column = 0;
    while (row < rows_ || column < columns_) {
      // Has to come before the diagonal: a corner shape placed at row rows_ - 2 covers the module
      // where the diagonal starts, and PlaceUtah then skips that place.
      PlaceCorner(row, column);
      for (; row >= 0 && column < columns_; row -= 2, column += 2) {
        // Places outside the matrix get no shape but are still stepped through, which keeps the
        // diagonal on its course.
        if (row < rows_ && column >= 0) PlaceUtah(row, column);
      }
      row += 1;
      column += 3;
      for (; row < rows_ && column >= 0; row += 2, column -= 2) {
        if (row >= 0 && column < columns_) PlaceUtah(row, column);
      }
      row += 3;
      column += 1;
    }
  }

  bool IsTaken(int row, int column) const { return taken_[row * columns_ + column]; }

  // The number in the whole symbol of a module of the mapping matrix.
  uint16_t ModuleAt(int row, int column) const {
    // One border module precedes the first region, and two more lie between neighbours. With
    // regions of 14 rows, mapping row 14 is symbol row 14 + 1 + 2 = 17.
    const int symbolRow = row + 1 + 2 * (row / size_.regionRows);
    const int symbolColumn = column + 1 + 2 * (column / size_.regionColumns);
    return static_cast<uint16_t>(symbolRow * size_.columns + symbolColumn);
  }

 private:
  // Where a diagonal begins at the edge, some matrices have a codeword that is bent around corners.
  void PlaceCorner(int row, int column) {
    const int r = rows_, c = columns_;
    if (row == r && column == 0) {
      Place({{{r - 1, 0},
              {r - 1, 1},
              {r - 1, 2},
              {0, c - 2},
              {0, c - 1},
              {1, c - 1},
              {2, c - 1},
              {3, c - 1}}});
    } else if (row == r - 2 && column == 0 && c % 4 != 0) {
      Place({{{r - 3, 0},
              {r - 2, 0},
              {r - 1, 0},
              {0, c - 4},
              {0, c - 3},
              {0, c - 2},
              {0, c - 1},
              {1, c - 1}}});
    } else if (row == r - 2 && column == 0 && c % 8 == 4) {
      Place({{{r - 3, 0},
              {r - 2, 0},
              {r - 1, 0},
              {0, c - 2},
              {0, c - 1},
              {1, c - 1},
              {2, c - 1},
              {3, c - 1}}});
    } else if (row == r + 4 && column == 2 && c % 8 == 0) {
      Place({{{r - 1, 0},
              {r - 1, c - 1},
              {0, c - 3},
              {0, c - 2},
              {0, c - 1},
              {1, c - 3},
              {1, c - 2},
              {1, c - 1}}});
    }
  }

  // The usual shape, a square of three by three without its upper right corner.
  void PlaceUtah(int row, int column) {
    if (IsTaken(row, column)) return;
    Place({{{row - 2, column - 2},
            {row - 2, column - 1},
            {row - 1, column - 2},
            {row - 1, column - 1},
            {row - 1, column},
            {row, column - 2},
            {row, column - 1},
            {row, column}}});
  }

  void Place(const Shape& shape) {
    for (auto [row, column] : shape) {
      // What sticks out at the top continues at the bottom, shifted sideways; the left edge works
      // alike. With 10 columns, (2,-2) becomes (0,8). Rows go first because their shift changes
      // the column that is tested next.
      if (row < 0) {
        row += rows_;
        column += 4 - (rows_ + 4) % 8;
      }
      if (column < 0) {
        column += columns_;
        row += 4 - (columns_ + 4) % 8;
      }
      taken_[row * columns_ + column] = true;
      modules_.push_back(ModuleAt(row, column));
    }
  }

  // The order of these members matters: taken_ is sized from rows_ and columns_, which must be
  // initialized before it.
  const DataMatrixSize& size_;
  const int rows_, columns_;
  std::vector<bool> taken_;
  std::vector<uint16_t>& modules_;
};

}  // namespace

DataMatrixLayout::DataMatrixLayout(const DataMatrixSize& size) {
  Placement placement(size, codewordModules);
  placement.PlaceCodewords();
  const int row = size.MappingRows() - 1, column = size.MappingColumns() - 1;
  // A 12 by 12 symbol has 100 mapping modules, and its 12 codewords take 96, so four stay free.
  // The dark two are on the diagonal that ends in the corner.
  if (!placement.IsTaken(row, column)) {
    darkCornerModules = {placement.ModuleAt(row - 1, column - 1), placement.ModuleAt(row, column)};
  }
}

const DataMatrixLayout& DataMatrixLayout::Of(const DataMatrixSize& size) {
  constexpr size_t kCount = DataMatrixSizeTable::kSizes.size();
  static std::array<std::optional<DataMatrixLayout>, kCount> layouts;
  static std::array<std::once_flag, kCount> made;
  // The index comes from the address, so `size` must be the element of kSizes itself; an equal
  // copy won't do. Threads that ask for the same size at once wait until one has built it.
  const size_t index = &size - DataMatrixSizeTable::kSizes.data();
  std::call_once(made.at(index), [&] { layouts[index].emplace(size); });
  return *layouts[index];
}

}  // namespace korvo::symbology
