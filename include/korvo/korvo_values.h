/* The values that barcodes are described with and that a program may need beside them. Include
   korvo_barcode.h, which tells how handles, texts, arrays and errors work and includes this file.
 */
#ifndef KORVO_VALUES_H_
#define KORVO_VALUES_H_

#include "korvo/korvo_barcode.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* ---- Cultures ----

   A culture is a language, mostly with a region, and how people write numbers and dates there. It
   has a name like "de-CH"; the empty name is that of the invariant culture, which is the same on
   every machine. Numbers, dates and time spans are written and read as the culture of the calling
   thread has it; at first that is the culture of the user. */

/* Shared cultures, which nobody can change. A name that is not known fails; letter case does not
   matter. NA: with the comparison and letter case rules of a second culture. */
KorvoHandle CultureInfo_get_InvariantCulture(char** error);
KorvoHandle CultureInfo_GetCultureInfo(int32_t identifier, char** error);
KorvoHandle CultureInfo_GetCultureInfoN(const char* name, char** error);
KorvoHandle CultureInfo_GetCultureInfoNA(const char* name, const char* alternate, char** error);
KorvoHandle CultureInfo_GetCultureInfoByIetfLanguageTag(const char* tag, char** error);
KorvoHandle CultureInfo_get_InstalledUICulture(char** error);

/* Handles of the invariant culture and all languages (1), of all languages with a region (2), or of
   both (3). */
IntPtrArray CultureInfo_GetCultures(int32_t types, char** error);

/* New cultures that can be changed. CultureInfo_CreateSpecificCulture adds the usual region to a
   language without one. */
KorvoHandle CultureInfo_CreateSpecificCulture(const char* name, char** error);
KorvoHandle CultureInfo_Clone(KorvoHandle culture, char** error);

