#pragma once

#include <array>
#include <optional>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/stacked/module_line.h"
#include "scanner/stacked/pattern_matcher.h"
#include "scanner/stacked/pdf417_high_level_decoder.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// What stands where between the edges of a symbol.
struct StackedLayout {
  bool isMicro;
  int rows, checkCodewords;
  int firstTable;            // of the codewords of row 0
  std::vector<int> columns;  // the modules that they begin at
  int modules;               // from edge to edge
};

// What codewords say, row by row. Where there are too many errors, those that were hardest to tell
// may count as unread.
std::optional<Pdf417Text> CorrectCodewords(const std::vector<LikelyPattern>& codewords,
                                           int checkCodewords, bool isMicro);

// Reads the codewords of a symbol whose size and rows are known.
class CodewordReader {
 public:
  CodewordReader(const GrayImage& image, const SymbolFrame& frame, int blur,
                 const StackedLayout& layout, const RowPlaces& leftRows,
                 const RowPlaces& rightRows);

  std::optional<Pdf417Text> Read();

  // Clockwise from the top left one, of what stands between two modules.
  std::array<PointD, 4> Corners(double first, double end) const;

 private:
  // A place in the symbol, rows counted from the middle of the first one.
  PointD At(double module, double row) const { return LineAt(row).At(module); }
  FrameLine LineAt(double row) const {
    return frame_.LineAt(leftRows_.At(row), rightRows_.At(row));
  }
  const PatternSet& CodewordsOf(int row) const {
    return StackedPatterns::Codewords(blur_, (row + layout_.firstTable) % 3);
  }
  // Those beside the symbol are -1 and the number of rows.
  const ModuleLine& SampleRow(int row);
  std::vector<ModuleLine> SampleRows();
  LikelyPattern ReadCodeword(const ModuleLine& line, int row, double from) const;
  float Align();
  std::vector<LikelyPattern> ReadRows(const std::vector<ModuleLine>& lines, bool isEven) const;

  const GrayImage& image_;
  SymbolFrame frame_;
  const int blur_;
  const StackedLayout& layout_;
  const RowPlaces leftRows_, rightRows_;
  const std::vector<int> someRows_;
  std::vector<std::optional<ModuleLine>> seen_;  // rows, from the one above the symbol on
  std::vector<double> shifts_;                   // of the columns, in modules
};

}  // namespace korvo::scanner
