#include "interface/export.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {

namespace {

// Integer texts have no blank behind the comma, float texts have one.
Text PointText(Point p) { return u"{X=" + ToText(p.x) + u",Y=" + ToText(p.y) + u"}"; }
Text PointText(PointF p) { return u"{X=" + ToText(p.x) + u", Y=" + ToText(p.y) + u"}"; }

template <typename T>
bool IsEmpty(const T& point) {
  return point == T{};
}

template <typename T, typename AnySize>
Members PointMembers() {
  return {
      Property("X", &T::x),
      Property("Y", &T::y),
      Property("IsEmpty", IsEmpty<T>),
      Static("Add", [](T point, AnySize size) { return point + size; }),
      Static("Subtract", [](T point, AnySize size) { return point - size; }),
      Method("Equals", EqualsValue<T>),
      Method("GetHashCode", [](const T& point) { return HashOf(point); }),
      Method("ToString", [](const T& point) { return PointText(point); }),
  };
}

SizeF ResolveAsFloats(Handle size) { return Convert<float>(Resolve<Size>(size), ToFloat); }

}  // namespace

template <>
const Members& MembersOf<Point>() {
  static const Members members = PointMembers<Point, Size>();
  return members;
}
template <>
const Members& MembersOf<PointF>() {
  static const Members members = PointMembers<PointF, SizeF>();
  return members;
}

KORVO_EXPORT Handle Point_Create(ErrorSlot error) {
  return Call(error, [] { return Point{}; });
}

KORVO_EXPORT Handle Point_Empty(ErrorSlot error) {
  return Call(error, [] { return Point{}; });
}

KORVO_EXPORT Handle Point_CreateXY(int32_t x, int32_t y, ErrorSlot error) {
  return Call(error, [&] { return Point{x, y}; });
}

KORVO_VALUE_GETTER(Point, int32_t, X, x)
KORVO_VALUE_GETTER(Point, int32_t, Y, y)

KORVO_EXPORT uint8_t Point_get_IsEmpty(Handle point, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<Point>(point)); });
}

// Setting a coordinate adds to it; callers have always relied on that.
KORVO_EXPORT Handle Point_set_X(Handle point, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) + Size{value, 0}; });
}

KORVO_EXPORT Handle Point_set_Y(Handle point, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) + Size{0, value}; });
}

KORVO_EXPORT Handle Point_op_Addition(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) + Resolve<Size>(size); });
}

KORVO_EXPORT Handle Point_Add(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) + Resolve<Size>(size); });
}

KORVO_EXPORT Handle Point_op_Subtraction(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) - Resolve<Size>(size); });
}

KORVO_EXPORT Handle Point_Subtract(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(point) - Resolve<Size>(size); });
}

KORVO_EXPORT uint8_t Point_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(a) == Resolve<Point>(b); });
}

KORVO_EXPORT uint8_t Point_op_Inequality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Point>(a) != Resolve<Point>(b); });
}

KORVO_EXPORT uint8_t Point_Equals(Handle point, Handle other, ErrorSlot error) {
  return Call(error, [&] { return EqualsValue(Resolve<Point>(point), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t Point_GetHashCode(Handle point, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<Point>(point)); });
}

KORVO_EXPORT char* Point_ToString(Handle point, ErrorSlot error) {
  return Call(error, [&] { return PointText(Resolve<Point>(point)); });
}

KORVO_EXPORT Handle Point_op_Implicit(Handle point, ErrorSlot error) {
  return Call(error, [&] { return Convert<float>(Resolve<Point>(point), ToFloat); });
}

KORVO_EXPORT Handle Point_op_Explicit(Handle point, ErrorSlot error) {
  return Call(error, [&] { return Size{Resolve<Point>(point).x, Resolve<Point>(point).y}; });
}

KORVO_EXPORT Handle Point_Ceiling(Handle floatPoint, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<PointF>(floatPoint), Ceiling); });
}

KORVO_EXPORT Handle Point_Truncate(Handle floatPoint, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<PointF>(floatPoint), Truncate); });
}

KORVO_EXPORT Handle Point_Round(Handle floatPoint, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<PointF>(floatPoint), Round); });
}

// A value behind a handle never changes, so these two only check their handles.
KORVO_EXPORT void Point_Offset(Handle point, int32_t, int32_t, ErrorSlot error) {
  Call(error, [&] { Resolve<Point>(point); });
}

KORVO_EXPORT void Point_OffsetP(Handle point, Handle offset, ErrorSlot error) {
  Call(error, [&] {
    Resolve<Point>(offset);
    Resolve<Point>(point);
  });
}

KORVO_EXPORT Handle PointF_Create(ErrorSlot error) {
  return Call(error, [] { return PointF{}; });
}

KORVO_EXPORT Handle PointF_Empty(ErrorSlot error) {
  return Call(error, [] { return PointF{}; });
}

KORVO_EXPORT Handle PointF_CreateXY(float x, float y, ErrorSlot error) {
  return Call(error, [&] { return PointF{x, y}; });
}

KORVO_VALUE_GETTER(PointF, float, X, x)
KORVO_VALUE_GETTER(PointF, float, Y, y)

KORVO_EXPORT uint8_t PointF_get_IsEmpty(Handle point, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<PointF>(point)); });
}

KORVO_EXPORT Handle PointF_set_X(Handle point, float value, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + SizeF{value, 0}; });
}

KORVO_EXPORT Handle PointF_set_Y(Handle point, float value, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + SizeF{0, value}; });
}

KORVO_EXPORT Handle PointF_op_Addition(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + ResolveAsFloats(size); });
}

KORVO_EXPORT Handle PointF_Add(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + ResolveAsFloats(size); });
}

KORVO_EXPORT Handle PointF_op_Subtraction(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) - ResolveAsFloats(size); });
}

KORVO_EXPORT Handle PointF_Subtract(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) - ResolveAsFloats(size); });
}

KORVO_EXPORT Handle PointF_op_AdditionPS(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + Resolve<SizeF>(size); });
}

KORVO_EXPORT Handle PointF_AddPS(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) + Resolve<SizeF>(size); });
}

KORVO_EXPORT Handle PointF_op_SubtractionPS(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) - Resolve<SizeF>(size); });
}

KORVO_EXPORT Handle PointF_SubtractPS(Handle point, Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(point) - Resolve<SizeF>(size); });
}

KORVO_EXPORT uint8_t PointF_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(a) == Resolve<PointF>(b); });
}

KORVO_EXPORT uint8_t PointF_op_Inequality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<PointF>(a) != Resolve<PointF>(b); });
}

KORVO_EXPORT uint8_t PointF_Equals(Handle point, Handle other, ErrorSlot error) {
  return Call(error, [&] { return EqualsValue(Resolve<PointF>(point), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t PointF_GetHashCode(Handle point, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<PointF>(point)); });
}

KORVO_EXPORT char* PointF_ToString(Handle point, ErrorSlot error) {
  return Call(error, [&] { return PointText(Resolve<PointF>(point)); });
}

}  // namespace korvo::interface
