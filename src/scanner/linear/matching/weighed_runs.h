#pragma once

#include <cstdint>
#include <span>

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// The runs of a line once more, but each bar as wide as it has ink. Where blur is wider than narrow
// bars, all of these look equally wide between their edges, and only their grey tells them apart.
// Bars that the print made thin or fat get the width of the paper between them.
RunLengthList WeighRuns(std::span<const uint8_t> samples, const RunLengthList& runs);

}  // namespace korvo::scanner
