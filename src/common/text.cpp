/*
 * Converts between UTF-8 and UTF-16 one code point at a time, and maps single Windows-1252 bytes.
 * FromUtf8 checks each sequence against the byte ranges that its lead byte allows and hands the
 * result to AppendCodePoint, which splits codes beyond U+FFFF into surrogates. ToUtf8 goes the
 * other way through NextCodePoint. Malformed input stops neither direction: a replacement
 * character takes its place.
 */
#include "common/text.h"

namespace korvo {
namespace {

constexpr char32_t kReplacement = 0xFFFD;

constexpr char16_t kWindows1252High[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool IsHighSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
bool IsLowSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }

// The second byte's range shuts out overlong forms, surrogates and codes above U+10FFFF
// (Unicode, table 3-7).
struct Lead {
  int trailing;
  unsigned char low, high;
};

// No trailing bytes marks a byte that cannot begin a longer sequence: a continuation byte, 0xC0,
// 0xC1 or one above 0xF4.
Lead LeadOf(unsigned char byte) {
  if (byte < 0xC2 || byte > 0xF4) return {0, 0, 0};
  if (byte < 0xE0) return {1, 0x80, 0xBF};
  if (byte < 0xF0) {
    return {2, static_cast<unsigned char>(byte == 0xE0 ? 0xA0 : 0x80),
            static_cast<unsigned char>(byte == 0xED ? 0x9F : 0xBF)};
  }
  return {3, static_cast<unsigned char>(byte == 0xF0 ? 0x90 : 0x80),
          static_cast<unsigned char>(byte == 0xF4 ? 0x8F : 0xBF)};
}

}  // namespace

Text FromUtf8(std::string_view utf8) {
  Text text;
  text.reserve(utf8.size());
  for (size_t i = 0; i < utf8.size();) {
    const auto first = static_cast<unsigned char>(utf8[i++]);
    if (first < 0x80) {
      text.push_back(first);
      continue;
    }
    const Lead lead = LeadOf(first);
    char32_t code = lead.trailing == 1   ? first & 0x1F
                    : lead.trailing == 2 ? first & 0x0F
                                         : first & 7;
    int read = 0;
    // Only the first continuation byte has the narrowed range; each step widens it to 0x80 to
    // 0xBF. A byte that does not fit is not consumed but starts the next round: E2 82 41 gives
    // U+FFFD, then 'A'.
    for (unsigned char low = lead.low, high = lead.high; read < lead.trailing && i < utf8.size();
         ++read, ++i, low = 0x80, high = 0xBF) {
      const auto next = static_cast<unsigned char>(utf8[i]);
      if (next < low || next > high) break;
      code = code << 6 | (next & 0x3F);
    }
    AppendCodePoint(text, lead.trailing > 0 && read == lead.trailing ? code : kReplacement);
  }
  return text;
}

std::string ToUtf8(TextView text) {
  std::string utf8;
  utf8.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    char32_t c = NextCodePoint(text, i);
    if (c >= 0xD800 && c < 0xE000) c = kReplacement;
    if (c < 0x80) {
      utf8.push_back(static_cast<char>(c));
      continue;
    }
    const int trailing = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    const unsigned mark = trailing == 1 ? 0xC0 : trailing == 2 ? 0xE0 : 0xF0;
    // U+20AC has two trailing bytes: E0 | 2 gives E2, then follow 82 and AC.
    utf8.push_back(static_cast<char>(mark | c >> (6 * trailing)));
    for (int k = trailing - 1; k >= 0; --k) {
      utf8.push_back(static_cast<char>(0x80 | (c >> (6 * k) & 0x3F)));
    }
  }
  return utf8;
}

char32_t NextCodePoint(TextView text, size_t& position) {
  const char32_t c = text[position++];
  if (!IsHighSurrogate(c) || position >= text.size() || !IsLowSurrogate(text[position])) return c;
  return 0x10000 + ((c - 0xD800) << 10) + (text[position++] - 0xDC00);
}

void AppendCodePoint(Text& text, char32_t codePoint) {
  if (codePoint < 0x10000) {
    text.push_back(static_cast<char16_t>(codePoint));
    return;
  }
  text.push_back(static_cast<char16_t>(0xD800 + ((codePoint - 0x10000) >> 10)));
  // Subtracting 0x10000 would not change the low ten bits, so it is left out here. U+1F600 becomes
  // D83D DE00.
  text.push_back(static_cast<char16_t>(0xDC00 + (codePoint & 0x3FF)));
}

char16_t DecodeWindows1252(uint8_t byte) {
  return byte >= 0x80 && byte < 0xA0 ? kWindows1252High[byte - 0x80] : byte;
}

}  // namespace korvo
