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
int32_t HashOf(BasicPoint<T> p) {
  return HashCode(p.x, p.y);
}
template <typename T>
int32_t HashOf(BasicSize<T> s) {
  return HashCode(s.width, s.height);
}
template <typename T>
int32_t HashOf(BasicRectangle<T> r) {
  return HashCode(r.x, r.y, r.width, r.height);
}

}  // namespace korvo::interface