/* The same culture, read-only, and the one whose texts a terminal can show. */
KorvoHandle CultureInfo_ReadOnly(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_GetConsoleFallbackUICulture(KorvoHandle culture, char** error);

/* The culture that the calling thread writes and reads with, and the one in whose language it gets
   names (UI). Where a thread has none of its own, the default of the process holds, which is 0
   until it is set, and unset by 0. */
KorvoHandle CultureInfo_get_CurrentCulture(char** error);
void CultureInfo_set_CurrentCulture(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_get_CurrentUICulture(char** error);
void CultureInfo_set_CurrentUICulture(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_get_DefaultThreadCurrentCulture(char** error);
void CultureInfo_set_DefaultThreadCurrentCulture(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_get_DefaultThreadCurrentUICulture(char** error);
void CultureInfo_set_DefaultThreadCurrentUICulture(KorvoHandle culture, char** error);

/* Names: "de-DE", the same with a sort order that is not the usual one ("de-DE_phoneb"), in the
   language of the thread, in its own and in English; then the codes of its language. */
char* CultureInfo_get_Name(KorvoHandle culture, char** error);
char* CultureInfo_ToString(KorvoHandle culture, char** error);
char* CultureInfo_get_DisplayName(KorvoHandle culture, char** error);
char* CultureInfo_get_NativeName(KorvoHandle culture, char** error);
char* CultureInfo_get_EnglishName(KorvoHandle culture, char** error);
char* CultureInfo_get_TwoLetterISOLanguageName(KorvoHandle culture, char** error);
char* CultureInfo_get_ThreeLetterISOLanguageName(KorvoHandle culture, char** error);
char* CultureInfo_get_ThreeLetterWindowsLanguageName(KorvoHandle culture, char** error);
char* CultureInfo_get_IetfLanguageTag(KorvoHandle culture, char** error);

/* The Windows identifier, 4096 for cultures without one. Types: 1 a language alone, 2 one with a
   region, each with 4. */
int32_t CultureInfo_get_LCID(KorvoHandle culture, char** error);
int32_t CultureInfo_get_KeyboardLayoutId(KorvoHandle culture, char** error);
int32_t CultureInfo_get_CultureTypes(KorvoHandle culture, char** error);
uint8_t CultureInfo_get_IsNeutralCulture(KorvoHandle culture, char** error);
uint8_t CultureInfo_get_UseUserOverride(KorvoHandle culture, char** error);
uint8_t CultureInfo_get_IsReadOnly(KorvoHandle culture, char** error);

/* "de" for "de-CH", in the end the invariant culture. */
KorvoHandle CultureInfo_get_Parent(KorvoHandle culture, char** error);

/* Parts of a culture, whose members are reached by name: Korvo_GetStringValue(dates,
   "ShortDatePattern", ""). Those of a culture that can be changed can be set, too. */
KorvoHandle CultureInfo_get_CompareInfo(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_get_TextInfo(KorvoHandle culture, char** error);
KorvoHandle CultureInfo_get_NumberFormat(KorvoHandle culture, char** error);
void CultureInfo_set_NumberFormat(KorvoHandle culture, KorvoHandle format, char** error);
KorvoHandle CultureInfo_get_DateTimeFormat(KorvoHandle culture, char** error);
void CultureInfo_set_DateTimeFormat(KorvoHandle culture, KorvoHandle format, char** error);

/* Always 0: no function makes a handle of a kind of format. */
KorvoHandle CultureInfo_GetFormat(KorvoHandle culture, KorvoHandle kind, char** error);

/* Equal cultures have the same name and compare texts alike. */
uint8_t CultureInfo_Equals(KorvoHandle culture, KorvoHandle other, char** error);
int32_t CultureInfo_GetHashCode(KorvoHandle culture, char** error);

/* The culture of the user and the time zone are read again when they are next needed. */
void CultureInfo_ClearCachedData(KorvoHandle culture, char** error);

/* ---- Encodings ----

   How a text becomes bytes. Encodings are shared and cannot be changed; a clone can. Texts go in and
   come out as UTF-8, whatever the encoding. */

/* By code page: 1200 is UTF-16, 65001 UTF-8, 28591 ISO 8859-1, 0 the default, which is UTF-8. By
   name: "utf-8", "shift_jis". The pages of old systems, like 1252, are known from the first
   settings or the first scan on. */
KorvoHandle Encoding_GetEncoding(int32_t codePage, char** error);
KorvoHandle Encoding_GetEncodingN(const char* name, char** error);
KorvoHandle Encoding_get_Default(char** error);
KorvoHandle Encoding_get_ASCII(char** error);
KorvoHandle Encoding_get_Unicode(char** error);
KorvoHandle Encoding_get_BigEndianUnicode(char** error);
KorvoHandle Encoding_get_UTF7(char** error);
KorvoHandle Encoding_get_UTF8(char** error);
KorvoHandle Encoding_get_UTF32(char** error);
KorvoHandle Encoding_Clone(KorvoHandle encoding, char** error);

/* The bytes of a text, without a byte-order mark, and how many they are. */
IntPtrArray Encoding_GetBytesS(KorvoHandle encoding, const char* text, char** error);
int32_t Encoding_GetByteCountS(KorvoHandle encoding, const char* text, char** error);
/* The text of `count` bytes, up to its first U+0000. */
char* Encoding_GetString(KorvoHandle encoding, const uint8_t* data, int32_t count, char** error);

/* From one encoding into another; SDBIC: only `length` of the bytes from `index` on. Four zero bytes
   end the result, which is NULL where it is empty. Encoding_GetByteCountS tells how long it is. */
char* Encoding_Convert(KorvoHandle source, KorvoHandle target, const uint8_t* data, int32_t count,
                       char** error);
char* Encoding_ConvertSDBIC(KorvoHandle source, KorvoHandle target, const uint8_t* data,
                            int32_t count, int32_t index, int32_t length, char** error);

/* The most bytes that so many UTF-16 units can become, and the reverse. */
int32_t Encoding_GetMaxByteCount(KorvoHandle encoding, int32_t units, char** error);
int32_t Encoding_GetMaxCharCount(KorvoHandle encoding, int32_t bytes, char** error);

/* The first three are the same name, as web pages and mails use it; EncodingName is for people. */
char* Encoding_get_WebName(KorvoHandle encoding, char** error);
char* Encoding_get_HeaderName(KorvoHandle encoding, char** error);
char* Encoding_get_BodyName(KorvoHandle encoding, char** error);
char* Encoding_get_EncodingName(KorvoHandle encoding, char** error);
int32_t Encoding_get_CodePage(KorvoHandle encoding, char** error);
int32_t Encoding_get_WindowsCodePage(KorvoHandle encoding, char** error);
uint8_t Encoding_get_IsSingleByte(KorvoHandle encoding, char** error);
uint8_t Encoding_get_IsReadOnly(KorvoHandle encoding, char** error);

/* Whether browsers show and save pages, and mails are read and written, in it. */
uint8_t Encoding_get_IsBrowserDisplay(KorvoHandle encoding, char** error);
uint8_t Encoding_get_IsBrowserSave(KorvoHandle encoding, char** error);
uint8_t Encoding_get_IsMailNewsDisplay(KorvoHandle encoding, char** error);
uint8_t Encoding_get_IsMailNewsSave(KorvoHandle encoding, char** error);

/* Whether every text that it can hold is in a Unicode normalization form: 1 C, 2 D, 5 KC, 6 KD.
   Without F: in form C. */
uint8_t Encoding_IsAlwaysNormalized(KorvoHandle encoding, char** error);
uint8_t Encoding_IsAlwaysNormalizedF(KorvoHandle encoding, int32_t form, char** error);

/* What stands for characters that it cannot write ("?", or U+FFFD in the encodings of Unicode) and
   for bytes that it cannot read (U+FFFD). A clone takes that of another encoding. */
KorvoHandle Encoding_get_EncoderFallback(KorvoHandle encoding, char** error);
void Encoding_set_EncoderFallback(KorvoHandle encoding, KorvoHandle fallback, char** error);
KorvoHandle Encoding_get_DecoderFallback(KorvoHandle encoding, char** error);
void Encoding_set_DecoderFallback(KorvoHandle encoding, KorvoHandle fallback, char** error);

/* Nothing else takes a decoder. */
KorvoHandle Encoding_GetDecoder(KorvoHandle encoding, char** error);

/* Equal encodings have the same code page, byte-order mark and fallbacks. */
uint8_t Encoding_Equals(KorvoHandle encoding, KorvoHandle other, char** error);
int32_t Encoding_GetHashCode(KorvoHandle encoding, char** error);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
