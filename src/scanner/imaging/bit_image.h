#pragma once

#include <emmintrin.h>

#include <bit>
#include <cstdint>
#include <span>

#include "common/geometry.h"
#include "common/large_memory.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// A bit for each of 64 pixels, set where it is dark (0) and not light (255).
inline uint64_t DarkBits(const uint8_t* pixels) {
  constexpr int kStep = sizeof(__m128i);
  uint64_t light = 0;
  for (int i = 0; i < 64; i += kStep) {
    const __m128i some = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + i));
    light |= uint64_t{static_cast<uint16_t>(_mm_movemask_epi8(some))} << i;
  }
  return ~light;
}

// The same for what is darker than `light`.
inline uint64_t DarkBits(const uint8_t* pixels, uint8_t light) {
  constexpr int kStep = sizeof(__m128i);
  const __m128i least = _mm_set1_epi8(static_cast<char>(light));
  uint64_t bits = 0;
  for (int i = 0; i < 64; i += kStep) {
    const __m128i some = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + i));
    const __m128i isLight = _mm_cmpeq_epi8(_mm_max_epu8(some, least), some);
    bits |= uint64_t{static_cast<uint16_t>(_mm_movemask_epi8(isLight))} << i;
  }
  return ~bits;
}

// Calls see(x) for each bit that is set, the lowest of which is pixel `first`.
template <typename See>
void ForEachBit(uint64_t bits, int first, See see) {
  for (; bits != 0; bits &= bits - 1) see(first + std::countr_zero(bits));
}

// A black and white image with one bit for each pixel, 1 where it is dark: 64 pixels are looked at
// as quickly as one byte is elsewhere.
class BitImage {
 public:
  BitImage() = default;
  // All light.
  BitImage(int width, int height);
  explicit BitImage(const GrayImage& binary);
  // Light is what is no darker than `light`.
  BitImage(const GrayImage& image, uint8_t light);

  int Width() const { return width_; }
  int Height() const { return height_; }
  // Pixel x is bit x % 64 of word x / 64. At least one light pixel follows the last one.
  int Words() const { return static_cast<int>(static_cast<unsigned>(width_) / 64 + 1); }
  const uint64_t* Row(int y) const { return words_.data() + static_cast<size_t>(y) * Words(); }
  // Outside the image everything is light.
  bool IsDark(int x, int y) const {
    // What is negative seems to lie far on the other side.
    const auto column = static_cast<unsigned>(x), row = static_cast<unsigned>(y);
    if (column >= static_cast<unsigned>(width_) || row >= static_cast<unsigned>(height_)) {
      return false;
    }
    return (Row(y)[column / 64] >> column % 64 & 1) != 0;
  }
  // Makes the pixels from x `first` up to `last` light or dark.
  void Whiten(int y, int first, int last);
  void Blacken(int y, int first, int last);
  // Makes all pixels of a row light but those whose bits are set in a mask with as many words.
  void Keep(int y, std::span<const uint64_t> mask);
  BitImage Crop(const Rectangle& area) const;
  // Dark (0) and light (255) again.
  GrayImage ToGray() const;
  // The same with rows for columns.
  BitImage Columns() const;
  // One pixel for each block of `side` by `side`, 3 or 4: dark where four are at least. What
  // touches there has grown together.
  BitImage Shrink(int side) const;
  // How many pixels are dark in each block of 16 by 16.
  Raster<uint16_t> CountBlocks() const;

 private:
  template <typename DarkBits>
  void Fill(const GrayImage& image, DarkBits darkBits);
  template <int kSide>
  void ShrinkTo(BitImage& result) const;
  // 64 pixels of a row, light behind its end.
  uint64_t BitsFrom(const uint64_t* row, int x) const;
  uint64_t* Row(int y) { return words_.data() + static_cast<size_t>(y) * Words(); }

  int width_ = 0, height_ = 0;
  LargeVector<uint64_t> words_;
};

}  // namespace korvo::scanner
