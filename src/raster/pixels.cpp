#include "raster/pixels.h"

#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo::raster {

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
}

Pixels Pixels::Clone() const {
  if (IsEmpty()) return {};
  Pixels copy(width_, height_);
  std::memcpy(copy.Row(0), Row(0), static_cast<size_t>(height_) * Stride());
  return copy;
}

void Pixels::Free::operator()(uint8_t* data) const { std::free(data); }

}  // namespace korvo::raster
