#include "interface/export.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {

namespace {

template <typename T>
Text SizeText(const T& size) {
  return u"{Width=" + ToText(size.width) + u", Height=" + ToText(size.height) + u"}";
}

template <typename T>
bool IsEmpty(const T& size) {
  return size == T{};
}

template <typename T>
Members SizeMembers() {
  return {
      Property("Width", &T::width),
      Property("Height", &T::height),
      Property("IsEmpty", IsEmpty<T>),
      Static("Add", [](T a, T b) { return a + b; }),
      Static("Subtract", [](T a, T b) { return a - b; }),
      Method("Equals", EqualsValue<T>),
      Method("GetHashCode", [](const T& size) { return HashOf(size); }),
      Method("ToString", SizeText<T>),
  };
}

}  // namespace

template <>
const Members& MembersOf<Size>() {
  static const Members members = SizeMembers<Size>();
  return members;
}
template <>
const Members& MembersOf<SizeF>() {
  static const Members members = SizeMembers<SizeF>();
  return members;
}

KORVO_EXPORT Handle Size_Create(ErrorSlot error) {
  return Call(error, [] { return Size{}; });
}

KORVO_EXPORT Handle Size_Empty(ErrorSlot error) {
  return Call(error, [] { return Size{}; });
}

KORVO_EXPORT Handle Size_CreateWH(int32_t width, int32_t height, ErrorSlot error) {
  return Call(error, [&] { return Size{width, height}; });
}

KORVO_EXPORT Handle Size_CreateS(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(size); });
}

KORVO_EXPORT Handle Size_CreateP(Handle point, ErrorSlot error) {
  return Call(error, [&] {
    const Point p = Resolve<Point>(point);
    return Size{p.x, p.y};
  });
}

KORVO_VALUE_GETTER(Size, int32_t, Width, width)
KORVO_VALUE_GETTER(Size, int32_t, Height, height)

KORVO_EXPORT uint8_t Size_get_IsEmpty(Handle size, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<Size>(size)); });
}

KORVO_EXPORT Handle Size_set_Width(Handle size, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return Size{value, Resolve<Size>(size).height}; });
}

KORVO_EXPORT Handle Size_set_Height(Handle size, int32_t value, ErrorSlot error) {
  return Call(error, [&] { return Size{Resolve<Size>(size).width, value}; });
}

KORVO_EXPORT Handle Size_op_Addition(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(a) + Resolve<Size>(b); });
}

KORVO_EXPORT Handle Size_Add(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(a) + Resolve<Size>(b); });
}

KORVO_EXPORT Handle Size_op_Subtraction(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(a) - Resolve<Size>(b); });
}

KORVO_EXPORT Handle Size_Subtract(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(a) - Resolve<Size>(b); });
}

KORVO_EXPORT uint8_t Size_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(a) == Resolve<Size>(b); });
}

// The first handle is only checked; so is that of Size_Round.
KORVO_EXPORT uint8_t Size_op_Inequality(Handle unused, Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<Size>(unused);
    return Resolve<Size>(a) != Resolve<Size>(b);
  });
}

KORVO_EXPORT uint8_t Size_Equals(Handle size, Handle other, ErrorSlot error) {
  return Call(error, [&] { return EqualsValue(Resolve<Size>(size), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t Size_GetHashCode(Handle size, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<Size>(size)); });
}

KORVO_EXPORT char* Size_ToString(Handle size, ErrorSlot error) {
  return Call(error, [&] { return SizeText(Resolve<Size>(size)); });
}

KORVO_EXPORT Handle Size_op_Explicit(Handle size, ErrorSlot error) {
  return Call(error, [&] {
    const Size s = Resolve<Size>(size);
    return Point{s.width, s.height};
  });
}

KORVO_EXPORT Handle Size_op_Implicit(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Convert<float>(Resolve<Size>(size), ToFloat); });
}

