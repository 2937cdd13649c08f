#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "interface/blocks.h"
#include "interface/handles.h"
#include "korvo/korvo_barcode.h"

// What every exported function is made of:
//
//   KORVO_EXPORT int32_t Point_get_X(Handle point, ErrorSlot error) {
//     return Call(error, [&] { return Resolve<Point>(point).x; });
//   }
#define KORVO_EXPORT extern "C" __attribute__((visibility("default")))

namespace korvo::interface {

using ErrorSlot = char**;

Text PtrToString(const char* text);  // null is the empty text
// For what stands in a barcode: refuses bytes that are not UTF-8, where PtrToString replaces them.
Text PtrToValidString(const char* text);
// Byte for byte: the names of files are in no encoding.
inline std::string PtrToPath(const char* path) { return path ? path : ""; }
std::vector<Text> PtrToStringArray(const char* const* texts, int32_t count);
// A copy; refuses a negative count, and a null address with a positive one.
std::vector<uint8_t> PtrToByteArray(const uint8_t* bytes, int32_t count);

IntPtrArray GetIntPtrArray(const std::vector<Object>& objects);
IntPtrArray GetIntPtrArray(const std::vector<Text>& texts);
IntPtrArray GetIntPtrArray(const std::vector<uint8_t>& bytes);
template <typename T>
IntPtrArray GetIntPtrArray(const std::vector<T>& values) {
  std::vector<Object> objects;
  for (const T& value : values) objects.push_back(Box(value));
  return GetIntPtrArray(objects);
}

// How a result travels: numbers as they are, a boolean as one byte, texts as recorded blocks,
// arrays as records, everything else behind a new handle.
inline uint8_t ToCaller(bool value) { return value; }
inline char* ToCaller(char* text) { return text; }
inline char* ToCaller(const Text& text) { return StringToPtr(text); }
inline IntPtrArray ToCaller(const IntPtrArray& array) { return array; }
inline IntPtrArray ToCaller(const std::vector<Text>& texts) { return GetIntPtrArray(texts); }
inline IntPtrArray ToCaller(const std::vector<uint8_t>& bytes) { return GetIntPtrArray(bytes); }
inline IntPtrArray ToCaller(const std::shared_ptr<std::vector<uint8_t>>& bytes) {
  return bytes ? GetIntPtrArray(*bytes) : IntPtrArray{};
}
template <typename T>
IntPtrArray ToCaller(const std::vector<std::shared_ptr<T>>& objects) {
  return GetIntPtrArray(objects);
}
template <typename T>
auto ToCaller(T value) {
  if constexpr (std::is_enum_v<T>) {
    return static_cast<int32_t>(value);
  } else if constexpr (std::is_arithmetic_v<T>) {
    return value;
  } else {
    return ObjectToPtr(Box(std::move(value)));
  }
}

// Turns the exception being handled into the caller's error text.
void ReportFailure(ErrorSlot error) noexcept;

// Runs the body of an exported function. Whatever it throws ends here: in the error slot, with a
// result that is all zero.
template <typename Body>
auto Call(ErrorSlot error, Body&& body) noexcept {
  if constexpr (std::is_void_v<std::invoke_result_t<Body>>) {
    try {
      body();
    } catch (...) {
      ReportFailure(error);
    }
  } else {
    using Result = decltype(ToCaller(body()));
    try {
      return ToCaller(body());
    } catch (...) {
      ReportFailure(error);
      return Result{};
    }
  }
}

}  // namespace korvo::interface
