#pragma once

#include "interface/object.h"
#include "korvo/korvo_barcode.h"

namespace korvo::interface {

using Handle = KorvoHandle;

// The process-wide table behind all handles. A handle is a counter that is never given out twice,
// so a freed one names nothing for ever. Any number of threads may call at once.

// 0 for no object; otherwise a new handle, even for an object that has one already.
Handle ObjectToPtr(Object object);

// The caller shares the object, whatever another thread does with the handle. No object for 0 and
// for handles that were freed.
Object GetIntPtrObject(Handle handle);

void FreeHandle(Handle handle);
void FreeAllHandles();

// A copy of the value behind a handle, all zero where there is none. These three fail for a handle
// of another class.
template <typename T>
T Resolve(Handle handle) {
  const Object object = GetIntPtrObject(handle);
  return object ? Unboxed<T>::From(object) : T{};
}

// The object behind a handle, or null where there is none.
template <typename T>
std::shared_ptr<T> ResolveOptional(Handle handle) {
  return Unboxed<std::shared_ptr<T>>::From(GetIntPtrObject(handle));
}

// The object behind a handle; fails where there is none.
template <typename T>
std::shared_ptr<T> ResolveObject(Handle handle) {
  auto object = ResolveOptional<T>(handle);
  if (!object) throw NullReferenceException("Arg_NullReferenceException");
  return object;
}

}  // namespace korvo::interface
