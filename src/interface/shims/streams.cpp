#include "interface/shims/streams.h"

#include "common/limits.h"
#include "interface/export.h"

namespace korvo::interface {
namespace {

// From the start to the end, wherever the stream stands; it is left at its end.
std::vector<uint8_t> ReadAll(Stream& stream) {
  const int64_t length = stream.Length();
  if (length > limits::kMaxMemoryStreamBytes) {
    throw IOException("The stream holds " + std::to_string(length) +
                      " bytes; at most 2147483647 can be taken out at once.");
  }
  stream.SetPosition(0);
  std::vector<uint8_t> bytes(static_cast<size_t>(length));
  bytes.resize(stream.ReadFully(bytes));
  return bytes;
}

void CopyTo(Handle source, Handle destination, int32_t bufferSize = 81920) {
  if (bufferSize < 1) {
    throw ArgumentOutOfRangeException("The buffer size " + std::to_string(bufferSize) +
                                      " is below 1.");
  }
  const auto from = ResolveObject<Stream>(source);
  const auto to = ResolveOptional<Stream>(destination);
  if (!to) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, destination");
  from->CopyTo(*to, static_cast<size_t>(bufferSize));
}

void SaveToFile(Handle source, const std::string& path) {
  const auto stream = ResolveObject<Stream>(source);
  stream->SetPosition(0);
  const int64_t length = stream->Length();
  FileStream file(path);
  file.Reserve(length);  // on a full disk the old content stays
  stream->CopyTo(file);
  // Only now: the source may be the same file.
  file.SetLength(file.Position());
}

[[noreturn]] void RefuseTimeout(Handle stream) {
  ResolveObject<Stream>(stream);
  throw InvalidOperationException("InvalidOperation_TimeoutsNotSupported");
}

}  // namespace

std::shared_ptr<Stream> NewMemoryStream(std::vector<uint8_t> bytes) {
  return std::make_shared<MemoryStream>(std::move(bytes));
}

#define KORVO_STREAM_PROPERTIES(P)     \
  P(Stream, uint8_t, CanRead, IsOpen)  \
  P(Stream, uint8_t, CanWrite, IsOpen) \
  P(Stream, uint8_t, CanSeek, IsOpen)  \
  P(Stream, int64_t, Length, Length)

template <>
const Members& MembersOf<Stream>() {
  static const Members members = {
    Property("Position", &Stream::Position, &Stream::SetPosition),
    Method("Seek", &Stream::Seek),
    Method("SetLength", &Stream::SetLength),
    Method("ReadByte", &Stream::ReadByte),
    Method("Flush", &Stream::Flush),
    Method("Close", &Stream::Close),
    Method("Dispose", &Stream::Close),
    KORVO_STREAM_PROPERTIES(KORVO_PROPERTY)
  };
  return members;
}

template <>
const Members& MembersOf<Task>() {
  static const Members members = {Property("IsCompleted", [](const Task&) { return true; })};
  return members;
}

template <>
const Members& MembersOf<CancellationToken>() {
  static const Members members;
  return members;
}

KORVO_STREAM_PROPERTIES(KORVO_OBJECT_GETTER)
KORVO_OBJECT_GETTER(Stream, int64_t, Position, Position)

KORVO_EXPORT Handle Stream_Create(ErrorSlot error) {
  return Call(error, []() -> std::shared_ptr<Stream> { return std::make_shared<MemoryStream>(); });
}

KORVO_EXPORT Handle Stream_CreateByFile(const char* path, ErrorSlot error) {
  return Call(error, [&]() -> std::shared_ptr<Stream> {
    return std::make_shared<FileStream>(PtrToPath(path));
  });
}

KORVO_EXPORT Handle Stream_CreateByBytes(const uint8_t* data, int32_t count, ErrorSlot error) {
  return Call(error, [&] {
    if (!data && count == 0) PtrToByteArray(data, 1);  // refused even for no bytes
    return NewMemoryStream(PtrToByteArray(data, count));
  });
}

KORVO_EXPORT Handle Stream_Null(Handle unused, ErrorSlot error) {
  return Call(error, [&] {
    ResolveOptional<Stream>(unused);
    static const std::shared_ptr<Stream> null = std::make_shared<NullStream>();
    return null;
  });
}

KORVO_EXPORT IntPtrArray Stream_Save(Handle stream, ErrorSlot error) {
  return Call(error, [&] {
    const auto source = ResolveObject<Stream>(stream);
    return source->Length() == 0 ? IntPtrArray{} : GetIntPtrArray(ReadAll(*source));
  });
}

KORVO_EXPORT IntPtrArray Stream_ToArray(Handle stream, ErrorSlot error) {
  return Call(error, [&] {
    const auto source = ResolveObject<Stream>(stream);
    const auto bytes = ReadAll(*source);
    source->SetPosition(0);
    return GetIntPtrArray(bytes);
  });
}

KORVO_EXPORT void Stream_SaveToFile(Handle stream, const char* path, ErrorSlot error) {
  Call(error, [&] { SaveToFile(stream, PtrToPath(path)); });
}

KORVO_EXPORT void Stream_set_Position(Handle stream, int64_t position, ErrorSlot error) {
  Call(error, [&] { ResolveObject<Stream>(stream)->SetPosition(position); });
}

KORVO_EXPORT int64_t Stream_Seek(Handle stream, int64_t offset, int32_t origin, ErrorSlot error) {
  return Call(error, [&] {
    return ResolveObject<Stream>(stream)->Seek(offset, static_cast<SeekOrigin>(origin));
  });
}

KORVO_EXPORT void Stream_SetLength(Handle stream, int64_t length, ErrorSlot error) {
  Call(error, [&] { ResolveObject<Stream>(stream)->SetLength(length); });
}

KORVO_EXPORT int32_t Stream_ReadByte(Handle stream, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Stream>(stream)->ReadByte(); });
}

