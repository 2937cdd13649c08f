/*
 * Supplies the ordering functions that rows of a function table can name, and a macro that lists
 * those rows for a class. Equality and order come from the class's own operators. The typed
 * functions take two values, while CompareToAny first sorts out what kind of object it was given
 * and then hands over to Compare.
 */
#pragma once

#include "interface/shims/functions.h"

namespace korvo::interface {

// Gives -1, 0 or 1. The second comparison is a bool that becomes 1 when b comes first and 0 when
// neither does, so the class needs no more than operator<.
template <typename T>
int32_t Compare(const T& a, const T& b) {
  return a < b ? -1 : b < a;
}
template <typename T>
bool IsLess(const T& a, const T& b) {
  return a < b;
}
template <typename T>
bool IsAtMost(const T& a, const T& b) {
  return a <= b;
}
template <typename T>
bool IsGreater(const T& a, const T& b) {
  return a > b;
}
template <typename T>
bool IsAtLeast(const T& a, const T& b) {
  return a >= b;
}

// An object of another class fails; no object at all comes before every value.
template <typename T>
int32_t CompareToAny(const T& value, const Object& other, const char* failure) {
  // This test must stay ahead of the next one, or a missing object would be reported as one of the
  // wrong class.
  if (!other) return 1;
  // The failure text comes from the row: for DateTime the macro joins it to "Arg_MustBeDateTime".
  if (!other.As<T>()) throw ArgumentException(failure);
  return Compare(value, *other.As<T>());
}

}  // namespace korvo::interface

// The comparisons that moments and spans of time share.
#define KORVO_COMPARISONS(P, Class)                                                              \
  P(Static, Class, Compare, Compare, int32_t, Compare<Class>, Handle, Handle)                    \
  P(Method, Class, CompareToV, CompareTo, int32_t, Compare<Class>, Handle)                       \
  P(Method, Class, CompareTo, CompareTo, int32_t, ([](const Class& value, const Object& other) { \
      return CompareToAny(value, other, "Arg_MustBe" #Class);                                    \
    }),                                                                                          \
    Handle)                                                                                      \
  P(Method, Class, Equals, Equals, uint8_t, EqualsValue<Class>, Handle)                          \
  P(Static, Class, EqualsTT, Equals, uint8_t, AreEqual<Class>, Handle, Handle)                   \
  P(Static, Class, op_Equality, op_Equality, uint8_t, AreEqual<Class>, Handle, Handle)           \
  P(Static, Class, op_Inequality, op_Inequality, uint8_t, Differ<Class>, Handle, Handle)         \
  P(Static, Class, op_LessThan, op_LessThan, uint8_t, IsLess<Class>, Handle, Handle)             \
  P(Static, Class, op_LessThanOrEqual, op_LessThanOrEqual, uint8_t, IsAtMost<Class>, Handle,     \
    Handle)                                                                                      \
  P(Static, Class, op_GreaterThan, op_GreaterThan, uint8_t, IsGreater<Class>, Handle, Handle)    \
  P(Static, Class, op_GreaterThanOrEqual, op_GreaterThanOrEqual, uint8_t, IsAtLeast<Class>,      \
    Handle, Handle)
