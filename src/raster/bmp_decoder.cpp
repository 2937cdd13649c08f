#include <algorithm>
#include <cstdlib>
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
  const auto bits = reader.ReadUpTo(stride * std::abs(header.height));
  Pixels pixels = DecodeDib(header, palette, bits, FourthByte::Alpha);
  if (!pixels.IsEmpty() && header.bitCount != 32) {
    ApplyMask(reader.ReadUpTo(reader.Remaining()), pixels);
  }
  return pixels;
}

}  // namespace

Pixels DecodeBmp(std::span<const uint8_t> file) try {
  BinaryReaderHelper reader(file);
  reader.SetPosition(10);
  const int64_t bitsOffset = reader.ReadUInt32();
  const BmpInfoHeader header = DibHeaderReader::Read(reader);
  const int64_t height = std::abs(int64_t{header.height});
  CheckImageSize(header.width, height);
  CheckFileSize(file.size(), header.width, height, kMostPixelsOfAByte);
  const int64_t paletteSize = header.PaletteSize();
  const bool isCut = reader.Remaining() < paletteSize;
  const std::vector<uint8_t> palette = isCut ? std::vector<uint8_t>() : ReadPalette(header, reader);
  if (bitsOffset >= kFileHeaderSize + 12) {
    reader.SetPosition(std::min(bitsOffset, reader.Length()));
  }
  return DecodeDib(header, palette, reader.ReadUpTo(reader.Remaining()), FourthByte::Unused);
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
