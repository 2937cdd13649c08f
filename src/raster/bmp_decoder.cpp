/*
 * Decodes BMP files to colour or grey pixels and icon files to colour pixels. ReadBmp does the
 * work on header, sizes and palette for both BMP decoders and leaves the bits as a view of the
 * input, which must outlive it. DecodeIcon picks one entry and passes it on as a PNG or as a
 * bitmap with a mask behind it. The entry points turn an IOException into an empty result; other
 * exceptions pass through.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>

#include "common/errors.h"
#include "raster/dib.h"
#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

constexpr int kFileHeaderSize = 14;
// Runs pack 255 pixels into two bytes; of other files a part may be missing.
constexpr int kMostPixelsOfAByte = 512;

struct IconEntry {
  int width = 0, height = 0, bitCount = 0;
  uint32_t size = 0, offset = 0;

  // Compares by area, then by depth: 32 x 32 at 8 bits (1024, 8) outranks 16 x 16 at 32 bits (256,
  // 32). On a tie FindLargest keeps the earlier entry.
  auto Rank() const { return std::pair(width * height, bitCount); }
};

std::optional<IconEntry> FindLargest(BinaryReaderHelper reader) {
  reader.Skip(4);
  const int count = reader.ReadUInt16();
  std::optional<IconEntry> largest;
  for (int i = 0; i < count && reader.Remaining() >= 16; ++i) {
    IconEntry entry;
    // A side of 0 stands for 256.
    entry.width = (reader.ReadByte() + 255) % 256 + 1;
    entry.height = (reader.ReadByte() + 255) % 256 + 1;
    reader.Skip(4);
    entry.bitCount = reader.ReadUInt16();
    entry.size = reader.ReadUInt32();
    entry.offset = reader.ReadUInt32();
    if (!largest || entry.Rank() > largest->Rank()) largest = entry;
  }
  return largest;
}

// One bit a pixel, rows from the bottom: 1 is transparent.
void ApplyMask(std::span<const uint8_t> mask, Pixels& pixels) {
  // Rows are padded to four bytes, so a width of 33 takes 8. If the mask ends early, the upper
  // rows stay as they are.
  const size_t stride = (static_cast<size_t>(pixels.Width()) + 31) / 32 * 4;
  for (int y = pixels.Height() - 1; y >= 0 && mask.size() >= stride; --y) {
    uint8_t* row = pixels.Row(y);
    for (int x = 0; x < pixels.Width(); ++x) {
      if (mask[x / 8] >> (7 - x % 8) & 1) std::fill_n(row + 4 * x, 4, 0);
    }
    mask = mask.subspan(stride);
  }
}

// An icon's bitmap counts the rows of its mask in its height.
Pixels DecodeIconBitmap(BinaryReaderHelper reader) {
  BmpInfoHeader header = DibHeaderReader::Read(reader);
  header.height /= 2;
  CheckImageSize(header.width, std::abs(header.height));
  const std::vector<uint8_t> palette = ReadPalette(header, reader);
  const int64_t stride = (int64_t{header.width} * header.bitCount + 31) / 32 * 4;
  // Takes just the colour rows, so that the reader then stands at the mask. A width of 32 at 24
  // bits makes 96 bytes a row.
  const auto bits = reader.ReadUpTo(stride * std::abs(header.height));
  Pixels pixels = DecodeDib(header, palette, bits, FourthByte::Alpha);
  if (!pixels.IsEmpty() && header.bitCount != 32) {
    ApplyMask(reader.ReadUpTo(reader.Remaining()), pixels);
  }
  return pixels;
}

struct BmpFile {
  BmpInfoHeader header;
  std::vector<uint8_t> palette;
  std::span<const uint8_t> bits;
};

BmpFile ReadBmp(std::span<const uint8_t> file) {
  BinaryReaderHelper reader(file);
  // The four bytes read here end at 14, where the info header begins, so the next read needs no
  // new position.
  reader.SetPosition(10);
  const int64_t bitsOffset = reader.ReadUInt32();
  const BmpInfoHeader header = DibHeaderReader::Read(reader);
  const int64_t height = std::abs(int64_t{header.height});
  CheckImageSize(header.width, height);
  CheckFileSize(file.size(), header.width, height, kMostPixelsOfAByte);
  const int64_t paletteSize = header.PaletteSize();
  const bool isCut = reader.Remaining() < paletteSize;
  std::vector<uint8_t> palette = isCut ? std::vector<uint8_t>() : ReadPalette(header, reader);
  // An offset below 26 would point into even the smallest header and is ignored: the bits then
  // follow what was read last. One behind the end leaves no bits.
  if (bitsOffset >= kFileHeaderSize + 12) {
    reader.SetPosition(std::min(bitsOffset, reader.Length()));
  }
  return {header, std::move(palette), reader.ReadUpTo(reader.Remaining())};
}

// Whether some pixels are not invisible. What fills up a row is 0.
bool AnyAlpha(const BmpFile& bmp) {
  const size_t bytes = bmp.header.bitCount / 8;
  for (size_t i = 0; i + bytes <= bmp.bits.size(); i += bytes) {
    uint32_t pixel = 0;
    std::memcpy(&pixel, &bmp.bits[i], bytes);
    if (pixel & bmp.header.masks[3]) return true;
  }
  return false;
}

}  // namespace

Pixels DecodeBmp(std::span<const uint8_t> file) try {
  const BmpFile bmp = ReadBmp(file);
  return DecodeDib(bmp.header, bmp.palette, bmp.bits, FourthByte::Unused);
} catch (const IOException&) {
  return {};
}

GrayPixels DecodeGrayBmp(std::span<const uint8_t> file) try {
  BmpFile bmp = ReadBmp(file);
  const auto& [header, palette, bits] = bmp;
  if (header.compression != 0 && !header.HasMasks()) return {};  // packed rows have no length
  // Whether alpha counts depends on the whole picture.
  if (header.HasMasks() && !AnyAlpha(bmp)) bmp.header.masks[3] = 0;
  const auto fourthByte = header.HasMasks() ? FourthByte::StoredAlpha : FourthByte::Unused;
  const int width = header.width, height = std::abs(header.height);
  const size_t stride = (static_cast<size_t>(width) * header.bitCount + 31) / 32 * 4;
  GrayPixels gray{{width, height, kUnwritten}};
  // Few rows at a time, as a picture of their own that begins at its top.
  constexpr int kRows = 32;
  for (int first = 0; first < height; first += kRows) {
    BmpInfoHeader part = header;
    part.height = -std::min(kRows, height - first);
    const auto rest = bits.subspan(std::min(stride * first, bits.size()));
    const Pixels pixels = DecodeDib(part, palette, rest, fourthByte);
    if (pixels.IsEmpty()) return {};
    gray.isCut = pixels.IsCut();
    for (int y = 0; y < pixels.Height(); ++y) {
      // Parts follow the order of the file. In a bottom-up picture of 100 rows, the first row of
      // the second part (first = 32) is row 67.
      const int row = header.height < 0 ? first + y : height - 1 - first - y;
      ToGray(pixels.Row(y), gray.values.Row(row), width);
    }
  }
  return gray;
} catch (const IOException&) {
  return {};
}

Pixels DecodeIcon(std::span<const uint8_t> file) try {
  const std::optional<IconEntry> entry = FindLargest(BinaryReaderHelper(file));
  if (!entry || entry->offset >= file.size()) return {};
  const auto rest = file.subspan(entry->offset);
  const auto picture = rest.first(std::min<size_t>(entry->size, rest.size()));
  if (picture.size() > 4 && picture[0] == 0x89 && picture[1] == 'P') return DecodePng(picture);
  return DecodeIconBitmap(BinaryReaderHelper(picture));
} catch (const IOException&) {
  return {};
}

}  // namespace korvo::raster
