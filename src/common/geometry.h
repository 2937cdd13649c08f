/*
 * Points, sizes and rectangles over one coordinate type, with aliases for int32_t and float. The
 * operators and the edges of rectangles go through Plus and Minus, so integer overflow wraps
 * instead of being undefined. Union and Intersection turn rectangles into edges, choose among them
 * with Greater and Lesser, and go back through FromEdges.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <type_traits>

namespace korvo {

// Sums and differences of coordinates: integers wrap around, whatever a caller adds up.
template <typename T>
constexpr T Plus(T a, T b) {
  if constexpr (std::is_integral_v<T>) {
    using Unsigned = std::make_unsigned_t<T>;
    // Added as unsigned, where overflow is defined: for int32_t, 2147483647 + 1 gives -2147483648.
    return static_cast<T>(static_cast<Unsigned>(a) + static_cast<Unsigned>(b));
  } else {
    return a + b;
  }
}
template <typename T>
constexpr T Minus(T a, T b) {
  if constexpr (std::is_integral_v<T>) {
    using Unsigned = std::make_unsigned_t<T>;
    return static_cast<T>(static_cast<Unsigned>(a) - static_cast<Unsigned>(b));
  } else {
    return a - b;
  }
}

// The greater and the lesser of two coordinates. A NaN wins, and +0 counts as greater than -0
// (IEEE 754-2019, maximum and minimum).
template <typename T>
T Greater(T a, T b) {
  if constexpr (std::is_floating_point_v<T>) {
    // Handles a NaN in a, and equal values where a is not negative, which settles +0 against -0. A
    // NaN in b makes the comparison below false, and so b is returned.
    if (a != a || (a == b && !std::signbit(a))) return a;
    return a > b ? a : b;
  } else {
    return std::max(a, b);
  }
}
template <typename T>
T Lesser(T a, T b) {
  if constexpr (std::is_floating_point_v<T>) {
    if (a != a || (a == b && std::signbit(a))) return a;
    return a < b ? a : b;
  } else {
    return std::min(a, b);
  }
}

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

  // Lies left of x for a negative width, and may wrap for integers.
  T Right() const { return Plus(x, width); }
  T Bottom() const { return Plus(y, height); }
  BasicPoint<T> Location() const { return {x, y}; }
  BasicSize<T> Size() const { return {width, height}; }
  bool operator==(const BasicRectangle&) const = default;
};

template <typename T>
BasicPoint<T> operator+(BasicPoint<T> point, BasicSize<T> size) {
  return {Plus(point.x, size.width), Plus(point.y, size.height)};
}
template <typename T>
BasicPoint<T> operator-(BasicPoint<T> point, BasicSize<T> size) {
  return {Minus(point.x, size.width), Minus(point.y, size.height)};
}
template <typename T>
BasicSize<T> operator+(BasicSize<T> a, BasicSize<T> b) {
  return {Plus(a.width, b.width), Plus(a.height, b.height)};
}
template <typename T>
BasicSize<T> operator-(BasicSize<T> a, BasicSize<T> b) {
  return {Minus(a.width, b.width), Minus(a.height, b.height)};
}

using Point = BasicPoint<int32_t>;
using PointF = BasicPoint<float>;
using Size = BasicSize<int32_t>;
using SizeF = BasicSize<float>;
using Rectangle = BasicRectangle<int32_t>;
using RectangleF = BasicRectangle<float>;

inline PointF ToFloat(Point p) { return {static_cast<float>(p.x), static_cast<float>(p.y)}; }
// Each field is rounded by itself; whole numbers beyond 2^24 may not be exact in a float.
inline RectangleF ToFloat(const Rectangle& r) {
  return {static_cast<float>(r.x), static_cast<float>(r.y), static_cast<float>(r.width),
          static_cast<float>(r.height)};
}

// For integers this undoes Right and Bottom even where they wrapped, as the difference wraps back.
template <typename T>
BasicRectangle<T> FromEdges(T left, T top, T right, T bottom) {
  return {left, top, Minus(right, left), Minus(bottom, top)};
}

// The smallest rectangle that holds both.
template <typename T>
BasicRectangle<T> Union(const BasicRectangle<T>& a, const BasicRectangle<T>& b) {
  // A rectangle of zeros is not skipped but counts as the point 0, 0: with {10, 10, 5, 5} it gives
  // {0, 0, 15, 15}.
  return FromEdges(Lesser(a.x, b.x), Lesser(a.y, b.y), Greater(a.Right(), b.Right()),
                   Greater(a.Bottom(), b.Bottom()));
}

// What both share, an edge included; all zeros where they lie apart.
template <typename T>
BasicRectangle<T> Intersection(const BasicRectangle<T>& a, const BasicRectangle<T>& b) {
  const T left = Greater(a.x, b.x), top = Greater(a.y, b.y);
  const T right = Lesser(a.Right(), b.Right()), bottom = Lesser(a.Bottom(), b.Bottom());
  // {0, 0, 10, 10} and {10, 0, 5, 5} touch at x = 10 and give {10, 0, 0, 5}. A NaN edge fails the
  // test and gives zeros.
  if (right >= left && bottom >= top) return FromEdges(left, top, right, bottom);
  return {};
}

}  // namespace korvo
