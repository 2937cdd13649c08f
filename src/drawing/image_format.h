#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/binary_reader.h"
#include "common/stream.h"
#include "raster/dib.h"

namespace korvo::drawing {

enum class ImageFormat : int32_t {
  None = 0,
  Emf = 2,
  Wmf = 3,
  Pict = 4,
  Jpeg = 5,
  Png = 6,
  Bmp = 7,
  Tiff = 8,
  Gif = 9,
  Pdf = 32,
  TextImage = 36,
  BrandedContainer = 42,
  Icon = 43,
};

inline bool IsMetafile(ImageFormat format) {
  return format == ImageFormat::Emf || format == ImageFormat::Wmf;
}

enum class MetafileKind : int32_t {
  None = 0,
  Wmf = 1,
  PlaceableWmf = 2,
  Emf = 3,
  EmfPlusOnly = 4,
  EmfPlusDual = 5,
};

// The size and resolution that an image file declares.
struct ImageInfo {
  int32_t left = 0, top = 0, width = 0, height = 0;
  double horizontalResolution = 96, verticalResolution = 96;  // dots per inch
  // The resolution was not known, and 96 x 96 was put in its place.
  bool defaultResolution = true;

  // A resolution of 0 in either direction becomes 96 x 96.
  static ImageInfo FromBounds(int32_t left, int32_t top, int32_t right, int32_t bottom,
                              double horizontalDpi, double verticalDpi);
  // The extents are the size on paper in English Metric Units, 914400 to the inch.
  static ImageInfo FromExtent(int32_t left, int32_t top, int32_t right, int32_t bottom,
                              int64_t horizontalExtent, int64_t verticalExtent);
};

// Tells image files apart by their first bytes and reads what they declare, without decoding them.
// Data that ends inside a header throws IOException.
struct ImageFormatSniffer {
  using Bytes = std::span<const uint8_t>;

  static ImageFormat DetectFormat(Bytes file);
  // From the position on, which it leaves as it was.
  static ImageFormat DetectFormat(Stream& stream);
  // Whether Image::FromStream() takes the format.
  static bool IsLoadableFormat(ImageFormat format);
  static const char* FormatName(ImageFormat format);
  // The same for the first bytes of a file, also of some kinds that nothing here reads.
  static const char* FormatName(Bytes start);
  static MetafileKind DetectMetafileKind(Bytes file);
  static ImageInfo ReadImageInfo(Bytes file, ImageFormat format);

  // The small picture of a broken image, as a PNG. It stands in for what cannot be decoded.
  static const std::vector<uint8_t>& GetFallbackImageBytes();

  // Device-independent bitmaps come without the file header that makes a BMP file of them. These
  // take one from where the reader stands and return the file. Pixels that are missing at the end
  // of the data are missing in the file.
  static bool StartsWithDibHeader(Bytes file);
  // Header, colour table and pixels in one piece of `size` bytes.
  static std::vector<uint8_t> ReadDibPacked(BinaryReaderHelper& reader, int64_t size);
  // The pixels begin `offset` bytes behind the start of the header.
  static std::vector<uint8_t> ReadDibAsBmp(BinaryReaderHelper& reader, int64_t offset,
                                           int64_t pixelBytes);
  // The same, where the fourth byte of 32-bit pixels is alpha.
  static std::vector<uint8_t> ReadDibWithHeader(BinaryReaderHelper& reader, int64_t offset,
                                                int64_t pixelBytes);
  // Programs that copy a transparent picture store its alpha in the fourth bytes of 32-bit pixels
  // and do not say so; others leave anything there. A file whose fourth bytes are alpha comes back
  // with a header that tells it.
  static std::vector<uint8_t> DeclareAlpha(std::vector<uint8_t> bmpFile);
  static std::vector<uint8_t> WriteBmpFile(const raster::BmpInfoHeader& header, Bytes palette,
                                           BinaryReaderHelper& reader, int64_t pixelBytes);
  static raster::BmpInfoHeader ToV4Header(const raster::BmpInfoHeader& header);
  // Colours are 0xAARRGGBB; their alpha is dropped.
  static std::vector<uint8_t> BuildPalette(std::span<const uint32_t> colors);
};

}  // namespace korvo::drawing
