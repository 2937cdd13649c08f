#include "interface/shims/encodings.h"

#include <algorithm>
#include <string>

#include "interface/export.h"
#include "interface/shims/hash.h"

namespace korvo::interface {
namespace {

using values::DecoderFallback;
using values::EncoderFallback;
using values::NormalizationForm;

// Callers count on a failure for no address, even with no bytes.
std::string BytesOf(const uint8_t* data, int32_t count) {
  const auto bytes = PtrToByteArray(data, data || count < 0 ? count : 1);
  return {bytes.begin(), bytes.end()};
}

// Nobody tells the caller how long the result is: the zeros behind it end a text of any encoding.
char* Convert(Handle source, Handle target, std::string_view bytes) {
  const auto from = ResolveObject<Encoding>(source), to = ResolveObject<Encoding>(target);
  std::string result = to->Encode(from->Decode(bytes));
  if (result.empty()) return nullptr;
  result.append(4, '\0');
  auto* block = static_cast<char*>(NewBlock(result.size()));
  std::ranges::copy(result, block);
  return block;
}

template <typename Fallback>
Fallback ResolveFallback(Handle handle) {
  const auto fallback = ResolveOptional<Fallback>(handle);
  if (!fallback) throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, value");
  return *fallback;
}

}  // namespace

#define KORVO_ENCODING_PROPERTIES(P)                       \
  P(Encoding, char*, BodyName, Name)                       \
  P(Encoding, char*, HeaderName, Name)                     \
  P(Encoding, char*, WebName, Name)                        \
  P(Encoding, char*, EncodingName, DisplayName)            \
  P(Encoding, int32_t, CodePage, CodePage)                 \
  P(Encoding, int32_t, WindowsCodePage, WindowsCodePage)   \
  P(Encoding, uint8_t, IsBrowserDisplay, IsBrowserDisplay) \
  P(Encoding, uint8_t, IsBrowserSave, IsBrowserSave)       \
  P(Encoding, uint8_t, IsMailNewsDisplay, IsMailNews)      \
  P(Encoding, uint8_t, IsMailNewsSave, IsMailNews)         \
  P(Encoding, uint8_t, IsSingleByte, IsSingleByte)         \
  P(Encoding, uint8_t, IsReadOnly, IsReadOnly)             \
  P(Encoding, Handle, EncoderFallback, GetEncoderFallback) \
  P(Encoding, Handle, DecoderFallback, GetDecoderFallback)

template <>
const Members& MembersOf<Encoding>() {
  static const Members members = {KORVO_ENCODING_PROPERTIES(KORVO_PROPERTY)};
  return members;
}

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

KORVO_ENCODING_PROPERTIES(KORVO_OBJECT_GETTER)

KORVO_EXPORT Handle Encoding_GetEncoding(int32_t codePage, ErrorSlot error) {
  return Call(error, [&] { return Encoding::Of(codePage); });
}

KORVO_EXPORT Handle Encoding_GetEncodingN(const char* name, ErrorSlot error) {
  return Call(error, [&] { return Encoding::Of(ToUtf8(PtrToString(name))); });
}

KORVO_EXPORT Handle Encoding_get_Default(ErrorSlot error) { return Encoding_GetEncoding(0, error); }
KORVO_EXPORT Handle Encoding_get_ASCII(ErrorSlot error) {
  return Encoding_GetEncoding(20127, error);
}
KORVO_EXPORT Handle Encoding_get_Unicode(ErrorSlot error) {
  return Encoding_GetEncoding(1200, error);
}
KORVO_EXPORT Handle Encoding_get_BigEndianUnicode(ErrorSlot error) {
  return Encoding_GetEncoding(1201, error);
}
KORVO_EXPORT Handle Encoding_get_UTF7(ErrorSlot error) {
  return Call(error, [] { return Encoding::Utf7(); });
}
KORVO_EXPORT Handle Encoding_get_UTF8(ErrorSlot error) {
  return Encoding_GetEncoding(65001, error);
}
KORVO_EXPORT Handle Encoding_get_UTF32(ErrorSlot error) {
  return Encoding_GetEncoding(12000, error);
}

KORVO_EXPORT Handle Encoding_Clone(Handle encoding, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Encoding>(encoding)->Clone(); });
}

