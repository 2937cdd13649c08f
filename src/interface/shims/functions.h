#pragma once

#include <optional>
#include <tuple>

#include "interface/export.h"

// A class lists its public functions once, in a macro of rows that begin with their kind, such as
//
//   P(Getter, Stream, Length, int64_t, &Stream::Length)
//   P(Method, Stream, Seek, Seek, int64_t, &Stream::Seek, int64_t, int32_t)
//
// KORVO_CLASS(Stream, KORVO_STREAM_FUNCTIONS) makes both the exported functions of it, here
// Stream_get_Length and Stream_Seek, and the members that callers reach by name. The kinds:
//
//   Getter          class, name, C type, function
//   Property        class, name, C type, getter, setter
//   Method          class, exported name, name, C result, function, C types of the parameters...
//   StaticGetter, StaticProperty, Static    the same without an object
//   AfterHandle, AfterWord    as Static, but exported with something in front that has no part in
//                             what they do: a handle that must be of the class, or any word
//   WrittenMethod, WrittenStatic    class, exported name, name, function; the exported function is
//                                   written out beside the list, since it takes bytes in C's way
//
// The functions take and return what suits them: texts, numbers, values, shared objects, or an
// Object of any class.
#define KORVO_CLASS(Class, FUNCTIONS)                             \
  template <>                                                     \
  const Members& MembersOf<Class>() {                             \
    static const Members members = {FUNCTIONS(KORVO_MEMBER_ROW)}; \
    return members;                                               \
  }                                                               \
  FUNCTIONS(KORVO_EXPORT_ROW)

