/*
 * Decodes bytes by ECI number, and guesses a number where none is given. Decode looks in its own
 * Latin tables first, then among the code pages, and otherwise writes the number into the text.
 * Guess tries the strictest encoding first and ends with Latin-1, which is its answer whenever the
 * others fail.
 */
#include "scanner/coding/eci_text_decoder.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "scanner/coding/japanese_text.h"
#include "text/encoding.h"

namespace korvo::scanner::EciTextDecoder {
namespace {

// The code pages of 3 to 30; 0 where none has the characters.
constexpr int kCodePages[] = {
    28591, 28592, 28593, 28594, 28595, 28596, 28597, 28598, 28599, 0,     28601, 0,   28603, 0,
    28605, 0,     0,     932,   1250,  1251,  1252,  1256,  1201,  65001, 20127, 950, 54936, 51949,
};

int CodePageOf(int eci) {
  // Negative numbers end here as well, so the index below can't fall under 0. For ECI 20 it is 17,
  // which gives 932.
  if (eci <= kLatin1) return 28591;
  if (eci == 170) return 20127;
  return eci <= 30 ? kCodePages[eci - 3] : 0;
}

// The editions of ISO/IEC 8859 that have no code page: their characters from U+00A0 on.
struct Latin {
  int eci;
  TextView upper;
};
constexpr Latin kLatins[] = {
    {12,
     u"\u00A0ĄĒĢĪĨĶ§ĻĐŠŦŽ\u00ADŪŊ°ąēģīĩķ·ļđšŧž―ūŋ"
     u"ĀÁÂÃÄÅÆĮČÉĘËĖÍÎÏÐŅŌÓÔÕÖŨØŲÚÛÜÝÞßāáâãäåæįčéęëėíîïðņōóôõöũøųúûüýþĸ"},
    {16,
     u"\u00A0Ḃḃ£ĊċḊ§Ẁ©ẂḋỲ\u00AD®ŸḞḟĠġṀṁ¶ṖẁṗẃṠỳẄẅṡ"
     u"ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏŴÑÒÓÔÕÖṪØÙÚÛÜÝŶßàáâãäåæçèéêëìíîïŵñòóôõöṫøùúûüýŷÿ"},
    {18,
     u"\u00A0ĄąŁ€„Š§š©Ș«Ź\u00ADźŻ°±ČłŽ”¶·žčș»ŒœŸż"
     u"ÀÁÂĂÄĆÆÇÈÉÊËÌÍÎÏĐŃÒÓÔŐÖŚŰÙÚÛÜĘȚßàáâăäćæçèéêëìíîïđńòóôőöśűùúûüęțÿ"},
};
// DecodeLatin indexes with byte - 0xA0, which reaches 95 for 0xFF.
static_assert(std::ranges::all_of(kLatins, [](const Latin& l) { return l.upper.size() == 96; }));

Text DecodeLatin(const Latin& latin, std::string_view bytes) {
  Text text;
  for (const char c : bytes) {
    // Where char is signed, bytes from 0x80 on would be negative and pass as below 0xA0.
    const auto byte = static_cast<unsigned char>(c);
    text += byte < 0xA0 ? byte : latin.upper[byte - 0xA0];
  }
  return text;
}

Text Unsupported(int eci, std::string_view bytes) {
  const text::Encoding latin1(28591);
  return u"[ECI " + FromUtf8(std::to_string(eci)) + u": " + latin1.Decode(bytes) + u"]";
}

}  // namespace

Text Decode(int eci, std::string_view bytes) {
  const auto latin = std::ranges::find(kLatins, eci, &Latin::eci);
  if (latin != std::end(kLatins)) return DecodeLatin(*latin, bytes);
  const int codePage = CodePageOf(eci);
  return codePage ? text::Encoding(codePage).Decode(bytes) : Unsupported(eci, bytes);
}

int Guess(std::string_view bytes, bool isJapanese) {
  if (ToUtf8(FromUtf8(bytes)) == bytes) return kUtf8;
  const Text japanese = Decode(kShiftJis, bytes);
  // This comes before isJapanese is asked: a named Shift JIS part elsewhere can't force the
  // encoding on bytes that don't fit it.
  if (japanese.find(u'\uFFFD') != Text::npos) return kLatin1;
  return isJapanese || IsSurelyJapanese(japanese) ? kShiftJis : kLatin1;
}

}  // namespace korvo::scanner::EciTextDecoder
