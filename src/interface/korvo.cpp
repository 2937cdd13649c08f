// The helpers of the interface, which have no error slot: a call that cannot be carried out gives
// its zero result and changes nothing.
#include "common/stream.h"
#include "interface/export.h"
#include "interface/members.h"
#include "interface/shims/color.h"
#include "interface/shims/date_time.h"
#include "interface/shims/streams.h"

namespace korvo::interface {

namespace {

std::string_view Name(const char* name) { return name ? name : ""; }

template <typename T>
T Get(Handle object, const char* name, const char* parameters) {
  return GetTValue<T>(object, Name(name), PtrToString(parameters));
}
template <typename T>
void Set(Handle object, const char* name, const char* parameters, T value) {
  // The type of `value` decides which members fit. Numbers are not converted: an int32_t does not
  // reach a member declared double.
  SetTValue(object, Name(name), PtrToString(parameters), std::move(value));
}

}  // namespace

// Kept for callers that switch it on; nothing is logged.
KORVO_EXPORT void Korvo_LogDebug(int32_t) {}

KORVO_EXPORT void Korvo_FreeHandle(Handle handle) {
  // Call keeps exceptions from crossing into C; with a null slot ReportFailure returns at once.
  Call(nullptr, [&] { FreeHandle(handle); });
}

KORVO_EXPORT void Korvo_FreeHGlobal(void* block) {
  Call(nullptr, [&] { FreeBlock(block); });
}

KORVO_EXPORT void Korvo_FreeAllAllocated(void) {
  // Ends the handles and blocks of the whole process, including those that other threads still
  // use.
  Call(nullptr, [] {
    FreeAllHandles();
    FreeAllBlocks();
  });
}

KORVO_EXPORT Handle Korvo_CreateColor(int32_t alpha, int32_t red, int32_t green, int32_t blue) {
  return Call(nullptr, [&] { return Color::FromArgb(alpha, red, green, blue); });
}

KORVO_EXPORT Handle Korvo_CreateStream(const uint8_t* data, int32_t length) {
  // The bytes are copied, so the caller may release `data` after the call. A negative length, or
  // null with a positive one, gives 0.
  return Call(nullptr, [&] { return NewMemoryStream(PtrToByteArray(data, length)); });
}

KORVO_EXPORT Handle Korvo_GetIntPtr(Handle object, const char* name, const char* parameters) {
  // No type is asked for, so plain numbers get a handle too, and a method that returns nothing
  // runs and gives 0.
  return Call(nullptr,
              [&] { return GetMember(object, Name(name), PtrToString(parameters), nullptr); });
}

KORVO_EXPORT int32_t Korvo_GetIntValue(Handle object, const char* name, const char* parameters) {
  // Enumerations read as numbers here; one of 8 bytes holding 4294967298 gives 2, its lower 32
  // bits.
  return Call(nullptr, [&] { return Get<int32_t>(object, name, parameters); });
}

KORVO_EXPORT uint8_t Korvo_GetBoolValue(Handle object, const char* name, const char* parameters) {
  return Call(nullptr, [&] { return Get<bool>(object, name, parameters); });
}

KORVO_EXPORT double Korvo_GetDoubleValue(Handle object, const char* name, const char* parameters) {
  return Call(nullptr, [&] { return Get<double>(object, name, parameters); });
}

KORVO_EXPORT char* Korvo_GetStringValue(Handle object, const char* name, const char* parameters) {
  return Call(nullptr, [&]() -> char* {
    // Get would return an empty text for a member that is not found; this way the caller sees null
    // instead.
    const Object text = GetMember(object, Name(name), PtrToString(parameters), &TypeOf<Text>());
    return text ? StringToPtr(Unboxed<Text>::From(text)) : nullptr;
  });
}

KORVO_EXPORT Handle Korvo_GetDateTimeValue(Handle object, const char* name,
                                           const char* parameters) {
  // A member that is not found gives a handle to a default DateTime, not 0, because Get returns
  // DateTime{} and that is boxed.
  return Call(nullptr, [&] { return Get<DateTime>(object, name, parameters); });
}

KORVO_EXPORT void Korvo_SetIntPtr(Handle object, const char* name, Handle value) {
  // A 0 or freed handle stands for no object: a writable property is handed it, but a method is
  // not called, as IsTypeEq refuses empty values.
  Call(nullptr, [&] { SetMember(object, Name(name), {}, GetIntPtrObject(value)); });
}

KORVO_EXPORT void Korvo_SetIntValue(Handle object, const char* name, const char* parameters,
                                    int32_t value) {
  // For a method, parameters win over the value: "int : 5" with value 7 calls it with 5. A
  // property ignores them.
  Call(nullptr, [&] { Set(object, name, parameters, value); });
}

KORVO_EXPORT void Korvo_SetBoolValue(Handle object, const char* name, const char* parameters,
                                     uint8_t value) {
  Call(nullptr, [&] { Set(object, name, parameters, value != 0); });
}

KORVO_EXPORT void Korvo_SetDoubleValue(Handle object, const char* name, const char* parameters,
                                       double value) {
  Call(nullptr, [&] { Set(object, name, parameters, value); });
}

KORVO_EXPORT void Korvo_SetStringValue(Handle object, const char* name, const char* parameters,
                                       const char* value) {
  // Bytes that are not UTF-8 throw before SetTValue is reached, so the member keeps its value;
  // null counts as the empty text.
  Call(nullptr, [&] { Set(object, name, parameters, PtrToValidString(value)); });
}

KORVO_EXPORT void Korvo_SetDateTimeValue(Handle object, const char* name, const char* parameters,
                                         Handle dateTime) {
  // A 0 or freed handle writes a default DateTime; one of another class throws first and nothing
  // is written.
  Call(nullptr, [&] { Set(object, name, parameters, Resolve<DateTime>(dateTime)); });
}

}  // namespace korvo::interface
