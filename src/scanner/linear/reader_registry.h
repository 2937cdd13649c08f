#pragma once

#include <algorithm>
#include <iterator>
#include <span>

#include "scanner/context/failures.h"
#include "scanner/linear/matching/scan_line.h"
#include "symbology/types.h"

namespace korvo::scanner {

// Reads the symbols of some types on a line.
struct ReaderPlugin {
  BarCodeReadType types;
  DecodeResultList (*read)(ScanLine& line);

  void Decode(ScanLine& line, DecodeResultList& found) const {
    std::ranges::move(read(line), std::back_inserter(found));
  }
};

// The readers that one scan asks for.
class ReaderSet {
 public:
  void Add(const ReaderPlugin& plugin) { plugins_.Add(plugin); }
  bool IsEmpty() const { return plugins_.IsEmpty(); }
  DecodeResultList DecodeLine(ScanLine& line) const {
    DecodeResultList found;
    plugins_.DecodeAll(line, found);
    return found;
  }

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
