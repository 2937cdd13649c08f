/* Korvo Barcode: draws barcodes and reads them from images.

   Handles. Every object, a colour as well as a stream, is reached through a handle; 0 stands for
   none. A function that returns a handle makes a new one each time, even for an object that has
   one. It keeps the object alive until Korvo_FreeHandle; its number is never used again.

   Texts are NUL-terminated UTF-8; a null pointer is read as the empty text. Every text and array
   that a function returns is yours until you free it with Korvo_FreeHGlobal (never with free).

   Errors. The last argument of nearly every function is the error slot: the address of a pointer
   that you set to NULL before the call. If the call fails, the pointer is an error text afterwards,
   and the result is all zero. Success leaves it alone. The slot itself may be NULL.

     char* error = NULL;
     KorvoHandle size = Size_CreateWH(3, 4, &error);
     char* text = Size_ToString(size, &error);
     if (error) {
       fprintf(stderr, "%s\n", error);
       Korvo_FreeHGlobal(error);
     }
     Korvo_FreeHGlobal(text);
     Korvo_FreeHandle(size);

   Any number of threads may call at once; one object that changes is for one thread at a time.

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

/* ---- Handles, blocks and members by name ----

   These functions have no error slot: a call that cannot be carried out gives 0 and changes
   nothing. */

/* Korvo_FreeAllAllocated frees every handle and block at once; no other call may be running.
   Korvo_LogDebug has no effect. */
void Korvo_LogDebug(int32_t flag);
void Korvo_FreeHandle(KorvoHandle handle);
void Korvo_FreeHGlobal(void* block);
void Korvo_FreeAllAllocated(void);

/* A colour of four components from 0 to 255, and a stream over a copy of the bytes. */
KorvoHandle Korvo_CreateColor(int32_t alpha, int32_t red, int32_t green, int32_t blue);
KorvoHandle Korvo_CreateStream(const uint8_t* data, int32_t length);

/* Any member of any object by its name, as in Korvo_GetIntValue(size, "Width", ""). Methods take
   their arguments from the parameter text: "int : 5, string : abc". Item and pair separators of
   your own stand in front of it: "${;:=}int=5;string=abc". Types are int, long, double, bool,
   string, datetime and intptr (a handle). A setter stores into a field, or calls a method with the
   value. */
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

/* The symbologies that can be drawn, and asked for when reading. */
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

/* ---- Settings of a barcode ----

   What a generator draws. Every property has a getter and a setter; values are checked when a
   barcode is generated, not before. */

KorvoHandle BarcodeSettings_CreateBarcodeSettings(char** error);

/* What is drawn. Data serves linear symbols, Data2D the others; where one is empty the other is
   taken. SupData holds the two or five digits beside an EAN or UPC. */
int32_t BarcodeSettings_get_Type(KorvoHandle settings, char** error);
void BarcodeSettings_set_Type(KorvoHandle settings, int32_t value, char** error);
char* BarcodeSettings_get_Data(KorvoHandle settings, char** error);
void BarcodeSettings_set_Data(KorvoHandle settings, const char* value, char** error);
char* BarcodeSettings_get_Data2D(KorvoHandle settings, char** error);
void BarcodeSettings_set_Data2D(KorvoHandle settings, const char* value, char** error);
char* BarcodeSettings_get_SupData(KorvoHandle settings, char** error);
void BarcodeSettings_set_SupData(KorvoHandle settings, const char* value, char** error);

/* Lengths are in this unit: 1 display, 2 pixel, 3 point, 4 inch, 5 document, 6 millimetre (at
   first). Resolutions are in dots per inch, 96 at first. */
