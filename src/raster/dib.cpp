/*
 * Turns device-independent bitmaps into pixels in three steps: the header is read first, then the
 * colours or masks behind it, and both go with the pixel bits into DecodeDib. ReadPalette evens
 * out the differences between header sizes, so that the decoder sees colours of 4 bytes or masks
 * of 12. A DibDecoder serves one picture: its constructor fills the colour table, and Decode picks
 * a way to expand the bits by compression and bit count. Pixels come out as red, green, blue,
 * alpha, with the colours premultiplied.
 */
#include "raster/dib.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "raster/image_codecs.h"

namespace korvo::raster {
namespace {

constexpr int kMaxColors = 256;

using Rgba = std::array<uint8_t, 4>;

// One colour channel inside a pixel of 16 or 32 bits, as 8 bits.
class Channel {
 public:
  // Fills a table once, so that a pixel needs only a mask, a shift and a lookup. The mask 0x7C00
  // is 5 bits wide from bit 10 on: shift_ is 10 and 32 entries are filled. A mask of 0 leaves the
  // table at 0, so Of() gives 0.
  explicit Channel(uint32_t mask) : mask_(mask) {
    if (mask == 0) return;
    const int width = 32 - std::countl_zero(mask) - std::countr_zero(mask);
    // Of a channel wider than 8 bits only the top 8 count: one of 10 bits is shifted by 2 more.
    shift_ = std::countr_zero(mask) + std::max(width - 8, 0);
    const int bits = std::min(width, 8);
    for (int value = 0; value < 1 << bits; ++value) {
      // The top bits are repeated below, so that all ones become 255.
      int scaled = value << (8 - bits);
      // Each turn doubles the bits that are filled. A single bit goes from 128 to 192, 240 and
      // 255; the 5-bit value 16 becomes 128, then 132.
      for (int filled = bits; filled < 8; filled *= 2) scaled |= scaled >> filled;
      table_[value] = static_cast<uint8_t>(scaled);
    }
  }

  uint8_t Of(uint32_t pixel) const { return table_[(pixel & mask_) >> shift_ & 0xFF]; }

 private:
  uint32_t mask_;
  int shift_ = 0;
  std::array<uint8_t, 256> table_{};
};

class DibDecoder {
 public:
  DibDecoder(const BmpInfoHeader& header, std::span<const uint8_t> palette, FourthByte fourthByte)
      : header_(header),
        pixels_(header.width, std::abs(header.height)),
        keepsAlpha_(fourthByte == FourthByte::StoredAlpha) {
    // An index beyond the end of a short palette paints opaque black.
    for (Rgba& color : colors_) color = {0, 0, 0, 255};
    for (size_t i = 0; i < kMaxColors && 4 * i + 3 < palette.size(); ++i) {
      const uint8_t opacity = keepsAlpha_ ? palette[4 * i + 3] : 255;
      colors_[i] = {palette[4 * i + 2], palette[4 * i + 1], palette[4 * i], opacity};
      // Done here once for each colour, so that indexed pixels and runs can copy the four bytes as
      // they are.
      Premultiply(colors_[i].data(), 1);
    }
  }

  // Run lengths are taken only with their own bit count, and masks only with 16 or 32 bits; other
  // compressed forms give an empty result. Works once for each decoder, since the pixels are moved
  // out at the end.
  Pixels Decode(std::span<const uint8_t> bits, const std::array<uint32_t, 4>& masks) {
    const int bitCount = header_.bitCount;
    if (header_.compression == BmpInfoHeader::kRle8 && bitCount == 8) {
      DecodeRuns(bits);
    } else if (header_.compression == BmpInfoHeader::kRle4 && bitCount == 4) {
      DecodeRuns(bits);
    } else if (header_.compression != 0 && !header_.HasMasks()) {
      return {};
    } else if (bitCount == 1 || bitCount == 2 || bitCount == 4 || bitCount == 8) {
      ForEachRow(bits, [&](auto row, uint8_t* target) { ExpandIndices(row, target); });
    } else if (bitCount == 24) {
      ForEachRow(bits, [&](auto row, uint8_t* target) { Expand24(row, target); });
    } else if (bitCount == 16 || bitCount == 32) {
      DecodeMasked(bits, masks);
    } else {
      return {};
    }
    return std::move(pixels_);
  }

