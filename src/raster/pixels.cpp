/*
 * Tests picture sizes, owns the memory of pictures, and converts between premultiplied pixels,
 * plain ARGB and grey. The constructor tests the size before it allocates. ToGray relies on
 * colours that do not exceed their alpha, as Premultiply leaves them.
 */
#include "raster/pixels.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "common/errors.h"
#include "common/large_memory.h"
#include "common/limits.h"
#include "common/vectorized.h"

namespace korvo::raster {

void CheckImageSize(int64_t width, int64_t height) {
  // Sides beyond the limit are never multiplied, as the tests before the product already refuse
  // them.
  if (width < 1 || height < 1 || width > limits::kMaxImageSide || height > limits::kMaxImageSide ||
      width * height > limits::kMaxImagePixels) {
    throw ArgumentException(
        "An image of " + std::to_string(width) + " x " + std::to_string(height) +
        " pixels is outside the limits: sides of 1 to " + std::to_string(limits::kMaxImageSide) +
        ", at most " + std::to_string(limits::kMaxImagePixels) + " pixels.");
  }
}

void CheckFileSize(size_t bytes, int64_t width, int64_t height, int64_t mostPixelsOfAByte) {
  // Rounds down: at 512 pixels a byte, 1000 x 1000 pixels need 1953 bytes.
  if (static_cast<int64_t>(bytes) >= width * height / mostPixelsOfAByte) return;
  throw ArgumentException("A file of " + std::to_string(bytes) + " bytes holds no picture of " +
                          std::to_string(width) + " x " + std::to_string(height) + " pixels.");
}

Pixels::Pixels(int width, int height) : width_(width), height_(height) {
  CheckImageSize(width, height);
  const size_t bytes = static_cast<size_t>(height) * Stride();
  data_ = {static_cast<uint8_t*>(AllocateLarge(bytes)), Free{bytes}};
  std::memset(data_.get(), 0, bytes);
}

Pixels Pixels::Clone() const {
  // The constructor would throw for 0 x 0.
  if (IsEmpty()) return {};
  Pixels copy(width_, height_);
  std::memcpy(copy.Row(0), Row(0), static_cast<size_t>(height_) * Stride());
  copy.SetCut(isCut_);
  return copy;
}

uint32_t ToArgb(const uint8_t* pixel) {
  const uint32_t alpha = pixel[3];
  // Nothing is left of the colour here, and the division below would be by zero.
  if (alpha == 0) return 0;
  uint32_t argb = alpha;
  for (int c = 0; c < 3; ++c) {
    // Channel 64 at alpha 128 gives (16320 + 64) / 128 = 128. The cap keeps a channel above its
    // alpha from spilling into the next byte.
    const uint32_t channel =
        alpha == 255 ? pixel[c] : std::min((pixel[c] * 255 + alpha / 2) / alpha, uint32_t{255});
    argb = argb << 8 | channel;
  }
  return argb;
}

void SetArgb(uint8_t* pixel, uint32_t argb) {
  for (int c = 0; c < 3; ++c) pixel[c] = static_cast<uint8_t>(argb >> (16 - 8 * c));
  pixel[3] = static_cast<uint8_t>(argb >> 24);
  Premultiply(pixel, 1);
}

void Premultiply(uint8_t* pixels, int count) {
  for (int i = 0; i < count; ++i, pixels += 4) {
    const unsigned alpha = pixels[3];
    if (alpha == 255) continue;
    // Rounds to the nearest: 255 at alpha 128 becomes 128. A second run would darken the pixel
    // again.
    for (int c = 0; c < 3; ++c) pixels[c] = static_cast<uint8_t>((pixels[c] * alpha + 127) / 255);
  }
}

KORVO_VECTORIZED void ToGray(const uint8_t* __restrict pixels, uint8_t* __restrict grays,
                             int count) {
  InBlocks(count, [&](size_t first, auto size) {
    const uint8_t* pixel = pixels + 4 * first;
    uint8_t block[kVectorizedBlock];
    // Premultiplied: what the pixel takes away from the white paper. The factor divides by 3.
    for (uint32_t i = 0; i < size; ++i) {
      const uint32_t sum = pixel[4 * i] + pixel[4 * i + 1] + pixel[4 * i + 2];
      // Exactly sum / 3 rounded down for sums up to 765: opaque red gives 85, black at alpha 128
      // gives 127.
      block[i] = static_cast<uint8_t>(255 - pixel[4 * i + 3] + (sum * 21846 >> 16));
    }
    std::copy_n(block, static_cast<size_t>(size), grays + first);
  });
}

void OpaqueToGray(const uint8_t* __restrict pixels, uint8_t* __restrict grays, int count) {
  for (int i = 0; i < count; ++i) {
    const uint32_t sum = pixels[3 * i] + pixels[3 * i + 1] + pixels[3 * i + 2];
    // The same grey as ToGray gives at alpha 255.
    grays[i] = static_cast<uint8_t>(sum * 21846 >> 16);
  }
}

GrayPixels MakeGray(const Pixels& pixels) {
  GrayPixels gray{{pixels.Width(), pixels.Height(), kUnwritten}, pixels.IsCut()};
  for (int y = 0; y < pixels.Height(); ++y) {
    ToGray(pixels.Row(y), gray.values.Row(y), pixels.Width());
  }
  return gray;
}

// The deleter carries the size from the constructor, as the pointer alone does not tell it.
// unique_ptr skips this call for null.
void Pixels::Free::operator()(uint8_t* data) const { FreeLarge(data, bytes); }

}  // namespace korvo::raster
