#include "interface/export.h"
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
template <typename T>
BasicRectangle<T> With(BasicRectangle<T> r, T BasicRectangle<T>::*field, T value) {
  r.*field = value;
  return r;
}

}  // namespace

#define KORVO_RECTANGLE_PROPERTIES(P, Class, Number) \
  P(Class, Number, X, x)                             \
  P(Class, Number, Y, y)                             \
  P(Class, Number, Width, width)                     \
  P(Class, Number, Height, height)                   \
  P(Class, Number, Left, x)                          \
  P(Class, Number, Top, y)                           \
  P(Class, Number, Right, Right)                     \
  P(Class, Number, Bottom, Bottom)                   \
  P(Class, Handle, Location, Location)               \
  P(Class, Handle, Size, Size)

namespace {

template <typename R, typename T>
Members RectangleMembers() {
  Members members = {
    Property("IsEmpty", [](const R& r) { return IsEmpty(r); }),
    Method("Contains", Contains<T>),
    Method("Contains", ContainsPoint<T>),
    Method("Contains", ContainsAll<T>),
    Method("IntersectsWith", Overlap<T>),
    Static("Intersect", Intersection<T>),
    Static("Union", Union<T>),
    Static("Inflate", Inflated<T>),
    Method("Equals", EqualsValue<R>),
    Method("GetHashCode", [](const R& r) { return HashOf(r); }),
    Method("ToString", RectangleText<T>),
    KORVO_RECTANGLE_PROPERTIES(KORVO_PROPERTY, R, T)
  };
  return members;
}

}  // namespace

template <>
const Members& MembersOf<Rectangle>() {
  static const Members members = RectangleMembers<Rectangle, int32_t>();
  return members;
}
template <>
const Members& MembersOf<RectangleF>() {
  static const Members members = RectangleMembers<RectangleF, float>();
  return members;
}

KORVO_RECTANGLE_PROPERTIES(KORVO_VALUE_GETTER, Rectangle, int32_t)
KORVO_RECTANGLE_PROPERTIES(KORVO_VALUE_GETTER, RectangleF, float)

KORVO_EXPORT Handle Rectangle_Create(ErrorSlot error) {
  return Call(error, [] { return Rectangle{}; });
}

KORVO_EXPORT Handle Rectangle_Empty(ErrorSlot error) {
  return Call(error, [] { return Rectangle{}; });
}

KORVO_EXPORT Handle Rectangle_CreateXYWH(int32_t x, int32_t y, int32_t width, int32_t height,
                                         ErrorSlot error) {
  return Call(error, [&] { return Rectangle{x, y, width, height}; });
}

KORVO_EXPORT Handle Rectangle_CreateLS(Handle location, Handle size, ErrorSlot error) {
  return Call(error, [&] { return At(Resolve<Point>(location), Resolve<Size>(size)); });
}

KORVO_EXPORT Handle Rectangle_FromLTRB(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                       ErrorSlot error) {
  return Call(error, [&] { return FromEdges(left, top, right, bottom); });
}

KORVO_EXPORT Handle Rectangle_set_X(Handle rectangle, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return With(Resolve<Rectangle>(rectangle), &Rectangle::x, value); });
}

KORVO_EXPORT Handle Rectangle_set_Y(Handle rectangle, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return With(Resolve<Rectangle>(rectangle), &Rectangle::y, value); });
}

KORVO_EXPORT Handle Rectangle_set_Width(Handle rectangle, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return With(Resolve<Rectangle>(rectangle), &Rectangle::width, value); });
}

KORVO_EXPORT Handle Rectangle_set_Height(Handle rectangle, int32_t value, ErrorSlot error) {
  return Call(error,
              [&] { return With(Resolve<Rectangle>(rectangle), &Rectangle::height, value); });
}

KORVO_EXPORT Handle Rectangle_set_Size(Handle rectangle, Handle size, ErrorSlot error) {
  return Call(error,
              [&] { return At(Resolve<Rectangle>(rectangle).Location(), Resolve<Size>(size)); });
}

KORVO_EXPORT uint8_t Rectangle_get_IsEmpty(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<Rectangle>(rectangle)); });
}

KORVO_EXPORT uint8_t Rectangle_Contains(Handle rectangle, int32_t x, int32_t y, ErrorSlot error) {
  return Call(error, [&] { return Contains(Resolve<Rectangle>(rectangle), x, y); });
}

KORVO_EXPORT uint8_t Rectangle_ContainsP(Handle rectangle, Handle point, ErrorSlot error) {
  return Call(error,
              [&] { return ContainsPoint(Resolve<Rectangle>(rectangle), Resolve<Point>(point)); });
}

KORVO_EXPORT uint8_t Rectangle_ContainsR(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(
      error, [&] { return ContainsAll(Resolve<Rectangle>(rectangle), Resolve<Rectangle>(other)); });
}

