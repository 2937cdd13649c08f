/* Korvo Barcode: draws barcodes and reads them from images. A barcode drawn and read:

     char* error = NULL;
     KorvoHandle settings = BarcodeSettings_CreateBarcodeSettings(&error);
     BarcodeSettings_set_Type(settings, KORVO_CODE128, &error);
     BarcodeSettings_set_Data(settings, "Hello", &error);
     if (error) return fail(error);
     KorvoHandle generator = BarCodeGenerator_CreateBarCodeGeneratorS(settings, &error);
     if (error) return fail(error);
     IntPtrArray png = BarCodeGenerator_GenerateImageBytes(generator, &error);
     if (error) return fail(error);

     KorvoHandle image = Stream_CreateByBytes((const uint8_t*)png.data[0], png.count, &error);
     if (error) return fail(error);
     char* text = BarcodeScanner_ScanOneS(image, &error);
     if (error) return fail(error);
     printf("%s\n", text);
     Korvo_FreeAllAllocated();

   Errors. The last argument of nearly every function is the error slot: the address of a pointer
   that you set to NULL before the call. If the call fails, the pointer is an error text afterwards,
   and the result is all zero. Success leaves it alone; a further failure replaces it, so look at it
   before you use a result in the next call. The slot itself may be NULL. Every error text ends with
   a colon. "Arg_NullReferenceException:", or what begins with "ArgumentNull_Generic", tells of a
   handle that is 0 or was freed, "Arg_InvalidCastException:" of one to another kind of object.

   Handles. Every object, a colour as well as a stream, is reached through a handle; 0 stands for
   none. A function that returns a handle makes a new one each time, even for an object that has
   one. It keeps the object alive until Korvo_FreeHandle; its number is never used again.

   Texts are UTF-8 and end at the first zero byte: no U+0000 travels in them. A null pointer is read
   as the empty text. What stands in a barcode must be UTF-8; names of files are taken byte for
   byte. Every text and array that a function returns is yours until you free it with
   Korvo_FreeHGlobal (never with free).

   Threads. Any number of them may call at once, and share handles of what nobody changes: several
   may draw with one generator while its settings stay as they are. An object that changes, such as
   settings or a stream, is for one thread at a time.

   Booleans are one byte, 0 or 1. Where a name has several forms, the letters behind it are the
   initials of the arguments: Color_FromArgbRGB takes red, green and blue. */
#ifndef KORVO_BARCODE_H_
#define KORVO_BARCODE_H_

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef uint64_t KorvoHandle;

/* What a function returns that gives several things: 88 bytes, with the entries from byte 4 on.
     handles  up to 10 stand in the entries; of more, entry 0 is the address of an array of them
     texts    entry 0 is the address of an array of text addresses; each text is freed on its own
     bytes    entry 0 is the address of `count` bytes
   All zero: there is no array. */
#pragma pack(push, 4)
typedef struct IntPtrArray {
  int32_t count;
  uint64_t data[10];
  int32_t padding;
} IntPtrArray;
#pragma pack(pop)

/* ---- Types ----

   What a barcode is drawn as, and what a scan may be asked to look for alone. All are drawn but
   KORVO_MICRO_QR. All are read but KORVO_EAN128 (found where all are looked for) and
   KORVO_SINGAPORE_POST_4_STATE. KORVO_MICRO_QR is looked for only where it is asked for. Any other
   number draws a Codabar. */
enum {
  KORVO_CODABAR = 1,
  KORVO_CODE11 = 2,
  KORVO_CODE25 = 3,
  KORVO_INTERLEAVED25 = 4,
  KORVO_CODE39 = 5,
  KORVO_CODE39_EXTENDED = 6,
  KORVO_CODE93 = 7,
  KORVO_CODE93_EXTENDED = 8,
  KORVO_CODE128 = 9,
  KORVO_EAN8 = 10,
  KORVO_EAN13 = 11,
  KORVO_EAN128 = 12,
  KORVO_EAN14 = 13,
  KORVO_SCC14 = 14,
  KORVO_SSCC18 = 15,
  KORVO_ITF14 = 16,
  KORVO_ITF6 = 17,
  KORVO_UPCA = 18,
  KORVO_UPCE = 19,
  KORVO_POSTNET = 20,
  KORVO_PLANET = 21,
  KORVO_MSI = 22,
  KORVO_DATA_MATRIX = 23,
  KORVO_QR_CODE = 24,
  KORVO_PDF417 = 25,
  KORVO_PDF417_MACRO = 26,
  KORVO_RSS14 = 27,
  KORVO_RSS14_TRUNCATED = 28,
  KORVO_RSS_LIMITED = 29,
  KORVO_RSS_EXPANDED = 30,
  KORVO_USPS = 31,
  KORVO_SWISS_POST_PARCEL = 32,
  KORVO_PZN = 33,
  KORVO_OPC = 34,
  KORVO_DEUTSCHE_POST_IDENTCODE = 35,
  KORVO_DEUTSCHE_POST_LEITCODE = 36,
  KORVO_ROYAL_MAIL_4_STATE = 37,
  KORVO_SINGAPORE_POST_4_STATE = 38,
  KORVO_AZTEC = 39,
  KORVO_MICRO_QR = 40,
};

