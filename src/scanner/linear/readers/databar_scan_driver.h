#pragma once

#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner::DataBarScanDriver {

// All symbols on the line, wrong ones left out unless the scan verifies nothing. Their texts are
// not processed yet.
DecodeResultList Scan(const ScanLine& line, const DataBarSymbology& symbology);

}  // namespace korvo::scanner::DataBarScanDriver
