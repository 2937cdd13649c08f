#pragma once

#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {

// All symbols on the line that a program drew with modules hardly larger than pixels. A narrow
// element then lies in parts of two pixels, both of them grey, and its run is too wide or missing.
DecodeResultList ScanFineDataBars(const ScanLine& line, const DataBarSymbology& symbology);

}  // namespace korvo::scanner