 private:
  // File rows run from the bottom up, unless the height is negative.
  uint8_t* TargetRow(int fileRow) {
    return pixels_.Row(header_.height < 0 ? fileRow : pixels_.Height() - 1 - fileRow);
  }

  template <typename Expand>
  void ForEachRow(std::span<const uint8_t> bits, Expand expand) {
    // Rows are padded to whole groups of 4 bytes: 3 pixels of 24 bits are 72 bits, which take 12
    // bytes.
    const size_t stride = (static_cast<size_t>(pixels_.Width()) * header_.bitCount + 31) / 32 * 4;
    // The picture counts as cut where the last row has not even one byte: with 3 rows of 12 bytes,
    // below 25.
    pixels_.SetCut(bits.size() < stride * (pixels_.Height() - 1) + 1);
    for (int y = 0; y < pixels_.Height() && !bits.empty(); ++y) {
      const auto row = bits.first(std::min(stride, bits.size()));
      expand(row, TargetRow(y));
      bits = bits.subspan(row.size());
    }
  }

  // Whole pixels that the bytes of a row hold, without the padding. It keeps the expanders from
  // reading beyond a row that is cut short: 7 bytes of 24-bit pixels give 2.
  int CountIn(std::span<const uint8_t> row) const {
    return static_cast<int>(
        std::min<size_t>(row.size() * 8 / header_.bitCount, static_cast<size_t>(pixels_.Width())));
  }

  void ExpandIndices(std::span<const uint8_t> row, uint8_t* target) {
    const int bits = header_.bitCount, perByte = 8 / bits, mask = (1 << bits) - 1;
    for (int x = 0, count = CountIn(row); x < count; ++x, target += 4) {
      // The leftmost pixel lies in the highest bits: with 4 bits a pixel, x = 0 shifts by 4 and x
      // = 1 by 0.
      const int index = row[x / perByte] >> (8 - bits * (x % perByte + 1)) & mask;
      std::memcpy(target, colors_[index].data(), 4);
    }
  }

  void Expand24(std::span<const uint8_t> row, uint8_t* target) {
    const uint8_t* source = row.data();
    for (int x = 0, count = CountIn(row); x < count; ++x, target += 4, source += 3) {
      const Rgba color = {source[2], source[1], source[0], 255};
      std::memcpy(target, color.data(), 4);
    }
  }

  // Works in two passes, because only after the last row is it known whether the alpha channel
  // holds anything. Until then colours are stored as they are: premultiplying by an alpha of 0
  // would wipe them out.
  void DecodeMasked(std::span<const uint8_t> bits, const std::array<uint32_t, 4>& masks) {
    const Channel red(masks[0]), green(masks[1]), blue(masks[2]), alpha(masks[3]);
    const int bytes = header_.bitCount / 8;
    const bool hasAlpha = masks[3] != 0;
    uint8_t anyAlpha = 0;
    ForEachRow(bits, [&](auto row, uint8_t* target) {
      const uint8_t* source = row.data();
      for (int x = 0, count = CountIn(row); x < count; ++x, target += 4, source += bytes) {
        uint32_t pixel = source[0] | source[1] << 8;
        // The top byte is widened first, as a shift by 24 could reach the sign bit of an int.
        if (bytes == 4) pixel |= source[2] << 16 | uint32_t{source[3]} << 24;
        const uint8_t opacity = hasAlpha ? alpha.Of(pixel) : 255;
        anyAlpha |= opacity;
        const Rgba color = {red.Of(pixel), green.Of(pixel), blue.Of(pixel), opacity};
        std::memcpy(target, color.data(), 4);
      }
    });
    if (!hasAlpha) return;
    // Many writers announce an alpha channel and leave it empty: nobody stores an invisible
    // picture.
    for (int y = 0; y < pixels_.Height(); ++y) {
      uint8_t* row = pixels_.Row(y);
      if (anyAlpha != 0 || keepsAlpha_) {
        Premultiply(row, pixels_.Width());
      } else {
        for (int x = 0; x < pixels_.Width(); ++x) row[4 * x + 3] = 255;
      }
    }
  }