/* Which one for what, and its data as they are typed:

     price label            KORVO_EAN13        401234567890
     carton                 KORVO_ITF14        1401234567890
     parcel, pallet         KORVO_SSCC18       34012345000000001
     what they hold         KORVO_EAN128       (02)04012345123456(37)24(400)PO4711
     medicine               KORVO_DATA_MATRIX  ]d2(01)04012345123456(17)271231(10)AB12(21)7
     the same, QR Code      KORVO_QR_CODE      ]Q3(01)04012345123456(17)271231(10)AB12(21)7
     wristband, small part  KORVO_DATA_MATRIX  any text
     for telephones         KORVO_QR_CODE      any text, such as https://example.org/
     form, delivery note    KORVO_PDF417       any text

   The marks ]d2 and ]Q3 ask for GS1 data; without them, the brackets would stand in the symbol. */

/* What a result says it is: one bit each, no number from above. BarcodeInfo_get_BarCodeReadType
   gives the lower 32, and 0 from KORVO_READ_QR_CODE on. All 64 come by name, as a text:

     KorvoHandle type = Korvo_GetIntPtr(info, "BarCodeReadType", "");
     char* number = Korvo_GetStringValue(type, "ToString", ""); */
#define KORVO_READ_CODABAR (INT64_C(1) << 0)
#define KORVO_READ_CODE11 (INT64_C(1) << 1)
#define KORVO_READ_CODE39 (INT64_C(1) << 2)
#define KORVO_READ_CODE39_EXTENDED (INT64_C(1) << 3)
#define KORVO_READ_CODE93 (INT64_C(1) << 4)
#define KORVO_READ_CODE93_EXTENDED (INT64_C(1) << 5)
#define KORVO_READ_CODE128 (INT64_C(1) << 6)
#define KORVO_READ_GS1_CODE128 (INT64_C(1) << 7)
#define KORVO_READ_EAN8 (INT64_C(1) << 8)
#define KORVO_READ_EAN13 (INT64_C(1) << 9)
#define KORVO_READ_EAN14 (INT64_C(1) << 10)
#define KORVO_READ_SCC14 (INT64_C(1) << 11)
#define KORVO_READ_SSCC18 (INT64_C(1) << 12)
#define KORVO_READ_UPCA (INT64_C(1) << 13)
#define KORVO_READ_UPCE (INT64_C(1) << 14)
#define KORVO_READ_ISBN (INT64_C(1) << 15)
#define KORVO_READ_CODE25 (INT64_C(1) << 16)
#define KORVO_READ_INTERLEAVED25 (INT64_C(1) << 17)
#define KORVO_READ_MATRIX25 (INT64_C(1) << 18)
#define KORVO_READ_ITALIAN_POST25 (INT64_C(1) << 19)
#define KORVO_READ_IATA25 (INT64_C(1) << 20)
#define KORVO_READ_ITF14 (INT64_C(1) << 21)
#define KORVO_READ_ITF6 (INT64_C(1) << 22)
#define KORVO_READ_MSI (INT64_C(1) << 23)
#define KORVO_READ_VIN (INT64_C(1) << 24)
#define KORVO_READ_DEUTSCHE_POST_IDENTCODE (INT64_C(1) << 25)
#define KORVO_READ_DEUTSCHE_POST_LEITCODE (INT64_C(1) << 26)
#define KORVO_READ_OPC (INT64_C(1) << 27)
#define KORVO_READ_PZN (INT64_C(1) << 28)
#define KORVO_READ_PHARMACODE (INT64_C(1) << 29)
#define KORVO_READ_DATA_MATRIX (INT64_C(1) << 30)
#define KORVO_READ_GS1_DATA_MATRIX (INT64_C(1) << 31) /* told as DATA_MATRIX with ]d2 */
#define KORVO_READ_QR_CODE (INT64_C(1) << 32)
#define KORVO_READ_AZTEC (INT64_C(1) << 33)
#define KORVO_READ_PDF417 (INT64_C(1) << 34)
#define KORVO_READ_PDF417_MACRO (INT64_C(1) << 35) /* told as PDF417 */
#define KORVO_READ_MICRO_PDF417 (INT64_C(1) << 36)
#define KORVO_READ_AUSTRALIA_POST (INT64_C(1) << 37)
#define KORVO_READ_POSTNET (INT64_C(1) << 38)
#define KORVO_READ_PLANET (INT64_C(1) << 39)
#define KORVO_READ_USPS (INT64_C(1) << 40)
#define KORVO_READ_ROYAL_MAIL_4_STATE (INT64_C(1) << 41)
#define KORVO_READ_RSS14 (INT64_C(1) << 42)
#define KORVO_READ_RSS14_TRUNCATED (INT64_C(1) << 43) /* told as RSS14 */
#define KORVO_READ_RSS_LIMITED (INT64_C(1) << 44)
#define KORVO_READ_RSS_EXPANDED (INT64_C(1) << 45)
#define KORVO_READ_PATCH_CODE (INT64_C(1) << 46)
#define KORVO_READ_ISSN (INT64_C(1) << 47)
#define KORVO_READ_ISMN (INT64_C(1) << 48)
#define KORVO_READ_SUPPLEMENT (INT64_C(1) << 49)
#define KORVO_READ_AUSTRALIA_POST_PARCEL (INT64_C(1) << 50)
#define KORVO_READ_SWISS_POST_PARCEL (INT64_C(1) << 51)
#define KORVO_READ_CODE16K (INT64_C(1) << 52)
#define KORVO_READ_MICRO_QR (INT64_C(1) << 53)

/* ---- Settings of a barcode ----

   What a generator draws. Every property has a getter and a setter; values are checked when a
   barcode is generated, not before. FontColor, ResolutionType, TextRenderingHint, UseAntiAlias and
   DataMatrixSymbolShape are kept, but change nothing. */

