#include "scanner/coding/eci_text_decoder.h"

#include <unicode/ucnv.h>

#include <memory>
#include <string>

#include "common/errors.h"

namespace korvo::scanner::EciTextDecoder {
namespace {

// ICU's names for 3 to 30. Where an edition of ISO/IEC 8859 is not to be had (12, 16 and 18), its
// nearest relative stands.
constexpr const char* kCharacterSets[] = {
    "ISO-8859-1",   "ISO-8859-2",   "ISO-8859-3",   "ISO-8859-4",   "ISO-8859-5",  "ISO-8859-6",
    "ISO-8859-7",   "ISO-8859-8",   "ISO-8859-9",   "ISO-8859-4",   "ISO-8859-11", nullptr,
    "ISO-8859-13",  "ISO-8859-1",   "ISO-8859-15",  "ISO-8859-3",   nullptr,       "windows-932",
    "windows-1250", "windows-1251", "windows-1252", "windows-1256", "UTF-16BE",    "UTF-8",
    "US-ASCII",     "windows-950",  "GB18030",      "EUC-KR",
};

const char* CharacterSetOf(int eci) {
  if (eci == 170) return "US-ASCII";
  return eci >= 3 && eci <= 30 ? kCharacterSets[eci - 3] : nullptr;
}

Text FromLatin1(std::string_view bytes) {
  Text text;
  text.reserve(bytes.size());
  for (const char byte : bytes) text += static_cast<unsigned char>(byte);
  return text;
}

Text Convert(const char* characterSet, std::string_view bytes) {
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(
      ucnv_open(characterSet, &error), ucnv_close);
  // No character set has more UTF-16 units than bytes.
  Text text(bytes.size() + 1, u'\0');
  const int length =
      U_FAILURE(error) ? 0
                       : ucnv_toUChars(converter.get(), text.data(), static_cast<int>(text.size()),
                                       bytes.data(), static_cast<int>(bytes.size()), &error);
  if (U_FAILURE(error)) {
    throw NotSupportedException("ICU cannot convert text from " + std::string(characterSet) + ".");
  }
  text.resize(length);
  return text;
}

// Characters in a row that Western text does not have. Two of two bytes each are enough: they begin
// with a control code there. Katakana of half width look like signs and capital letters with
// accents, of which only the letters may well stand together: it takes three with a sign.
bool LooksLikeShiftJis(std::string_view bytes) {
  int wide = 0, narrow = 0, signs = 0;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const unsigned char byte = bytes[i];
    const bool isWide = byte >= 0x81 && byte <= 0x9F;
    const bool isNarrow = byte >= 0xA1 && byte <= 0xDF;
    const bool isSign = isNarrow && (byte < 0xC0 || byte == 0xDE);
    wide = isWide ? wide + 1 : 0;
    narrow = isNarrow ? narrow + 1 : 0;
    signs = isNarrow ? signs + isSign : 0;
    if (wide == 2 || (narrow >= 3 && signs > 0)) return true;
    if (isWide) ++i;
  }
  return false;
}

Text Unsupported(int eci, std::string_view bytes) {
  return u"[ECI " + FromLatin1(std::to_string(eci)) + u": " + FromLatin1(bytes) + u"]";
}

bool IsValid(int eci, std::string_view bytes) {
  return Decode(eci, bytes).find(u'\uFFFD') == Text::npos;
}

}  // namespace

Text Decode(int eci, std::string_view bytes) {
  if (eci <= kLatin1) return FromLatin1(bytes);
  if (eci == kUtf8) return FromUtf8(bytes);
  if (const char* characterSet = CharacterSetOf(eci)) return Convert(characterSet, bytes);
  return Unsupported(eci, bytes);
}

int Guess(std::string_view bytes, bool isJapanese) {
  if (IsValid(kUtf8, bytes)) return kUtf8;
  isJapanese = isJapanese || LooksLikeShiftJis(bytes);
  return isJapanese && IsValid(kShiftJis, bytes) ? kShiftJis : kLatin1;
}

}  // namespace korvo::scanner::EciTextDecoder