  // Pairs of count and colour; a count of 0 escapes to a new row, the end, a jump, or plain pixels.
  void DecodeRuns(std::span<const uint8_t> bits) {
    const bool isNibbles = header_.bitCount == 4;
    int x = 0, y = 0;
    const auto put = [&](int index) {
      // What runs beyond the right edge is dropped and does not go on in the next row. y needs no
      // test here: only escapes change it, and the loop tests it before the next pair.
      if (x >= pixels_.Width()) return;
      std::memcpy(TargetRow(y) + 4 * x, colors_[index].data(), 4);
      ++x;
    };
    for (size_t i = 0; i + 1 < bits.size() && y < pixels_.Height();) {
      const int count = bits[i], value = bits[i + 1];
      i += 2;
      if (count > 0) {
        for (int k = 0; k < count; ++k) {
          // In 4-bit runs the two halves of the byte take turns: a count of 5 with 0x12 paints 1,
          // 2, 1, 2, 1.
          put(!isNibbles ? value : k % 2 == 0 ? value >> 4 : value & 15);
        }
      } else if (value == 0) {
        x = 0;
        ++y;
      } else if (value == 1) {
        return;
      } else if (value == 2) {
        if (i + 1 >= bits.size()) return;
        // Jumps move right and onward in file order; the pixels passed over keep what they had.
        x = std::min(x + bits[i], pixels_.Width());
        y += bits[i + 1];
        i += 2;
      } else {
        // Plain pixels are padded to an even number of bytes: 5 pixels of 4 bits take 3 bytes, and
        // i moves on by 4. If fewer bytes are left than the pixels need, none of them is drawn.
        const size_t bytes = isNibbles ? (value + 1) / 2 : value;
        if (bits.size() - i < bytes) return;
        for (int k = 0; k < value; ++k) {
          const int byte = bits[i + (isNibbles ? k / 2 : k)];
          put(!isNibbles ? byte : k % 2 == 0 ? byte >> 4 : byte & 15);
        }
        i += (bytes + 1) / 2 * 2;
      }
    }
  }

