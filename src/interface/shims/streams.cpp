/*
 * Gives callers streams of bytes, in memory or in a file, behind one kind of handle. Many rows of
 * the list lead straight to a method of Stream; the helpers here add checks, whole-content reads
 * and saving. These helpers move the stream's position, and where they leave it differs. The
 * asynchronous functions do their work before they return and hand back a Task that is already
 * done.
 */
#include "interface/shims/streams.h"

#include "common/limits.h"
#include "interface/shims/functions.h"

namespace korvo::interface {
namespace {

// From the start to the end, wherever the stream stands; it is left at its end.
std::vector<uint8_t> ReadAll(Stream& stream) {
  const int64_t length = stream.Length();
  // Checked before the position moves and before memory is taken, so a refused stream stays where
  // it stood.
  if (length > limits::kMaxMemoryStreamBytes) {
    throw IOException("The stream holds " + std::to_string(length) +
                      " bytes; at most 2147483647 can be taken out at once.");
  }
  stream.SetPosition(0);
  std::vector<uint8_t> bytes(static_cast<size_t>(length));
  // ReadFully tells how many bytes came. If the length was 10 and 7 arrived, the vector shrinks to
  // 7 instead of ending in three zeros.
  bytes.resize(stream.ReadFully(bytes));
  return bytes;
}

std::vector<uint8_t> ToArray(Stream& stream) {
  std::vector<uint8_t> bytes = ReadAll(stream);
  // Unlike Save, this leaves the stream at its start and not at its end; where it stood before is
  // lost in both.
  stream.SetPosition(0);
  return bytes;
}

// Nothing at all for an empty stream.
std::shared_ptr<std::vector<uint8_t>> Save(Stream& stream) {
  // Returns before anything moves the position. ToArray differs here too: it gives an empty array,
  // not a null pointer.
  if (stream.Length() == 0) return nullptr;
  return std::make_shared<std::vector<uint8_t>>(ReadAll(stream));
}

void SaveToFile(Stream& stream, const std::string& path) {
  stream.SetPosition(0);
  const int64_t length = stream.Length();
  // Opening must leave the old content alone, as the source may be reading from it. When 60 bytes
  // go over a file of 100, they replace the first 60, and the last step cuts off the other 40.
  FileStream file(path);
  file.Reserve(length);  // on a full disk the old content stays
  stream.CopyTo(file);
  // Only now: the source may be the same file.
  file.SetLength(file.Position());
}

// Both arguments are checked before a byte moves, the size first. A size of -1 would otherwise
// become a huge number in the cast to size_t.
void CopyInPieces(Stream& source, const std::shared_ptr<Stream>& destination, int32_t bufferSize) {
  if (bufferSize < 1) {
    throw ArgumentOutOfRangeException("The buffer size " + std::to_string(bufferSize) +
                                      " is below 1.");
  }
  if (!destination) {
    throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, destination");
  }
  source.CopyTo(*destination, static_cast<size_t>(bufferSize));
}
// The fixed size passes the first check, so of the two only a missing destination can be refused
// here.
void Copy(Stream& source, const std::shared_ptr<Stream>& destination) {
  CopyInPieces(source, destination, 81920);
}

void WriteByte(Stream& stream, int32_t byte) {
  // Without this check the cast would wrap silently: 256 would be written as 0, and -1 as 255.
  if (byte < 0 || byte > 255) throw OverflowException(std::to_string(byte) + " is no byte.");
  stream.WriteByte(static_cast<uint8_t>(byte));
}

// Every call returns the same stream, made on first use.
std::shared_ptr<Stream> Null() {
  static const std::shared_ptr<Stream> null = std::make_shared<NullStream>();
  return null;
}

// The asynchronous functions work at once, so that a failure reaches the caller.
Task FlushNow(Stream& stream) {
  stream.Flush();
  return {};
}
// The token stays unnamed because nothing asks it: the flush is over before the call returns.
Task FlushUnder(Stream& stream, CancellationToken) { return FlushNow(stream); }
Task CopyNow(Stream& source, const std::shared_ptr<Stream>& destination) {
  Copy(source, destination);
  return {};
}
// A bad size or destination throws straight out of this call and is not stored in the Task.
Task CopyInPiecesNow(Stream& source, const std::shared_ptr<Stream>& destination,
                     int32_t bufferSize) {
  CopyInPieces(source, destination, bufferSize);
  return {};
}
Task CopyUnder(Stream& source, const std::shared_ptr<Stream>& destination, int32_t bufferSize,
               CancellationToken) {
  return CopyInPiecesNow(source, destination, bufferSize);
}

// No row in the list begins an asynchronous read, so there is none that this could finish.
int32_t EndRead(const Stream&, const Object&) {
  throw ArgumentException("The handle is no asynchronous read of this stream.");
}

// No stream made here supports time-outs.
int32_t RefuseTimeout(const Stream&) {
  throw InvalidOperationException("InvalidOperation_TimeoutsNotSupported");
}
// Called just for its exception; the number it is declared to return is of no use to a setter.
void RefuseNewTimeout(const Stream& stream, int32_t) { RefuseTimeout(stream); }

}  // namespace

// Outside the unnamed namespace because the header offers it to other files. The bytes are moved,
// not copied again.
std::shared_ptr<Stream> NewMemoryStream(std::vector<uint8_t> bytes) {
  return std::make_shared<MemoryStream>(std::move(bytes));
}

// CanRead and CanSeek both ask merely whether the stream is open, while CanWrite is a question of
// its own. Close and Dispose are one and the same.
#define KORVO_STREAM_FUNCTIONS(P)                                                         \
  P(Getter, Stream, CanRead, uint8_t, &Stream::IsOpen)                                    \
  P(Getter, Stream, CanWrite, uint8_t, &Stream::CanWrite)                                 \
  P(Getter, Stream, CanSeek, uint8_t, &Stream::IsOpen)                                    \
  P(Getter, Stream, CanTimeout, uint8_t, [](const Stream&) { return false; })             \
  P(Getter, Stream, Length, int64_t, &Stream::Length)                                     \
  P(Property, Stream, Position, int64_t, &Stream::Position, &Stream::SetPosition)         \
  P(Property, Stream, ReadTimeout, int32_t, RefuseTimeout, RefuseNewTimeout)              \
  P(Property, Stream, WriteTimeout, int32_t, RefuseTimeout, RefuseNewTimeout)             \
  P(AfterHandle, Stream, Null, Null, Handle, Null)                                        \
  P(Method, Stream, Save, Save, IntPtrArray, Save)                                        \
  P(Method, Stream, ToArray, ToArray, IntPtrArray, ToArray)                               \
  P(Method, Stream, SaveToFile, SaveToFile, void, SaveToFile, const char*)                \
  P(Method, Stream, Seek, Seek, int64_t, &Stream::Seek, int64_t, int32_t)                 \
  P(Method, Stream, SetLength, SetLength, void, &Stream::SetLength, int64_t)              \
  P(Method, Stream, ReadByte, ReadByte, int32_t, &Stream::ReadByte)                       \
  P(Method, Stream, WriteByte, WriteByte, void, WriteByte, uint8_t)                       \
  P(Method, Stream, Flush, Flush, void, &Stream::Flush)                                   \
  P(Method, Stream, FlushAsync, FlushAsync, Handle, FlushNow)                             \
  P(Method, Stream, FlushAsyncC, FlushAsync, Handle, FlushUnder, Handle)                  \
  P(Method, Stream, CopyTo, CopyTo, void, Copy, Handle)                                   \
  P(Method, Stream, CopyToDB, CopyTo, void, CopyInPieces, Handle, int32_t)                \
  P(Method, Stream, CopyToAsyncD, CopyToAsync, Handle, CopyNow, Handle)                   \
  P(Method, Stream, CopyToAsyncDB, CopyToAsync, Handle, CopyInPiecesNow, Handle, int32_t) \
  P(Method, Stream, CopyToAsync, CopyToAsync, Handle, CopyUnder, Handle, int32_t, Handle) \
  P(Method, Stream, EndRead, EndRead, int32_t, EndRead, Handle)                           \
  P(Method, Stream, Close, Close, void, &Stream::Close)                                   \
  P(Method, Stream, Dispose, Dispose, void, &Stream::Close)
KORVO_CLASS(Stream, KORVO_STREAM_FUNCTIONS)

template <>
const Members& MembersOf<Task>() {
  // True without looking, since a Task is returned after its work is done.
  static const Members members = {Property("IsCompleted", [](const Task&) { return true; })};
  return members;
}

template <>
const Members& MembersOf<CancellationToken>() {
  static const Members members;
  return members;
}

// The return type is spelled out so that Call gets a Stream, the type MembersOf is declared for,
// and not a MemoryStream.
KORVO_EXPORT Handle Stream_Create(ErrorSlot error) {
  return Call(error, []() -> std::shared_ptr<Stream> { return std::make_shared<MemoryStream>(); });
}

KORVO_EXPORT Handle Stream_CreateByFile(const char* path, ErrorSlot error) {
  return Call(error, [&]() -> std::shared_ptr<Stream> {
    return std::make_shared<FileStream>(PtrToPath(path), FileAccess::ReadWriteWhereAllowed);
  });
}

KORVO_EXPORT Handle Stream_CreateByBytes(const uint8_t* data, int32_t count, ErrorSlot error) {
  return Call(error, [&] {
    // Asks for one byte so that the null pointer is refused, which a count of 0 would not bring
    // about. The result is not used.
    if (!data && count == 0) PtrToByteArray(data, 1);  // refused even for no bytes
    return NewMemoryStream(PtrToByteArray(data, count));
  });
}

}  // namespace korvo::interface
