#pragma once

#include "scanner/linear/readers/databar_symbology.h"

namespace korvo::scanner {

// GS1 DataBar that tells a GTIN: its text is "(01)" and thirteen digits, the check digit apart.
class DataBarGtinSymbology : public DataBarSymbology {
 public:
  Text PostProcessText(TextView digits) const override { return u"(01)" + Text(digits); }

 protected:
  using DataBarSymbology::DataBarSymbology;
};

// GS1 DataBar Omnidirectional and Truncated, which differ in height only.
class DataBarOmniSymbology : public DataBarGtinSymbology {
 public:
  static const DataBarOmniSymbology& Instance();

  BarCodeReadType ReadType() const override { return BarCodeReadType::DatabarOmniDirectional; }
  std::optional<DataBarSymbol> DecodeRuns(std::span<const int> edges, int first) const override;

 private:
  DataBarOmniSymbology();
};

struct DataBarOmniReader {
  static DecodeResultList Read(ScanLine& line);
};

// GS1 DataBar Limited, for numbers that begin with 0 or 1.
class DataBarLimitedSymbology : public DataBarGtinSymbology {
 public:
  static const DataBarLimitedSymbology& Instance();

  BarCodeReadType ReadType() const override { return BarCodeReadType::DatabarLimited; }
  std::optional<DataBarSymbol> DecodeRuns(std::span<const int> edges, int first) const override;

 private:
  DataBarLimitedSymbology();
};

struct DataBarLimitedReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
