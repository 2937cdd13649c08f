/*
 * Runs the engine once and gives its records as joined texts, as the first text alone or as they
 * are.
 */
#include "scanner/barcode_scanner.h"

namespace korvo::scanner::BarcodeScanner {

std::vector<Text> Scan(ScannerEngine engine, bool includeCheckSum) {
  std::vector<Text> texts;
  for (const ScanResultRecord& record : engine.Run()) {
    // The check character of a VIN stands in its midst.
    const bool isApart = record.readType != BarCodeReadType::VIN;
    texts.push_back(includeCheckSum && isApart ? record.text + record.checkText : record.text);
  }
  return texts;
}

Text ScanOne(ScannerEngine engine, bool includeCheckSum) {
  // The whole scan runs here too; the first text in the engine's order is then kept.
  const std::vector<Text> texts = Scan(std::move(engine), includeCheckSum);
  return texts.empty() ? Text() : texts.front();
}

std::vector<ScanResultRecord> ScanInfo(ScannerEngine engine) { return engine.Run(); }

}  // namespace korvo::scanner::BarcodeScanner
