#include "interface/shims/functions.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {

namespace {

template <typename T>
Text RectangleText(const BasicRectangle<T>& r) {
  return u"{X=" + ToText(r.x) + u",Y=" + ToText(r.y) + u",Width=" + ToText(r.width) + u",Height=" +
         ToText(r.height) + u"}";
}

bool IsEmpty(const Rectangle& r) { return r == Rectangle{}; }
bool IsEmpty(const RectangleF& r) { return r.width <= 0 || r.height <= 0; }

// The right and bottom edges do not belong to a rectangle.
template <typename T>
bool Contains(const BasicRectangle<T>& r, T x, T y) {
  return r.x <= x && x < r.Right() && r.y <= y && y < r.Bottom();
}
template <typename T>
bool ContainsPoint(const BasicRectangle<T>& r, BasicPoint<T> p) {
  return Contains(r, p.x, p.y);
}
template <typename T>
bool ContainsAll(const BasicRectangle<T>& r, const BasicRectangle<T>& other) {
  return r.x <= other.x && other.Right() <= r.Right() && r.y <= other.y &&
         other.Bottom() <= r.Bottom();
}
template <typename T>
bool Overlap(const BasicRectangle<T>& a, const BasicRectangle<T>& b) {
  return b.x < a.Right() && a.x < b.Right() && b.y < a.Bottom() && a.y < b.Bottom();
}

template <typename T>
BasicRectangle<T> Inflated(const BasicRectangle<T>& r, T x, T y) {
  return {Minus(r.x, x), Minus(r.y, y), Plus(r.width, Plus(x, x)), Plus(r.height, Plus(y, y))};
}

template <typename T>
BasicRectangle<T> At(BasicPoint<T> point, BasicSize<T> size) {
  return {point.x, point.y, size.width, size.height};
}

// A copy with one field replaced.
template <typename R, auto field, typename T>
R With(R r, T value) {
  r.*field = value;
  return r;
}
template <typename T>
BasicRectangle<T> WithSize(const BasicRectangle<T>& r, BasicSize<T> size) {
  return At(r.Location(), size);
}
RectangleF WithLocation(const RectangleF& r, PointF point) { return At(point, r.Size()); }

}  // namespace

// Functions without a result do nothing, since a value behind a handle never changes.
#define KORVO_COMMON_RECTANGLE_FUNCTIONS(P, Class, PointClass, SizeClass, Number)                 \
  P(Getter, Class, X, Number, &Class::x)                                                          \
  P(Getter, Class, Y, Number, &Class::y)                                                          \
  P(Getter, Class, Width, Number, &Class::width)                                                  \
  P(Getter, Class, Height, Number, &Class::height)                                                \
  P(Getter, Class, Left, Number, &Class::x)                                                       \
  P(Getter, Class, Top, Number, &Class::y)                                                        \
  P(Getter, Class, Right, Number, &Class::Right)                                                  \
  P(Getter, Class, Bottom, Number, &Class::Bottom)                                                \
  P(Getter, Class, Location, Handle, &Class::Location)                                            \
  P(Getter, Class, Size, Handle, &Class::Size)                                                    \
  P(Getter, Class, IsEmpty, uint8_t, [](const Class& r) { return IsEmpty(r); })                   \
  P(Method, Class, set_X, set_X, Handle, (With<Class, &Class::x, Number>), Number)                \
  P(Method, Class, set_Y, set_Y, Handle, (With<Class, &Class::y, Number>), Number)                \
  P(Method, Class, set_Width, set_Width, Handle, (With<Class, &Class::width, Number>), Number)    \
  P(Method, Class, set_Height, set_Height, Handle, (With<Class, &Class::height, Number>), Number) \
  P(Method, Class, set_Size, set_Size, Handle, WithSize<Number>, Handle)                          \
  P(Static, Class, Empty, Empty, Handle, Zero<Class>)                                             \
  P(Static, Class, FromLTRB, FromLTRB, Handle, FromEdges<Number>, Number, Number, Number, Number) \
  P(Method, Class, Contains, Contains, uint8_t, Contains<Number>, Number, Number)                 \
  P(Method, Class, ContainsP, Contains, uint8_t, ContainsPoint<Number>, Handle)                   \
  P(Method, Class, ContainsR, Contains, uint8_t, ContainsAll<Number>, Handle)                     \
  P(Method, Class, IntersectsWith, IntersectsWith, uint8_t, Overlap<Number>, Handle)              \
  P(Static, Class, IntersectAB, Intersect, Handle, Intersection<Number>, Handle, Handle)          \
  P(Static, Class, InflateRXY, Inflate, Handle, Inflated<Number>, Handle, Number, Number)         \
  P(Method, Class, Equals, Equals, uint8_t, EqualsValue<Class>, Handle)                           \
  P(Method, Class, GetHashCode, GetHashCode, int32_t, HashOf<Class>)                              \
  P(Method, Class, ToString, ToString, char*, RectangleText<Number>)                              \
  P(Method, Class, Inflate, Inflate, void, (OnlyCheck<Class, Number, Number>), Number, Number)    \
  P(Method, Class, InflateS, Inflate, void, (OnlyCheck<Class, SizeClass>), Handle)                \
  P(Method, Class, Intersect, Intersect, void, (OnlyCheck<Class, Class>), Handle)                 \
  P(Method, Class, OffsetXY, Offset, void, (OnlyCheck<Class, Number, Number>), Number, Number)    \
  P(Method, Class, Offset, Offset, void, (OnlyCheck<Class, PointClass>), Handle)

