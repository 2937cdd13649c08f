/*
 * Packs a black and white image into one bit for each pixel, set where it is dark, and turns rows
 * into columns eight by eight, so that columns can be read as quickly as rows.
 */
#include "scanner/matrix/data_matrix/edge_rows.h"

#include <emmintrin.h>

namespace korvo::scanner {
namespace {

// Eight rows of eight bits become columns.
uint64_t Transpose(uint64_t bits) {
  // Swaps single bits across the diagonal, then squares of two, then of four: bit 1 of row 0
  // trades places with bit 0 of row 1.
  uint64_t swap = (bits ^ bits >> 7) & 0x00AA00AA00AA00AA;
  bits ^= swap ^ swap << 7;
  swap = (bits ^ bits >> 14) & 0x0000CCCC0000CCCC;
  bits ^= swap ^ swap << 14;
  swap = (bits ^ bits >> 28) & 0x00000000F0F0F0F0;
  return bits ^ swap ^ swap << 28;
}

}  // namespace

EdgeRows::EdgeRows(int count, int length)
    : count_(count),
      length_(length),
      stride_((kMargin + length) / 8 + 5),
      // Whole blocks of eight rows.
      bits_(static_cast<size_t>(stride_) * ((count + 7) / 8 * 8)) {}

EdgeRows::EdgeRows(const GrayImage& binary) : EdgeRows(binary.Height(), binary.Width()) {
  for (int y = 0; y < count_; ++y) {
    const uint8_t* pixels = binary.Row(y);
    uint8_t* bits = Row(y);
    int x = 0;
    for (; x + 16 <= length_; x += 16) {
      const __m128i here = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + x));
      // The top bit of each byte decides here, but zero or not below, so pixels must be 0 or 255.
      const uint16_t dark = static_cast<uint16_t>(~_mm_movemask_epi8(here));
      std::memcpy(bits + x / 8, &dark, sizeof(dark));
    }
    for (; x < length_; ++x) bits[x / 8] |= static_cast<uint8_t>((pixels[x] == 0) << x % 8);
  }
}

EdgeRows EdgeRows::Transposed() const {
  EdgeRows result(length_, count_);
  for (int y = 0; y < count_; y += 8) {
    for (int x = 0; x < length_; x += 8) {
      uint64_t block = 0;
      // Reads up to seven rows past the last, which the rounded-up size allows for: 10 rows take
      // the room of 16.
      for (int i = 0; i < 8; ++i) block |= uint64_t{Row(y + i)[x / 8]} << 8 * i;
      block = Transpose(block);
      for (int i = 0; i < 8; ++i) result.Row(x + i)[y / 8] = static_cast<uint8_t>(block >> 8 * i);
    }
  }
  return result;
}

}  // namespace korvo::scanner