KorvoHandle BarcodeSettings_CreateBarcodeSettings(char** error);

/* What is drawn. Data serves linear symbols, Data2D the others; where one is empty the other is
   taken. SupData holds the two or five digits beside an EAN or UPC.

   A letter or digit is never left out: what a type cannot hold is refused, and the error
   says why. In the last column, when check characters are computed, which are no part of your data:
   "asked" where UseChecksum is KORVO_CHECKSUM_ALWAYS, "usual" unless it is KORVO_CHECKSUM_NEVER.

     KORVO_CODABAR                  digits and -$:/.+                                   none
     KORVO_CODE11                   digits and -                                        usual
     KORVO_CODE25                   digits                                              asked
     KORVO_INTERLEAVED25            digits                                              asked
     KORVO_CODE39                   digits, letters, spaces and -.$/+%                  asked
     KORVO_CODE39_EXTENDED          ASCII characters                                    asked
     KORVO_CODE93                   digits, capitals, spaces and -.$/+%                 always
     KORVO_CODE93_EXTENDED          ASCII characters                                    always
     KORVO_CODE128                  characters up to U+00FF                             always
     KORVO_EAN8                     7 digits                                            always
     KORVO_EAN13                    12 digits                                           always
     KORVO_EAN128                   GS1 elements such as (01)04012345123456(10)AB       always
     KORVO_EAN14                    13 digits                                           always
     KORVO_SCC14                    13 digits                                           always
     KORVO_SSCC18                   17 digits                                           always
     KORVO_ITF14                    13 digits                                           usual
     KORVO_ITF6                     6 digits                                            none
     KORVO_UPCA                     11 digits                                           always
     KORVO_UPCE                     digits: 6, or 7 that begin with 0                   always
     KORVO_POSTNET                  digits: up to 11                                    always
     KORVO_PLANET                   digits: up to 13                                    always
     KORVO_MSI                      digits                                              asked
     KORVO_DATA_MATRIX              any text                                            none
     KORVO_QR_CODE                  any text                                            none
     KORVO_PDF417                   any text                                            none
     KORVO_PDF417_MACRO             any text                                            none
     KORVO_RSS14                    13 digits                                           usual
     KORVO_RSS14_TRUNCATED          13 digits                                           usual
     KORVO_RSS_LIMITED              digits: 13, the first 0 or 1                        usual
     KORVO_RSS_EXPANDED             GS1 elements such as (01)04012345123456(10)AB       none
     KORVO_USPS                     digits: 20, 25, 29 or 31, the second up to 4        none
     KORVO_SWISS_POST_PARCEL        digits: 18 from 99 on, or 8 as in RM12345678CH      always
     KORVO_PZN                      digits: 8 with the check digit, or 6 of an old one  always
     KORVO_OPC                      9 digits                                            usual
     KORVO_DEUTSCHE_POST_IDENTCODE  11 digits                                           always
     KORVO_DEUTSCHE_POST_LEITCODE   13 digits                                           always
     KORVO_ROYAL_MAIL_4_STATE       digits and letters                                  always
     KORVO_SINGAPORE_POST_4_STATE   6 digits                                            always
     KORVO_AZTEC                    any text                                            none

   Numbers may be typed as people write them, with spaces, hyphens and brackets, "ISBN", "GTIN" and
   the like before them, and a trade item number with (01) or zeros in front. A check digit that is
   typed, too, gives way to the computed one: an EAN-13 comes as 12 or 13 digits, and a wrong 13th
   is replaced without a word.

   Count the digits yourself: where the table has one number of them, shorter data get zeros behind
   (an SSCC and a postal code in front), and an EAN-13 that lost a digit becomes another article's.
   An odd number of digits in KORVO_INTERLEAVED25 gets a 0 in front, small letters in KORVO_CODE39
   and KORVO_ROYAL_MAIL_4_STATE become capitals. Letters A to D at both ends of KORVO_CODABAR start
   and stop it, instead of the settings'.

   Any text is held as Latin-1, or as UTF-8 where that lacks a character.

   GS1 elements come with their check digits: (00) has 18 digits, (01) and (02) have 14. Neither
   these nor dates are checked, and KORVO_EAN128 takes any identifiers and lengths; KORVO_SSCC18 and
   KORVO_EAN14 compute the digit. Spaces are left out.

   What a scan tells can be drawn again, but for a PZN of 8 digits: 49088029 is told as -4908802,
   which may as well be an old PZN with its check digit, and is refused. */
int32_t BarcodeSettings_get_Type(KorvoHandle settings, char** error);
void BarcodeSettings_set_Type(KorvoHandle settings, int32_t value, char** error);
char* BarcodeSettings_get_Data(KorvoHandle settings, char** error);
void BarcodeSettings_set_Data(KorvoHandle settings, const char* value, char** error);
char* BarcodeSettings_get_Data2D(KorvoHandle settings, char** error);
void BarcodeSettings_set_Data2D(KorvoHandle settings, const char* value, char** error);
char* BarcodeSettings_get_SupData(KorvoHandle settings, char** error);
void BarcodeSettings_set_SupData(KorvoHandle settings, const char* value, char** error);

