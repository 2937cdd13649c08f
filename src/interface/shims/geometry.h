#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <string_view>

#include "common/geometry.h"
#include "interface/object.h"
#include "interface/shims/hash.h"
#include "values/number_text.h"

// What the exported points, sizes and rectangles share, integer and float alike.
namespace korvo::interface {

using values::ToText;

template <>
const Members& MembersOf<Point>();
template <>
const Members& MembersOf<PointF>();
template <>
const Members& MembersOf<Size>();
template <>
const Members& MembersOf<SizeF>();
template <>
const Members& MembersOf<Rectangle>();
template <>
const Members& MembersOf<RectangleF>();

// Callers rely on this result for NaN and for whatever does not fit.
inline int32_t ToWhole(double value) {
  constexpr int32_t kMin = std::numeric_limits<int32_t>::min();
  return value > kMin && value < 2147483648.0 ? static_cast<int32_t>(value) : kMin;
}
inline int32_t Ceiling(float value) { return ToWhole(std::ceil(static_cast<double>(value))); }
inline int32_t Truncate(float value) { return ToWhole(value); }
// Ties go to the even neighbour.
inline int32_t Round(float value) { return ToWhole(std::nearbyint(static_cast<double>(value))); }

// A value whose fields are those of another, each converted.
template <typename T, typename From, typename Function>
BasicPoint<T> Convert(BasicPoint<From> p, Function convert) {
  return {convert(p.x), convert(p.y)};
}
template <typename T, typename From, typename Function>
BasicSize<T> Convert(BasicSize<From> s, Function convert) {
  return {convert(s.width), convert(s.height)};
}
template <typename T, typename From, typename Function>
BasicRectangle<T> Convert(BasicRectangle<From> r, Function convert) {
  return {convert(r.x), convert(r.y), convert(r.width), convert(r.height)};
}
inline float ToFloat(int32_t value) { return static_cast<float>(value); }

template <typename T>
auto ToFloats(const T& whole) {
  return Convert<float>(whole, ToFloat);
}
template <typename T>
auto CeilingOf(const T& value) {
  return Convert<int32_t>(value, Ceiling);
}
template <typename T>
auto TruncationOf(const T& value) {
  return Convert<int32_t>(value, Truncate);
}
template <typename T>
auto RoundingOf(const T& value) {
  return Convert<int32_t>(value, Round);
}
template <typename T>
BasicSize<T> ToSize(const BasicPoint<T>& point) {
  return {point.x, point.y};
}
template <typename T>
BasicPoint<T> ToPoint(const BasicSize<T>& size) {
  return {size.width, size.height};
}

template <typename T>
T Zero() {
  return {};
}
template <typename T>
bool IsZero(const T& value) {
  return value == T{};
}

// For functions that would change a value, if values behind handles changed.
template <typename... T>
void OnlyCheck(const T&...) {}

template <typename T>
int32_t HashOf(const T& value) {
  if constexpr (requires { value.x + value.width; }) {
    return HashCode(value.x, value.y, value.width, value.height);
  } else if constexpr (requires { value.x; }) {
    return HashCode(value.x, value.y);
  } else {
    return HashCode(value.width, value.height);
  }
}

}  // namespace korvo::interface
