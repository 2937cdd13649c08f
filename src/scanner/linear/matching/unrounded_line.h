#pragma once

#include <optional>

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// A line whose bars a program moved to whole pixels, with those of one symbol put back to where
// its modules begin. Small ones hardly differ in width any more, but all of their edges are still
// near the same grid.
class UnroundedLine : public ScanLineBase {
 public:
  // For the symbol that these runs may be, the first bar and the last. None where no grid fits.
  static std::optional<UnroundedLine> Fit(const ScanLineBase& line, int first, int last,
                                          const LinearSymbology& symbology);

 private:
  explicit UnroundedLine(const ScanLineBase& line) : ScanLineBase(line) {}
};

}  // namespace korvo::scanner
