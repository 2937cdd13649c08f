/*
 * Chooses a decoder by the first bytes of a file and passes the whole file on to it, once for
 * colours and once for grey. Where no signature fits, as with an empty file, the result is empty.
 */
#include "raster/image_file.h"

#include <algorithm>
#include <initializer_list>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

bool StartsWith(std::span<const uint8_t> file, std::initializer_list<uint8_t> bytes) {
  // The size is tested first, so that a short file is not read beyond its end.
  return file.size() >= bytes.size() && std::equal(bytes.begin(), bytes.end(), file.begin());
}

}  // namespace

Pixels DecodeImage(std::span<const uint8_t> file) {
  if (StartsWith(file, {0x89, 'P', 'N', 'G'})) return DecodePng(file);
  if (StartsWith(file, {0xFF, 0xD8})) return DecodeJpeg(file);
  if (StartsWith(file, {'G', 'I', 'F'})) return DecodeGif(file);
  if (StartsWith(file, {'B', 'M'})) return DecodeBmp(file);
  if (StartsWith(file, {0, 0, 1, 0})) return DecodeIcon(file);
  // TIFF files begin with their byte order, II for little-endian and MM for big-endian.
  if (StartsWith(file, {'I', 'I'}) || StartsWith(file, {'M', 'M'})) return DecodeTiff(file);
  return {};
}

GrayPixels DecodeGray(std::span<const uint8_t> file) {
  if (StartsWith(file, {0x89, 'P', 'N', 'G'})) return DecodeGrayPng(file);
  if (StartsWith(file, {0xFF, 0xD8})) return DecodeGrayJpeg(file);
  if (StartsWith(file, {'G', 'I', 'F'})) return DecodeGrayGif(file);
  if (StartsWith(file, {'B', 'M'})) return DecodeGrayBmp(file);
  if (StartsWith(file, {'I', 'I'}) || StartsWith(file, {'M', 'M'})) return DecodeGrayTiff(file);
  return {};
}

}  // namespace korvo::raster
