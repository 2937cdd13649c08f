#pragma once

#include <array>

// Data Matrix ECC 200 (ISO/IEC 16022, table 7).
namespace korvo::symbology {

// The modules of a symbol stand in regions, each with a border of its own; without the borders they
// form the mapping matrix, in which the codewords lie.
struct DataMatrixSize {
  int rows, columns;              // of the whole symbol, borders included
  int regionRows, regionColumns;  // data modules inside one region
  int verticalRegions, horizontalRegions;
  int dataCodewords, ecCodewords;
  int blocks;  // the codeword at position p, check codewords included, belongs to block p % blocks

  constexpr int MappingRows() const { return rows - 2 * verticalRegions; }
  constexpr int MappingColumns() const { return columns - 2 * horizontalRegions; }
};

// The square sizes from the smallest up, then the rectangular ones.
struct DataMatrixSizeTable {
  static constexpr int kSquares = 24;
  static constexpr std::array<DataMatrixSize, 30> kSizes = {{
      {10, 10, 8, 8, 1, 1, 3, 5, 1},          {12, 12, 10, 10, 1, 1, 5, 7, 1},
      {14, 14, 12, 12, 1, 1, 8, 10, 1},       {16, 16, 14, 14, 1, 1, 12, 12, 1},
      {18, 18, 16, 16, 1, 1, 18, 14, 1},      {20, 20, 18, 18, 1, 1, 22, 18, 1},
      {22, 22, 20, 20, 1, 1, 30, 20, 1},      {24, 24, 22, 22, 1, 1, 36, 24, 1},
      {26, 26, 24, 24, 1, 1, 44, 28, 1},      {32, 32, 14, 14, 2, 2, 62, 36, 1},
      {36, 36, 16, 16, 2, 2, 86, 42, 1},      {40, 40, 18, 18, 2, 2, 114, 48, 1},
      {44, 44, 20, 20, 2, 2, 144, 56, 1},     {48, 48, 22, 22, 2, 2, 174, 68, 1},
      {52, 52, 24, 24, 2, 2, 204, 84, 2},     {64, 64, 14, 14, 4, 4, 280, 112, 2},
      {72, 72, 16, 16, 4, 4, 368, 144, 4},    {80, 80, 18, 18, 4, 4, 456, 192, 4},
      {88, 88, 20, 20, 4, 4, 576, 224, 4},    {96, 96, 22, 22, 4, 4, 696, 272, 4},
      {104, 104, 24, 24, 4, 4, 816, 336, 6},  {120, 120, 18, 18, 6, 6, 1050, 408, 6},
      {132, 132, 20, 20, 6, 6, 1304, 496, 8}, {144, 144, 22, 22, 6, 6, 1558, 620, 10},
      {8, 18, 6, 16, 1, 1, 5, 7, 1},          {8, 32, 6, 14, 1, 2, 10, 11, 1},
      {12, 26, 10, 24, 1, 1, 16, 14, 1},      {12, 36, 10, 16, 1, 2, 22, 18, 1},
      {16, 36, 14, 16, 1, 2, 32, 24, 1},      {16, 48, 14, 22, 1, 2, 49, 28, 1},
  }};

  // Null where there is no such size.
  static constexpr const DataMatrixSize* Find(int rows, int columns) {
    for (const DataMatrixSize& size : kSizes) {
      if (size.rows == rows && size.columns == columns) return &size;
    }
    return nullptr;
  }
};

}  // namespace korvo::symbology