KORVO_EXPORT void Stream_WriteByte(Handle stream, uint8_t byte, ErrorSlot error) {
  Call(error, [&] { ResolveObject<Stream>(stream)->WriteByte(byte); });
}

KORVO_EXPORT void Stream_Flush(Handle stream, ErrorSlot error) {
  Call(error, [&] { ResolveObject<Stream>(stream)->Flush(); });
}

KORVO_EXPORT void Stream_Close(Handle stream, ErrorSlot error) {
  Call(error, [&] { ResolveObject<Stream>(stream)->Close(); });
}

KORVO_EXPORT void Stream_Dispose(Handle stream, ErrorSlot error) { Stream_Close(stream, error); }

KORVO_EXPORT void Stream_CopyTo(Handle source, Handle destination, ErrorSlot error) {
  Call(error, [&] { CopyTo(source, destination); });
}

KORVO_EXPORT void Stream_CopyToDB(Handle source, Handle destination, int32_t bufferSize,
                                  ErrorSlot error) {
  Call(error, [&] { CopyTo(source, destination, bufferSize); });
}

// The asynchronous functions work at once, so that a failure reaches the caller.

KORVO_EXPORT Handle Stream_FlushAsync(Handle stream, ErrorSlot error) {
  return Stream_FlushAsyncC(stream, 0, error);
}

KORVO_EXPORT Handle Stream_FlushAsyncC(Handle stream, Handle token, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<CancellationToken>(token);
    ResolveObject<Stream>(stream)->Flush();
    return Task();
  });
}

KORVO_EXPORT Handle Stream_CopyToAsync(Handle source, Handle destination, int32_t bufferSize,
                                       Handle token, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<CancellationToken>(token);
    CopyTo(source, destination, bufferSize);
    return Task();
  });
}

KORVO_EXPORT Handle Stream_CopyToAsyncD(Handle source, Handle destination, ErrorSlot error) {
  return Call(error, [&] {
    CopyTo(source, destination);
    return Task();
  });
}

KORVO_EXPORT Handle Stream_CopyToAsyncDB(Handle source, Handle destination, int32_t bufferSize,
                                         ErrorSlot error) {
  return Stream_CopyToAsync(source, destination, bufferSize, 0, error);
}

KORVO_EXPORT int32_t Stream_EndRead(Handle stream, Handle operation, ErrorSlot error) {
  return Call(error, [&]() -> int32_t {
    ResolveObject<Stream>(stream);
    throw ArgumentException("The handle " + std::to_string(operation) +
                            " is no asynchronous read of this stream.");
  });
}

// No stream made here supports time-outs.

KORVO_EXPORT uint8_t Stream_get_CanTimeout(Handle stream, ErrorSlot error) {
  return Call(error, [&] {
    ResolveObject<Stream>(stream);
    return false;
  });
}

KORVO_EXPORT int32_t Stream_get_ReadTimeout(Handle stream, ErrorSlot error) {
  return Call(error, [&]() -> int32_t { RefuseTimeout(stream); });
}

KORVO_EXPORT void Stream_set_ReadTimeout(Handle stream, int32_t, ErrorSlot error) {
  Call(error, [&] { RefuseTimeout(stream); });
}

KORVO_EXPORT int32_t Stream_get_WriteTimeout(Handle stream, ErrorSlot error) {
  return Call(error, [&]() -> int32_t { RefuseTimeout(stream); });
}

KORVO_EXPORT void Stream_set_WriteTimeout(Handle stream, int32_t, ErrorSlot error) {
  Call(error, [&] { RefuseTimeout(stream); });
}

}  // namespace korvo::interface
