#pragma once

#include <cstdint>
#include <memory>

#include "common/geometry.h"
#include "common/raster.h"

namespace korvo::raster {

// The library's one pixel format: 8-bit R, G, B, A in this order in memory, premultiplied, rows
// from the top without gaps. New pixels are transparent black.
class Pixels {
 public:
  Pixels() = default;
  // Throws ArgumentException beyond the limits of common/limits.h.
  Pixels(int width, int height);

  int Width() const { return width_; }
  int Height() const { return height_; }
  korvo::Size Size() const { return {width_, height_}; }
  int Stride() const { return width_ * 4; }
  bool IsEmpty() const { return data_ == nullptr; }

  uint8_t* Row(int y) { return data_.get() + static_cast<int64_t>(y) * Stride(); }
  const uint8_t* Row(int y) const { return data_.get() + static_cast<int64_t>(y) * Stride(); }

  Pixels Clone() const;

  // Whether the file that they were read from ended too early.
  bool IsCut() const { return isCut_; }
  void SetCut(bool isCut) { isCut_ = isCut; }

 private:
  struct Free {
    size_t bytes;
    void operator()(uint8_t* data) const;
  };

  int width_ = 0, height_ = 0;
  bool isCut_ = false;
  std::unique_ptr<uint8_t[], Free> data_;
};

// Between a pixel in memory and 0xAARRGGBB, which is not premultiplied.
uint32_t ToArgb(const uint8_t* pixel);
void SetArgb(uint8_t* pixel, uint32_t argb);
// Multiplies the colours of `count` pixels by their alpha.
void Premultiply(uint8_t* pixels, int count);

// The mean of red, green and blue as it looks on white paper: 0 is black, 255 white.
void ToGray(const uint8_t* __restrict pixels, uint8_t* __restrict grays, int count);
// The same for pixels of three bytes, without alpha.
void OpaqueToGray(const uint8_t* __restrict pixels, uint8_t* __restrict grays, int count);

// A picture without its colours.
struct GrayPixels {
  Raster<uint8_t> values;
  bool isCut = false;  // see Pixels
};
GrayPixels MakeGray(const Pixels& pixels);

// The one test of every picture's size, before anything is allocated for it.
void CheckImageSize(int64_t width, int64_t height);
// Refuses a file that is too short for what it claims to hold: a few bytes must not cost seconds.
void CheckFileSize(size_t bytes, int64_t width, int64_t height, int64_t mostPixelsOfAByte);

}  // namespace korvo::raster
