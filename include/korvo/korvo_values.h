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

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