/* Lengths, and what they are at first:

     X                        0.6      width of a module: the narrowest bar, or a square
     Y                        2        height of a row of PDF417: 3 times X is usual
     BarHeight                15       height of linear symbols
     LeftMargin, RightMargin  4        see below
     TopMargin, BottomMargin  1
     TextMargin               1        between the bars and their text
     TopTextMargin            0        above the upper caption
     SupSpace                 4        before a supplement
     BorderWidth              1
     ImageWidth, ImageHeight  100, 60  of the picture, where AutoResize is 0

   They are in this unit, millimetres at first. A new unit converts nothing: set all of them again.
   Postal codes take only an X and a BarHeight that their post allows.

   Resolutions are in dots per inch, 96 at first, as screens have them: set those of your printer,
   and X to a number of its pixels, for fractions are cut off. At 300 dpi, an X of 0.25 mm prints 2
   pixels, 0.17 mm, and one of 0.254 prints 3. Nothing but the picture gets more than 999 pixels.

   The margins are the quiet zone, without which nobody finds the symbol. Set them with X: an EAN-13
   needs 11 times X on its left and 7 times on its right, most other linear symbols 10 times on
   either side, a QR Code 4 times all around, PDF417 2 times, Data Matrix once, Aztec none. At first
   they are 6.7 times X, above and below 1.7. */