KORVO_EXPORT uint8_t Rectangle_IntersectsWith(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(error,
              [&] { return Overlap(Resolve<Rectangle>(rectangle), Resolve<Rectangle>(other)); });
}

// The first handle is only checked.
KORVO_EXPORT uint8_t Rectangle_op_Equality(Handle unused, Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<Rectangle>(unused);
    return Resolve<Rectangle>(a) == Resolve<Rectangle>(b);
  });
}

KORVO_EXPORT uint8_t Rectangle_op_Inequality(uint64_t, Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Rectangle>(a) != Resolve<Rectangle>(b); });
}

KORVO_EXPORT uint8_t Rectangle_Equals(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(error,
              [&] { return EqualsValue(Resolve<Rectangle>(rectangle), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t Rectangle_GetHashCode(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<Rectangle>(rectangle)); });
}

KORVO_EXPORT char* Rectangle_ToString(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return RectangleText(Resolve<Rectangle>(rectangle)); });
}

KORVO_EXPORT Handle Rectangle_IntersectAB(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Intersection(Resolve<Rectangle>(a), Resolve<Rectangle>(b)); });
}

KORVO_EXPORT Handle Rectangle_Union(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Union(Resolve<Rectangle>(a), Resolve<Rectangle>(b)); });
}

KORVO_EXPORT Handle Rectangle_InflateRXY(Handle rectangle, int32_t x, int32_t y, ErrorSlot error) {
  return Call(error, [&] { return Inflated(Resolve<Rectangle>(rectangle), x, y); });
}

KORVO_EXPORT Handle Rectangle_Truncate(Handle floatRectangle, ErrorSlot error) {
  return Call(error,
              [&] { return Convert<int32_t>(Resolve<RectangleF>(floatRectangle), Truncate); });
}

KORVO_EXPORT Handle Rectangle_Round(Handle floatRectangle, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<RectangleF>(floatRectangle), Round); });
}

KORVO_EXPORT Handle Rectangle_Ceiling(uint64_t, Handle floatRectangle, ErrorSlot error) {
  return Call(error,
              [&] { return Convert<int32_t>(Resolve<RectangleF>(floatRectangle), Ceiling); });
}

KORVO_EXPORT Handle RectangleF_Create(ErrorSlot error) {
  return Call(error, [] { return RectangleF{}; });
}

KORVO_EXPORT Handle RectangleF_Empty(ErrorSlot error) {
  return Call(error, [] { return RectangleF{}; });
}

KORVO_EXPORT Handle RectangleF_CreateXYWH(float x, float y, float width, float height,
                                          ErrorSlot error) {
  return Call(error, [&] { return RectangleF{x, y, width, height}; });
}

KORVO_EXPORT Handle RectangleF_CreateLS(Handle location, Handle size, ErrorSlot error) {
  return Call(error, [&] { return At(Resolve<PointF>(location), Resolve<SizeF>(size)); });
}

KORVO_EXPORT Handle RectangleF_FromLTRB(float left, float top, float right, float bottom,
                                        ErrorSlot error) {
  return Call(error, [&] { return FromEdges(left, top, right, bottom); });
}

KORVO_EXPORT Handle RectangleF_op_Implicit(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return Convert<float>(Resolve<Rectangle>(rectangle), ToFloat); });
}

KORVO_EXPORT Handle RectangleF_set_X(Handle rectangle, float value, ErrorSlot error) {
  return Call(error, [&] { return With(Resolve<RectangleF>(rectangle), &RectangleF::x, value); });
}

KORVO_EXPORT Handle RectangleF_set_Y(Handle rectangle, float value, ErrorSlot error) {
  return Call(error, [&] { return With(Resolve<RectangleF>(rectangle), &RectangleF::y, value); });
}

KORVO_EXPORT Handle RectangleF_set_Width(Handle rectangle, float value, ErrorSlot error) {
  return Call(error,
              [&] { return With(Resolve<RectangleF>(rectangle), &RectangleF::width, value); });
}

KORVO_EXPORT Handle RectangleF_set_Height(Handle rectangle, float value, ErrorSlot error) {
  return Call(error,
              [&] { return With(Resolve<RectangleF>(rectangle), &RectangleF::height, value); });
}

KORVO_EXPORT Handle RectangleF_set_Size(Handle rectangle, Handle size, ErrorSlot error) {
  return Call(error,
              [&] { return At(Resolve<RectangleF>(rectangle).Location(), Resolve<SizeF>(size)); });
}

KORVO_EXPORT Handle RectangleF_set_Location(Handle rectangle, Handle point, ErrorSlot error) {
  return Call(error,
              [&] { return At(Resolve<PointF>(point), Resolve<RectangleF>(rectangle).Size()); });
}

KORVO_EXPORT uint8_t RectangleF_get_IsEmpty(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<RectangleF>(rectangle)); });
}

