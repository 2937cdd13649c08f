#pragma once

#include <vector>

#include "scanner/scanner_engine.h"

// Reading as callers see it. An engine is made of a path or a stream, and the type of symbol to
// look for:
//
//   BarcodeScanner::Scan("label.png");
//   BarcodeScanner::ScanOne({stream, ToReadTypeFlag(BarCodeType::EAN13)});
namespace korvo::scanner::BarcodeScanner {

// The text of every symbol found, followed by its check characters where they are wanted and known.
std::vector<Text> Scan(ScannerEngine engine, bool includeCheckSum = false);
// That of the first symbol, empty when there is none.
Text ScanOne(ScannerEngine engine, bool includeCheckSum = false);
std::vector<ScanResultRecord> ScanInfo(ScannerEngine engine);

}  // namespace korvo::scanner::BarcodeScanner