enum {
  KORVO_UNIT_DISPLAY = 1, /* 1/75 inch */
  KORVO_UNIT_PIXEL = 2,
  KORVO_UNIT_POINT = 3, /* 1/72 inch */
  KORVO_UNIT_INCH = 4,
  KORVO_UNIT_DOCUMENT = 5, /* 1/300 inch */
  KORVO_UNIT_MILLIMETER = 6,
};
int32_t BarcodeSettings_get_Unit(KorvoHandle settings, char** error);
void BarcodeSettings_set_Unit(KorvoHandle settings, int32_t value, char** error);
float BarcodeSettings_get_DpiX(KorvoHandle settings, char** error);
void BarcodeSettings_set_DpiX(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_DpiY(KorvoHandle settings, char** error);
void BarcodeSettings_set_DpiY(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_X(KorvoHandle settings, char** error);
void BarcodeSettings_set_X(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_Y(KorvoHandle settings, char** error);
void BarcodeSettings_set_Y(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_BarHeight(KorvoHandle settings, char** error);
void BarcodeSettings_set_BarHeight(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_LeftMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_LeftMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_TopMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_RightMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_RightMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_BottomMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_BottomMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_SupSpace(KorvoHandle settings, char** error);
void BarcodeSettings_set_SupSpace(KorvoHandle settings, float value, char** error);

enum {
  KORVO_RESOLUTION_GRAPHICS = 0,
  KORVO_RESOLUTION_USE_DPI = 1,
  KORVO_RESOLUTION_PRINTER = 2,
};
int32_t BarcodeSettings_get_ResolutionType(KorvoHandle settings, char** error);
void BarcodeSettings_set_ResolutionType(KorvoHandle settings, int32_t value, char** error);

/* The picture takes the size of the symbol, unless AutoResize is 0: then the symbol stands in the
   middle of ImageWidth x ImageHeight, whatever the margins, and bars that are too high are cut. X
   stays; GenerateImageBytesB chooses it. Rotate turns the picture clockwise by degrees. */
int32_t BarcodeSettings_get_AutoResize(KorvoHandle settings, char** error);
void BarcodeSettings_set_AutoResize(KorvoHandle settings, uint8_t value, char** error);
float BarcodeSettings_get_ImageWidth(KorvoHandle settings, char** error);
void BarcodeSettings_set_ImageWidth(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_ImageHeight(KorvoHandle settings, char** error);
void BarcodeSettings_set_ImageHeight(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_Rotate(KorvoHandle settings, char** error);
void BarcodeSettings_set_Rotate(KorvoHandle settings, float value, char** error);

/* How much wider a wide bar is than a narrow one, 3 at first: 2 to 5, and 2.5 draws 3. */
float BarcodeSettings_get_WideNarrowRatio(KorvoHandle settings, char** error);
void BarcodeSettings_set_WideNarrowRatio(KorvoHandle settings, float value, char** error);

/* Columns and rows, 0 at first:

     PDF417       as few columns as 90 rows allow, 108 letters 18 cm high. XYRatio makes the data
                  so many times as wide as high: with 2, X 0.3 and Y 0.9, those letters take
                  5 x 1.5 cm. Or set ColumnCount; RowCount counts only beside it.
     Data Matrix  the smallest square, or RowCount and ColumnCount together: 16 and 48, say. */
float BarcodeSettings_get_XYRatio(KorvoHandle settings, char** error);
void BarcodeSettings_set_XYRatio(KorvoHandle settings, float value, char** error);
int32_t BarcodeSettings_get_ColumnCount(KorvoHandle settings, char** error);
void BarcodeSettings_set_ColumnCount(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_RowCount(KorvoHandle settings, char** error);
void BarcodeSettings_set_RowCount(KorvoHandle settings, int32_t value, char** error);

/* The data as people read them. At first they stand above the bars, and above a matrix symbol, too:
   ShowText 0 leaves them out, which helps readers that seek a Data Matrix only in the middle of a
   picture. Font styles may be added up; sizes are in points, 8 at first and 14 for captions. */
enum {
  KORVO_ALIGN_LEFT = 0,
  KORVO_ALIGN_CENTER = 1,
  KORVO_ALIGN_RIGHT = 2,
};
enum {
  KORVO_FONT_REGULAR = 0,
  KORVO_FONT_BOLD = 1,
  KORVO_FONT_ITALIC = 2,
  KORVO_FONT_UNDERLINE = 4,
  KORVO_FONT_STRIKEOUT = 8,
};
int32_t BarcodeSettings_get_ShowText(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowText(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_ShowTextOnBottom(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowTextOnBottom(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_TextAlignment(KorvoHandle settings, char** error);
void BarcodeSettings_set_TextAlignment(KorvoHandle settings, int32_t value, char** error);
float BarcodeSettings_get_TextMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_TextMargin(KorvoHandle settings, float value, char** error);
void BarcodeSettings_SetTextFont(KorvoHandle settings, const char* familyName, int32_t style,
                                 float size, char** error);
KorvoHandle BarcodeSettings_get_FontColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_FontColor(KorvoHandle settings, KorvoHandle value, char** error);

/* Captions above and below the symbol, drawn where they are shown and not empty. */
char* BarcodeSettings_get_TopText(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopText(KorvoHandle settings, const char* value, char** error);
int32_t BarcodeSettings_get_ShowTopText(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowTopText(KorvoHandle settings, uint8_t value, char** error);
KorvoHandle BarcodeSettings_get_TopTextColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopTextColor(KorvoHandle settings, KorvoHandle value, char** error);
int32_t BarcodeSettings_get_TopTextAligment(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopTextAligment(KorvoHandle settings, int32_t value, char** error);
float BarcodeSettings_get_TopTextMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopTextMargin(KorvoHandle settings, float value, char** error);
void BarcodeSettings_SetTopTextFont(KorvoHandle settings, const char* familyName, int32_t style,
                                    float size, char** error);
char* BarcodeSettings_get_BottomText(KorvoHandle settings, char** error);
void BarcodeSettings_set_BottomText(KorvoHandle settings, const char* value, char** error);
int32_t BarcodeSettings_get_ShowBottomText(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowBottomText(KorvoHandle settings, uint8_t value, char** error);
KorvoHandle BarcodeSettings_get_BottomTextColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_BottomTextColor(KorvoHandle settings, KorvoHandle value, char** error);
int32_t BarcodeSettings_get_BottomTextAligment(KorvoHandle settings, char** error);
void BarcodeSettings_set_BottomTextAligment(KorvoHandle settings, int32_t value, char** error);
void BarcodeSettings_SetBottomTextFont(KorvoHandle settings, const char* familyName, int32_t style,
                                       float size, char** error);

/* Background and border. Bars are black; a background that is as dark is refused. */
enum {
  KORVO_DASH_SOLID = 0,
  KORVO_DASH_DASH = 1,
  KORVO_DASH_DOT = 2,
  KORVO_DASH_DASH_DOT = 3,
  KORVO_DASH_DASH_DOT_DOT = 4,
};
KorvoHandle BarcodeSettings_get_BackColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_BackColor(KorvoHandle settings, KorvoHandle value, char** error);
int32_t BarcodeSettings_get_HasBorder(KorvoHandle settings, char** error);
void BarcodeSettings_set_HasBorder(KorvoHandle settings, uint8_t value, char** error);
float BarcodeSettings_get_BorderWidth(KorvoHandle settings, char** error);
void BarcodeSettings_set_BorderWidth(KorvoHandle settings, float value, char** error);
KorvoHandle BarcodeSettings_get_BorderColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_BorderColor(KorvoHandle settings, KorvoHandle value, char** error);
int32_t BarcodeSettings_get_BorderDashStyle(KorvoHandle settings, char** error);
void BarcodeSettings_set_BorderDashStyle(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_UseAntiAlias(KorvoHandle settings, char** error);
void BarcodeSettings_set_UseAntiAlias(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_TextRenderingHint(KorvoHandle settings, char** error);
void BarcodeSettings_set_TextRenderingHint(KorvoHandle settings, int32_t value, char** error);

/* Check characters that the symbology leaves to you. ShowCheckSumChar shows those of Code 128. */
enum {
  KORVO_CHECKSUM_BY_SYMBOLOGY = 1,
  KORVO_CHECKSUM_ALWAYS = 2,
  KORVO_CHECKSUM_NEVER = 4,
};
int32_t BarcodeSettings_get_UseChecksum(KorvoHandle settings, char** error);
void BarcodeSettings_set_UseChecksum(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_ShowCheckSumChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowCheckSumChar(KorvoHandle settings, uint8_t value, char** error);

/* Codabar starts and stops with 'A', 'B', 'C' or 'D'. */
int32_t BarcodeSettings_get_CodabarStartChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_CodabarStartChar(KorvoHandle settings, uint16_t value, char** error);
int32_t BarcodeSettings_get_CodabarStopChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_CodabarStopChar(KorvoHandle settings, uint16_t value, char** error);
int32_t BarcodeSettings_get_ShowStartCharAndStopChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowStartCharAndStopChar(KorvoHandle settings, uint8_t value,
                                                  char** error);

/* The set that a Code 128 starts in: the best one at first. */
enum {
  KORVO_CODE128_SET_A = 0,
  KORVO_CODE128_SET_B = 1,
  KORVO_CODE128_SET_C = 2,
  KORVO_CODE128_AUTO = 3,
};
int32_t BarcodeSettings_get_Code128SetMode(KorvoHandle settings, char** error);
void BarcodeSettings_set_Code128SetMode(KorvoHandle settings, int32_t value, char** error);

/* Bars around an ITF-14, or only above and below it. */
enum {
  KORVO_BEARER_NONE = 0,
  KORVO_BEARER_FRAME = 1,
  KORVO_BEARER_LINES = 2,
};
int32_t BarcodeSettings_get_ITF14BearerBars(KorvoHandle settings, char** error);
void BarcodeSettings_set_ITF14BearerBars(KorvoHandle settings, int32_t value, char** error);

/* PDF417. KORVO_PDF417_AUTO stores bytes; for ASCII, KORVO_PDF417_TEXT takes up to 40 percent less
   room. Signs that a mode lacks are dropped, letters refused. In texts of Latin-1, ~A to ~Z stand
   for the control characters 1 to 26, ~000 to ~255 for any, and ~~ for a tilde; KORVO_PDF417_BYTE
   takes them as they are. The levels of error correction go from 0, as at first, which corrects
   nothing, to 8. Of a macro symbol, one of several that hold a text: the number of the file, -1 for
   none, and of the part, from 0. A scan tells neither. */
enum {
  KORVO_PDF417_AUTO = 0,
  KORVO_PDF417_TEXT = 1,
  KORVO_PDF417_NUMERIC = 2,
  KORVO_PDF417_BYTE = 3,
};
int32_t BarcodeSettings_get_Pdf417DataMode(KorvoHandle settings, char** error);
void BarcodeSettings_set_Pdf417DataMode(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_Pdf417ECL(KorvoHandle settings, char** error);
void BarcodeSettings_set_Pdf417ECL(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_Pdf417Truncated(KorvoHandle settings, char** error);
void BarcodeSettings_set_Pdf417Truncated(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_MacroFileIndex(KorvoHandle settings, char** error);
void BarcodeSettings_set_MacroFileIndex(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_MacroSegmentIndex(KorvoHandle settings, char** error);
void BarcodeSettings_set_MacroSegmentIndex(KorvoHandle settings, int32_t value, char** error);

/* Aztec: the number of layers, -4 to -1 for compact symbols, 0 for the fewest that hold the text;
   and the share of error correction in percent, 5 to 95. */
int32_t BarcodeSettings_get_AztecLayers(KorvoHandle settings, char** error);
void BarcodeSettings_set_AztecLayers(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_AztecErrorCorrection(KorvoHandle settings, char** error);
void BarcodeSettings_set_AztecErrorCorrection(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_DataMatrixSymbolShape(KorvoHandle settings, char** error);
void BarcodeSettings_set_DataMatrixSymbolShape(KorvoHandle settings, int32_t value, char** error);

/* QR Code. Levels correct 7, 15, 25 and 30 percent of the symbol. */
enum {
  KORVO_QR_AUTO = 0,
  KORVO_QR_NUMERIC = 1,
  KORVO_QR_ALPHANUMERIC = 2,
  KORVO_QR_BYTE = 4,
};
enum {
  KORVO_QR_LEVEL_L = 0,
  KORVO_QR_LEVEL_M = 1,
  KORVO_QR_LEVEL_Q = 2,
  KORVO_QR_LEVEL_H = 3,
};
int32_t BarcodeSettings_get_QRCodeDataMode(KorvoHandle settings, char** error);
void BarcodeSettings_set_QRCodeDataMode(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_QRCodeECL(KorvoHandle settings, char** error);
void BarcodeSettings_set_QRCodeECL(KorvoHandle settings, int32_t value, char** error);

/* A picture in the middle of a QR Code, from a file or a stream, in any format that a scan takes.
   One that cannot be read fails, and the old one stays. */
void BarcodeSettings_SetQRCodeLogoImage(KorvoHandle settings, const char* path, char** error);
void BarcodeSettings_SetQRCodeLogoImageI(KorvoHandle settings, KorvoHandle stream, char** error);

/* ---- Drawing ---- */

/* A generator shares its settings: what changes in them shows in the next picture. */
KorvoHandle BarCodeGenerator_CreateBarCodeGeneratorS(KorvoHandle settings, char** error);

/* The bytes of a PNG file. */
IntPtrArray BarCodeGenerator_GenerateImageBytes(KorvoHandle generator, char** error);

/* The bare pixels of a picture that has this size, Size_CreateWH(50, 20, &error) for 50 x 20 in the
   settings' unit; AutoResize tells how a PNG gets one. X becomes the largest that leaves 10 modules
   clear beside bars and 2 around other symbols; of Y only its ratio to X counts. BarHeight and the
   margins stay: bars of 15 mm do not fit into 20 mm with their text, those of 12 do.

   Rows stand from the top, four bytes a pixel, red, green, blue and alpha, the colours multiplied
   by alpha. In KORVO_UNIT_PIXEL, 500 x 120 gives 500 * 120 * 4 bytes; in others, fractions of
   pixels are dropped: 30 mm at 96 dpi are 113 pixels. */
IntPtrArray BarCodeGenerator_GenerateImageBytesB(KorvoHandle generator, KorvoHandle size,
                                                 char** error);

/* Copies data, sizes and layout, but not type, colours and fonts. */
void BarCodeGenerator_CopySettings(KorvoHandle unused, KorvoHandle destination, KorvoHandle source,
                                   char** error);

/* ---- Reading ----

   Letters behind a name tell its arguments: F a file, S a stream, B a type to look for alone, I
   whether the check characters follow each text. Type 0 stands for all types, KORVO_MICRO_QR left
   out. KORVO_EAN14, KORVO_SCC14 and KORVO_SSCC18 give every Code 128, whatever it holds.
   Where all types are asked for, Identcodes, Leitcodes and OPCs are told as Interleaved 2 of 5 with
   their check digit, and some Leitcodes as ITF-14 without it: ask for their type alone.

   Pictures may be PNG, JPEG, BMP, GIF, TIFF, WMF or EMF files or icons. Of several pages or frames
   only the first is read. WebP, HEIF, JPEG 2000, PNM, SVG and PDF files are refused.

   A picture may have 150 million pixels, 32,767 on a side, in a file of 1 GB. A scan takes up to 5
   bytes of memory for each pixel from 20 million on. It may take more while it loads what is itself
   larger: a file of 4 bytes a pixel, or a progressive JPEG of four inks.

   A picture without a barcode is no error: it gives no texts, or an empty one. `count` is 0 then,
   but data[0] is an address all the same, and freed like any other. A file that was cut off is read
   as far as it goes, and is an error only where that shows no barcode.

   Texts come without their check digits: an EAN-13 as 12 digits, and as 13 with the I forms. These
   add what each type checks itself with: a digit to numbers, two characters to Code 93, and to Code
   128 and its relatives the character that stands for the check value, which people cannot read.
   Leave them to EAN, UPC, ITF-14 and the like. Check characters that a type need not have, as those
   of Code 39, are part of its text.

   GS1 data looks different in each type; <GS> is the character U+001D:

     GS1-128           (01)04012345123456(10)AB(21)7
     as KORVO_CODE128  ]C1010401234512345610AB<GS>217
     DataBar Expanded  (01)0401234512345610AB<GS>217
     Data Matrix       ]d2010401234512345610AB<GS>217
     QR Code           ]Q3010401234512345610AB<GS>217 */

/* The texts of all symbols: linear ones come first, and where they stand only ScanInfo tells. */
IntPtrArray BarcodeScanner_Scan(const char* path, int32_t type, char** error);
IntPtrArray BarcodeScanner_ScanF(const char* path, char** error);
IntPtrArray BarcodeScanner_ScanFI(const char* path, uint8_t includeCheckSum, char** error);
IntPtrArray BarcodeScanner_ScanFBI(const char* path, int32_t type, uint8_t includeCheckSum,
                                   char** error);
IntPtrArray BarcodeScanner_ScanS(KorvoHandle stream, char** error);
IntPtrArray BarcodeScanner_ScanSI(KorvoHandle stream, uint8_t includeCheckSum, char** error);
IntPtrArray BarcodeScanner_ScanSBI(KorvoHandle stream, int32_t type, uint8_t includeCheckSum,
                                   char** error);

/* The first of these texts. */
char* BarcodeScanner_ScanOne(const char* path, char** error);
char* BarcodeScanner_ScanOneFI(const char* path, uint8_t includeCheckSum, char** error);
char* BarcodeScanner_ScanOneFBI(const char* path, int32_t type, uint8_t includeCheckSum,
                                char** error);
char* BarcodeScanner_ScanOneS(KorvoHandle stream, char** error);
char* BarcodeScanner_ScanOneSI(KorvoHandle stream, uint8_t includeCheckSum, char** error);
char* BarcodeScanner_ScanOneSBI(KorvoHandle stream, int32_t type, uint8_t includeCheckSum,
                                char** error);

/* All symbols with what is known of them. Without any, the array is all zero. */
IntPtrArray BarcodeScanner_ScanInfo(const char* path, char** error);
IntPtrArray BarcodeScanner_ScanInfoFB(const char* path, int32_t type, char** error);

/* What is known of one symbol: its text, its type (0 for many: KORVO_READ tells how to get these),
   its check characters, and its four corners as points. These count pixels as the file stores them,
   even where a camera noted in a JPEG that the picture is to be turned; a TIFF is turned first.

   BarcodeInfo_ToString gives all of it in a line for people: "DataString: Hello; BarCodeReadType:
   Code128; Vertexes: {X=15,Y=25}, ...". It says OneCode for USPS, RM4SCC for Royal Mail and Databar
   for RSS. The text may hold anything, also "; BarCodeReadType: ": the last one in the line is the
   true one. */
int32_t BarcodeInfo_get_BarCodeReadType(KorvoHandle info, char** error);
void BarcodeInfo_set_BarCodeReadType(KorvoHandle info, int32_t value, char** error);
IntPtrArray BarcodeInfo_get_Vertexes(KorvoHandle info, char** error);
char* BarcodeInfo_get_DataString(KorvoHandle info, char** error);
void BarcodeInfo_set_DataString(KorvoHandle info, const char* text, char** error);
char* BarcodeInfo_ToString(KorvoHandle info, char** error);
char* BarcodeInfo_checkSum(KorvoHandle info, char** error);

/* ---- Streams ----

   Bytes in memory or in a file. Positions and lengths count bytes. A stream is for one thread at a
   time. */

/* Stream_Create grows with what is written; Stream_CreateByBytes holds a copy of the bytes and
   never more than as many; Stream_CreateByFile opens a file and creates it where it is missing, and
   one that may not be written is opened all the same, to be read; Stream_Null holds nothing. */
KorvoHandle Stream_Create(char** error);
KorvoHandle Stream_CreateByFile(const char* path, char** error);
KorvoHandle Stream_CreateByBytes(const uint8_t* data, int32_t count, char** error);
KorvoHandle Stream_Null(KorvoHandle unused, char** error);

/* The same as Stream_CreateByBytes, without an error slot: 0 where it fails. */
KorvoHandle Korvo_CreateStream(const uint8_t* data, int32_t length);

/* The whole content, wherever the stream stands. Stream_ToArray moves it back to the start. */
IntPtrArray Stream_Save(KorvoHandle stream, char** error);
IntPtrArray Stream_ToArray(KorvoHandle stream, char** error);

/* Replaces what the file held. Where the disk has no room for it, the old content stays. */
void Stream_SaveToFile(KorvoHandle stream, const char* path, char** error);

/* Origins: 0 the start, 1 the position, 2 the end. */
uint8_t Stream_get_CanRead(KorvoHandle stream, char** error);
uint8_t Stream_get_CanWrite(KorvoHandle stream, char** error);
uint8_t Stream_get_CanSeek(KorvoHandle stream, char** error);
int64_t Stream_get_Length(KorvoHandle stream, char** error);
int64_t Stream_get_Position(KorvoHandle stream, char** error);
void Stream_set_Position(KorvoHandle stream, int64_t position, char** error);
int64_t Stream_Seek(KorvoHandle stream, int64_t offset, int32_t origin, char** error);
void Stream_SetLength(KorvoHandle stream, int64_t length, char** error);
uint8_t Stream_get_CanTimeout(KorvoHandle stream, char** error);

/* Stream_ReadByte gives -1 at the end. */
int32_t Stream_ReadByte(KorvoHandle stream, char** error);
void Stream_WriteByte(KorvoHandle stream, uint8_t byte, char** error);
void Stream_Flush(KorvoHandle stream, char** error);
void Stream_Close(KorvoHandle stream, char** error);
void Stream_Dispose(KorvoHandle stream, char** error);

/* From the position of the source to its end. */
void Stream_CopyTo(KorvoHandle source, KorvoHandle destination, char** error);
void Stream_CopyToDB(KorvoHandle source, KorvoHandle destination, int32_t bufferSize, char** error);

/* These are done when they return; the task that they give is finished. */
KorvoHandle Stream_FlushAsync(KorvoHandle stream, char** error);
KorvoHandle Stream_FlushAsyncC(KorvoHandle stream, KorvoHandle token, char** error);
KorvoHandle Stream_CopyToAsync(KorvoHandle source, KorvoHandle destination, int32_t bufferSize,
                               KorvoHandle token, char** error);
KorvoHandle Stream_CopyToAsyncD(KorvoHandle source, KorvoHandle destination, char** error);
KorvoHandle Stream_CopyToAsyncDB(KorvoHandle source, KorvoHandle destination, int32_t bufferSize,
                                 char** error);

/* No stream supports these: they fail. */
int32_t Stream_EndRead(KorvoHandle stream, KorvoHandle operation, char** error);
int32_t Stream_get_ReadTimeout(KorvoHandle stream, char** error);
void Stream_set_ReadTimeout(KorvoHandle stream, int32_t milliseconds, char** error);
int32_t Stream_get_WriteTimeout(KorvoHandle stream, char** error);
void Stream_set_WriteTimeout(KorvoHandle stream, int32_t milliseconds, char** error);

/* ---- Freeing ---- */

/* Korvo_FreeAllAllocated frees every handle, text and array at once; no other call may be running.
   Korvo_LogDebug has no effect. */
void Korvo_FreeHandle(KorvoHandle handle);
void Korvo_FreeHGlobal(void* block);
void Korvo_FreeAllAllocated(void);
void Korvo_LogDebug(int32_t flag);

/* ---- Access by name ----

   For languages that wrap objects rather than functions. These have no error slot: a call that
   cannot be carried out gives 0 and changes nothing. */

/* Any member of any object by its name, as in Korvo_GetIntValue(size, "Width", ""). The getter must
   be the one for the member's type. None is for a float, such as BarHeight: Korvo_GetIntPtr gives
   it as an object, and that its text: Korvo_GetStringValue(number, "ToString", ""). Only functions
   like BarcodeSettings_set_BarHeight set one.

   Methods take their arguments from the parameter text: "int : 5, string : abc". Item and pair
   separators of your own stand in front of it: "${;:=}int=5;string=abc". Types are int, long,
   double, bool, string, datetime and intptr (a handle). A setter stores into a field, or calls a
   method with the value. */
KorvoHandle Korvo_GetIntPtr(KorvoHandle object, const char* name, const char* parameters);
int32_t Korvo_GetIntValue(KorvoHandle object, const char* name, const char* parameters);
uint8_t Korvo_GetBoolValue(KorvoHandle object, const char* name, const char* parameters);
double Korvo_GetDoubleValue(KorvoHandle object, const char* name, const char* parameters);
char* Korvo_GetStringValue(KorvoHandle object, const char* name, const char* parameters);
KorvoHandle Korvo_GetDateTimeValue(KorvoHandle object, const char* name, const char* parameters);
void Korvo_SetIntPtr(KorvoHandle object, const char* name, KorvoHandle value);
void Korvo_SetIntValue(KorvoHandle object, const char* name, const char* parameters, int32_t value);
void Korvo_SetBoolValue(KorvoHandle object, const char* name, const char* parameters,
                        uint8_t value);
void Korvo_SetDoubleValue(KorvoHandle object, const char* name, const char* parameters,
                          double value);
void Korvo_SetStringValue(KorvoHandle object, const char* name, const char* parameters,
                          const char* value);
void Korvo_SetDateTimeValue(KorvoHandle object, const char* name, const char* parameters,
                            KorvoHandle dateTime);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#include "korvo/korvo_values.h"

#endif
