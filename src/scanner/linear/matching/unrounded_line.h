#pragma once

#include <optional>

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// A line whose bars a program moved to whole pixels, with those of one symbol put back to where
// its modules begin. Small ones hardly differ in width any more, but all of their edges are still
// near the same grid.
class UnroundedLine : public ScanLineBase {
 public:
  // For a symbol of so many modules from one bar to another. None where no grid fits.
  static std::optional<UnroundedLine> Fit(const ScanLineBase& line, int first, int last,
                                          int modules);

 private:
  explicit UnroundedLine(const ScanLineBase& line) : ScanLineBase(line) {}
};

}  // namespace korvo::scanner
