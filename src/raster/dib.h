#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "common/binary_reader.h"
#include "raster/pixels.h"

namespace korvo::raster {

// The bitmap information header of device-independent bitmaps. They stand in BMP files behind a
// file header of 14 bytes, in Windows icons and in metafiles.
struct BmpInfoHeader {
  static constexpr uint32_t kRle8 = 1, kRle4 = 2, kBitFields = 3;
  static constexpr uint32_t kPlainSize = 40, kV4Size = 108;

  uint32_t sourceSize = kPlainSize;  // bytes of the header as it was read
  uint32_t headerSize = kPlainSize;  // and as it is written
  int32_t width = 0;
  int32_t height = 0;  // negative: rows from the top
  uint16_t planes = 1;
  uint16_t bitCount = 0;
  uint32_t compression = 0;
  uint32_t imageSize = 0;
  int32_t horizontalPixelsPerMetre = 0, verticalPixelsPerMetre = 0;
  uint32_t colorsUsed = 0, colorsImportant = 0;
  // Red, green, blue, alpha: inside headers of 52 bytes and more, all 0 in others.
  std::array<uint32_t, 4> masks{};

  bool HasMasks() const { return compression == kBitFields && (bitCount == 16 || bitCount == 32); }
  // Bytes of the colour table, or of the three masks, that follow the header.
  int PaletteSize() const;
};

struct DibHeaderReader {
  // Leaves the reader behind the header. Throws IOException where it is cut short, and
  // ArgumentException for a size that no header has.
  static BmpInfoHeader Read(BinaryReaderHelper& reader);
};

// What stands behind a header of 40 bytes: the colours, 4 bytes each, blue, green, red and 0; or
// the masks, 12 bytes. Other headers have it in other forms and places.
std::vector<uint8_t> ReadPalette(const BmpInfoHeader& header, BinaryReaderHelper& reader);

// What the fourth byte of 32-bit pixels is. Alpha that is 0 everywhere counts as left out, but for
// StoredAlpha, which the colour table has too.
enum class FourthByte { Unused, Alpha, StoredAlpha };

// Pixels that the bits do not reach stay transparent. Empty for a form that is not read here.
Pixels DecodeDib(const BmpInfoHeader& header, std::span<const uint8_t> palette,
                 std::span<const uint8_t> bits, FourthByte fourthByte);

}  // namespace korvo::raster