#define KORVO_MEMBER_ROW(kind, ...) KORVO_MEMBER_##kind(__VA_ARGS__)
#define KORVO_MEMBER_Getter(Class, name, CType, function) Property(#name, function),
#define KORVO_MEMBER_Property(Class, name, CType, getter, setter) Property(#name, getter, setter),
#define KORVO_MEMBER_Method(Class, exported, name, Result, function, ...) Method(#name, function),
#define KORVO_MEMBER_StaticGetter(Class, name, CType, function) StaticProperty(#name, function),
#define KORVO_MEMBER_StaticProperty(Class, name, CType, getter, setter) \
  StaticProperty(#name, getter, setter),
#define KORVO_MEMBER_Static(Class, exported, name, Result, function, ...) Static(#name, function),
#define KORVO_MEMBER_AfterHandle KORVO_MEMBER_Static
#define KORVO_MEMBER_AfterWord KORVO_MEMBER_Static
#define KORVO_MEMBER_WrittenMethod(Class, exported, name, function) Method(#name, function),
#define KORVO_MEMBER_WrittenStatic(Class, exported, name, function) Static(#name, function),

#define KORVO_EXPORT_ROW(kind, ...) KORVO_EXPORT_##kind(__VA_ARGS__)
#define KORVO_EXPORT_Getter(Class, name, CType, function) \
  KORVO_EXPORT_Method(Class, get_##name, name, CType, function)
#define KORVO_EXPORT_Property(Class, name, CType, getter, setter) \
  KORVO_EXPORT_Method(Class, get_##name, name, CType, getter)     \
      KORVO_EXPORT_Method(Class, set_##name, name, void, setter, CType)
#define KORVO_EXPORT_Method(Class, exported, name, Result, function, ...)                          \
  KORVO_EXPORT Result Class##_##exported(Handle self,                                              \
                                         KORVO_PARAMETERS(__VA_ARGS__) ErrorSlot error) {          \
    return Call(error, [&] {                                                                       \
      return CallMethod<Class>(internal::FunctionOf(function), self KORVO_ARGUMENTS(__VA_ARGS__)); \
    });                                                                                            \
  }
#define KORVO_EXPORT_StaticGetter(Class, name, CType, function) \
  KORVO_EXPORT_Static(Class, get_##name, name, CType, function)
#define KORVO_EXPORT_StaticProperty(Class, name, CType, getter, setter) \
  KORVO_EXPORT_Static(Class, get_##name, name, CType, getter)           \
      KORVO_EXPORT_Static(Class, set_##name, name, void, setter, CType)
#define KORVO_EXPORT_Static(Class, exported, name, Result, function, ...)                 \
  KORVO_EXPORT Result Class##_##exported(KORVO_PARAMETERS(__VA_ARGS__) ErrorSlot error) { \
    return Call(error, [&] {                                                              \
      return CallStatic(internal::FunctionOf(function) KORVO_ARGUMENTS(__VA_ARGS__));     \
    });                                                                                   \
  }
#define KORVO_EXPORT_AfterHandle(Class, exported, name, Result, function, ...)            \
  KORVO_EXPORT Result Class##_##exported(Handle unused,                                   \
                                         KORVO_PARAMETERS(__VA_ARGS__) ErrorSlot error) { \
    return Call(error, [&] {                                                              \
      ResolveOptional<Class>(unused);                                                     \
      return CallStatic(internal::FunctionOf(function) KORVO_ARGUMENTS(__VA_ARGS__));     \
    });                                                                                   \
  }
#define KORVO_EXPORT_AfterWord(Class, exported, name, Result, function, ...)              \
  KORVO_EXPORT Result Class##_##exported(uint64_t,                                        \
                                         KORVO_PARAMETERS(__VA_ARGS__) ErrorSlot error) { \
    return Call(error, [&] {                                                              \
      return CallStatic(internal::FunctionOf(function) KORVO_ARGUMENTS(__VA_ARGS__));     \
    });                                                                                   \
  }

#define KORVO_EXPORT_WrittenMethod(Class, exported, name, function)
#define KORVO_EXPORT_WrittenStatic(Class, exported, name, function)

// "type a, type b, " and ", a, b" for up to five types.
#define KORVO_PARAMETERS(...) __VA_OPT__(KORVO_PARAMETERS_A(__VA_ARGS__))
#define KORVO_PARAMETERS_A(type, ...) type a, __VA_OPT__(KORVO_PARAMETERS_B(__VA_ARGS__))
#define KORVO_PARAMETERS_B(type, ...) type b, __VA_OPT__(KORVO_PARAMETERS_C(__VA_ARGS__))
#define KORVO_PARAMETERS_C(type, ...) type c, __VA_OPT__(KORVO_PARAMETERS_D(__VA_ARGS__))
#define KORVO_PARAMETERS_D(type, ...) type d, __VA_OPT__(KORVO_PARAMETERS_E(__VA_ARGS__))
#define KORVO_PARAMETERS_E(type) type e,
#define KORVO_ARGUMENTS(...) __VA_OPT__(KORVO_ARGUMENTS_A(__VA_ARGS__))
#define KORVO_ARGUMENTS_A(type, ...) , a __VA_OPT__(KORVO_ARGUMENTS_B(__VA_ARGS__))
#define KORVO_ARGUMENTS_B(type, ...) , b __VA_OPT__(KORVO_ARGUMENTS_C(__VA_ARGS__))
#define KORVO_ARGUMENTS_C(type, ...) , c __VA_OPT__(KORVO_ARGUMENTS_D(__VA_ARGS__))
#define KORVO_ARGUMENTS_D(type, ...) , d __VA_OPT__(KORVO_ARGUMENTS_E(__VA_ARGS__))
#define KORVO_ARGUMENTS_E(type) , e

namespace korvo::interface {

template <>
const Members& MembersOf<std::vector<Text>>();
template <>
const Members& MembersOf<std::vector<uint8_t>>();

// What operators do.
template <typename A, typename B>
auto Sum(const A& a, const B& b) {
  return a + b;
}
template <typename A, typename B>
auto Difference(const A& a, const B& b) {
  return a - b;
}
template <typename T>
bool AreEqual(const T& a, const T& b) {
  return a == b;
}
template <typename T>
bool Differ(const T& a, const T& b) {
  return !(a == b);
}

// What a caller passes, as a function takes it. No handle is a value that is all zero, and no
// object where one is shared.
template <typename T, typename CType>
T FromCaller(CType value) {
  if constexpr (std::is_same_v<T, std::string>) {
    return PtrToPath(value);
  } else if constexpr (std::is_same_v<CType, const char*>) {
    return PtrToString(value);
  } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
    return static_cast<T>(value);
  } else if constexpr (std::is_default_constructible_v<typename Unboxed<T>::Class> &&
                       std::is_same_v<typename Unboxed<T>::Class, T>) {
    const Object object = GetIntPtrObject(value);
    return object ? Unboxed<T>::From(object) : T{};
  } else {
    return Unboxed<T>::From(GetIntPtrObject(value));
  }
}

template <typename Result, typename... P, typename... CTypes>
std::remove_cvref_t<Result> CallStatic(const std::function<Result(P...)>& function,
                                       CTypes... values) {
  // In braces, so that the first wrong one fails.
  const std::tuple<std::remove_cvref_t<P>...> arguments{
      FromCaller<std::remove_cvref_t<P>>(values)...};
  return std::apply(function, arguments);
}

// The object is found after the arguments: that there is none is told last.
template <typename Class, typename Result, typename Self, typename... P, typename... CTypes>
std::remove_cvref_t<Result> CallMethod(const std::function<Result(Self, P...)>& function,
                                       Handle self, CTypes... values) {
  const std::tuple<std::remove_cvref_t<P>...> arguments{
      FromCaller<std::remove_cvref_t<P>>(values)...};
  const auto call = [&](Self object) -> std::remove_cvref_t<Result> {
    return std::apply([&](const auto&... argument) { return function(object, argument...); },
                      arguments);
  };
  // Values have one that is all zero, which no handle stands for.
  if constexpr (std::is_default_constructible_v<Class>) {
    return call(Resolve<Class>(self));
  } else {
    return call(*ResolveObject<Class>(self));
  }
}

}  // namespace korvo::interface
