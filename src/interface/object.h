#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "common/errors.h"
#include "common/numbers.h"
#include "common/text.h"

// What stands behind a handle: an object of some class, with the members that callers reach by
// name. A class joins in by declaring its list of members,
//
//   template <> const Members& MembersOf<Point>();
//
// and defining it beside its exported functions with Property(), Method() and Static().
namespace korvo::interface {

struct Member;
using Members = std::vector<Member>;

// Specialised for every class that callers get handles of.
template <typename T>
const Members& MembersOf();

template <>
const Members& MembersOf<int32_t>();
template <>
const Members& MembersOf<int64_t>();
template <>
const Members& MembersOf<float>();
template <>
const Members& MembersOf<double>();
template <>
const Members& MembersOf<bool>();
template <>
const Members& MembersOf<Text>();
struct Object;
template <>
const Members& MembersOf<Object>();

struct Type {
  const Members& (*members)();
  bool isEnum = false;
};

// Enumerations travel as numbers.
template <typename Enum>
using NumberOf = std::conditional_t<sizeof(Enum) == sizeof(int64_t), int64_t, int32_t>;

// One object per class, compared by address.
template <typename T>
const Type& TypeOf() {
  if constexpr (std::is_enum_v<T>) {
    static constexpr Type type{&MembersOf<NumberOf<T>>, true};
    return type;
  } else {
    static constexpr Type type{&MembersOf<T>, false};
    return type;
  }
}

// A shared object of any class; `type` is null where there is none.
struct Object {
  std::shared_ptr<void> data;
  const Type* type = nullptr;

