#pragma once

#include <span>
#include <vector>

#include "scanner/linear/scan_line.h"
#include "symbology/types.h"

namespace korvo::scanner {

// Reads the symbols of some types on a line and reports them there.
struct ReaderPlugin {
  BarCodeReadType types;
  void (*read)(ScanLine& line);
};

// The readers that one scan asks for.
class ReaderSet {
 public:
  explicit ReaderSet(BarCodeReadType types);

  bool IsEmpty() const { return readers_.empty(); }
  // A reader that fails on a line does not cost the others their results.
  void DecodeLine(ScanLine& line) const;

 private:
  std::vector<void (*)(ScanLine&)> readers_;
};

namespace ReaderRegistry {

// All readers of linear symbols, in the order in which they see a line. This list is the only
// place that knows them.
std::span<const ReaderPlugin> Plugins();

}  // namespace ReaderRegistry
}  // namespace korvo::scanner
