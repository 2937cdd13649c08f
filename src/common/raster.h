#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <vector>

#include "common/errors.h"
#include "common/geometry.h"
#include "common/large_memory.h"

namespace korvo {

struct Unwritten {};
inline constexpr Unwritten kUnwritten;

// Values on a plane, rows from the top in one array: pixel (x, y) stands at x + y * Width().
template <typename T>
class Raster {
 public:
  Raster() = default;
  Raster(int width, int height, T fill = 0)
      : width_(width), height_(height), data_(CheckedCount(width, height), fill) {}
  // For those who write every pixel at once: clearing a large image takes as long as the work on
  // it.
  Raster(int width, int height, Unwritten)
      : width_(width), height_(height), data_(CheckedCount(width, height)) {}
  // The same values in another type.
  template <typename U>
  explicit Raster(const Raster<U>& other)
      : width_(other.Width()),
        height_(other.Height()),
        data_(other.Data().begin(), other.Data().end()) {}

  int Width() const { return width_; }
  int Height() const { return height_; }
  korvo::Size Size() const { return {width_, height_}; }
  bool IsEmpty() const { return data_.empty(); }
  bool Contains(Point p) const { return p.x >= 0 && p.x < width_ && p.y >= 0 && p.y < height_; }

  // Unchecked, for loops.
  T* Row(int y) { return data_.data() + static_cast<size_t>(y) * width_; }
  const T* Row(int y) const { return data_.data() + static_cast<size_t>(y) * width_; }
  std::span<T> Data() { return data_; }
  std::span<const T> Data() const { return data_; }

  bool operator==(const Raster&) const = default;

 protected:
  Raster(const std::vector<T>& data, int width, int height)
      : width_(width), height_(height), data_(data.begin(), data.end()) {}

 private:
  static size_t CheckedCount(int64_t width, int64_t height) {
    if (width < 0 || height < 0 || width * height > std::numeric_limits<int32_t>::max()) {
      throw ArgumentOutOfRangeException("An image of " + std::to_string(width) + " by " +
                                        std::to_string(height) + " pixels is not possible.");
    }
    return static_cast<size_t>(width * height);
  }

  int width_ = 0, height_ = 0;
  UnwrittenVector<T> data_;
};

}  // namespace korvo
