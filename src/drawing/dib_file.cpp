/*
 * Turns bitmaps that lack the BMP file header into complete BMP files. The ReadDib methods parse
 * header and palette, then leave the reader at the pixels, because WriteBmpFile reads them from
 * wherever it stands. Pictures of 32 bits can get a version 4 header, which declares the fourth
 * byte of each pixel as alpha: ReadDibWithHeader gives it to all of them, DeclareAlpha only where
 * HoldsAlpha finds the pixels plausible.
 */
#include <algorithm>
#include <cstdlib>

#include "common/binary_writer.h"
#include "drawing/image_format.h"

namespace korvo::drawing {
namespace {

constexpr int kFileHeaderSize = 14;

void AddHeader(const raster::BmpInfoHeader& header, BinaryWriter& writer) {
  writer.WriteUInt32(header.headerSize);
  writer.WriteUInt32(header.width);
  writer.WriteUInt32(header.height);
  writer.WriteUInt16(header.planes);
  writer.WriteUInt16(header.bitCount);
  for (const uint32_t value : {header.compression, header.imageSize}) writer.WriteUInt32(value);
  for (const int32_t value : {header.horizontalPixelsPerMetre, header.verticalPixelsPerMetre}) {
    writer.WriteUInt32(value);
  }
  for (const uint32_t value : {header.colorsUsed, header.colorsImportant})
    writer.WriteUInt32(value);
  // The longer header adds masks, colour space, endpoints and gammas: 40 + 16 + 4 + 48 = 108
  // bytes.
  if (header.headerSize != raster::BmpInfoHeader::kV4Size) return;

  constexpr uint32_t kWindowsColorSpace = 0x57696E20;  // "Win "
  constexpr int kEndpointsAndGammas = 36 + 12;
  for (const uint32_t mask : header.masks) writer.WriteUInt32(mask);
  writer.WriteUInt32(kWindowsColorSpace);
  writer.WriteBytes(std::vector<uint8_t>(kEndpointsAndGammas));
}

// Whether the fourth bytes of these pixels are alpha. What that would hide must be even, but for
// the rims of what shows: a picture there was meant to be seen.
bool HoldsAlpha(std::span<const uint8_t> pixels, size_t width) {
  constexpr int kEven = 32;
  const size_t count = pixels.size() / 4;
  // Neighbours before the first pixel need no check of their own: 0 - 1 wraps to a huge size_t,
  // which fails i < count.
  const auto isVisible = [&](size_t i) { return i < count && pixels[4 * i + 3] != 0; };
  // A rim lies within two pixels of a visible one, sideways or up and down; diagonals do not
  // count. Rows are not kept apart, so the last pixel of one neighbours the first of the next.
  const auto isRim = [&](size_t i) {
    return isVisible(i - 1) || isVisible(i + 1) || isVisible(i - width) || isVisible(i + width) ||
           isVisible(i - 2) || isVisible(i + 2) || isVisible(i - 2 * width) ||
           isVisible(i + 2 * width);
  };
  bool isAnyVisible = false;
  const uint8_t* firstHidden = nullptr;
  for (size_t i = 0; i < count; ++i) {
    if (isVisible(i)) {
      isAnyVisible = true;
      continue;
    }
    if (isRim(i)) continue;
    const uint8_t* pixel = &pixels[4 * i];
    if (!firstHidden) firstHidden = pixel;
    // Each channel is measured against the first hidden pixel: where that has 10, a later 42
    // passes and 43 does not.
    for (int c = 0; c < 3; ++c) {
      if (std::abs(pixel[c] - firstHidden[c]) > kEven) return false;
    }
  }
  // Where all fourth bytes are zero they are mere padding, and read as alpha they would make the
  // whole picture vanish.
  return isAnyVisible;
}

}  // namespace

bool ImageFormatSniffer::StartsWithDibHeader(Bytes file) {
  return file.size() >= 2 && file[0] == 40 && file[1] == 0;
}

raster::BmpInfoHeader ImageFormatSniffer::ToV4Header(const raster::BmpInfoHeader& header) {
  raster::BmpInfoHeader v4 = header;
  v4.headerSize = raster::BmpInfoHeader::kV4Size;
  v4.bitCount = 32;
  v4.compression = raster::BmpInfoHeader::kBitFields;
  // Red, green, blue and alpha, as uncompressed 32-bit pixels already lie in memory, so these need
  // no conversion.
  v4.masks = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};
  return v4;
}

