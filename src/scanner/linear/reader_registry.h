#pragma once

#include <span>

#include "scanner/context/failures.h"
#include "scanner/linear/matching/scan_line.h"
#include "symbology/types.h"

namespace korvo::scanner {

// Reads the symbols of some types on a line and reports them there.
struct ReaderPlugin {
  BarCodeReadType types;
  void (*read)(ScanLine& line);

  void Decode(ScanLine& line) const { read(line); }
};

// The readers that one scan asks for.
class ReaderSet {
 public:
  void Add(const ReaderPlugin& plugin) { plugins_.Add(plugin); }
  bool IsEmpty() const { return plugins_.IsEmpty(); }
  void DecodeLine(ScanLine& line) const { plugins_.DecodeAll(line); }

 private:
  PluginComposite<ReaderPlugin> plugins_;
};

namespace ReaderRegistry {

// All readers of linear symbols, in the order in which they see a line. This list is the only
// place that knows them.
std::span<const ReaderPlugin> Plugins();
// Those of them that read any of these types.
ReaderSet CreateReaderSet(BarCodeReadType types);

}  // namespace ReaderRegistry
}  // namespace korvo::scanner
