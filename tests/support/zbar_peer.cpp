/*
 * Hands a grey picture to zbar and copies its chain of symbols into Readings. Scanner and image
 * are made anew in each call and freed on every way out. A picture without symbols gives an empty
 * list.
 */
#include "tests/support/zbar_peer.h"

#include <zbar.h>

#include <memory>

namespace korvo::peers {

std::vector<Reading> ReadZbar(const GrayPicture& picture) {
  using namespace zbar;
  const std::unique_ptr<zbar_image_scanner_t, decltype(&zbar_image_scanner_destroy)> scanner(
      zbar_image_scanner_create(), &zbar_image_scanner_destroy);
  const std::unique_ptr<zbar_image_t, decltype(&zbar_image_destroy)> image(zbar_image_create(),
                                                                           &zbar_image_destroy);
  zbar_image_set_format(image.get(), 0x30303859 /* Y800 */);
  zbar_image_set_size(image.get(), picture.width, picture.height);
  // The null is the cleanup function: zbar borrows the pixels and does not free them.
  zbar_image_set_data(image.get(), picture.pixels.data(), picture.pixels.size(), nullptr);
  zbar_scan_image(scanner.get(), image.get());
  std::vector<Reading> readings;
  for (auto* symbol = zbar_image_first_symbol(image.get()); symbol;
       symbol = zbar_symbol_next(symbol)) {
    Reading reading;
    // The length goes along because data may hold zero bytes, where a C string would end.
    reading.text.assign(zbar_symbol_get_data(symbol), zbar_symbol_get_data_length(symbol));
    reading.bytes.assign(reading.text.begin(), reading.text.end());
    reading.format = zbar_get_symbol_name(zbar_symbol_get_type(symbol));
    readings.push_back(std::move(reading));
  }
  return readings;
}

}  // namespace korvo::peers