  explicit operator bool() const { return type != nullptr; }
  template <typename T>
  T* As() const {
    return type == &TypeOf<T>() ? static_cast<T*>(data.get()) : nullptr;
  }
};

// Values are copied in, shared pointers shared.
template <typename T>
Object Box(T value) {
  if constexpr (std::is_enum_v<T>) {
    return Box(static_cast<NumberOf<T>>(value));
  } else {
    return {std::make_shared<T>(std::move(value)), &TypeOf<T>()};
  }
}
template <typename T>
Object Box(std::shared_ptr<T> object) {
  return object ? Object{std::move(object), &TypeOf<T>()} : Object{};
}
inline Object Box(Object object) { return object; }

// How a C++ parameter, field or result reads its value out of an Object.
template <typename T>
struct Unboxed {
  using Class = T;
  static T From(const Object& object) {
    if constexpr (std::is_enum_v<T>) {
      if (const auto* number = object.As<int32_t>()) return static_cast<T>(*number);
      return static_cast<T>(Unboxed<NumberOf<T>>::From(object));
    } else {
      const T* value = object.As<T>();
      if (!value) throw InvalidCastException("Arg_InvalidCastException");
      return *value;
    }
  }
};
template <typename T>
struct Unboxed<std::shared_ptr<T>> {
  using Class = T;
  static std::shared_ptr<T> From(const Object& object) {
    if (!object) return nullptr;
    if (!object.As<T>()) throw InvalidCastException("Arg_InvalidCastException");
    return std::static_pointer_cast<T>(object.data);
  }
};
// Text that travels as UTF-8, like the names of files.
template <>
struct Unboxed<std::string> {
  using Class = Text;
  static std::string From(const Object& object) { return ToUtf8(Unboxed<Text>::From(object)); }
};
template <>
struct Unboxed<Object> {
  using Class = Object;
  static Object From(const Object& object) { return object; }
};

// A field, property or method of a class, as callers reach it by name.
struct Member {
  std::string_view name;
  const Type* type = nullptr;           // what it holds or returns; null for nothing
  std::vector<const Type*> parameters;  // of a method
  bool isMethod = false;
  std::function<Object(const Object& self, std::span<const Object> arguments)> read;
  std::function<void(const Object& self, const Object& value)> write;  // none: read-only
};

namespace internal {

template <typename T>
using ClassOf = typename Unboxed<std::remove_cvref_t<T>>::Class;

template <typename T>
const Type* ResultType() {
  if constexpr (std::is_void_v<T>) {
    return nullptr;
  } else {
    return &TypeOf<ClassOf<T>>();
  }
}

template <typename Function, typename... Arguments>
Object CallAndBox(const Function& function, Arguments&&... arguments) {
  if constexpr (std::is_void_v<std::invoke_result_t<Function, Arguments...>>) {
    function(std::forward<Arguments>(arguments)...);
    return {};
  } else {
    return Box(function(std::forward<Arguments>(arguments)...));
  }
}

template <typename Result, typename Self, typename... P>
Member MethodOf(std::string_view name, std::function<Result(Self, P...)> function) {
  auto read = [function = std::move(function)](const Object& self, std::span<const Object> values) {
    auto& target = *static_cast<std::remove_cvref_t<Self>*>(self.data.get());
    return [&]<size_t... I>(std::index_sequence<I...>) {
      return CallAndBox(function, target, Unboxed<std::remove_cvref_t<P>>::From(values[I])...);
    }
    (std::index_sequence_for<P...>());
  };
  return {name, ResultType<Result>(), {&TypeOf<ClassOf<P>>()...}, true, std::move(read), {}};
}

template <typename Result, typename... P>
Member StaticOf(std::string_view name, std::function<Result(P...)> function) {
  auto read = [function = std::move(function)](const Object&, std::span<const Object> values) {
    return [&]<size_t... I>(std::index_sequence<I...>) {
      return CallAndBox(function, Unboxed<std::remove_cvref_t<P>>::From(values[I])...);
    }
    (std::index_sequence_for<P...>());
  };
  return {name, ResultType<Result>(), {&TypeOf<ClassOf<P>>()...}, true, std::move(read), {}};
}

// Any function as one whose first parameter is the object: those and the fields of a class, too.
template <typename Class, typename Result, typename... P>
std::function<Result(const Class&, P...)> FunctionOf(Result (Class::*function)(P...) const) {
  return function;
}
template <typename Class, typename Result, typename... P>
std::function<Result(Class&, P...)> FunctionOf(Result (Class::*function)(P...)) {
  return function;
}
template <typename Class, typename T>
std::function<T(const Class&)> FunctionOf(T Class::*field) {
  return field;
}
template <typename Function>
auto FunctionOf(Function function) {
  return std::function(std::move(function));
}

template <typename Self, typename T>
auto WriterOf(std::function<void(Self, T)> setter) {
  return [setter = std::move(setter)](const Object& self, const Object& value) {
    setter(*static_cast<std::remove_cvref_t<Self>*>(self.data.get()),
           Unboxed<std::remove_cvref_t<T>>::From(value));
  };
}
template <typename T>
auto StaticWriterOf(std::function<void(T)> setter) {
  return [setter = std::move(setter)](const Object&, const Object& value) {
    setter(Unboxed<std::remove_cvref_t<T>>::From(value));
  };
}

}  // namespace internal

// A member function of the class, or any function whose first parameter is the object.
template <typename Function>
Member Method(std::string_view name, Function function) {
  return internal::MethodOf(name, internal::FunctionOf(std::move(function)));
}

// A function that needs no object.
template <typename Function>
Member Static(std::string_view name, Function function) {
  return internal::StaticOf(name, std::function(std::move(function)));
}

// What is read without parameters: a field or a function.
template <typename Function>
Member Property(std::string_view name, Function getter) {
  Member member = Method(name, std::move(getter));
  member.isMethod = false;
  return member;
}

// What callers may change as well.
template <typename Getter, typename Setter>
Member Property(std::string_view name, Getter getter, Setter setter) {
  Member member = Property(name, std::move(getter));
  member.write = internal::WriterOf(internal::FunctionOf(std::move(setter)));
  return member;
}
template <typename Class, typename T>
Member Field(std::string_view name, T Class::*field) {
  Member member = Property(name, field);
  member.write = [field](const Object& self, const Object& value) {
    static_cast<Class*>(self.data.get())->*field = Unboxed<T>::From(value);
  };
  return member;
}

// The same without an object.
template <typename Getter>
Member StaticProperty(std::string_view name, Getter getter) {
  Member member = Static(name, std::move(getter));
  member.isMethod = false;
  return member;
}
template <typename Getter, typename Setter>
Member StaticProperty(std::string_view name, Getter getter, Setter setter) {
  Member member = StaticProperty(name, std::move(getter));
  member.write = internal::StaticWriterOf(std::function(std::move(setter)));
  return member;
}

// What every array has. Bytes travel as numbers.
template <typename Array>
const Members& ArrayMembers() {
  using Value = typename Array::value_type;
  using Item = std::conditional_t<std::is_same_v<Value, uint8_t>, int32_t, Value>;
  static const Members members = {
      Property("Length", [](const Array& array) { return static_cast<int32_t>(array.size()); }),
      Method("Get", [](const Array& array, int32_t index) -> Item { return At(array, index); }),
  };
  return members;
}

// Whether the other object is an equal value of the same class.
template <typename T>
bool EqualsValue(const T& value, const Object& other) {
  const T* same = other.As<T>();
  return same && *same == value;
}

}  // namespace korvo::interface
