/*
 * Converts between UTF-16 text and the bytes of a code page with ICU. An Encoding holds just a
 * pointer to a row of a constant table; Decode and Encode open a converter of their own, give it a
 * callback for input that cannot be mapped, and close it on return. Some of ICU's tables have a
 * few characters in each other's place, so Decode puts them right after the conversion, while
 * Write does so in a copy of the text before it. A converter that cannot be opened, or a
 * conversion that fails, ends in NotSupportedException.
 */
#include "text/encoding.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

#include <algorithm>
#include <iterator>
#include <memory>

#include "common/errors.h"

namespace korvo::text {

// Encodings hold and compare the address of a row, so two are equal just when they share one. The
// pages 50220 and 50222 have the same name, yet are different encodings; the name gives the first
// of them.
struct CodePageEntry {
  int codePage;
  const char* name;
  // What ICU calls it, where it takes `name` for something else or does not know it.
  const char* converter = name;
};

namespace {

// Of several entries with the same converter, ICU's further names mean the first.
constexpr CodePageEntry kCodePages[] = {
    {37, "IBM037"},
    {437, "IBM437"},
    {500, "IBM500"},
    {720, "DOS-720", "windows-720"},
    {737, "ibm737"},
    {775, "ibm775"},
    {850, "ibm850"},
    {852, "ibm852"},
    {855, "IBM855"},
    {857, "ibm857"},
    {858, "IBM00858"},
    {860, "IBM860"},
    {861, "ibm861"},
    {862, "DOS-862"},
    {863, "IBM863"},
    {864, "IBM864"},
    {865, "IBM865"},
    {866, "cp866"},
    {869, "ibm869"},
    {870, "IBM870"},
    {874, "windows-874"},
    {875, "cp875"},
    {932, "shift_jis", "windows-932"},
    {936, "gb2312", "windows-936"},
    {949, "ks_c_5601-1987", "windows-949"},
    {950, "big5", "windows-950"},
    {1026, "IBM1026"},
    {1047, "IBM01047", "cp1047"},
    {1140, "IBM01140"},
    {1141, "IBM01141"},
    {1142, "IBM01142"},
    {1143, "IBM01143"},
    {1144, "IBM01144"},
    {1145, "IBM01145"},
    {1146, "IBM01146"},
    {1147, "IBM01147"},
    {1148, "IBM01148"},
    {1149, "IBM01149"},
    {1200, "utf-16", "UTF-16LE"},
    {1201, "utf-16BE"},
    {1250, "windows-1250"},
    {1251, "windows-1251"},
    {1252, "windows-1252"},
    {1253, "windows-1253"},
    {1254, "windows-1254"},
    {1255, "windows-1255"},
    {1256, "windows-1256"},
    {1257, "windows-1257"},
    {1258, "windows-1258"},
    {10000, "macintosh"},
    {10006, "x-mac-greek"},
    {10007, "x-mac-cyrillic"},
    {10029, "x-mac-ce", "windows-10029"},
    {10081, "x-mac-turkish"},
    {12000, "utf-32", "UTF-32LE"},
    {12001, "utf-32BE"},
    {20127, "us-ascii"},
    {20273, "IBM273"},
    {20277, "IBM277"},
    {20278, "IBM278"},
    {20280, "IBM280"},
    {20284, "IBM284"},
    {20285, "IBM285"},
    {20290, "IBM290"},
    {20297, "IBM297"},
    {20420, "IBM420"},
    {20424, "IBM424"},
    {20838, "IBM-Thai"},
    {20866, "koi8-r"},
    {20871, "IBM871"},
    {21025, "cp1025"},
    {21866, "koi8-u"},
    {28591, "iso-8859-1"},
    {28592, "iso-8859-2"},
    {28593, "iso-8859-3"},
    {28594, "iso-8859-4"},
    {28595, "iso-8859-5"},
    {28596, "iso-8859-6"},
    {28597, "iso-8859-7"},
    {28598, "iso-8859-8"},
    {28599, "iso-8859-9"},
    {28601, "iso-8859-11"},
    {28603, "iso-8859-13"},
    {28605, "iso-8859-15"},
    {38598, "iso-8859-8-i"},
    {50220, "iso-2022-jp"},
    {50221, "csISO2022JP"},
    {50222, "iso-2022-jp"},
    {50225, "iso-2022-kr"},
    {50227, "x-cp50227", "ISO-2022-CN"},
    {51932, "euc-jp"},
    {51936, "EUC-CN"},
    {51949, "euc-kr"},
    {52936, "hz-gb-2312"},
    {54936, "GB18030"},
    {57002, "x-iscii-de", "windows-57002"},
    {57003, "x-iscii-be", "windows-57003"},
    {57004, "x-iscii-ta", "windows-57004"},
    {57005, "x-iscii-te", "windows-57005"},
    {57006, "x-iscii-as", "windows-57006"},
    {57007, "x-iscii-or", "windows-57007"},
    {57008, "x-iscii-ka", "windows-57008"},
    {57009, "x-iscii-ma", "windows-57009"},
    {57010, "x-iscii-gu", "windows-57010"},
    {57011, "x-iscii-pa", "windows-57011"},
    {65000, "utf-7"},
    {65001, "utf-8"},
    {708, "ASMO-708"},
    {20932, "x-cp20932", "EUC-JP"},
    {20936, "x-cp20936", "GB2312"},
    {20949, "x-cp20949", "EUC-KR"},
    // The Macintosh's own pages are not to be had; these have the same letters.
    {10001, "x-mac-japanese", "windows-932"},
    {10002, "x-mac-chinesetrad", "windows-950"},
    {10003, "x-mac-korean", "EUC-KR"},
    {10004, "x-mac-arabic", "ISO-8859-6"},
    {10005, "x-mac-hebrew", "windows-1255"},
    {10008, "x-mac-chinesesimp", "GB2312"},
    {10021, "x-mac-thai", "windows-874"},
};

using Converter = std::unique_ptr<UConverter, decltype(&ucnv_close)>;

// Passes ICU's warnings as well as plain success, since U_SUCCESS holds for both.
void Require(UErrorCode error, const CodePageEntry& page) {
  if (U_SUCCESS(error)) return;
  throw NotSupportedException("ICU cannot convert text of code page " +
                              std::to_string(page.codePage) + ": " + u_errorName(error) + ".");
}

// The caller owns the converter. A new one for each conversion starts in its initial state, which
// matters for encodings with shift sequences such as iso-2022-jp.
Converter Open(const CodePageEntry& page) {
  UErrorCode error = U_ZERO_ERROR;
  Converter converter(ucnv_open(page.converter, &error), ucnv_close);
  Require(error, page);
  return converter;
}

// ICU's name for the converter that `name` stands for, or nothing.
std::string_view ConverterOf(const char* name) {
  UErrorCode error = U_ZERO_ERROR;
  // Two names mean the same converter just when this gives equal results. An unknown name gives
  // null, which becomes an empty view.
  const char* converter = ucnv_getAlias(name, 0, &error);
  return converter ? converter : "";
}

// Null where the table lacks the page; the constructor turns that into an exception, IsKnown into
// false.
const CodePageEntry* Find(int codePage) {
  const auto* found = std::ranges::find(kCodePages, codePage, &CodePageEntry::codePage);
  return found == std::end(kCodePages) ? nullptr : found;
}

// The table's own names go before ICU's aliases: "gb2312" must give 936, although the row of 20936
// has a converter of that name. The comparison also skips leading zeros of numbers, so "ibm-37"
// finds "IBM037".
const CodePageEntry* Find(const std::string& name) {
  for (const CodePageEntry& page : kCodePages) {
    if (ucnv_compareNames(page.name, name.c_str()) == 0) return &page;
  }
  const std::string_view converter = ConverterOf(name.c_str());
  if (converter.empty()) return nullptr;
  // For example, "latin1" is no name in the table, but ICU takes it for ISO-8859-1, which leads to
  // 28591. Rows that borrow a converter must stay behind its main row: names of windows-932 are to
  // give 932, not 10001.
  for (const CodePageEntry& page : kCodePages) {
    if (ConverterOf(page.converter) == converter) return &page;
  }
  return nullptr;
}

// Characters that ICU's tables of the pages of DOS and their relatives have in each other's place:
// three control codes, and in some the Greek letter for the sign of a millionth.
constexpr TextView kMeant = u"\x1A\x1C\x7F\u00B5";
// Goes with kMeant place by place: where U+001A is meant, ICU has U+001C. The Greek letter must
// stay last, as CountMistaken gives the length of the part that applies.
constexpr TextView kTaken = u"\x1C\x7F\x1A\u03BC";

// Tells how many leading characters of kMeant and kTaken the page needs exchanged, by trying how
// the converter reads the byte 0x1A.
size_t CountMistaken(UConverter* converter, int codePage) {
  const char byte = 0x1A;
  char16_t text = 0;
  UErrorCode error = U_ZERO_ERROR;
  ucnv_toUChars(converter, &text, 1, &byte, 1, &error);
  // The error needs no look: `text` starts as 0, and whatever is not U+001C means that nothing is
  // to be exchanged.
  if (text != kTaken[0]) return 0;
  const bool hasGreek = codePage == 437 || (codePage >= 860 && codePage <= 863) || codePage == 865;
  return hasGreek ? 4 : 3;
}

// Looks each unit up once, in one pass. The control codes form a ring, so replacing one character
// after the other throughout the text would turn U+001A into U+001C and then on into U+007F. `to`
// must be as long as `from`.
void Exchange(Text& text, TextView from, TextView to) {
  if (from.empty()) return;
  for (char16_t& unit : text) {
    if (const size_t i = from.find(unit); i != TextView::npos) unit = to[i];
  }
}

// The "not" sign, which ICU's page 852 lacks.
constexpr char kNotSign852 = '\xAA';

// ICU calls this with `error` set for bytes that it cannot map. Clearing the error lets the
// conversion go on behind them; one call writes one unit, however many bytes `length` counts.
void ReplaceBytes(const void* page, UConverterToUnicodeArgs* target, const char* bytes, int length,
                  UConverterCallbackReason reason, UErrorCode* error) {
  // Greater reasons tell of a reset, a closing or a copy of the converter, and have no bytes to
  // replace.
  if (reason > UCNV_IRREGULAR) return;
  *error = U_ZERO_ERROR;
  const int codePage = static_cast<const CodePageEntry*>(page)->codePage;
  const bool isNotSign = codePage == 852 && length == 1 && *bytes == kNotSign852;
  const char16_t replacement = isNotSign ? u'\u00AC' : u'\uFFFD';
  ucnv_cbToUWriteUChars(target, &replacement, 1, 0, error);
}

// What Write hands to ReplaceCharacter through ICU's untyped context pointer.
struct Replacements {
  int codePage;
  char16_t character, surrogate;
};

void ReplaceCharacter(const void* context, UConverterFromUnicodeArgs* target, const char16_t*, int,
                      UChar32 character, UConverterCallbackReason reason, UErrorCode* error) {
  // This must come before `context` is read. ICU also calls when the converter closes, and in
  // Write the replacements, declared after the converter, are gone by then.
  if (reason > UCNV_IRREGULAR) return;
  *error = U_ZERO_ERROR;
  const auto& replacements = *static_cast<const Replacements*>(context);
  // Writes the byte itself, past ICU's table, so that the sign survives a round trip through
  // ReplaceBytes.
  if (replacements.codePage == 852 && character == U'\u00AC') {
    ucnv_cbFromUWriteBytes(target, &kNotSign852, 1, 0, error);
    return;
  }
  // Where U+FFFD cannot be written either, it comes back here.
  const char16_t replacement = character == U'\uFFFD'      ? u'?'
                               : U_IS_SURROGATE(character) ? replacements.surrogate
                                                           : replacements.character;
  const char16_t* source = &replacement;
  // The replacement goes through the converter again. An unpaired surrogate in plain Encode
  // becomes U+FFFD, which utf-8 writes as EF BF BD; iso-8859-1 has no byte for it, so the second
  // call makes it "?".
  ucnv_cbFromUWriteUChars(target, &source, source + 1, 0, error);
}

// Runs ucnv_toUnicode or ucnv_fromUnicode over all of `source`.
template <typename To, typename From>
std::basic_string<To> Convert(auto* run, UConverter* converter, std::basic_string_view<From> source,
                              const CodePageEntry& page) {
  std::basic_string<To> result;
  const From* position = source.data();
  const From* sourceEnd = position + source.size();
  UErrorCode error;
  // ICU moves `position` and `end` along, and reports an overflow while output is left. So 3000
  // ASCII bytes decode in pieces of 1024, 1024 and 952 units. The error must be cleared before
  // each call, since ICU does nothing when it comes in with a failure.
  do {
    To piece[1024];
    To* end = piece;
    error = U_ZERO_ERROR;
    // `true` says that no more input follows, so a character cut off at the end is reported
    // instead of being kept for a later call.
    run(converter, &end, std::end(piece), &position, sourceEnd, nullptr, true, &error);
    result.append(piece, end);
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  Require(error, page);
  return result;
}

// Serves both forms of Encode. `character` stands in for what the page lacks, `surrogate` for
// unpaired surrogates.
std::string Write(const CodePageEntry& page, TextView text, char16_t character,
                  char16_t surrogate) {
  const Converter converter = Open(page);
  const size_t mistaken = CountMistaken(converter.get(), page.codePage);
  Text units(text);
  // Where the tables are mixed up, U+001A becomes U+001C here, for which ICU then writes the
  // intended byte 0x1A.
  Exchange(units, kMeant.substr(0, mistaken), kTaken.substr(0, mistaken));
  // ICU keeps the address, not a copy, so this must live until Convert returns.
  const Replacements replacements{page.codePage, character, surrogate};
  UErrorCode error = U_ZERO_ERROR;
  ucnv_setFromUCallBack(converter.get(), ReplaceCharacter, &replacements, nullptr, nullptr, &error);
  return Convert<char>(ucnv_fromUnicode, converter.get(), TextView(units), page);
}

}  // namespace

// Both constructors throw on a null entry, so the other methods follow `entry_` without a check.
Encoding::Encoding(int codePage) : entry_(Find(codePage)) {
  if (!entry_) {
    throw NotSupportedException("No encoding has the code page " + std::to_string(codePage) + ".");
  }
}

// ICU wants names that end with a zero, which a view need not have; hence the copy.
Encoding::Encoding(std::string_view name) : entry_(Find(std::string(name))) {
  if (!entry_) throw NotSupportedException("No encoding is called \"" + std::string(name) + "\".");
}

// Tells of the table alone: a listed page can still make Decode or Encode throw where ICU has no
// converter for it.
bool Encoding::IsKnown(int codePage) { return Find(codePage); }

int Encoding::CodePage() const { return entry_->codePage; }

std::string_view Encoding::Name() const { return entry_->name; }

// Opens a converter for each call, so it can throw, and a caller in a loop should keep the result.
// It is 3 for utf-8, whose four-byte characters take two units.
int Encoding::MaxBytesPerUnit() const { return ucnv_getMaxCharSize(Open(*entry_).get()); }

Text Encoding::Decode(std::string_view bytes) const {
  const Converter converter = Open(*entry_);
  const size_t mistaken = CountMistaken(converter.get(), entry_->codePage);
  UErrorCode error = U_ZERO_ERROR;
  ucnv_setToUCallBack(converter.get(), ReplaceBytes, entry_, nullptr, nullptr, &error);
  Text text = Convert<char16_t>(ucnv_toUnicode, converter.get(), bytes, *entry_);
  // The reverse of the exchange in Write, and after the conversion, because it works on what ICU
  // has read.
  Exchange(text, kTaken.substr(0, mistaken), kMeant.substr(0, mistaken));
  return text;
}

std::string Encoding::Encode(TextView text) const { return Write(*entry_, text, u'?', u'\uFFFD'); }

std::string Encoding::Encode(TextView text, char16_t replacement) const {
  return Write(*entry_, text, replacement, replacement);
}

}  // namespace korvo::text
