#include "interface/shims/encodings.h"

#include <algorithm>
#include <string>

#include "interface/shims/functions.h"
#include "interface/shims/hash.h"

namespace korvo::interface {
namespace {

using values::DecoderFallback;
using values::EncoderFallback;
using values::NormalizationForm;
using Bytes = std::vector<uint8_t>;

Encoding::Shared ByCodePage(int32_t codePage) { return Encoding::Of(codePage); }
Encoding::Shared ByName(const std::string& name) { return Encoding::Of(name); }
template <int codePage>
Encoding::Shared Known() {
  return Encoding::Of(codePage);
}

void CheckFallback(const void* fallback) {
  if (!fallback) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, value");
}
void SetEncoderFallback(Encoding& encoding, const std::shared_ptr<EncoderFallback>& fallback) {
  CheckFallback(fallback.get());
  encoding.SetEncoderFallback(*fallback);
}
void SetDecoderFallback(Encoding& encoding, const std::shared_ptr<DecoderFallback>& fallback) {
  CheckFallback(fallback.get());
  encoding.SetDecoderFallback(*fallback);
}

bool IsInFormC(const Encoding& encoding) {
  return encoding.IsAlwaysNormalized(NormalizationForm::C);
}

Bytes BytesOf(const Encoding& encoding, const Text& text) {
  const std::string bytes = encoding.Encode(text);
  return {bytes.begin(), bytes.end()};
}
int32_t CountOf(const Encoding& encoding, const Text& text) {
  return static_cast<int32_t>(encoding.Encode(text).size());
}
Text StringOf(const Encoding& encoding, const Bytes& bytes) {
  return encoding.Decode({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

const Encoding& Given(const Encoding::Shared& encoding) {
  if (!encoding) throw NullReferenceException("Arg_NullReferenceException");
  return *encoding;
}
Bytes Convert(const Encoding::Shared& from, const Encoding::Shared& to, const Bytes& bytes) {
  return BytesOf(Given(to), StringOf(Given(from), bytes));
}
Bytes ConvertPart(const Encoding::Shared& from, const Encoding::Shared& to, const Bytes& bytes,
                  int32_t index, int32_t length) {
  if (index < 0 || length < 0 || length > std::ssize(bytes) - index) {
    throw ArgumentOutOfRangeException("ArgumentOutOfRange_IndexCountBuffer, " +
                                      std::to_string(index) + ", " + std::to_string(length) +
                                      " Arg_ParamName_Name, bytes");
  }
  return Convert(from, to, {bytes.begin() + index, bytes.begin() + index + length});
}

// Callers count on a failure for no address, even with no bytes.
Bytes BytesFrom(const uint8_t* data, int32_t count) {
  return PtrToByteArray(data, data || count < 0 ? count : 1);
}

// Nobody tells the caller how long the result is: the zeros behind it end a text of any encoding.
char* WithZeros(Bytes bytes) {
  if (bytes.empty()) return nullptr;
  bytes.resize(bytes.size() + 4);
  return static_cast<char*>(ByteArrayToPtr(bytes));
}

}  // namespace

#define KORVO_ENCODING_FUNCTIONS(P)                                                                \
  P(Getter, Encoding, BodyName, char*, &Encoding::Name)                                            \
  P(Getter, Encoding, HeaderName, char*, &Encoding::Name)                                          \
  P(Getter, Encoding, WebName, char*, &Encoding::Name)                                             \
  P(Getter, Encoding, EncodingName, char*, &Encoding::DisplayName)                                 \
  P(Getter, Encoding, CodePage, int32_t, &Encoding::CodePage)                                      \
  P(Getter, Encoding, WindowsCodePage, int32_t, &Encoding::WindowsCodePage)                        \
  P(Getter, Encoding, IsBrowserDisplay, uint8_t, &Encoding::IsBrowserDisplay)                      \
  P(Getter, Encoding, IsBrowserSave, uint8_t, &Encoding::IsBrowserSave)                            \
  P(Getter, Encoding, IsMailNewsDisplay, uint8_t, &Encoding::IsMailNews)                           \
  P(Getter, Encoding, IsMailNewsSave, uint8_t, &Encoding::IsMailNews)                              \
  P(Getter, Encoding, IsSingleByte, uint8_t, &Encoding::IsSingleByte)                              \
  P(Getter, Encoding, IsReadOnly, uint8_t, &Encoding::IsReadOnly)                                  \
  P(Property, Encoding, EncoderFallback, Handle, &Encoding::GetEncoderFallback,                    \
    SetEncoderFallback)                                                                            \
  P(Property, Encoding, DecoderFallback, Handle, &Encoding::GetDecoderFallback,                    \
    SetDecoderFallback)                                                                            \
  P(StaticGetter, Encoding, Default, Handle, Known<0>)                                             \
  P(StaticGetter, Encoding, ASCII, Handle, Known<20127>)                                           \
  P(StaticGetter, Encoding, Unicode, Handle, Known<1200>)                                          \
  P(StaticGetter, Encoding, BigEndianUnicode, Handle, Known<1201>)                                 \
  P(StaticGetter, Encoding, UTF7, Handle, &Encoding::Utf7)                                         \
  P(StaticGetter, Encoding, UTF8, Handle, Known<65001>)                                            \
  P(StaticGetter, Encoding, UTF32, Handle, Known<12000>)                                           \
  P(Static, Encoding, GetEncoding, GetEncoding, Handle, ByCodePage, int32_t)                       \
  P(Static, Encoding, GetEncodingN, GetEncoding, Handle, ByName, const char*)                      \
  P(Method, Encoding, Clone, Clone, Handle, &Encoding::Clone)                                      \
  P(Method, Encoding, GetDecoder, GetDecoder, Handle,                                              \
    [](const Encoding& e) { return Decoder{e.Clone()}; })                                          \
  P(Method, Encoding, IsAlwaysNormalized, IsAlwaysNormalized, uint8_t, IsInFormC)                  \
  P(Method, Encoding, IsAlwaysNormalizedF, IsAlwaysNormalized, uint8_t,                            \
    &Encoding::IsAlwaysNormalized, int32_t)                                                        \
  P(Method, Encoding, GetByteCountS, GetByteCount, int32_t, CountOf, const char*)                  \
  P(Method, Encoding, GetBytesS, GetBytes, IntPtrArray, BytesOf, const char*)                      \
  P(WrittenMethod, Encoding, GetString, GetString, StringOf)                                       \
  P(WrittenStatic, Encoding, Convert, Convert, Convert)                                            \
  P(WrittenStatic, Encoding, ConvertSDBIC, Convert, ConvertPart)                                   \
  P(Method, Encoding, GetMaxByteCount, GetMaxByteCount, int32_t, &Encoding::MaxByteCount, int32_t) \
  P(Method, Encoding, GetMaxCharCount, GetMaxCharCount, int32_t, &Encoding::MaxCharCount, int32_t) \
  P(Method, Encoding, Equals, Equals, uint8_t, EqualsValue<Encoding>, Handle)                      \
  P(Method, Encoding, GetHashCode, GetHashCode, int32_t,                                           \
    [](const Encoding& e) { return HashCode(e.CodePage()); })
KORVO_CLASS(Encoding, KORVO_ENCODING_FUNCTIONS)

template <>
const Members& MembersOf<EncoderFallback>() {
  static const Members members;
  return members;
}

template <>
const Members& MembersOf<DecoderFallback>() {
  static const Members members;
  return members;
}

template <>
const Members& MembersOf<Decoder>() {
  static const Members members;
  return members;
}

KORVO_EXPORT char* Encoding_GetString(Handle encoding, const uint8_t* data, int32_t count,
                                      ErrorSlot error) {
  return Call(error,
              [&] { return StringOf(*ResolveObject<Encoding>(encoding), BytesFrom(data, count)); });
}

KORVO_EXPORT char* Encoding_Convert(Handle source, Handle target, const uint8_t* data,
                                    int32_t count, ErrorSlot error) {
  return Call(error, [&] {
    return WithZeros(Convert(ResolveObject<Encoding>(source), ResolveObject<Encoding>(target),
                             BytesFrom(data, count)));
  });
}

KORVO_EXPORT char* Encoding_ConvertSDBIC(Handle source, Handle target, const uint8_t* data,
                                         int32_t count, int32_t index, int32_t length,
                                         ErrorSlot error) {
  return Call(error, [&] {
    return WithZeros(ConvertPart(ResolveObject<Encoding>(source), ResolveObject<Encoding>(target),
                                 BytesFrom(data, count), index, length));
  });
}

}  // namespace korvo::interface
