#pragma once

#include <optional>
#include <vector>

#include "interface/handles.h"
#include "interface/object.h"

// Reaching the members of an object by name. Names are compared exactly; of several members with
// one name the first that fits does the work. A name that no member has, a type that does not
// match and parameters that do not fit are no failures: nothing is read, nothing written.
namespace korvo::interface {

// The values of a parameter text: "int : 5, string : abc" gives 5 and "abc". A header in front
// names other separators: "${;:=}int=5;bool=true". Whatever does not read as its type stays text.
std::vector<Object> ParseParaValues(TextView text);

// Whether a value of the type `wanted` can be had from, or stored into, what is declared so.
bool IsTypeEqType(const Type& wanted, const Type& declared);
// Whether the values fit the parameters of a method, one by one.
bool IsTypeEq(const std::vector<Object>& values, const std::vector<const Type*>& parameters);

// Reads a member whose type matches `wanted`; any member where `wanted` is null.
Object GetMember(Handle handle, std::string_view name, TextView parameters, const Type* wanted);

// Writes a field or property, or calls a method: with the parameters if there are any, otherwise
// with the value.
void SetMember(Handle handle, std::string_view name, TextView parameters, const Object& value);

template <typename T>
T GetTValue(Handle handle, std::string_view name, TextView parameters) {
  const Object value = GetMember(handle, name, parameters, &TypeOf<T>());
  if constexpr (std::is_same_v<T, int32_t>) {  // of a wide enumeration: its lower half
    if (const auto* wide = value.As<int64_t>()) return static_cast<int32_t>(*wide);
  }
  return value ? Unboxed<T>::From(value) : T{};
}
template <typename T>
void SetTValue(Handle handle, std::string_view name, TextView parameters, T value) {
  SetMember(handle, name, parameters, Box(std::move(value)));
}

}  // namespace korvo::interface
