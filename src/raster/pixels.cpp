#include "raster/pixels.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo::raster {
namespace {

// Touching a scanned page for the first time in steps of 4 kB takes longer than decoding it.
void PreferLargePages(uint8_t* data, size_t size) {
  constexpr uintptr_t kPage = 4096, kWorthIt = 4 << 20;
  if (size < kWorthIt) return;
  const uintptr_t start = (reinterpret_cast<uintptr_t>(data) + kPage - 1) / kPage * kPage;
  const uintptr_t end = (reinterpret_cast<uintptr_t>(data) + size) / kPage * kPage;
  madvise(reinterpret_cast<void*>(start), end - start, MADV_HUGEPAGE);
}

}  // namespace

void CheckImageSize(int64_t width, int64_t height) {
  if (width < 1 || height < 1 || width > limits::kMaxImageSide || height > limits::kMaxImageSide ||
      width * height > limits::kMaxImagePixels) {
    throw ArgumentException(
        "An image of " + std::to_string(width) + " x " + std::to_string(height) +
        " pixels is outside the limits: sides of 1 to " + std::to_string(limits::kMaxImageSide) +
        ", at most " + std::to_string(limits::kMaxImagePixels) + " pixels.");
  }
}

Pixels::Pixels(int width, int height) : width_(width), height_(height) {
  CheckImageSize(width, height);
  // calloc leaves large blocks to the kernel's zero pages.
  data_.reset(static_cast<uint8_t*>(std::calloc(static_cast<size_t>(height), Stride())));
  if (!data_) throw std::bad_alloc();
  PreferLargePages(data_.get(), static_cast<size_t>(height) * Stride());
}

Pixels Pixels::Clone() const {
  if (IsEmpty()) return {};
  Pixels copy(width_, height_);
  std::memcpy(copy.Row(0), Row(0), static_cast<size_t>(height_) * Stride());
  return copy;
}

uint32_t ToArgb(const uint8_t* pixel) {
  const uint32_t alpha = pixel[3];
  if (alpha == 0) return 0;
  uint32_t argb = alpha;
  for (int c = 0; c < 3; ++c) {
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
    for (int c = 0; c < 3; ++c) pixels[c] = static_cast<uint8_t>((pixels[c] * alpha + 127) / 255);
  }
}

void Pixels::Free::operator()(uint8_t* data) const { std::free(data); }

}  // namespace korvo::raster
