#include "interface/shims/functions.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {

namespace {

// Integer texts have no blank behind the comma, float texts have one.
Text PointText(Point p) { return u"{X=" + ToText(p.x) + u",Y=" + ToText(p.y) + u"}"; }
Text PointText(PointF p) { return u"{X=" + ToText(p.x) + u", Y=" + ToText(p.y) + u"}"; }

template <typename T>
BasicPoint<T> MoveX(const BasicPoint<T>& point, T distance) {
  return point + BasicSize<T>{distance, 0};
}
template <typename T>
BasicPoint<T> MoveY(const BasicPoint<T>& point, T distance) {
  return point + BasicSize<T>{0, distance};
}

PointF AddWhole(const PointF& point, const Size& size) { return point + ToFloats(size); }
PointF SubtractWhole(const PointF& point, const Size& size) { return point - ToFloats(size); }

}  // namespace

// Setting a coordinate adds to it; callers have always relied on that.
#define KORVO_COMMON_POINT_FUNCTIONS(P, Class, Number)                                   \
  P(Getter, Class, X, Number, &Class::x)                                                 \
  P(Getter, Class, Y, Number, &Class::y)                                                 \
  P(Getter, Class, IsEmpty, uint8_t, IsZero<Class>)                                      \
  P(Method, Class, set_X, set_X, Handle, MoveX<Number>, Number)                          \
  P(Method, Class, set_Y, set_Y, Handle, MoveY<Number>, Number)                          \
  P(Static, Class, Empty, Empty, Handle, Zero<Class>)                                    \
  P(Static, Class, op_Equality, op_Equality, uint8_t, AreEqual<Class>, Handle, Handle)   \
  P(Static, Class, op_Inequality, op_Inequality, uint8_t, Differ<Class>, Handle, Handle) \
  P(Method, Class, Equals, Equals, uint8_t, EqualsValue<Class>, Handle)                  \
  P(Method, Class, GetHashCode, GetHashCode, int32_t, HashOf<Class>)                     \
  P(Method, Class, ToString, ToString, char*, [](const Class& p) { return PointText(p); })

// A value behind a handle never changes, so that Offset only checks its handles.
#define KORVO_POINT_FUNCTIONS(P)                                                                 \
  KORVO_COMMON_POINT_FUNCTIONS(P, Point, int32_t)                                                \
  P(Static, Point, Add, Add, Handle, (Sum<Point, Size>), Handle, Handle)                         \
  P(Static, Point, op_Addition, op_Addition, Handle, (Sum<Point, Size>), Handle, Handle)         \
  P(Static, Point, Subtract, Subtract, Handle, (Difference<Point, Size>), Handle, Handle)        \
  P(Static, Point, op_Subtraction, op_Subtraction, Handle, (Difference<Point, Size>), Handle,    \
    Handle)                                                                                      \
  P(Static, Point, op_Implicit, op_Implicit, Handle, ToFloats<Point>, Handle)                    \
  P(Static, Point, op_Explicit, op_Explicit, Handle, ToSize<int32_t>, Handle)                    \
  P(Static, Point, Ceiling, Ceiling, Handle, CeilingOf<PointF>, Handle)                          \
  P(Static, Point, Truncate, Truncate, Handle, TruncationOf<PointF>, Handle)                     \
  P(Static, Point, Round, Round, Handle, RoundingOf<PointF>, Handle)                             \
  P(Method, Point, Offset, Offset, void, (OnlyCheck<Point, int32_t, int32_t>), int32_t, int32_t) \
  P(Method, Point, OffsetP, Offset, void, (OnlyCheck<Point, Point>), Handle)

// With integer sizes; where the name ends with PS, with float ones.
#define KORVO_POINT_F_FUNCTIONS(P)                                                                 \
  KORVO_COMMON_POINT_FUNCTIONS(P, PointF, float)                                                   \
  P(Static, PointF, Add, Add, Handle, AddWhole, Handle, Handle)                                    \
  P(Static, PointF, op_Addition, op_Addition, Handle, AddWhole, Handle, Handle)                    \
  P(Static, PointF, Subtract, Subtract, Handle, SubtractWhole, Handle, Handle)                     \
  P(Static, PointF, op_Subtraction, op_Subtraction, Handle, SubtractWhole, Handle, Handle)         \
  P(Static, PointF, AddPS, Add, Handle, (Sum<PointF, SizeF>), Handle, Handle)                      \
  P(Static, PointF, op_AdditionPS, op_Addition, Handle, (Sum<PointF, SizeF>), Handle, Handle)      \
  P(Static, PointF, SubtractPS, Subtract, Handle, (Difference<PointF, SizeF>), Handle, Handle)     \
  P(Static, PointF, op_SubtractionPS, op_Subtraction, Handle, (Difference<PointF, SizeF>), Handle, \
    Handle)

KORVO_CLASS(Point, KORVO_POINT_FUNCTIONS)
KORVO_CLASS(PointF, KORVO_POINT_F_FUNCTIONS)

KORVO_EXPORT Handle Point_Create(ErrorSlot error) { return Point_Empty(error); }
KORVO_EXPORT Handle PointF_Create(ErrorSlot error) { return PointF_Empty(error); }

KORVO_EXPORT Handle Point_CreateXY(int32_t x, int32_t y, ErrorSlot error) {
  return Call(error, [&] { return Point{x, y}; });
}
KORVO_EXPORT Handle PointF_CreateXY(float x, float y, ErrorSlot error) {
  return Call(error, [&] { return PointF{x, y}; });
}

}  // namespace korvo::interface
