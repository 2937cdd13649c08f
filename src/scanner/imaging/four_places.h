/*
 * Reads grey values at four places with vector registers. Bilinear counts from pixel middles and
 * tests all places at once: if each has four pixels around it, Between mixes the upper and the
 * lower row, and the two results are mixed downwards. Otherwise the whole group goes to OneByOne.
 * FourSampler keeps a reference to the image and a pointer to its pixels, so the image must
 * outlive it and keep its storage.
 */
#pragma once

#include <emmintrin.h>

#include <cstdint>
#include <cstring>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

// Four places in an image, worked on at once: each comes out as it does alone.
namespace korvo::scanner {

using FourFloats = float __attribute__((vector_size(4 * sizeof(float))));
using FourInts = int32_t __attribute__((vector_size(4 * sizeof(int32_t))));
using FourDoubles = double __attribute__((vector_size(4 * sizeof(double))));
using FourPlaces = BasicPoint<FourFloats>;

inline constexpr FourFloats kFirstFour = {0, 1, 2, 3};

inline FourFloats LoadFour(const float* from) {
  FourFloats four;
  std::memcpy(&four, from, sizeof(four));
  return four;
}
inline void StoreFour(FourFloats four, float* to) { std::memcpy(to, &four, sizeof(four)); }

inline FourFloats Abs(FourFloats values) {
  // Clears the sign bit and leaves the rest, so -0 becomes 0.
  return reinterpret_cast<FourFloats>(reinterpret_cast<FourInts>(values) & 0x7FFFFFFF);
}
// One bit for each that a comparison found true.
inline int BitsOf(FourInts comparison) {
  // Gathers the sign bits, the first place in the lowest one: true, false, true, false gives 5.
  return _mm_movemask_ps(reinterpret_cast<__m128>(comparison));
}

// Tells the grey values of such places.
class FourSampler {
 public:
  explicit FourSampler(const GrayImage& image)
      : image_(image),
        pixels_(image.Row(0)),
        width_(image.Width()),
        right_(static_cast<float>(image.Width() - 1)),
        bottom_(static_cast<float>(image.Height() - 1)) {}

  // GrayImage::GetPixel of each.
  FourFloats Nearest(const FourPlaces& places) const {
    FourFloats grays;
    for (int i = 0; i < 4; ++i) grays[i] = image_.GetPixel(PointF{places.x[i], places.y[i]});
    return grays;
  }
  // GrayImage::Bilinear of each.
  FourFloats Bilinear(const FourPlaces& places) const {
    const FourFloats x = places.x - 0.5f, y = places.y - 0.5f;
    // One place at the edge sends all four the slow way. NaN fails each comparison, so it goes
    // there too and never becomes an index. Below right_ and bottom_ there is still a pixel to the
    // right and a row beneath.
    if (BitsOf((x >= 0) & (y >= 0) & (x < right_) & (y < bottom_)) != 0b1111) {
      return OneByOne(image_, places);
    }
    const FourInts left = __builtin_convertvector(x, FourInts);
    const FourInts top = __builtin_convertvector(y, FourInts);
    const FourInts upper = top * width_ + left;
    const FourFloats across = x - __builtin_convertvector(left, FourFloats);
    const FourFloats above = Between(pixels_, upper, across);
    const FourFloats below = Between(pixels_ + width_, upper, across);
    return above + (y - __builtin_convertvector(top, FourFloats)) * (below - above);
  }

 private:
  static FourFloats OneByOne(const GrayImage& image, const FourPlaces& places);

  // So much of the way from each pixel to the next one.
  static FourFloats Between(const uint8_t* pixels, FourInts places, FourFloats across) {
    const auto two = [&](int i) {
      uint16_t both;
      std::memcpy(&both, pixels + places[i], sizeof(both));
      return both;
    };
    __m128i all = _mm_cvtsi32_si128(two(0));
    all = _mm_insert_epi16(all, two(1), 2);
    all = _mm_insert_epi16(all, two(2), 4);
    all = _mm_insert_epi16(all, two(3), 6);
    // Each lane now holds a pixel in its low byte, the next pixel above that, and zeros in its
    // upper half. Pixels 10 and 200 make 0xC80A: the mask gives 10, the shift 200, and a quarter
    // of the way across is 57.5.
    const auto pairs = reinterpret_cast<FourInts>(all);
    const auto first = __builtin_convertvector(pairs & 0xFF, FourFloats);
    return first + across * (__builtin_convertvector(pairs >> 8, FourFloats) - first);
  }

  const GrayImage& image_;
  const uint8_t* const pixels_;
  const int width_;
  const float right_, bottom_;
};

}  // namespace korvo::scanner
