#pragma once

#include <algorithm>
#include <cstdint>

namespace korvo {

template <typename T>
struct BasicPoint {
  T x = 0, y = 0;
  bool operator==(const BasicPoint&) const = default;
};

template <typename T>
struct BasicSize {
  T width = 0, height = 0;
  bool operator==(const BasicSize&) const = default;
};

// x and y are the left and top edges; widths and heights may be negative.
template <typename T>
struct BasicRectangle {
  T x = 0, y = 0, width = 0, height = 0;

  T Right() const { return x + width; }
  T Bottom() const { return y + height; }
  BasicPoint<T> Location() const { return {x, y}; }
  BasicSize<T> Size() const { return {width, height}; }
  bool operator==(const BasicRectangle&) const = default;
};

using Point = BasicPoint<int32_t>;
using PointF = BasicPoint<float>;
using Size = BasicSize<int32_t>;
using SizeF = BasicSize<float>;
using Rectangle = BasicRectangle<int32_t>;
using RectangleF = BasicRectangle<float>;

// The smallest rectangle that holds both.
template <typename T>
BasicRectangle<T> Union(const BasicRectangle<T>& a, const BasicRectangle<T>& b) {
  const T left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.Right(), b.Right()) - left, std::max(a.Bottom(), b.Bottom()) - top};
}

// What both share; all zeros where they lie apart.
template <typename T>
BasicRectangle<T> Intersection(const BasicRectangle<T>& a, const BasicRectangle<T>& b) {
  const T left = std::max(a.x, b.x), top = std::max(a.y, b.y);
  const T right = std::min(a.Right(), b.Right()), bottom = std::min(a.Bottom(), b.Bottom());
  if (right < left || bottom < top) return {};
  return {left, top, right - left, bottom - top};
}

}  // namespace korvo
