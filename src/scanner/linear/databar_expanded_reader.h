#pragma once

#include "scanner/linear/databar_scan_driver.h"

namespace korvo::scanner {

// GS1 DataBar Expanded in a single row. The text of its symbols is their data as "0" and "1".
struct DataBarExpandedSymbology {
  static const DataBarSymbology& Instance();

  // What such bits say (ISO/IEC 24724, 7.2.5): "(01)90012345678908(3103)001750". Identifiers stand
  // in brackets where the symbol implies them, plainly where it spells them out; U+001D parts
  // elements. Throws ScanException for bits without meaning.
  static Text DecodeElementString(TextView bits);
};

struct DataBarExpandedReader {
  static void Read(ScanLine& line);
};

}  // namespace korvo::scanner
