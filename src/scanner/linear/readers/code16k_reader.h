#pragma once

#include <optional>
#include <span>

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// What the rows of a symbol say, before anything is verified.
struct Code16KDecoding {
  Text text, values;  // the check characters' values are the last two
};

// EN 12323. The characters are the symbol character values, the guards' their places in
// symbology::kCode16KGuards.
struct Code16KSymbology {
  static const MultiWidthSymbology& Instance();

  // Takes rows in any order. Of different readings of a row the one with the most votes counts.
  // None where a row is missing.
  static std::optional<Code16KDecoding> DecodeRows(std::span<const DecodeResult> rows);
};

struct Code16KResult {
  Text text, checkText;
  int rows = 0;
};

// A symbol is a stack of 2 to 16 rows. They are read one by one and put together once all lines of
// a scan are read.
struct Code16KReader {
  // Rows: their number, from 1 on, and their values as text.
  static DecodeResultList Read(ScanLine& line);

  // The symbol that these rows are. None where one is missing or a check character wrong.
  static std::optional<Code16KResult> DecodeCandidate(std::span<const DecodeResult> rows);
  // Both check values in decimal, "17 93", where they are right.
  static std::optional<Text> VerifyCheck(const Code16KDecoding& decoding);
};

}  // namespace korvo::scanner
