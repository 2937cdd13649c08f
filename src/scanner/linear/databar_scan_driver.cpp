#include "scanner/linear/databar_scan_driver.h"

namespace korvo::scanner {
namespace {

constexpr int kQuietZone = 5;  // in modules

bool IsQuiet(const ScanLine& line, int run, float module) {
  return line.IsEnd(run) || line.GetRuns()[run] >= kQuietZone * module;
}

}  // namespace

DecodeResultList DataBarScanDriver::Scan(const ScanLine& line, const DataBarSymbology& symbology) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  const int last = static_cast<int>(line.GetRuns().size()) - 1 - symbology.runCount;
  DecodeResultList results;
  for (int first = 1; first <= last; first += 2) {
    auto symbol = symbology.decodeRuns(line, first);
    if (!symbol || (verify && !symbol->isRight) || !IsQuiet(line, first - 1, symbol->module) ||
        !IsQuiet(line, symbol->lastRun + 1, symbol->module)) {
      continue;
    }
    results.emplace_back(std::move(symbol->text), first, symbol->lastRun, 0, 0, symbology.readType);
    results.back().confidence = 100;
    first = symbol->lastRun;
  }
  return results;
}

}  // namespace korvo::scanner
