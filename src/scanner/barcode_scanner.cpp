#include "scanner/barcode_scanner.h"

namespace korvo::scanner::BarcodeScanner {

std::vector<Text> Scan(ScannerEngine engine, bool includeCheckSum) {
  std::vector<Text> texts;
  for (const ScanResultRecord& record : engine.Run()) {
    texts.push_back(includeCheckSum ? record.text + record.checkText : record.text);
  }
  return texts;
}

Text ScanOne(ScannerEngine engine, bool includeCheckSum) {
  const std::vector<Text> texts = Scan(std::move(engine), includeCheckSum);
  return texts.empty() ? Text() : texts.front();
}

std::vector<ScanResultRecord> ScanInfo(ScannerEngine engine) { return engine.Run(); }

}  // namespace korvo::scanner::BarcodeScanner