  // Only referred to, so the header has to outlive the decoder.
  const BmpInfoHeader& header_;
  Pixels pixels_;
  bool keepsAlpha_;
  std::array<Rgba, kMaxColors> colors_;
};

// Without masks of its own, a 16-bit picture has 5 bits for each colour and none for alpha. With
// them, headers below 52 bytes take the three colour masks from the palette bytes, and alpha stays
// 0.
std::array<uint32_t, 4> MasksOf(const BmpInfoHeader& header, std::span<const uint8_t> palette,
                                FourthByte fourthByte) {
  if (!header.HasMasks()) {
    if (header.bitCount == 16) return {0x7C00, 0x03E0, 0x001F, 0};
    return {0xFF0000, 0xFF00, 0xFF, fourthByte == FourthByte::Unused ? 0 : 0xFF000000};
  }
  std::array<uint32_t, 4> masks = header.masks;
  if (header.sourceSize >= 52 || palette.size() < 12) return masks;
  BinaryReaderHelper reader(palette);
  for (int i = 0; i < 3; ++i) masks[i] = reader.ReadUInt32();
  return masks;
}

}  // namespace

// A count of 0 means as many colours as the bits can number: 4 bits give 16 colours, so 64 bytes,
// or 48 behind a header of 12 bytes, whose colours have 3 bytes each. The cap at 256 also keeps
// the product small.
int BmpInfoHeader::PaletteSize() const {
  if (HasMasks()) return sourceSize >= 52 ? 0 : 12;
  if (bitCount > 8) return 0;
  const uint32_t all = 1u << bitCount;
  const uint32_t count = colorsUsed == 0 ? all : std::min<uint32_t>(colorsUsed, kMaxColors);
  return static_cast<int>(count) * (sourceSize == 12 ? 3 : 4);
}

BmpInfoHeader DibHeaderReader::Read(BinaryReaderHelper& reader) {
  const int64_t start = reader.Position();
  BmpInfoHeader header;
  header.sourceSize = reader.ReadUInt32();
  const uint32_t size = header.sourceSize;
  if (size != 12 && size != 16 && size < 40) {
    throw ArgumentException("A bitmap header of " + std::to_string(size) + " bytes is not known.");
  }
  // The 12-byte header stores its sizes as unsigned 16-bit numbers, so its height is never
  // negative here.
  header.width = size == 12 ? reader.ReadUInt16() : reader.ReadInt32();
  header.height = size == 12 ? reader.ReadUInt16() : reader.ReadInt32();
  header.planes = reader.ReadUInt16();
  header.bitCount = reader.ReadUInt16();
  if (size >= 40) {
    header.compression = reader.ReadUInt32();
    header.imageSize = reader.ReadUInt32();
    header.horizontalPixelsPerMetre = reader.ReadInt32();
    header.verticalPixelsPerMetre = reader.ReadInt32();
    header.colorsUsed = reader.ReadUInt32();
    header.colorsImportant = reader.ReadUInt32();
  }
  // OS/2 headers are 64 bytes long and hold other things there.
  const bool isWindows = size != 64;
  // Red, green and blue are read together from 52 bytes on, and alpha from 56: the condition is
  // the same for i = 0, 1 and 2.
  for (uint32_t i = 0; i < 4 && isWindows && size >= 44 + 4 * std::max(i, 2u); ++i) {
    header.masks[i] = reader.ReadUInt32();
  }
  // Skips whatever else the header declares, so that the palette is read from the right place.
  reader.SetPosition(start + size);
  return header;
}

std::vector<uint8_t> ReadPalette(const BmpInfoHeader& header, BinaryReaderHelper& reader) {
  const auto stored = reader.ReadBytes(header.PaletteSize());
  // Masks that stood inside the header are written out as the 12 little-endian bytes that would
  // follow a 40-byte one. Byte 5, for example, is bits 8 to 15 of green.
  if (header.HasMasks() && stored.empty()) {
    std::vector<uint8_t> masks;
    for (int i = 0; i < 12; ++i) {
      masks.push_back(static_cast<uint8_t>(header.masks[i / 4] >> (i % 4 * 8)));
    }
    return masks;
  }
  if (header.sourceSize != 12) return {stored.begin(), stored.end()};
  // Widens colours of 3 bytes to 4, with the fourth left at 0.
  std::vector<uint8_t> palette(stored.size() / 3 * 4);
  for (size_t i = 0; 3 * i < stored.size(); ++i) {
    std::copy_n(stored.begin() + 3 * i, 3, palette.begin() + 4 * i);
  }
  return palette;
}

Pixels DecodeDib(const BmpInfoHeader& header, std::span<const uint8_t> palette,
                 std::span<const uint8_t> bits, FourthByte fourthByte) {
  // Has to come before the decoder is built, which allocates the pixels and takes the height's
  // absolute value as an int. Here it is widened first, since the lowest int32_t has no positive
  // counterpart.
  CheckImageSize(header.width, std::abs(static_cast<int64_t>(header.height)));
  return DibDecoder(header, palette, fourthByte).Decode(bits, MasksOf(header, palette, fourthByte));
}

}  // namespace korvo::raster
