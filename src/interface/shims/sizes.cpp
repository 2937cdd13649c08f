/*
 * Gives callers sizes in whole numbers and in floats through handles. One list, filled in with the
 * class and its number type, serves both; each class then adds the rows in which they differ.
 * Sizes are treated as values: arithmetic, conversions and even the setters yield a new size and
 * leave the old one alone. The creating functions at the end partly rely on exports generated from
 * the lists, so they have to follow them.
 */
#include "interface/shims/functions.h"
#include "interface/shims/geometry.h"

namespace korvo::interface {

namespace {

// Serves both classes, as ToText goes by the type of the fields. A Size of 3 by 4 reads {Width=3,
// Height=4}.
template <typename T>
Text SizeText(const T& size) {
  return u"{Width=" + ToText(size.width) + u", Height=" + ToText(size.height) + u"}";
}

// The size is not changed; the caller has to go on with the returned one. Width 5 on a size of 3
// by 4 gives 5 by 4, while the first handle still means 3 by 4.
template <typename T>
BasicSize<T> WithWidth(const BasicSize<T>& size, T width) {
  return {width, size.height};
}
template <typename T>
BasicSize<T> WithHeight(const BasicSize<T>& size, T height) {
  return {size.width, height};
}

}  // namespace

// Class and Number must belong together, since WithWidth<Number> takes a BasicSize<Number>. The
// parentheses around (Sum<Class, Class>) keep the preprocessor from splitting it at the comma into
// two arguments. op_Inequality is left to the lists below because the two classes use different
// kinds for it.
#define KORVO_COMMON_SIZE_FUNCTIONS(P, Class, Number)                                          \
  P(Getter, Class, Width, Number, &Class::width)                                               \
  P(Getter, Class, Height, Number, &Class::height)                                             \
  P(Getter, Class, IsEmpty, uint8_t, IsZero<Class>)                                            \
  P(Method, Class, set_Width, set_Width, Handle, WithWidth<Number>, Number)                    \
  P(Method, Class, set_Height, set_Height, Handle, WithHeight<Number>, Number)                 \
  P(Static, Class, Empty, Empty, Handle, Zero<Class>)                                          \
  P(Static, Class, Add, Add, Handle, (Sum<Class, Class>), Handle, Handle)                      \
  P(Static, Class, op_Addition, op_Addition, Handle, (Sum<Class, Class>), Handle, Handle)      \
  P(Static, Class, Subtract, Subtract, Handle, (Difference<Class, Class>), Handle, Handle)     \
  P(Static, Class, op_Subtraction, op_Subtraction, Handle, (Difference<Class, Class>), Handle, \
    Handle)                                                                                    \
  P(Static, Class, op_Equality, op_Equality, uint8_t, AreEqual<Class>, Handle, Handle)         \
  P(Static, Class, op_Explicit, op_Explicit, Handle, ToPoint<Number>, Handle)                  \
  P(Method, Class, Equals, Equals, uint8_t, EqualsValue<Class>, Handle)                        \
  P(Method, Class, GetHashCode, GetHashCode, int32_t, HashOf<Class>)                           \
  P(Method, Class, ToString, ToString, char*, SizeText<Class>)

// Ceiling, Truncate and Round belong to Size but take the handle of a SizeF.
#define KORVO_SIZE_FUNCTIONS(P)                                                             \
  KORVO_COMMON_SIZE_FUNCTIONS(P, Size, int32_t)                                             \
  P(AfterHandle, Size, op_Inequality, op_Inequality, uint8_t, Differ<Size>, Handle, Handle) \
  P(Static, Size, op_Implicit, op_Implicit, Handle, ToFloats<Size>, Handle)                 \
  P(Static, Size, Ceiling, Ceiling, Handle, CeilingOf<SizeF>, Handle)                       \
  P(Static, Size, Truncate, Truncate, Handle, TruncationOf<SizeF>, Handle)                  \
  P(AfterHandle, Size, Round, Round, Handle, RoundingOf<SizeF>, Handle)

// ToSize uses the same function as Truncate of Size, so the two cannot drift apart.
#define KORVO_SIZE_F_FUNCTIONS(P)                                                        \
  KORVO_COMMON_SIZE_FUNCTIONS(P, SizeF, float)                                           \
  P(Static, SizeF, op_Inequality, op_Inequality, uint8_t, Differ<SizeF>, Handle, Handle) \
  P(Method, SizeF, ToPointF, ToPointF, Handle, ToPoint<float>)                           \
  P(Method, SizeF, ToSize, ToSize, Handle, TruncationOf<SizeF>)

// Must come before the functions below, which call the generated Size_Empty and SizeF_Empty.
KORVO_CLASS(Size, KORVO_SIZE_FUNCTIONS)
KORVO_CLASS(SizeF, KORVO_SIZE_F_FUNCTIONS)

KORVO_EXPORT Handle Size_Create(ErrorSlot error) { return Size_Empty(error); }
KORVO_EXPORT Handle SizeF_Create(ErrorSlot error) { return SizeF_Empty(error); }

// The numbers are taken as they come; nothing here turns away a negative one.
KORVO_EXPORT Handle Size_CreateWH(int32_t width, int32_t height, ErrorSlot error) {
  return Call(error, [&] { return Size{width, height}; });
}
KORVO_EXPORT Handle SizeF_CreateWH(float width, float height, ErrorSlot error) {
  return Call(error, [&] { return SizeF{width, height}; });
}

// The lambda returns by value, so the new handle gets a size of its own.
KORVO_EXPORT Handle Size_CreateS(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<Size>(size); });
}
KORVO_EXPORT Handle SizeF_CreateS(Handle size, ErrorSlot error) {
  return Call(error, [&] { return Resolve<SizeF>(size); });
}

KORVO_EXPORT Handle Size_CreateP(Handle point, ErrorSlot error) {
  return Call(error, [&] { return ToSize(Resolve<Point>(point)); });
}
KORVO_EXPORT Handle SizeF_CreateP(Handle point, ErrorSlot error) {
  return Call(error, [&] { return ToSize(Resolve<PointF>(point)); });
}

}  // namespace korvo::interface
