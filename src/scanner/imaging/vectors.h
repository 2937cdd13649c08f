#pragma once

#include <cmath>

#include "common/geometry.h"

// Places and ways in an image: x to the right, y downwards.
namespace korvo::scanner {

using PointD = BasicPoint<double>;

template <typename T>
constexpr PointD ToDouble(BasicPoint<T> p) {
  return {static_cast<double>(p.x), static_cast<double>(p.y)};
}

template <typename T>
constexpr BasicPoint<T> operator+(BasicPoint<T> a, BasicPoint<T> b) {
  return {a.x + b.x, a.y + b.y};
}
template <typename T>
constexpr BasicPoint<T> operator-(BasicPoint<T> a, BasicPoint<T> b) {
  return {a.x - b.x, a.y - b.y};
}
constexpr PointD operator*(PointD a, double factor) { return {a.x * factor, a.y * factor}; }
constexpr PointF operator*(PointF a, float factor) { return {a.x * factor, a.y * factor}; }

template <typename T>
constexpr T Dot(BasicPoint<T> a, BasicPoint<T> b) {
  return a.x * b.x + a.y * b.y;
}
// Their lengths times the sine from `a` to `b`: positive where `b` points clockwise of `a`.
template <typename T>
constexpr T Cross(BasicPoint<T> a, BasicPoint<T> b) {
  return a.x * b.y - a.y * b.x;
}
template <typename T>
T Length(BasicPoint<T> a) {
  return std::sqrt(Dot(a, a));
}
inline PointD Unit(PointD a) { return a * (1 / Length(a)); }
// A quarter turn clockwise: from along a row to down its bars.
constexpr PointD Across(PointD a) { return {-a.y, a.x}; }
// So much of the way from `a` to `b`.
constexpr PointD Between(PointD a, PointD b, double part) { return a + (b - a) * part; }
// Where the line from `a` along `way` crosses that from `b` along `other`.
constexpr PointD Meet(PointD a, PointD way, PointD b, PointD other) {
  return a + way * (Cross(b - a, other) / Cross(way, other));
}

}  // namespace korvo::scanner