std::vector<uint8_t> ImageFormatSniffer::WriteBmpFile(const raster::BmpInfoHeader& header,
                                                      Bytes palette, BinaryReaderHelper& reader,
                                                      int64_t pixelBytes) {
  const Bytes pixels = reader.ReadUpTo(pixelBytes);
  // With a 40-byte header and no palette the pixels begin at 14 + 40 = 54. The file size below
  // counts the pixels that were read, not the pixelBytes asked for.
  const auto offset = static_cast<uint32_t>(kFileHeaderSize + header.headerSize + palette.size());
  std::vector<uint8_t> file;
  BinaryWriter writer(file);
  writer.WriteUInt16(0x4D42);  // "BM"
  writer.WriteUInt32(static_cast<uint32_t>(offset + pixels.size()));
  writer.WriteUInt32(0);
  writer.WriteUInt32(offset);
  AddHeader(header, writer);
  writer.WriteBytes(palette);
  writer.WriteBytes(pixels);
  return file;
}

std::vector<uint8_t> ImageFormatSniffer::ReadDibAsBmp(BinaryReaderHelper& reader, int64_t offset,
                                                      int64_t pixelBytes) {
  const int64_t start = reader.Position();
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  const std::vector<uint8_t> palette = raster::ReadPalette(header, reader);
  // The offset counts from the start of the header, not from the end of the palette.
  reader.SetPosition(start + offset);
  return WriteBmpFile(header, palette, reader, pixelBytes);
}

std::vector<uint8_t> ImageFormatSniffer::ReadDibWithHeader(BinaryReaderHelper& reader,
                                                           int64_t offset, int64_t pixelBytes) {
  const int64_t start = reader.Position();
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  if (header.bitCount != 32) {
    // ReadDibAsBmp reads the header again and measures the offset from where it finds the reader,
    // so that must go back first.
    reader.SetPosition(start);
    return ReadDibAsBmp(reader, offset, pixelBytes);
  }
  const std::vector<uint8_t> palette = raster::ReadPalette(header, reader);
  reader.SetPosition(start + offset);
  return WriteBmpFile(ToV4Header(header), palette, reader, pixelBytes);
}

std::vector<uint8_t> ImageFormatSniffer::ReadDibPacked(BinaryReaderHelper& reader, int64_t size) {
  const int64_t end = reader.Position() + size;
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  std::vector<uint8_t> palette;
  // No offset is given here: the pixels follow the palette directly. A palette that would take up
  // all the rest is not read, and what follows the header counts as pixels.
  if (reader.Position() + header.PaletteSize() < end) palette = ReadPalette(header, reader);
  return WriteBmpFile(header, palette, reader, std::max<int64_t>(end - reader.Position(), 0));
}

std::vector<uint8_t> ImageFormatSniffer::DeclareAlpha(std::vector<uint8_t> bmpFile) {
  BinaryReaderHelper reader(bmpFile);
  reader.SetPosition(kFileHeaderSize);
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  if (header.bitCount != 32 || header.compression != 0) return bmpFile;
  // The reader now stands behind the header, where the pixels are taken to begin. WriteBmpFile
  // goes on from the same position, so nothing may move the reader in between.
  const auto pixels = Bytes(bmpFile).subspan(static_cast<size_t>(reader.Position()));
  if (!HoldsAlpha(pixels, static_cast<size_t>(header.width))) return bmpFile;
  return WriteBmpFile(ToV4Header(header), {}, reader, std::ssize(pixels));
}

std::vector<uint8_t> ImageFormatSniffer::BuildPalette(std::span<const uint32_t> colors) {
  std::vector<uint8_t> file;
  BinaryWriter writer(file);
  // The top byte of a palette entry is reserved and stays zero: 0xFF102030 is written as 30 20 10
  // 00.
  for (const uint32_t color : colors) writer.WriteUInt32(color & 0xFFFFFF);
  return file;
}

}  // namespace korvo::drawing
