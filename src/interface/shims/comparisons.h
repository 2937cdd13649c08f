#pragma once

#include "interface/export.h"

namespace korvo::interface {

template <typename T>
int32_t Compared(const T& a, const T& b) {
  return a < b ? -1 : b < a;
}

// An object of another class fails; no object at all comes before every value.
template <typename T>
int32_t ComparedToAny(const T& value, const Object& other, const char* failure) {
  if (!other) return 1;
  if (!other.As<T>()) throw ArgumentException(failure);
  return Compared(value, *other.As<T>());
}

}  // namespace korvo::interface

// The comparisons that moments and spans of time share.
#define KORVO_COMPARISON(Class, name, Result, expression)                            \
  KORVO_EXPORT Result Class##_##name(Handle first, Handle second, ErrorSlot error) { \
    return Call(error, [&] {                                                         \
      const auto a = Resolve<Class>(first), b = Resolve<Class>(second);              \
      return expression;                                                             \
    });                                                                              \
  }
#define KORVO_COMPARISONS(Class, failure)                                                    \
  KORVO_COMPARISON(Class, Compare, int32_t, Compared(a, b))                                  \
  KORVO_COMPARISON(Class, CompareToV, int32_t, Compared(a, b))                               \
  KORVO_COMPARISON(Class, EqualsTT, uint8_t, a == b)                                         \
  KORVO_COMPARISON(Class, op_Equality, uint8_t, a == b)                                      \
  KORVO_COMPARISON(Class, op_Inequality, uint8_t, a != b)                                    \
  KORVO_COMPARISON(Class, op_LessThan, uint8_t, a < b)                                       \
  KORVO_COMPARISON(Class, op_LessThanOrEqual, uint8_t, a <= b)                               \
  KORVO_COMPARISON(Class, op_GreaterThan, uint8_t, a > b)                                    \
  KORVO_COMPARISON(Class, op_GreaterThanOrEqual, uint8_t, a >= b)                            \
  KORVO_EXPORT int32_t Class##_CompareTo(Handle value, Handle other, ErrorSlot error) {      \
    return Call(error, [&] {                                                                 \
      return ComparedToAny(Resolve<Class>(value), GetIntPtrObject(other), failure);          \
    });                                                                                      \
  }                                                                                          \
  KORVO_EXPORT uint8_t Class##_Equals(Handle value, Handle other, ErrorSlot error) {         \
    return Call(error,                                                                       \
                [&] { return EqualsValue(Resolve<Class>(value), GetIntPtrObject(other)); }); \
  }