KORVO_EXPORT uint8_t RectangleF_Contains(Handle rectangle, float x, float y, ErrorSlot error) {
  return Call(error, [&] { return Contains(Resolve<RectangleF>(rectangle), x, y); });
}

KORVO_EXPORT uint8_t RectangleF_ContainsP(Handle rectangle, Handle point, ErrorSlot error) {
  return Call(
      error, [&] { return ContainsPoint(Resolve<RectangleF>(rectangle), Resolve<PointF>(point)); });
}

KORVO_EXPORT uint8_t RectangleF_ContainsR(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(error, [&] {
    return ContainsAll(Resolve<RectangleF>(rectangle), Resolve<RectangleF>(other));
  });
}

KORVO_EXPORT uint8_t RectangleF_IntersectsWith(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(error,
              [&] { return Overlap(Resolve<RectangleF>(rectangle), Resolve<RectangleF>(other)); });
}

KORVO_EXPORT uint8_t RectangleF_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<RectangleF>(a) == Resolve<RectangleF>(b); });
}

KORVO_EXPORT uint8_t RectangleF_op_Inequality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<RectangleF>(a) != Resolve<RectangleF>(b); });
}

KORVO_EXPORT uint8_t RectangleF_Equals(Handle rectangle, Handle other, ErrorSlot error) {
  return Call(error,
              [&] { return EqualsValue(Resolve<RectangleF>(rectangle), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t RectangleF_GetHashCode(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<RectangleF>(rectangle)); });
}

KORVO_EXPORT char* RectangleF_ToString(Handle rectangle, ErrorSlot error) {
  return Call(error, [&] { return RectangleText(Resolve<RectangleF>(rectangle)); });
}

KORVO_EXPORT Handle RectangleF_IntersectAB(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Intersection(Resolve<RectangleF>(a), Resolve<RectangleF>(b)); });
}

// The first handle is only checked.
KORVO_EXPORT Handle RectangleF_Union(Handle unused, Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<RectangleF>(unused);
    return Union(Resolve<RectangleF>(a), Resolve<RectangleF>(b));
  });
}

KORVO_EXPORT Handle RectangleF_InflateRXY(Handle rectangle, float x, float y, ErrorSlot error) {
  return Call(error, [&] { return Inflated(Resolve<RectangleF>(rectangle), x, y); });
}

// A value behind a handle never changes, so functions without a result only check their handles.
KORVO_EXPORT void Rectangle_Inflate(Handle rectangle, int32_t, int32_t, ErrorSlot error) {
  Call(error, [&] { Resolve<Rectangle>(rectangle); });
}

KORVO_EXPORT void Rectangle_OffsetXY(Handle rectangle, int32_t, int32_t, ErrorSlot error) {
  Call(error, [&] { Resolve<Rectangle>(rectangle); });
}

KORVO_EXPORT void Rectangle_InflateS(Handle rectangle, Handle size, ErrorSlot error) {
  Call(error, [&] {
    Resolve<Rectangle>(rectangle);
    Resolve<Size>(size);
  });
}

KORVO_EXPORT void Rectangle_Intersect(Handle rectangle, Handle other, ErrorSlot error) {
  Call(error, [&] {
    Resolve<Rectangle>(rectangle);
    Resolve<Rectangle>(other);
  });
}

KORVO_EXPORT void Rectangle_Offset(Handle rectangle, Handle offset, ErrorSlot error) {
  Call(error, [&] {
    Resolve<Rectangle>(rectangle);
    Resolve<Point>(offset);
  });
}

KORVO_EXPORT void Rectangle_set_Location(Handle rectangle, Handle point, ErrorSlot error) {
  Call(error, [&] {
    Resolve<Rectangle>(rectangle);
    Resolve<Point>(point);
  });
}

KORVO_EXPORT void RectangleF_Inflate(Handle rectangle, float, float, ErrorSlot error) {
  Call(error, [&] { Resolve<RectangleF>(rectangle); });
}

KORVO_EXPORT void RectangleF_OffsetXY(Handle rectangle, float, float, ErrorSlot error) {
  Call(error, [&] { Resolve<RectangleF>(rectangle); });
}

KORVO_EXPORT void RectangleF_InflateS(Handle rectangle, Handle size, ErrorSlot error) {
  Call(error, [&] {
    Resolve<RectangleF>(rectangle);
    Resolve<SizeF>(size);
  });
}

KORVO_EXPORT void RectangleF_Intersect(Handle rectangle, Handle other, ErrorSlot error) {
  Call(error, [&] {
    Resolve<RectangleF>(rectangle);
    Resolve<RectangleF>(other);
  });
}

KORVO_EXPORT void RectangleF_Offset(Handle rectangle, Handle offset, ErrorSlot error) {
  Call(error, [&] {
    Resolve<RectangleF>(rectangle);
    Resolve<PointF>(offset);
  });
}

}  // namespace korvo::interface