#define KORVO_RECTANGLE_FUNCTIONS(P)                                                        \
  KORVO_COMMON_RECTANGLE_FUNCTIONS(P, Rectangle, Point, korvo::Size, int32_t)               \
  P(Static, Rectangle, Union, Union, Handle, Union<int32_t>, Handle, Handle)                \
  P(AfterHandle, Rectangle, op_Equality, op_Equality, uint8_t, AreEqual<Rectangle>, Handle, \
    Handle)                                                                                 \
  P(AfterWord, Rectangle, op_Inequality, op_Inequality, uint8_t, Differ<Rectangle>, Handle, \
    Handle)                                                                                 \
  P(AfterWord, Rectangle, Ceiling, Ceiling, Handle, CeilingOf<RectangleF>, Handle)          \
  P(Static, Rectangle, Truncate, Truncate, Handle, TruncationOf<RectangleF>, Handle)        \
  P(Static, Rectangle, Round, Round, Handle, RoundingOf<RectangleF>, Handle)                \
  P(Method, Rectangle, set_Location, set_Location, void, (OnlyCheck<Rectangle, Point>), Handle)

#define KORVO_RECTANGLE_F_FUNCTIONS(P)                                                             \
  KORVO_COMMON_RECTANGLE_FUNCTIONS(P, RectangleF, PointF, SizeF, float)                            \
  P(AfterHandle, RectangleF, Union, Union, Handle, Union<float>, Handle, Handle)                   \
  P(Static, RectangleF, op_Equality, op_Equality, uint8_t, AreEqual<RectangleF>, Handle, Handle)   \
  P(Static, RectangleF, op_Inequality, op_Inequality, uint8_t, Differ<RectangleF>, Handle, Handle) \
  P(Static, RectangleF, op_Implicit, op_Implicit, Handle, ToFloats<Rectangle>, Handle)             \
  P(Method, RectangleF, set_Location, set_Location, Handle, WithLocation, Handle)

KORVO_CLASS(Rectangle, KORVO_RECTANGLE_FUNCTIONS)
KORVO_CLASS(RectangleF, KORVO_RECTANGLE_F_FUNCTIONS)

KORVO_EXPORT Handle Rectangle_Create(ErrorSlot error) { return Rectangle_Empty(error); }
KORVO_EXPORT Handle RectangleF_Create(ErrorSlot error) { return RectangleF_Empty(error); }

KORVO_EXPORT Handle Rectangle_CreateXYWH(int32_t x, int32_t y, int32_t width, int32_t height,
                                         ErrorSlot error) {
  return Call(error, [&] { return Rectangle{x, y, width, height}; });
}
KORVO_EXPORT Handle RectangleF_CreateXYWH(float x, float y, float width, float height,
                                          ErrorSlot error) {
  return Call(error, [&] { return RectangleF{x, y, width, height}; });
}

KORVO_EXPORT Handle Rectangle_CreateLS(Handle location, Handle size, ErrorSlot error) {
  return Call(error, [&] { return At(Resolve<Point>(location), Resolve<Size>(size)); });
}
KORVO_EXPORT Handle RectangleF_CreateLS(Handle location, Handle size, ErrorSlot error) {
  return Call(error, [&] { return At(Resolve<PointF>(location), Resolve<SizeF>(size)); });
}

}  // namespace korvo::interface
