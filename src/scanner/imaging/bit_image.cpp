/*
 * Packs grey pixels into rows of 64-bit words, then crops, shrinks, counts and transposes them a
 * word at a time. Fill() writes the rows, and BitsFrom() hands 64 pixels from any column to Crop()
 * and ShrinkTo(). Bits of a row behind its width have to stay 0: ToGray(), CountBlocks() and
 * Shrink() do not mask them off and would take them for dark pixels.
 */
#include "scanner/imaging/bit_image.h"

#include <algorithm>
#include <array>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

using Block = std::array<uint64_t, 64>;

// Swaps halves of rows with those of other rows, then quarters, and so on.
KORVO_VECTORIZED void Transpose(Block& block) {
  // Bit 0 is the leftmost pixel, so high halves of upper rows trade places with low halves of
  // lower ones. The mask selects the low halves: 0x00000000FFFFFFFF for 32, then
  // 0x0000FFFF0000FFFF for 16.
  uint64_t mask = 0xFFFFFFFF;
  for (int half = 32; half > 0; half /= 2, mask ^= mask << half) {
    for (int first = 0; first < 64; first += 2 * half) {
      uint64_t* __restrict upper = &block[first];
      uint64_t* __restrict lower = &block[first + half];
      for (int i = 0; i < half; ++i) {
        const uint64_t differ = (upper[i] >> half ^ lower[i]) & mask;
        lower[i] ^= differ;
        upper[i] ^= differ << half;
      }
    }
  }
}

// Adds how many bits are set in each quarter of each word.
KORVO_VECTORIZED void AddCounts(const uint64_t* __restrict row, uint64_t* __restrict counts,
                                int words) {
  for (int i = 0; i < words; ++i) {
    uint64_t bits = row[i];
    bits -= bits >> 1 & 0x5555555555555555;
    bits = (bits & 0x3333333333333333) + (bits >> 2 & 0x3333333333333333);
    bits = (bits + (bits >> 4)) & 0x0F0F0F0F0F0F0F0F;
    // Each quarter adds 16 at most, so 16 rows make 256 and nothing carries into the next quarter.
    counts[i] += (bits + (bits >> 8)) & 0x00FF00FF00FF00FF;
  }
}

// Calls see(word, bits) for the words that hold the pixels from `first` up to `last`.
template <typename See>
void ForEachPart(int first, int last, See see) {
  for (int x = first; x < last; x = (x / 64 + 1) * 64) {
    // From 60 up to 70 these are bits 60 to 63 of word 0, then 0 to 5 of word 1. The count is 1 to
    // 64, which keeps the shifts below 64.
    const int count = std::min(last - x, 64 - x % 64);
    see(x / 64, ~uint64_t{0} >> (64 - count) << x % 64);
  }
}

// Blocks of kSide pixels have as many bits of a word to count them in.
template <int kSide>
class Blocks {
 public:
  static constexpr int kCount = 64 / kSide;  // in a word

  // Whether at least four pixels of so many rows are dark, one bit each.
  static uint64_t SomeDark(const std::array<uint64_t, kSide>& rows) {
    uint64_t counts = 0, some = 0;
    for (const uint64_t row : rows) {
      for (int i = 0; i < kSide; ++i) counts += row >> i & kFirsts;
      // A count of four or more sets its third bit, which has to be noted before the count is cut
      // to two bits. Three dark pixels and one more make 4: the block is marked, and its count
      // goes on from 0.
      some |= counts >> 2;
      counts &= 3 * kFirsts;  // seven at most together with the next row
    }
    return Gather(some & kFirsts);
  }

 private:
  // So many bits of every `apart`, in the words of all blocks.
  static constexpr uint64_t Every(int apart, int count) {
    uint64_t bits = 0;
    for (int i = 0; i < kCount * kSide; ++i) bits |= uint64_t{i % apart < count} << i;
    return bits;
  }
  static constexpr uint64_t kFirsts = Every(kSide, 1);

  // Moves the first bits of two blocks together, then those of four, and so on.
  template <int kTogether = 1>
  static uint64_t Gather(uint64_t bits) {
    if constexpr (kTogether >= kCount) {
      return bits;
    } else {
      constexpr uint64_t kMore = Every(2 * kTogether * kSide, 2 * kTogether);
      // With sides of 4, bits 0, 4, 8 and 12 move to 0, 1, 8 and 9, and in the next round to 0, 1,
      // 2 and 3.
      return Gather<2 * kTogether>((bits | bits >> kTogether * (kSide - 1)) & kMore);
    }
  }
};

}  // namespace

BitImage::BitImage(int width, int height)
    : width_(width), height_(height), words_(static_cast<size_t>(Words()) * height) {}

BitImage::BitImage(const GrayImage& binary) : BitImage(binary.Width(), binary.Height()) {
  Fill(binary, [](const uint8_t* pixels) { return DarkBits(pixels); });
}

BitImage::BitImage(const GrayImage& image, uint8_t light)
    : BitImage(image.Width(), image.Height()) {
  Fill(image, [light](const uint8_t* pixels) { return DarkBits(pixels, light); });
}