KORVO_EXPORT Handle Encoding_GetDecoder(Handle encoding, ErrorSlot error) {
  return Call(error, [&] { return Decoder{ResolveObject<Encoding>(encoding)}; });
}

KORVO_EXPORT void Encoding_set_EncoderFallback(Handle encoding, Handle fallback, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<Encoding>(encoding)->SetEncoderFallback(
        ResolveFallback<EncoderFallback>(fallback));
  });
}

KORVO_EXPORT void Encoding_set_DecoderFallback(Handle encoding, Handle fallback, ErrorSlot error) {
  Call(error, [&] {
    ResolveObject<Encoding>(encoding)->SetDecoderFallback(
        ResolveFallback<DecoderFallback>(fallback));
  });
}

KORVO_EXPORT uint8_t Encoding_IsAlwaysNormalizedF(Handle encoding, int32_t form, ErrorSlot error) {
  return Call(error, [&] {
    return ResolveObject<Encoding>(encoding)->IsAlwaysNormalized(
        static_cast<NormalizationForm>(form));
  });
}

KORVO_EXPORT uint8_t Encoding_IsAlwaysNormalized(Handle encoding, ErrorSlot error) {
  return Encoding_IsAlwaysNormalizedF(encoding, static_cast<int32_t>(NormalizationForm::C), error);
}

KORVO_EXPORT uint8_t Encoding_Equals(Handle encoding, Handle other, ErrorSlot error) {
  return Call(error, [&] {
    return EqualsValue(*ResolveObject<Encoding>(encoding), GetIntPtrObject(other));
  });
}

KORVO_EXPORT int32_t Encoding_GetHashCode(Handle encoding, ErrorSlot error) {
  return Call(error, [&] { return HashCode(ResolveObject<Encoding>(encoding)->CodePage()); });
}

KORVO_EXPORT int32_t Encoding_GetByteCountS(Handle encoding, const char* text, ErrorSlot error) {
  return Call(error, [&] {
    const std::string bytes = ResolveObject<Encoding>(encoding)->Encode(PtrToString(text));
    return static_cast<int32_t>(bytes.size());
  });
}

KORVO_EXPORT IntPtrArray Encoding_GetBytesS(Handle encoding, const char* text, ErrorSlot error) {
  return Call(error, [&] {
    const std::string bytes = ResolveObject<Encoding>(encoding)->Encode(PtrToString(text));
    return GetIntPtrArray(std::vector<uint8_t>(bytes.begin(), bytes.end()));
  });
}

KORVO_EXPORT char* Encoding_GetString(Handle encoding, const uint8_t* data, int32_t count,
                                      ErrorSlot error) {
  return Call(error,
              [&] { return ResolveObject<Encoding>(encoding)->Decode(BytesOf(data, count)); });
}

KORVO_EXPORT char* Encoding_Convert(Handle source, Handle target, const uint8_t* data,
                                    int32_t count, ErrorSlot error) {
  return Call(error, [&] { return Convert(source, target, BytesOf(data, count)); });
}

KORVO_EXPORT char* Encoding_ConvertSDBIC(Handle source, Handle target, const uint8_t* data,
                                         int32_t count, int32_t index, int32_t length,
                                         ErrorSlot error) {
  return Call(error, [&] {
    const std::string bytes = BytesOf(data, count);
    if (index < 0 || length < 0 || length > count - index) {
      throw ArgumentOutOfRangeException("ArgumentOutOfRange_IndexCountBuffer, " +
                                        std::to_string(index) + ", " + std::to_string(length) +
                                        " Arg_ParamName_Name, bytes");
    }
    return Convert(source, target, std::string_view(bytes).substr(index, length));
  });
}

KORVO_EXPORT int32_t Encoding_GetMaxByteCount(Handle encoding, int32_t units, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Encoding>(encoding)->MaxByteCount(units); });
}

KORVO_EXPORT int32_t Encoding_GetMaxCharCount(Handle encoding, int32_t bytes, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Encoding>(encoding)->MaxCharCount(bytes); });
}

}  // namespace korvo::interface
