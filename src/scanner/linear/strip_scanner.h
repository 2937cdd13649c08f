#pragma once

#include <set>

#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/linear_region_locator.h"
#include "scanner/linear/reader_registry.h"

namespace korvo::scanner {

// Reads places of an image on strips across their bars.
class StripScanner {
 public:
  // What the readers report goes to `groups`.
  StripScanner(ScanContext& context, const ReaderSet& readers, ReadTypeResultGroups& groups)
      : context_(context), readers_(readers), groups_(groups) {}

  // Begins with few strips and adds more between those that read different symbols, or none.
  // Results carry `number` as their line's. Returns whether anything was read
  // that is hardly a part of something else.
  bool Scan(const BarPlace& place, int number);

 private:
  // Which symbols a strip read.
  using Symbols = std::set<size_t>;

  Symbols ScanStrip(const BarPlace& strip, int number);

  ScanContext& context_;
  const ReaderSet& readers_;
  ReadTypeResultGroups& groups_;
  int lines_ = 0;
};

}  // namespace korvo::scanner