KORVO_EXPORT Handle Size_Ceiling(Handle floatSize, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<SizeF>(floatSize), Ceiling); });
}

KORVO_EXPORT Handle Size_Truncate(Handle floatSize, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<SizeF>(floatSize), Truncate); });
}

KORVO_EXPORT Handle Size_Round(Handle unused, Handle floatSize, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<Size>(unused);
    return Convert<int32_t>(Resolve<SizeF>(floatSize), Round);
  });
}

KORVO_EXPORT Handle SizeF_Create(ErrorSlot error) {
  return Call(error, [] { return SizeF{}; });
}

KORVO_EXPORT Handle SizeF_Empty(ErrorSlot error) {
  return Call(error, [] { return SizeF{}; });
}

KORVO_EXPORT Handle SizeF_CreateWH(float width, float height, ErrorSlot error) {
  return Call(error, [&] { return SizeF{width, height}; });
}

KORVO_EXPORT Handle SizeF_CreateS(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(size); });
}

KORVO_EXPORT Handle SizeF_CreateP(Handle point, ErrorSlot error) {
  return Call(error, [&] {
    const PointF p = Resolve<PointF>(point);
    return SizeF{p.x, p.y};
  });
}

KORVO_VALUE_GETTER(SizeF, float, Width, width)
KORVO_VALUE_GETTER(SizeF, float, Height, height)

KORVO_EXPORT uint8_t SizeF_get_IsEmpty(Handle size, ErrorSlot error) {
  return Call(error, [&] { return IsEmpty(Resolve<SizeF>(size)); });
}

KORVO_EXPORT Handle SizeF_set_Width(Handle size, float value, ErrorSlot error) {
  return Call(error, [&] { return SizeF{value, Resolve<SizeF>(size).height}; });
}

KORVO_EXPORT Handle SizeF_set_Height(Handle size, float value, ErrorSlot error) {
  return Call(error, [&] { return SizeF{Resolve<SizeF>(size).width, value}; });
}

KORVO_EXPORT Handle SizeF_op_Addition(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) + Resolve<SizeF>(b); });
}

KORVO_EXPORT Handle SizeF_Add(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) + Resolve<SizeF>(b); });
}

KORVO_EXPORT Handle SizeF_op_Subtraction(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) - Resolve<SizeF>(b); });
}

KORVO_EXPORT Handle SizeF_Subtract(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) - Resolve<SizeF>(b); });
}

KORVO_EXPORT uint8_t SizeF_op_Equality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) == Resolve<SizeF>(b); });
}

KORVO_EXPORT uint8_t SizeF_op_Inequality(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(a) != Resolve<SizeF>(b); });
}

KORVO_EXPORT uint8_t SizeF_Equals(Handle size, Handle other, ErrorSlot error) {
  return Call(error, [&] { return EqualsValue(Resolve<SizeF>(size), GetIntPtrObject(other)); });
}

KORVO_EXPORT int32_t SizeF_GetHashCode(Handle size, ErrorSlot error) {
  return Call(error, [&] { return HashOf(Resolve<SizeF>(size)); });
}

KORVO_EXPORT char* SizeF_ToString(Handle size, ErrorSlot error) {
  return Call(error, [&] { return SizeText(Resolve<SizeF>(size)); });
}

KORVO_EXPORT Handle SizeF_op_Explicit(Handle size, ErrorSlot error) {
  return Call(error, [&] {
    const SizeF s = Resolve<SizeF>(size);
    return PointF{s.width, s.height};
  });
}

KORVO_EXPORT Handle SizeF_ToPointF(Handle size, ErrorSlot error) {
  return Call(error, [&] {
    const SizeF s = Resolve<SizeF>(size);
    return PointF{s.width, s.height};
  });
}

KORVO_EXPORT Handle SizeF_ToSize(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Convert<int32_t>(Resolve<SizeF>(size), Truncate); });
}

}  // namespace korvo::interface
