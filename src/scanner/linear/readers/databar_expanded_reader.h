#pragma once

#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {

// GS1 DataBar Expanded in a single row. The symbols' data are "0" and "1".
class DataBarExpandedSymbology : public DataBarSymbology {
 public:
  static const DataBarExpandedSymbology& Instance();

  BarCodeReadType ReadType() const override { return BarCodeReadType::DatabarExpanded; }
  std::optional<DataBarSymbol> DecodeRuns(std::span<const int> edges, int first) const override;
  Text PostProcessText(TextView bits) const override { return DecodeElementString(bits); }

  // What such bits say (ISO/IEC 24724, 7.2.5): "(01)90012345678908(3103)001750". Identifiers stand
  // in brackets where the symbol implies them, plainly where it spells them out; U+001D parts
  // elements. Throws ScanException for bits without meaning.
  static Text DecodeElementString(TextView bits);

 private:
  DataBarExpandedSymbology();
};

struct DataBarExpandedReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