int32_t BarcodeSettings_get_Unit(KorvoHandle settings, char** error);
void BarcodeSettings_set_Unit(KorvoHandle settings, int32_t value, char** error);
float BarcodeSettings_get_DpiX(KorvoHandle settings, char** error);
void BarcodeSettings_set_DpiX(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_DpiY(KorvoHandle settings, char** error);
void BarcodeSettings_set_DpiY(KorvoHandle settings, float value, char** error);
int32_t BarcodeSettings_get_ResolutionType(KorvoHandle settings, char** error);
void BarcodeSettings_set_ResolutionType(KorvoHandle settings, int32_t value, char** error);

/* The picture takes the size of the symbol, unless AutoResize is 0. Rotate turns it by degrees. */
int32_t BarcodeSettings_get_AutoResize(KorvoHandle settings, char** error);
void BarcodeSettings_set_AutoResize(KorvoHandle settings, uint8_t value, char** error);
float BarcodeSettings_get_ImageWidth(KorvoHandle settings, char** error);
void BarcodeSettings_set_ImageWidth(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_ImageHeight(KorvoHandle settings, char** error);
void BarcodeSettings_set_ImageHeight(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_LeftMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_LeftMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_TopMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_TopMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_RightMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_RightMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_BottomMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_BottomMargin(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_Rotate(KorvoHandle settings, char** error);
void BarcodeSettings_set_Rotate(KorvoHandle settings, float value, char** error);

/* The width of a module and the height of a row; the height of linear symbols; how much wider a
   wide bar is than a narrow one; the space before a supplement. */
float BarcodeSettings_get_X(KorvoHandle settings, char** error);
void BarcodeSettings_set_X(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_Y(KorvoHandle settings, char** error);
void BarcodeSettings_set_Y(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_XYRatio(KorvoHandle settings, char** error);
void BarcodeSettings_set_XYRatio(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_BarHeight(KorvoHandle settings, char** error);
void BarcodeSettings_set_BarHeight(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_WideNarrowRatio(KorvoHandle settings, char** error);
void BarcodeSettings_set_WideNarrowRatio(KorvoHandle settings, float value, char** error);
float BarcodeSettings_get_SupSpace(KorvoHandle settings, char** error);
void BarcodeSettings_set_SupSpace(KorvoHandle settings, float value, char** error);
int32_t BarcodeSettings_get_ColumnCount(KorvoHandle settings, char** error);
void BarcodeSettings_set_ColumnCount(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_RowCount(KorvoHandle settings, char** error);
void BarcodeSettings_set_RowCount(KorvoHandle settings, int32_t value, char** error);

/* The text beside the bars. Alignments: 0 left, 1 centre, 2 right. Font styles: 1 bold, 2 italic, 4
   underlined, 8 struck out, or a sum of them; sizes are in points. FontColor has no effect. */
int32_t BarcodeSettings_get_ShowText(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowText(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_ShowTextOnBottom(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowTextOnBottom(KorvoHandle settings, uint8_t value, char** error);
int32_t BarcodeSettings_get_TextAlignment(KorvoHandle settings, char** error);
void BarcodeSettings_set_TextAlignment(KorvoHandle settings, int32_t value, char** error);
float BarcodeSettings_get_TextMargin(KorvoHandle settings, char** error);
void BarcodeSettings_set_TextMargin(KorvoHandle settings, float value, char** error);
KorvoHandle BarcodeSettings_get_FontColor(KorvoHandle settings, char** error);
void BarcodeSettings_set_FontColor(KorvoHandle settings, KorvoHandle value, char** error);
void BarcodeSettings_SetTextFont(KorvoHandle settings, const char* familyName, int32_t style,
                                 float size, char** error);

/* Captions above and below the symbol. */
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

/* Background and border. */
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

/* Check characters: 1 as the symbology wants them, 2 always, 4 never. */
int32_t BarcodeSettings_get_UseChecksum(KorvoHandle settings, char** error);
void BarcodeSettings_set_UseChecksum(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_ShowCheckSumChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowCheckSumChar(KorvoHandle settings, uint8_t value, char** error);

/* Options of single symbologies. Codabar starts and stops with A, B, C or D. */
int32_t BarcodeSettings_get_CodabarStartChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_CodabarStartChar(KorvoHandle settings, uint16_t value, char** error);
int32_t BarcodeSettings_get_CodabarStopChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_CodabarStopChar(KorvoHandle settings, uint16_t value, char** error);
int32_t BarcodeSettings_get_ShowStartCharAndStopChar(KorvoHandle settings, char** error);
void BarcodeSettings_set_ShowStartCharAndStopChar(KorvoHandle settings, uint8_t value,
                                                  char** error);
int32_t BarcodeSettings_get_Code128SetMode(KorvoHandle settings, char** error);
void BarcodeSettings_set_Code128SetMode(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_ITF14BearerBars(KorvoHandle settings, char** error);
void BarcodeSettings_set_ITF14BearerBars(KorvoHandle settings, int32_t value, char** error);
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
int32_t BarcodeSettings_get_AztecLayers(KorvoHandle settings, char** error);
void BarcodeSettings_set_AztecLayers(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_AztecErrorCorrection(KorvoHandle settings, char** error);
void BarcodeSettings_set_AztecErrorCorrection(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_DataMatrixSymbolShape(KorvoHandle settings, char** error);
void BarcodeSettings_set_DataMatrixSymbolShape(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_QRCodeDataMode(KorvoHandle settings, char** error);
void BarcodeSettings_set_QRCodeDataMode(KorvoHandle settings, int32_t value, char** error);
int32_t BarcodeSettings_get_QRCodeECL(KorvoHandle settings, char** error);
void BarcodeSettings_set_QRCodeECL(KorvoHandle settings, int32_t value, char** error);

/* A picture in the middle of a QR Code, from a file or a stream. */
void BarcodeSettings_SetQRCodeLogoImage(KorvoHandle settings, const char* path, char** error);
void BarcodeSettings_SetQRCodeLogoImageI(KorvoHandle settings, KorvoHandle stream, char** error);

/* ---- Drawing ---- */

/* A generator shares its settings: what changes in them shows in the next picture. */
KorvoHandle BarCodeGenerator_CreateBarCodeGeneratorS(KorvoHandle settings, char** error);

/* The bytes of a PNG file. With a size (B), which is in the unit of the settings: the bare pixels
   of a picture that fits it, rows from the top, four bytes a pixel: red, green, blue, alpha, the
   colours multiplied by alpha. */
IntPtrArray BarCodeGenerator_GenerateImageBytes(KorvoHandle generator, char** error);
IntPtrArray BarCodeGenerator_GenerateImageBytesB(KorvoHandle generator, KorvoHandle size,
                                                 char** error);

/* Copies data, sizes and layout, but not type, colours and fonts. */
void BarCodeGenerator_CopySettings(KorvoHandle unused, KorvoHandle destination, KorvoHandle source,
                                   char** error);

/* ---- Reading ----

   Letters behind a name tell its arguments: F a file, S a stream, B a type to look for alone, I
   whether the check characters follow each text. A picture without a barcode is no error: it gives
   no texts, or an empty one. */

/* The texts of all symbols. */
IntPtrArray BarcodeScanner_Scan(const char* path, int32_t type, char** error);
IntPtrArray BarcodeScanner_ScanF(const char* path, char** error);
IntPtrArray BarcodeScanner_ScanFI(const char* path, uint8_t includeCheckSum, char** error);
IntPtrArray BarcodeScanner_ScanFBI(const char* path, int32_t type, uint8_t includeCheckSum,
                                   char** error);
IntPtrArray BarcodeScanner_ScanS(KorvoHandle stream, char** error);
IntPtrArray BarcodeScanner_ScanSI(KorvoHandle stream, uint8_t includeCheckSum, char** error);
IntPtrArray BarcodeScanner_ScanSBI(KorvoHandle stream, int32_t type, uint8_t includeCheckSum,
                                   char** error);

/* The text of the first symbol. */
char* BarcodeScanner_ScanOne(const char* path, char** error);
char* BarcodeScanner_ScanOneFI(const char* path, uint8_t includeCheckSum, char** error);
char* BarcodeScanner_ScanOneFBI(const char* path, int32_t type, uint8_t includeCheckSum,
                                char** error);
char* BarcodeScanner_ScanOneS(KorvoHandle stream, char** error);
char* BarcodeScanner_ScanOneSI(KorvoHandle stream, uint8_t includeCheckSum, char** error);
char* BarcodeScanner_ScanOneSBI(KorvoHandle stream, int32_t type, uint8_t includeCheckSum,
                                char** error);

/* All symbols with what is known of them. Type 0 looks for all. */
IntPtrArray BarcodeScanner_ScanInfo(const char* path, char** error);
IntPtrArray BarcodeScanner_ScanInfoFB(const char* path, int32_t type, char** error);

/* ---- What a scan found ---- */

/* The read type is one bit for each symbology, as far as 32 bits show it; ToString names it.
   Vertexes gives the four corners as points. */
int32_t BarcodeInfo_get_BarCodeReadType(KorvoHandle info, char** error);
void BarcodeInfo_set_BarCodeReadType(KorvoHandle info, int32_t value, char** error);
IntPtrArray BarcodeInfo_get_Vertexes(KorvoHandle info, char** error);
char* BarcodeInfo_get_DataString(KorvoHandle info, char** error);
void BarcodeInfo_set_DataString(KorvoHandle info, const char* text, char** error);
char* BarcodeInfo_ToString(KorvoHandle info, char** error);
char* BarcodeInfo_checkSum(KorvoHandle info, char** error);

/* ---- Bits ----

   A bit array is made of a text of 0 and 1, a matrix of one text for each row. The Pop functions
   give the first and the last row and leave the matrix as it is. */

KorvoHandle BitArrayHelper_PopFront(KorvoHandle matrix, char** error);
KorvoHandle BitArrayHelper_PopBack(KorvoHandle matrix, char** error);
KorvoHandle BitArrayHelper_ToBitArray(const char* bits, char** error);
IntPtrArray BitArrayHelper_ToBitMatrix(const char* const* rows, int32_t count, char** error);

/* ---- Colours ----

   Handle 0 is the empty colour. Two colours are equal if they were made alike: Color_get_Red and
   the same red made of components are not. */

/* Components run from 0 to 255. Any text is a name; one that no known colour has gives a colour of
   ARGB 0. */
KorvoHandle Color_Empty(char** error);
KorvoHandle Color_FromArgb(int32_t argb, char** error);
KorvoHandle Color_FromArgbRGB(int32_t red, int32_t green, int32_t blue, char** error);
KorvoHandle Color_FromArgbARGB(int32_t alpha, int32_t red, int32_t green, int32_t blue,
                               char** error);
KorvoHandle Color_FromArgbAB(int32_t alpha, KorvoHandle base, char** error);
KorvoHandle Color_FromName(const char* name, char** error);

int32_t Color_get_A(KorvoHandle color, char** error);
int32_t Color_get_R(KorvoHandle color, char** error);
int32_t Color_get_G(KorvoHandle color, char** error);
int32_t Color_get_B(KorvoHandle color, char** error);
uint8_t Color_get_IsKnownColor(KorvoHandle color, char** error);
uint8_t Color_get_IsEmpty(KorvoHandle color, char** error);
uint8_t Color_get_IsNamedColor(KorvoHandle color, char** error);
uint8_t Color_get_IsSystemColor(KorvoHandle color, char** error);
char* Color_get_Name(KorvoHandle color, char** error);

/* Hue in degrees, the others from 0 to 1. */
int32_t Color_ToArgb(KorvoHandle color, char** error);
float Color_GetBrightness(KorvoHandle color, char** error);
float Color_GetHue(KorvoHandle color, char** error);
float Color_GetSaturation(KorvoHandle color, char** error);

uint8_t Color_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t Color_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t Color_Equals(KorvoHandle color, KorvoHandle other, char** error);
int32_t Color_GetHashCode(KorvoHandle color, char** error);
char* Color_ToString(KorvoHandle color, char** error);

/* The named colours of the web. */
KorvoHandle Color_get_Transparent(char** error);
KorvoHandle Color_get_AliceBlue(char** error);
KorvoHandle Color_get_AntiqueWhite(char** error);
KorvoHandle Color_get_Aqua(char** error);
KorvoHandle Color_get_Aquamarine(char** error);
KorvoHandle Color_get_Azure(char** error);
KorvoHandle Color_get_Beige(char** error);
KorvoHandle Color_get_Bisque(char** error);
KorvoHandle Color_get_Black(char** error);
KorvoHandle Color_get_BlanchedAlmond(char** error);
KorvoHandle Color_get_Blue(char** error);
KorvoHandle Color_get_BlueViolet(char** error);
KorvoHandle Color_get_Brown(char** error);
KorvoHandle Color_get_BurlyWood(char** error);
KorvoHandle Color_get_CadetBlue(char** error);
KorvoHandle Color_get_Chartreuse(char** error);
KorvoHandle Color_get_Chocolate(char** error);
KorvoHandle Color_get_Coral(char** error);
KorvoHandle Color_get_CornflowerBlue(char** error);
KorvoHandle Color_get_Cornsilk(char** error);
KorvoHandle Color_get_Crimson(char** error);
KorvoHandle Color_get_Cyan(char** error);
KorvoHandle Color_get_DarkBlue(char** error);
KorvoHandle Color_get_DarkCyan(char** error);
KorvoHandle Color_get_DarkGoldenrod(char** error);
KorvoHandle Color_get_DarkGray(char** error);
KorvoHandle Color_get_DarkGreen(char** error);
KorvoHandle Color_get_DarkKhaki(char** error);
KorvoHandle Color_get_DarkMagenta(char** error);
KorvoHandle Color_get_DarkOliveGreen(char** error);
KorvoHandle Color_get_DarkOrange(char** error);
KorvoHandle Color_get_DarkOrchid(char** error);
KorvoHandle Color_get_DarkRed(char** error);
KorvoHandle Color_get_DarkSalmon(char** error);
KorvoHandle Color_get_DarkSeaGreen(char** error);
KorvoHandle Color_get_DarkSlateBlue(char** error);
KorvoHandle Color_get_DarkSlateGray(char** error);
KorvoHandle Color_get_DarkTurquoise(char** error);
KorvoHandle Color_get_DarkViolet(char** error);
KorvoHandle Color_get_DeepPink(char** error);
KorvoHandle Color_get_DeepSkyBlue(char** error);
KorvoHandle Color_get_DimGray(char** error);
KorvoHandle Color_get_DodgerBlue(char** error);
KorvoHandle Color_get_Firebrick(char** error);
KorvoHandle Color_get_FloralWhite(char** error);
KorvoHandle Color_get_ForestGreen(char** error);
KorvoHandle Color_get_Fuchsia(char** error);
KorvoHandle Color_get_Gainsboro(char** error);
KorvoHandle Color_get_GhostWhite(char** error);
KorvoHandle Color_get_Gold(char** error);
KorvoHandle Color_get_Goldenrod(char** error);
KorvoHandle Color_get_Gray(char** error);
KorvoHandle Color_get_Green(char** error);
KorvoHandle Color_get_GreenYellow(char** error);
KorvoHandle Color_get_Honeydew(char** error);
KorvoHandle Color_get_HotPink(char** error);
KorvoHandle Color_get_IndianRed(char** error);
KorvoHandle Color_get_Indigo(char** error);
KorvoHandle Color_get_Ivory(char** error);
KorvoHandle Color_get_Khaki(char** error);
KorvoHandle Color_get_Lavender(char** error);
KorvoHandle Color_get_LavenderBlush(char** error);
KorvoHandle Color_get_LawnGreen(char** error);
KorvoHandle Color_get_LemonChiffon(char** error);
KorvoHandle Color_get_LightBlue(char** error);
KorvoHandle Color_get_LightCoral(char** error);
KorvoHandle Color_get_LightCyan(char** error);
KorvoHandle Color_get_LightGoldenrodYellow(char** error);
KorvoHandle Color_get_LightGray(char** error);
KorvoHandle Color_get_LightGreen(char** error);
KorvoHandle Color_get_LightPink(char** error);
KorvoHandle Color_get_LightSalmon(char** error);
KorvoHandle Color_get_LightSeaGreen(char** error);
KorvoHandle Color_get_LightSkyBlue(char** error);
KorvoHandle Color_get_LightSlateGray(char** error);
KorvoHandle Color_get_LightSteelBlue(char** error);
KorvoHandle Color_get_LightYellow(char** error);
KorvoHandle Color_get_Lime(char** error);
KorvoHandle Color_get_LimeGreen(char** error);
KorvoHandle Color_get_Linen(char** error);
KorvoHandle Color_get_Magenta(char** error);
KorvoHandle Color_get_Maroon(char** error);
KorvoHandle Color_get_MediumAquamarine(char** error);
KorvoHandle Color_get_MediumBlue(char** error);
KorvoHandle Color_get_MediumOrchid(char** error);
KorvoHandle Color_get_MediumPurple(char** error);
KorvoHandle Color_get_MediumSeaGreen(char** error);
KorvoHandle Color_get_MediumSlateBlue(char** error);
KorvoHandle Color_get_MediumSpringGreen(char** error);
KorvoHandle Color_get_MediumTurquoise(char** error);
KorvoHandle Color_get_MediumVioletRed(char** error);
KorvoHandle Color_get_MidnightBlue(char** error);
KorvoHandle Color_get_MintCream(char** error);
KorvoHandle Color_get_MistyRose(char** error);
KorvoHandle Color_get_Moccasin(char** error);
KorvoHandle Color_get_NavajoWhite(char** error);
KorvoHandle Color_get_Navy(char** error);
KorvoHandle Color_get_OldLace(char** error);
KorvoHandle Color_get_Olive(char** error);
KorvoHandle Color_get_OliveDrab(char** error);
KorvoHandle Color_get_Orange(char** error);
KorvoHandle Color_get_OrangeRed(char** error);
KorvoHandle Color_get_Orchid(char** error);
KorvoHandle Color_get_PaleGoldenrod(char** error);
KorvoHandle Color_get_PaleGreen(char** error);
KorvoHandle Color_get_PaleTurquoise(char** error);
KorvoHandle Color_get_PaleVioletRed(char** error);
KorvoHandle Color_get_PapayaWhip(char** error);
KorvoHandle Color_get_PeachPuff(char** error);
KorvoHandle Color_get_Peru(char** error);
KorvoHandle Color_get_Pink(char** error);
KorvoHandle Color_get_Plum(char** error);
KorvoHandle Color_get_PowderBlue(char** error);
KorvoHandle Color_get_Purple(char** error);
KorvoHandle Color_get_Red(char** error);
KorvoHandle Color_get_RosyBrown(char** error);
KorvoHandle Color_get_RoyalBlue(char** error);
KorvoHandle Color_get_SaddleBrown(char** error);
KorvoHandle Color_get_Salmon(char** error);
KorvoHandle Color_get_SandyBrown(char** error);
KorvoHandle Color_get_SeaGreen(char** error);
KorvoHandle Color_get_SeaShell(char** error);
KorvoHandle Color_get_Sienna(char** error);
KorvoHandle Color_get_Silver(char** error);
KorvoHandle Color_get_SkyBlue(char** error);
KorvoHandle Color_get_SlateBlue(char** error);
KorvoHandle Color_get_SlateGray(char** error);
KorvoHandle Color_get_Snow(char** error);
KorvoHandle Color_get_SpringGreen(char** error);
KorvoHandle Color_get_SteelBlue(char** error);
KorvoHandle Color_get_Tan(char** error);
KorvoHandle Color_get_Teal(char** error);
KorvoHandle Color_get_Thistle(char** error);
KorvoHandle Color_get_Tomato(char** error);
KorvoHandle Color_get_Turquoise(char** error);
KorvoHandle Color_get_Violet(char** error);
KorvoHandle Color_get_Wheat(char** error);
KorvoHandle Color_get_White(char** error);
KorvoHandle Color_get_WhiteSmoke(char** error);
KorvoHandle Color_get_Yellow(char** error);
KorvoHandle Color_get_YellowGreen(char** error);

/* ---- Points, sizes and rectangles ----

   Integer and float values. A value behind a handle never changes: functions that write a field
   return a new value, and those without a result have no effect. Handle 0 is the value with all
   fields 0. Where floats become integers, NaN and whatever does not fit give -2147483648. */

KorvoHandle Point_Create(char** error);
KorvoHandle Point_Empty(char** error);
KorvoHandle Point_CreateXY(int32_t x, int32_t y, char** error);

int32_t Point_get_X(KorvoHandle point, char** error);
int32_t Point_get_Y(KorvoHandle point, char** error);
uint8_t Point_get_IsEmpty(KorvoHandle point, char** error);

/* These add the value to the coordinate. */
KorvoHandle Point_set_X(KorvoHandle point, int32_t value, char** error);
KorvoHandle Point_set_Y(KorvoHandle point, int32_t value, char** error);

/* The second handle is a size. */
KorvoHandle Point_op_Addition(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle Point_Add(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle Point_op_Subtraction(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle Point_Subtract(KorvoHandle point, KorvoHandle size, char** error);

uint8_t Point_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t Point_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t Point_Equals(KorvoHandle point, KorvoHandle other, char** error);
int32_t Point_GetHashCode(KorvoHandle point, char** error);
char* Point_ToString(KorvoHandle point, char** error);

/* To a float point and to a size. */
KorvoHandle Point_op_Implicit(KorvoHandle point, char** error);
KorvoHandle Point_op_Explicit(KorvoHandle point, char** error);

/* From a float point. */
KorvoHandle Point_Ceiling(KorvoHandle floatPoint, char** error);
KorvoHandle Point_Truncate(KorvoHandle floatPoint, char** error);
KorvoHandle Point_Round(KorvoHandle floatPoint, char** error);

/* No effect. */
void Point_Offset(KorvoHandle point, int32_t dx, int32_t dy, char** error);
void Point_OffsetP(KorvoHandle point, KorvoHandle offset, char** error);

KorvoHandle PointF_Create(char** error);
KorvoHandle PointF_Empty(char** error);
KorvoHandle PointF_CreateXY(float x, float y, char** error);

float PointF_get_X(KorvoHandle point, char** error);
float PointF_get_Y(KorvoHandle point, char** error);
uint8_t PointF_get_IsEmpty(KorvoHandle point, char** error);

/* These add the value to the coordinate. */
KorvoHandle PointF_set_X(KorvoHandle point, float value, char** error);
KorvoHandle PointF_set_Y(KorvoHandle point, float value, char** error);

/* The second handle is a size; PS: a float size. */
KorvoHandle PointF_op_Addition(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_Add(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_op_Subtraction(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_Subtract(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_op_AdditionPS(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_AddPS(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_op_SubtractionPS(KorvoHandle point, KorvoHandle size, char** error);
KorvoHandle PointF_SubtractPS(KorvoHandle point, KorvoHandle size, char** error);

uint8_t PointF_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t PointF_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t PointF_Equals(KorvoHandle point, KorvoHandle other, char** error);
int32_t PointF_GetHashCode(KorvoHandle point, char** error);
char* PointF_ToString(KorvoHandle point, char** error);

/* Of nothing, of two numbers, of another size, of a point. */
KorvoHandle Size_Create(char** error);
KorvoHandle Size_Empty(char** error);
KorvoHandle Size_CreateWH(int32_t width, int32_t height, char** error);
KorvoHandle Size_CreateS(KorvoHandle size, char** error);
KorvoHandle Size_CreateP(KorvoHandle point, char** error);

int32_t Size_get_Width(KorvoHandle size, char** error);
int32_t Size_get_Height(KorvoHandle size, char** error);
uint8_t Size_get_IsEmpty(KorvoHandle size, char** error);

KorvoHandle Size_set_Width(KorvoHandle size, int32_t value, char** error);
KorvoHandle Size_set_Height(KorvoHandle size, int32_t value, char** error);

KorvoHandle Size_op_Addition(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle Size_Add(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle Size_op_Subtraction(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle Size_Subtract(KorvoHandle a, KorvoHandle b, char** error);

uint8_t Size_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t Size_op_Inequality(KorvoHandle unused, KorvoHandle a, KorvoHandle b, char** error);
uint8_t Size_Equals(KorvoHandle size, KorvoHandle other, char** error);
int32_t Size_GetHashCode(KorvoHandle size, char** error);
char* Size_ToString(KorvoHandle size, char** error);

/* To a float size and to a point; from a float size. */
KorvoHandle Size_op_Explicit(KorvoHandle size, char** error);
KorvoHandle Size_op_Implicit(KorvoHandle size, char** error);
KorvoHandle Size_Ceiling(KorvoHandle floatSize, char** error);
KorvoHandle Size_Truncate(KorvoHandle floatSize, char** error);
KorvoHandle Size_Round(KorvoHandle unused, KorvoHandle floatSize, char** error);

/* Of nothing, of two numbers, of another size, of a point. */
KorvoHandle SizeF_Create(char** error);
KorvoHandle SizeF_Empty(char** error);
KorvoHandle SizeF_CreateWH(float width, float height, char** error);
KorvoHandle SizeF_CreateS(KorvoHandle size, char** error);
KorvoHandle SizeF_CreateP(KorvoHandle point, char** error);

float SizeF_get_Width(KorvoHandle size, char** error);
float SizeF_get_Height(KorvoHandle size, char** error);
uint8_t SizeF_get_IsEmpty(KorvoHandle size, char** error);

KorvoHandle SizeF_set_Width(KorvoHandle size, float value, char** error);
KorvoHandle SizeF_set_Height(KorvoHandle size, float value, char** error);

KorvoHandle SizeF_op_Addition(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle SizeF_Add(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle SizeF_op_Subtraction(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle SizeF_Subtract(KorvoHandle a, KorvoHandle b, char** error);

uint8_t SizeF_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t SizeF_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t SizeF_Equals(KorvoHandle size, KorvoHandle other, char** error);
int32_t SizeF_GetHashCode(KorvoHandle size, char** error);
char* SizeF_ToString(KorvoHandle size, char** error);

/* To a float point; to an integer size, fractions dropped. */
KorvoHandle SizeF_op_Explicit(KorvoHandle size, char** error);
KorvoHandle SizeF_ToPointF(KorvoHandle size, char** error);
KorvoHandle SizeF_ToSize(KorvoHandle size, char** error);

KorvoHandle Rectangle_Create(char** error);
KorvoHandle Rectangle_Empty(char** error);
KorvoHandle Rectangle_CreateXYWH(int32_t x, int32_t y, int32_t width, int32_t height, char** error);
KorvoHandle Rectangle_CreateLS(KorvoHandle location, KorvoHandle size, char** error);
KorvoHandle Rectangle_FromLTRB(int32_t left, int32_t top, int32_t right, int32_t bottom,
                               char** error);

int32_t Rectangle_get_X(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Y(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Width(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Height(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Left(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Top(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Right(KorvoHandle rectangle, char** error);
int32_t Rectangle_get_Bottom(KorvoHandle rectangle, char** error);
KorvoHandle Rectangle_get_Location(KorvoHandle rectangle, char** error);
KorvoHandle Rectangle_get_Size(KorvoHandle rectangle, char** error);
uint8_t Rectangle_get_IsEmpty(KorvoHandle rectangle, char** error);

KorvoHandle Rectangle_set_X(KorvoHandle rectangle, int32_t value, char** error);
KorvoHandle Rectangle_set_Y(KorvoHandle rectangle, int32_t value, char** error);
KorvoHandle Rectangle_set_Width(KorvoHandle rectangle, int32_t value, char** error);
KorvoHandle Rectangle_set_Height(KorvoHandle rectangle, int32_t value, char** error);
KorvoHandle Rectangle_set_Size(KorvoHandle rectangle, KorvoHandle size, char** error);

/* The right and bottom edges do not belong to a rectangle. */
uint8_t Rectangle_Contains(KorvoHandle rectangle, int32_t x, int32_t y, char** error);
uint8_t Rectangle_ContainsP(KorvoHandle rectangle, KorvoHandle point, char** error);
uint8_t Rectangle_ContainsR(KorvoHandle rectangle, KorvoHandle other, char** error);
uint8_t Rectangle_IntersectsWith(KorvoHandle rectangle, KorvoHandle other, char** error);

uint8_t Rectangle_op_Equality(KorvoHandle unused, KorvoHandle a, KorvoHandle b, char** error);
uint8_t Rectangle_op_Inequality(uint64_t unused, KorvoHandle a, KorvoHandle b, char** error);
uint8_t Rectangle_Equals(KorvoHandle rectangle, KorvoHandle other, char** error);
int32_t Rectangle_GetHashCode(KorvoHandle rectangle, char** error);
char* Rectangle_ToString(KorvoHandle rectangle, char** error);

KorvoHandle Rectangle_IntersectAB(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle Rectangle_Union(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle Rectangle_InflateRXY(KorvoHandle rectangle, int32_t x, int32_t y, char** error);

/* From a float rectangle, each field on its own. */
KorvoHandle Rectangle_Truncate(KorvoHandle floatRectangle, char** error);
KorvoHandle Rectangle_Round(KorvoHandle floatRectangle, char** error);
KorvoHandle Rectangle_Ceiling(uint64_t unused, KorvoHandle floatRectangle, char** error);

/* No effect. */
void Rectangle_Inflate(KorvoHandle rectangle, int32_t width, int32_t height, char** error);
void Rectangle_OffsetXY(KorvoHandle rectangle, int32_t x, int32_t y, char** error);
void Rectangle_InflateS(KorvoHandle rectangle, KorvoHandle size, char** error);
void Rectangle_Intersect(KorvoHandle rectangle, KorvoHandle other, char** error);
void Rectangle_Offset(KorvoHandle rectangle, KorvoHandle offset, char** error);
void Rectangle_set_Location(KorvoHandle rectangle, KorvoHandle point, char** error);

KorvoHandle RectangleF_Create(char** error);
KorvoHandle RectangleF_Empty(char** error);
KorvoHandle RectangleF_CreateXYWH(float x, float y, float width, float height, char** error);
KorvoHandle RectangleF_CreateLS(KorvoHandle location, KorvoHandle size, char** error);
KorvoHandle RectangleF_FromLTRB(float left, float top, float right, float bottom, char** error);
KorvoHandle RectangleF_op_Implicit(KorvoHandle rectangle, char** error);

float RectangleF_get_X(KorvoHandle rectangle, char** error);
float RectangleF_get_Y(KorvoHandle rectangle, char** error);
float RectangleF_get_Width(KorvoHandle rectangle, char** error);
float RectangleF_get_Height(KorvoHandle rectangle, char** error);
float RectangleF_get_Left(KorvoHandle rectangle, char** error);
float RectangleF_get_Top(KorvoHandle rectangle, char** error);
float RectangleF_get_Right(KorvoHandle rectangle, char** error);
float RectangleF_get_Bottom(KorvoHandle rectangle, char** error);
KorvoHandle RectangleF_get_Location(KorvoHandle rectangle, char** error);
KorvoHandle RectangleF_get_Size(KorvoHandle rectangle, char** error);
uint8_t RectangleF_get_IsEmpty(KorvoHandle rectangle, char** error);

KorvoHandle RectangleF_set_X(KorvoHandle rectangle, float value, char** error);
KorvoHandle RectangleF_set_Y(KorvoHandle rectangle, float value, char** error);
KorvoHandle RectangleF_set_Width(KorvoHandle rectangle, float value, char** error);
KorvoHandle RectangleF_set_Height(KorvoHandle rectangle, float value, char** error);
KorvoHandle RectangleF_set_Size(KorvoHandle rectangle, KorvoHandle size, char** error);
KorvoHandle RectangleF_set_Location(KorvoHandle rectangle, KorvoHandle point, char** error);

/* The right and bottom edges do not belong to a rectangle. */
uint8_t RectangleF_Contains(KorvoHandle rectangle, float x, float y, char** error);
uint8_t RectangleF_ContainsP(KorvoHandle rectangle, KorvoHandle point, char** error);
uint8_t RectangleF_ContainsR(KorvoHandle rectangle, KorvoHandle other, char** error);
uint8_t RectangleF_IntersectsWith(KorvoHandle rectangle, KorvoHandle other, char** error);

uint8_t RectangleF_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t RectangleF_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t RectangleF_Equals(KorvoHandle rectangle, KorvoHandle other, char** error);
int32_t RectangleF_GetHashCode(KorvoHandle rectangle, char** error);
char* RectangleF_ToString(KorvoHandle rectangle, char** error);

KorvoHandle RectangleF_IntersectAB(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle RectangleF_Union(KorvoHandle unused, KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle RectangleF_InflateRXY(KorvoHandle rectangle, float x, float y, char** error);

/* No effect. */
void RectangleF_Inflate(KorvoHandle rectangle, float x, float y, char** error);
void RectangleF_OffsetXY(KorvoHandle rectangle, float x, float y, char** error);
void RectangleF_InflateS(KorvoHandle rectangle, KorvoHandle size, char** error);
void RectangleF_Intersect(KorvoHandle rectangle, KorvoHandle other, char** error);
void RectangleF_Offset(KorvoHandle rectangle, KorvoHandle offset, char** error);

/* ---- Streams ----

   Bytes in memory or in a file. Positions and lengths count bytes. A stream is for one thread at a
   time. */

/* Stream_Create grows with what is written; Stream_CreateByBytes holds a copy of the bytes and
   never more than as many; Stream_CreateByFile opens a file and creates it where it is missing;
   Stream_Null holds nothing. */
KorvoHandle Stream_Create(char** error);
KorvoHandle Stream_CreateByFile(const char* path, char** error);
KorvoHandle Stream_CreateByBytes(const uint8_t* data, int32_t count, char** error);
KorvoHandle Stream_Null(KorvoHandle unused, char** error);

/* The whole content, wherever the stream stands. Stream_ToArray moves it back to the start. */
IntPtrArray Stream_Save(KorvoHandle stream, char** error);
IntPtrArray Stream_ToArray(KorvoHandle stream, char** error);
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

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#include "korvo/korvo_values.h"

#endif
