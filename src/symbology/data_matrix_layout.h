#pragma once

#include <cstdint>
#include <vector>

#include "symbology/data_matrix_tables.h"

namespace korvo::symbology {

// Where the codewords lie in a Data Matrix symbol (ISO/IEC 16022, annex F). Modules are numbered
// row * columns + column, over the whole symbol with its borders.
struct DataMatrixLayout {
  explicit DataMatrixLayout(const DataMatrixSize& size);
  // Made once for each size of DataMatrixSizeTable.
  static const DataMatrixLayout& Of(const DataMatrixSize& size);

  // Eight modules for each codeword, data and check codewords in their order, the highest bit
  // first.
  std::vector<uint16_t> codewordModules;
  // Some sizes leave a square of four modules in the lower right corner; two of them are dark.
  std::vector<uint16_t> darkCornerModules;
};

}  // namespace korvo::symbology
