/*
 * Runs zxing-cpp over a grey picture and copies each result into a Reading with text, raw bytes,
 * format name, symbology identifier and corners. The hints are built anew in each call, and an
 * empty format list leaves them unrestricted.
 */
#include "tests/support/zxing_peer.h"

#define ZX_USE_UTF8
#include <ZXing/ReadBarcode.h>

namespace korvo::peers {

std::vector<Reading> ReadZxing(const GrayPicture& picture, const std::string& formats,
                               bool tryDownscale) {
  ZXing::DecodeHints hints;
  hints.setTryDownscale(tryDownscale);
  hints.setReturnCodabarStartEnd(true);
  if (!formats.empty()) hints.setFormats(ZXing::BarcodeFormatsFromString(formats));
  std::vector<Reading> readings;
  // The view only points at the pixels, one byte each, so the picture must stay alive while it is
  // read.
  const ZXing::ImageView view(picture.pixels.data(), picture.width, picture.height,
                              ZXing::ImageFormat::Lum);
  for (const auto& result : ZXing::ReadBarcodes(view, hints)) {
    Reading reading;
    reading.text = result.text();
    reading.bytes.assign(result.bytes().begin(), result.bytes().end());
    reading.format = ZXing::ToString(result.format());
    reading.identifier = result.symbologyIdentifier();
    // The corners keep the library's order: top left, top right, bottom right, bottom left.
    for (int i = 0; i < 4; ++i)
      reading.corners[i] = {result.position()[i].x, result.position()[i].y};
    readings.push_back(std::move(reading));
  }
  return readings;
}

}  // namespace korvo::peers
