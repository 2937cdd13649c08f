#include "scanner/coding/eci_text_decoder.h"

#include <string>

#include "text/encoding.h"

namespace korvo::scanner::EciTextDecoder {
namespace {

// The code pages of 3 to 30. Where an edition of ISO/IEC 8859 is not to be had (12, 16 and 18), its
// nearest relative stands.
constexpr int kCodePages[] = {
    28591, 28592, 28593, 28594, 28595, 28596, 28597, 28598, 28599, 28594, 28601, 0,   28603, 28591,
    28605, 28593, 0,     932,   1250,  1251,  1252,  1256,  1201,  65001, 20127, 950, 54936, 51949,
};

int CodePageOf(int eci) {
  if (eci <= kLatin1) return 28591;
  if (eci == 170) return 20127;
  return eci <= 30 ? kCodePages[eci - 3] : 0;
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
  const text::Encoding latin1(28591);
  return u"[ECI " + FromUtf8(std::to_string(eci)) + u": " + latin1.Decode(bytes) + u"]";
}

bool IsValid(int eci, std::string_view bytes) {
  return Decode(eci, bytes).find(u'\uFFFD') == Text::npos;
}

}  // namespace

Text Decode(int eci, std::string_view bytes) {
  const int codePage = CodePageOf(eci);
  return codePage ? text::Encoding(codePage).Decode(bytes) : Unsupported(eci, bytes);
}

int Guess(std::string_view bytes, bool isJapanese) {
  if (IsValid(kUtf8, bytes)) return kUtf8;
  isJapanese = isJapanese || LooksLikeShiftJis(bytes);
  return isJapanese && IsValid(kShiftJis, bytes) ? kShiftJis : kLatin1;
}

}  // namespace korvo::scanner::EciTextDecoder
