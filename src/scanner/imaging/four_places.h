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
using FourPlaces = BasicPoint<FourFloats>;

inline constexpr FourFloats kFirstFour = {0, 1, 2, 3};

inline FourFloats LoadFour(const float* from) {
  FourFloats four;
  std::memcpy(&four, from, sizeof(four));
  return four;
}
inline void StoreFour(FourFloats four, float* to) { std::memcpy(to, &four, sizeof(four)); }

// One bit for each that a comparison found true.
inline int BitsOf(FourInts comparison) {
  return _mm_movemask_ps(reinterpret_cast<__m128>(comparison));
}

// GrayImage::GetPixel of each.
inline FourFloats PixelsAt(const GrayImage& image, const FourPlaces& places) {
  FourFloats grays;
  for (int i = 0; i < 4; ++i) grays[i] = image.GetPixel(PointF{places.x[i], places.y[i]});
  return grays;
}

FourFloats BilinearOneByOne(const GrayImage& image, const FourPlaces& places);
// GrayImage::Bilinear of each.
inline FourFloats Bilinear(const GrayImage& image, const FourPlaces& places) {
  const FourFloats x = places.x - 0.5f, y = places.y - 0.5f;
  const float right = static_cast<float>(image.Width() - 1);
  const float bottom = static_cast<float>(image.Height() - 1);
  if (BitsOf((x >= 0) & (y >= 0) & (x < right) & (y < bottom)) != 0b1111) {
    return BilinearOneByOne(image, places);
  }
  const FourInts left = __builtin_convertvector(x, FourInts);
  const FourInts top = __builtin_convertvector(y, FourInts);
  const FourInts pixels = top * image.Width() + left;
  const FourFloats across = x - __builtin_convertvector(left, FourFloats);
  const auto between = [&](const uint8_t* row) {
    const auto two = [&](int i) {
      uint16_t both;
      std::memcpy(&both, row + pixels[i], sizeof(both));
      return both;
    };
    __m128i all = _mm_cvtsi32_si128(two(0));
    all = _mm_insert_epi16(all, two(1), 2);
    all = _mm_insert_epi16(all, two(2), 4);
    all = _mm_insert_epi16(all, two(3), 6);
    const auto pairs = reinterpret_cast<FourInts>(all);
    const auto first = __builtin_convertvector(pairs & 0xFF, FourFloats);
    return first + across * (__builtin_convertvector(pairs >> 8, FourFloats) - first);
  };
  const FourFloats above = between(image.Row(0)), below = between(image.Row(1));
  return above + (y - __builtin_convertvector(top, FourFloats)) * (below - above);
}

}  // namespace korvo::scanner
