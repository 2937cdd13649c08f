#pragma once

#include <set>

#include "scanner/imaging/oriented_box.h"
#include "scanner/linear/linear_recognizer.h"
#include "scanner/linear/reader_registry.h"

namespace korvo::scanner {

// Reads places of an image on strips across their bars.
class StripScanner {
 public:
  // What the readers report goes to `groups`.
  StripScanner(ScanContext& context, const ReaderSet& readers, ReadTypeResultGroups& groups)
      : context_(context), readers_(readers), groups_(groups) {}

  // Begins with few strips and adds more between those that read different symbols, or none.
  // Results carry `number` as their line's. Returns whether anything was read.
  bool Scan(const OrientedBox& place, int number);

 private:
  // Which symbols a strip read.
  using Symbols = std::set<size_t>;

  Symbols ScanStrip(const OrientedBox& strip, int number);

  ScanContext& context_;
  const ReaderSet& readers_;
  ReadTypeResultGroups& groups_;
};

}  // namespace korvo::scanner