template <typename DarkBits>
void BitImage::Fill(const GrayImage& image, DarkBits darkBits) {
  const int whole = width_ / 64, rest = width_ % 64;
  std::array<uint8_t, 64> last;
  last.fill(255);
  for (int y = 0; y < height_; ++y) {
    const uint8_t* pixels = image.Row(y);
    for (int i = 0; i < whole; ++i) Row(y)[i] = darkBits(pixels + 64 * i);
    // DarkBits() reads 64 bytes, more than the row has left, so the rest goes through a buffer
    // whose end stays 255. A width of 128 still gets a third word, which is all light.
    std::copy_n(pixels + 64 * whole, rest, last.begin());
    Row(y)[whole] = darkBits(last.data());
  }
}

void BitImage::Whiten(int y, int first, int last) {
  ForEachPart(first, last, [&](int word, uint64_t bits) { Row(y)[word] &= ~bits; });
}
// `last` must not exceed the width, or bits behind the row turn dark.
void BitImage::Blacken(int y, int first, int last) {
  ForEachPart(first, last, [&](int word, uint64_t bits) { Row(y)[word] |= bits; });
}

uint64_t BitImage::BitsFrom(const uint64_t* row, int x) const {
  const int word = x / 64, bits = x % 64;
  if (word >= Words()) return 0;
  // From x = 70 this joins 58 bits of word 1 and, above them, 6 of word 2. Without the test of
  // `bits` there would be a shift by 64, which is undefined.
  const uint64_t next = bits > 0 && word + 1 < Words() ? row[word + 1] << (64 - bits) : 0;
  return row[word] >> bits | next;
}

void BitImage::Keep(int y, std::span<const uint64_t> mask) {
  uint64_t* row = Row(y);
  for (size_t i = 0; i < mask.size(); ++i) row[i] &= mask[i];
}

GrayImage BitImage::ToGray() const {
  GrayImage gray(width_, height_, 255);
  for (int y = 0; y < height_; ++y) {
    uint8_t* row = gray.Row(y);
    for (int i = 0; i < Words(); ++i) ForEachBit(Row(y)[i], 64 * i, [row](int x) { row[x] = 0; });
  }
  return gray;
}

BitImage BitImage::Crop(const Rectangle& area) const {
  BitImage part(area.width, area.height);
  for (int y = 0; y < area.height; ++y) {
    uint64_t* target = part.Row(y);
    for (int i = 0; i < part.Words(); ++i) {
      target[i] = BitsFrom(Row(area.y + y), area.x + 64 * i);
    }
    // BitsFrom() also brings pixels to the right of the area. A width of 70 keeps 6 bits of the
    // last word, one of 64 none.
    target[part.Words() - 1] &= (uint64_t{1} << area.width % 64) - 1;
  }
  return part;
}

template <int kSide>
void BitImage::ShrinkTo(BitImage& result) const {
  constexpr int kCount = Blocks<kSide>::kCount;
  for (int y = 0; y < result.height_; ++y) {
    uint64_t* target = result.Row(y);
    for (int x = 0; x < result.width_; x += kCount) {
      std::array<uint64_t, kSide> rows{};
      for (int i = 0; i < std::min(kSide, height_ - kSide * y); ++i) {
        rows[i] = BitsFrom(Row(kSide * y + i), kSide * x);
      }
      const uint64_t some = Blocks<kSide>::SomeDark(rows);
      target[x / 64] |= some << x % 64;
      // With side 3, 21 pixels come at once: those from x = 63 leave one bit in this word and 20
      // for the next. Behind the last word that would be the row below.
      const bool isSplit = x % 64 + kCount > 64 && x / 64 + 1 < result.Words();
      if (isSplit) target[x / 64 + 1] |= some >> (64 - x % 64);
    }
  }
}

BitImage BitImage::Shrink(int side) const {
  // Blocks cut by an edge count, too: 10 pixels make 4 blocks of side 3, but the last has one
  // column, too few pixels to be dark.
  BitImage result((width_ + side - 1) / side, (height_ + side - 1) / side);
  side == 3 ? ShrinkTo<3>(result) : ShrinkTo<4>(result);
  return result;
}

Raster<uint16_t> BitImage::CountBlocks() const {
  constexpr int kBlock = 16;  // pixels
  Raster<uint16_t> blocks((width_ + kBlock - 1) / kBlock, (height_ + kBlock - 1) / kBlock);
  std::vector<uint64_t> counts(Words());
  for (int row = 0; row < blocks.Height(); ++row) {
    std::ranges::fill(counts, 0);
    for (int y = row * kBlock; y < std::min((row + 1) * kBlock, height_); ++y) {
      AddCounts(Row(y), counts.data(), Words());
    }
    for (int i = 0; i < blocks.Width(); ++i) {
      // Block 5 is in bits 16 to 31 of word 1, and the cast drops those above.
      blocks.Row(row)[i] = static_cast<uint16_t>(counts[i / 4] >> i % 4 * kBlock);
    }
  }
  return blocks;
}

BitImage BitImage::Columns() const {
  BitImage columns(height_, width_);
  for (int y = 0; y < height_; y += 64) {
    for (int x = 0; x < width_; x += 64) {
      Block block{};
      for (int i = 0; i < std::min(height_ - y, 64); ++i) block[i] = Row(y + i)[x / 64];
      Transpose(block);
      // The pixel at x = 70, y = 5 is bit 6 of block[5], becomes bit 5 of block[6] and lands in
      // row 70.
      for (int i = 0; i < std::min(width_ - x, 64); ++i) columns.Row(x + i)[y / 64] = block[i];
    }
  }
  return columns;
}

}  // namespace korvo::scanner
