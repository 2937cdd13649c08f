/*
 * Checks the edges of the scanner's interface: which bytes a result record holds, which exception
 * each kind of unusable input raises, and that barcodes drawn in metafiles are read.
 */
#include "scanner/scanner_engine.h"

#include <gtest/gtest.h>

#include "common/errors.h"
#include "scanner/barcode_scanner.h"

namespace korvo::scanner {
namespace {

TEST(ScanResultRecord, TellsTheBytesOfTheSymbolOrItsText) {
  DecodeResult result(u"A\u0141", BarCodeReadType::Pdf417);
  // Without raw data each character gives its low byte, so U+0141 becomes 0x41.
  EXPECT_EQ(ScanResultRecord(result).bytes, (std::vector<uint8_t>{'A', 0x41}));
  result.rawData = {1, 0x1FF, -1};
  // Raw data takes precedence over the text, again by low bytes: 0x1FF and -1 both become 255.
  EXPECT_EQ(ScanResultRecord(result).bytes, (std::vector<uint8_t>{1, 255, 255}));
}

TEST(ScannerEngine, RefusesWhatIsNoImage) {
  EXPECT_THROW(BarcodeScanner::Scan(std::string()), ArgumentException);
  EXPECT_THROW(BarcodeScanner::Scan(std::string("/no/such/file.png")), ArgumentException);
  // A folder exists but cannot be read as a file, hence a different exception from that for a
  // missing path.
  EXPECT_THROW(BarcodeScanner::Scan(std::string("/tmp")), IOException);
  MemoryStream text(std::vector<uint8_t>(100, 'x'));
  EXPECT_THROW(BarcodeScanner::Scan(text), ArgumentException);

  MemoryStream png;
  drawing::Bitmap(40, 40).Save(png, drawing::ImageFormat::Png);
  std::string damaged(png.Length(), 0);
  // The copy must start at the first byte, wherever saving left the position.
  png.SetPosition(0);
  png.ReadFully({reinterpret_cast<uint8_t*>(damaged.data()), damaged.size()});
  damaged[25] = 7;  // no such colour type
  MemoryStream stream(std::vector<uint8_t>(damaged.begin(), damaged.end()));
  EXPECT_THROW(BarcodeScanner::Scan(stream), ArgumentException);
}

// Inkscape and LibreOffice made them of vector graphics.
TEST(ScannerEngine, ReadsBarcodesInMetafiles) {
  const std::string folder = "tests/scanner/data/";
  EXPECT_EQ(BarcodeScanner::Scan(folder + "code-128.wmf"), std::vector<Text>{u"Code128-Test"});
  EXPECT_EQ(BarcodeScanner::Scan(folder + "data-matrix.wmf"), std::vector<Text>{u"WMF"});
}

}  // namespace
}  // namespace korvo::scanner
