/* The values that barcodes are described with and that a program may need beside them. Include
   korvo_barcode.h, which tells how handles, texts, arrays and errors work and includes this file.

   All functions but those that begin with Create are members of their class, too, under their name
   without the letters that tell overloads apart: instead of Regex_IsMatchI(regex, "a1", &error) a
   program may call Korvo_GetBoolValue(regex, "IsMatch", "string : a1"). */
#ifndef KORVO_VALUES_H_
#define KORVO_VALUES_H_

#include "korvo/korvo_barcode.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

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
/* As Color_FromArgbARGB, without an error slot: 0 where it fails. */
KorvoHandle Korvo_CreateColor(int32_t alpha, int32_t red, int32_t green, int32_t blue);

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

/* ---- Bits ----

   A bit array is made of a text of 0 and 1, a matrix of one text for each row. The Pop functions
   give the first and the last row and leave the matrix as it is. */

KorvoHandle BitArrayHelper_PopFront(KorvoHandle matrix, char** error);
KorvoHandle BitArrayHelper_PopBack(KorvoHandle matrix, char** error);
KorvoHandle BitArrayHelper_ToBitArray(const char* bits, char** error);
IntPtrArray BitArrayHelper_ToBitMatrix(const char* const* rows, int32_t count, char** error);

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

/* ---- Time spans ----

   Lengths of time to either side, counted in ticks of 100 nanoseconds. Values, like dates: a
   function returns a new one and changes none; handle 0 is read as no time at all. */

KorvoHandle TimeSpan_CreateTimeSpan(int32_t days, int32_t hours, int32_t minutes, int32_t seconds,
                                    int32_t milliseconds, char** error);
KorvoHandle TimeSpan_CreateTimeSpanT(int64_t ticks, char** error);
KorvoHandle TimeSpan_FromTicks(int64_t ticks, char** error);
KorvoHandle TimeSpan_Zero(char** error);
KorvoHandle TimeSpan_MaxValue(char** error);
KorvoHandle TimeSpan_MinValue(char** error);

/* Fractions count; what is less than a tick is dropped. */
KorvoHandle TimeSpan_FromMilliseconds(double amount, char** error);
KorvoHandle TimeSpan_FromSeconds(double amount, char** error);
KorvoHandle TimeSpan_FromMinutes(double amount, char** error);
KorvoHandle TimeSpan_FromHours(double amount, char** error);
KorvoHandle TimeSpan_FromDays(double amount, char** error);

int64_t TimeSpan_TicksPerMillisecond(char** error);
int64_t TimeSpan_TicksPerSecond(char** error);
int64_t TimeSpan_TicksPerMinute(char** error);
int64_t TimeSpan_TicksPerHour(char** error);
int64_t TimeSpan_TicksPerDay(char** error);

/* The parts of a span: -90 minutes are -1 hours and -30 minutes. */
int64_t TimeSpan_get_Ticks(KorvoHandle span, char** error);
int32_t TimeSpan_get_Days(KorvoHandle span, char** error);
int32_t TimeSpan_get_Hours(KorvoHandle span, char** error);
int32_t TimeSpan_get_Minutes(KorvoHandle span, char** error);
int32_t TimeSpan_get_Seconds(KorvoHandle span, char** error);
int32_t TimeSpan_get_Milliseconds(KorvoHandle span, char** error);

/* The whole span in one unit. */
double TimeSpan_get_TotalDays(KorvoHandle span, char** error);
double TimeSpan_get_TotalHours(KorvoHandle span, char** error);
double TimeSpan_get_TotalMinutes(KorvoHandle span, char** error);
double TimeSpan_get_TotalSeconds(KorvoHandle span, char** error);
double TimeSpan_get_TotalMilliseconds(KorvoHandle span, char** error);

KorvoHandle TimeSpan_Add(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle TimeSpan_op_Addition(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle TimeSpan_Subtract(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle TimeSpan_op_Subtraction(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle TimeSpan_Duration(KorvoHandle span, char** error); /* without its sign */
KorvoHandle TimeSpan_Negate(KorvoHandle span, char** error);
KorvoHandle TimeSpan_op_UnaryNegation(KorvoHandle span, char** error);

/* -1, 0 or 1: the first is shorter, equal or longer. CompareTo and Equals take a handle of
   anything: CompareTo gives 1 for none and fails for what is no span. */
int32_t TimeSpan_Compare(KorvoHandle a, KorvoHandle b, char** error);
int32_t TimeSpan_CompareToV(KorvoHandle a, KorvoHandle b, char** error);
int32_t TimeSpan_CompareTo(KorvoHandle span, KorvoHandle other, char** error);
uint8_t TimeSpan_Equals(KorvoHandle span, KorvoHandle other, char** error);
uint8_t TimeSpan_EqualsO(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_EqualsTT(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_LessThan(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_LessThanOrEqual(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_GreaterThan(KorvoHandle a, KorvoHandle b, char** error);
uint8_t TimeSpan_op_GreaterThanOrEqual(KorvoHandle a, KorvoHandle b, char** error);
int32_t TimeSpan_GetHashCode(KorvoHandle span, char** error);

/* "1.12:30:00.5000000" for a day and a half, 30 minutes and half a second, the same everywhere.
   With the culture's decimal separator, "g" gives "1:12:30:00.5" and "G" "1:12:30:00.5000000".
   Patterns are made of d, h, m, s, f and F (without zeros at the end): "hh':'mm". */
char* TimeSpan_ToString(KorvoHandle span, char** error);
char* TimeSpan_ToStringF(KorvoHandle span, const char* format, char** error);

/* Reads all of these but patterns, "12:30" and a number of days. */
KorvoHandle TimeSpan_Parse(const char* text, char** error);

/* ---- Dates and times ----

   A moment between the years 1 and 9999, in ticks of 100 nanoseconds, with a kind: 0 unspecified, 1
   UTC, 2 local time. Comparisons leave the kind out. Handle 0 is read as the start of the year 1.
 */

KorvoHandle DateTime_CreateDateTime(int32_t year, int32_t month, int32_t day, int32_t hour,
                                    int32_t minute, int32_t second, int32_t millisecond,
                                    char** error);
KorvoHandle DateTime_MinValue(char** error);
KorvoHandle DateTime_MaxValue(char** error);
KorvoHandle DateTime_get_UtcNow(char** error);
KorvoHandle DateTime_get_Now(char** error);
KorvoHandle DateTime_get_Today(char** error);
int32_t DateTime_DaysInMonth(int32_t year, int32_t month, char** error);
uint8_t DateTime_IsLeapYear(int32_t year, char** error);

/* Days of the week count from Sunday, which is 0. */
int64_t DateTime_get_Ticks(KorvoHandle date, char** error);
int32_t DateTime_get_Kind(KorvoHandle date, char** error);
int32_t DateTime_get_Year(KorvoHandle date, char** error);
int32_t DateTime_get_Month(KorvoHandle date, char** error);
int32_t DateTime_get_Day(KorvoHandle date, char** error);
int32_t DateTime_get_DayOfWeek(KorvoHandle date, char** error);
int32_t DateTime_get_DayOfYear(KorvoHandle date, char** error);
int32_t DateTime_get_Hour(KorvoHandle date, char** error);
int32_t DateTime_get_Minute(KorvoHandle date, char** error);
int32_t DateTime_get_Second(KorvoHandle date, char** error);
int32_t DateTime_get_Millisecond(KorvoHandle date, char** error);
KorvoHandle DateTime_get_Date(KorvoHandle date, char** error);
KorvoHandle DateTime_get_TimeOfDay(KorvoHandle date, char** error); /* a time span */
int32_t DateTime_GetHashCode(KorvoHandle date, char** error);
int32_t DateTime_GetTypeCode(KorvoHandle date, char** error); /* always 16 */

/* Fractions count; what is less than a tick is dropped. A month that is too short gives its last
   day. */
KorvoHandle DateTime_AddTicks(KorvoHandle date, int64_t amount, char** error);
KorvoHandle DateTime_AddMilliseconds(KorvoHandle date, double amount, char** error);
KorvoHandle DateTime_AddSeconds(KorvoHandle date, double amount, char** error);
KorvoHandle DateTime_AddMinutes(KorvoHandle date, double amount, char** error);
KorvoHandle DateTime_AddHours(KorvoHandle date, double amount, char** error);
KorvoHandle DateTime_AddDays(KorvoHandle date, double amount, char** error);
KorvoHandle DateTime_AddMonths(KorvoHandle date, int32_t amount, char** error);
KorvoHandle DateTime_AddYears(KorvoHandle date, int32_t amount, char** error);

/* A date and a time span; Subtract and op_SubtractionDD take two dates and give the span between.
 */
KorvoHandle DateTime_Add(KorvoHandle date, KorvoHandle span, char** error);
KorvoHandle DateTime_op_Addition(KorvoHandle date, KorvoHandle span, char** error);
KorvoHandle DateTime_SubtractV(KorvoHandle date, KorvoHandle span, char** error);
KorvoHandle DateTime_op_Subtraction(KorvoHandle date, KorvoHandle span, char** error);
KorvoHandle DateTime_Subtract(KorvoHandle a, KorvoHandle b, char** error);
KorvoHandle DateTime_op_SubtractionDD(KorvoHandle a, KorvoHandle b, char** error);

/* -1, 0 or 1: the first is earlier, equal or later. CompareTo and Equals take a handle of anything:
   CompareTo gives 1 for none and fails for what is no date. */
int32_t DateTime_Compare(KorvoHandle a, KorvoHandle b, char** error);
int32_t DateTime_CompareToV(KorvoHandle a, KorvoHandle b, char** error);
int32_t DateTime_CompareTo(KorvoHandle date, KorvoHandle other, char** error);
uint8_t DateTime_Equals(KorvoHandle date, KorvoHandle other, char** error);
uint8_t DateTime_EqualsV(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_EqualsTT(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_Equality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_Inequality(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_LessThan(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_LessThanOrEqual(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_GreaterThan(KorvoHandle a, KorvoHandle b, char** error);
uint8_t DateTime_op_GreaterThanOrEqual(KorvoHandle a, KorvoHandle b, char** error);

/* Between UTC and the time zone of the machine, with all its rules. ToLocalTime takes an
   unspecified time for UTC, the other two for local time. */
KorvoHandle DateTime_ToLocalTime(KorvoHandle date, char** error);
KorvoHandle DateTime_ToUniversalTime(KorvoHandle date, char** error);
uint8_t DateTime_IsDaylightSavingTime(KorvoHandle date, char** error);

/* Windows file times count ticks since 1601 in UTC. ToFileTime takes an unspecified time for local
   time, ToFileTimeUtc for UTC. */
KorvoHandle DateTime_FromFileTime(int64_t fileTime, char** error); /* local time */
KorvoHandle DateTime_FromFileTimeUtc(int64_t fileTime, char** error);
int64_t DateTime_ToFileTime(KorvoHandle date, char** error);
int64_t DateTime_ToFileTimeUtc(KorvoHandle date, char** error);

/* One number for the moment and its kind. */
int64_t DateTime_ToBinary(KorvoHandle date, char** error);
KorvoHandle DateTime_FromBinary(uint64_t unused, int64_t binary, char** error);

/* Days since 1899-12-30, as spreadsheets count them; from the year 100 on. */
double DateTime_ToOADate(KorvoHandle date, char** error);
KorvoHandle DateTime_FromOADate(double days, char** error);

/* clang-format off */
/* Texts as the culture of the calling thread has them. A format is one letter or a pattern. The
   letters, each with what it gives in en-US:

     d  3/9/2026                           D  Monday, March 9, 2026
     t  3:05 PM                            T  3:05:07 PM
     g  3/9/2026 3:05 PM                   G  3/9/2026 3:05:07 PM
     f  Monday, March 9, 2026 3:05 PM      F  Monday, March 9, 2026 3:05:07 PM
     m  March 9                            U  as F, in UTC
     y  March 2026

   The same in every culture:

     s  2026-03-09T15:05:07                o  2026-03-09T15:05:07.0000000, to the tick
     u  2026-03-09 15:05:07Z               r  Mon, 09 Mar 2026 15:05:07 GMT

   In a pattern stand

     yyyy yy    year                       H HH       hour
     M MM       month                      h hh       hour of half a day
     MMM MMMM   its name, short or long    t tt       which half: A or AM
     d dd       day                        m mm       minute
     ddd dddd   its name, short or long    s ss       second
     g          era                        f fffffff  fraction of a second, in 1 to 7 digits
     K z zz zzz offset from UTC            F FFFFFFF  the same without zeros at its end
     / :        the culture's separators   'text' \c  as it stands
                                           %          before a pattern of a single letter

   ToString gives "G". GetDateTimeFormats gives a text for each of the letters. */
/* clang-format on */
char* DateTime_ToString(KorvoHandle date, char** error);
char* DateTime_ToStringF(KorvoHandle date, const char* format, char** error);
char* DateTime_ToLongDateString(KorvoHandle date, char** error);
char* DateTime_ToShortDateString(KorvoHandle date, char** error);
char* DateTime_ToLongTimeString(KorvoHandle date, char** error);
char* DateTime_ToShortTimeString(KorvoHandle date, char** error);
IntPtrArray DateTime_GetDateTimeFormats(KorvoHandle date, char** error);

/* Parse reads what the letters write and dates as people write them in the thread's culture: under
   de-DE "9.6.2026", "09/06/2026" and "9. Juni 2026" are one day. Numbers are in the order of the
   short date, or begin with a year of four digits: 2026-03-09 is read everywhere. With an offset or
   "Z" behind it, a time becomes local time. ParseExactSF reads only what the format writes. What is
   missing of a date is taken from today. */
KorvoHandle DateTime_Parse(const char* text, char** error);
KorvoHandle DateTime_ParseExactSF(const char* text, const char* format, char** error);

/* ---- The time zone ----

   The zone of the machine as it was when somebody first asked for it, seen simply: one offset from
   UTC for all years and one period of daylight saving time a year. The functions of dates above
   know all rules. */

KorvoHandle TimeZone_get_CurrentTimeZone(char** error);
char* TimeZone_get_StandardName(KorvoHandle zone, char** error);
char* TimeZone_get_DaylightName(KorvoHandle zone, char** error); /* empty where there is none */

/* The daylight saving time of a year; its members are Start, End and Delta:
   Korvo_GetDateTimeValue(period, "Start", ""). */
KorvoHandle TimeZone_GetDaylightChanges(KorvoHandle zone, int32_t year, char** error);
uint8_t TimeZone_IsDaylightSavingTimeTD(KorvoHandle date, KorvoHandle period, char** error);

KorvoHandle TimeZone_GetUtcOffset(KorvoHandle zone, KorvoHandle date, char** error);
uint8_t TimeZone_IsDaylightSavingTime(KorvoHandle zone, KorvoHandle date, char** error);
KorvoHandle TimeZone_ToUniversalTime(KorvoHandle zone, KorvoHandle date, char** error);
KorvoHandle TimeZone_ToLocalTime(KorvoHandle zone, KorvoHandle date, char** error);
/* ---- Encodings ----

   How a text becomes bytes. Encodings are shared and cannot be changed; a clone can. Texts go in
   and come out as UTF-8, whatever the encoding. */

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

/* From one encoding into another; SDBIC: only `length` of the bytes from `index` on. Four zero
   bytes end the result, which is NULL where it is empty. Encoding_GetByteCountS tells how long it
   is. */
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

/* ---- Regular expressions ----

   Patterns have numbered and named groups, references to them, atomic groups, conditions, balancing
   groups and a look ahead and back. Positions count UTF-16 units: a character beyond U+FFFF is two.

   Options are a sum of 1 ignore case, 2 ^ and $ at every line, 4 only named groups capture, 16 a
   dot takes line feeds, too, 32 white space in the pattern is ignored, 64 from right to left, 256
   as in ECMAScript, 512 letter case of no culture, 1024 no pattern takes long, but some are
   refused.

   A time-out is a time span; TimeSpan_CreateTimeSpanT(-10000) is none. Functions that take a
   pattern keep the last ones compiled, as many as Regex_set_CacheSize says. */
KorvoHandle Regex_CreateRegexP(const char* pattern, char** error);
KorvoHandle Regex_CreateRegexPO(const char* pattern, int32_t options, char** error);
int32_t Regex_get_CacheSize(char** error);
void Regex_set_CacheSize(int32_t size, char** error);

/* Makes a text match itself, and takes that back. */
char* Regex_Escape(const char* text, char** error);
char* Regex_Unescape(const char* text, char** error);

char* Regex_ToString(KorvoHandle regex, char** error);
int32_t Regex_get_Options(KorvoHandle regex, char** error);
uint8_t Regex_get_RightToLeft(KorvoHandle regex, char** error);
KorvoHandle Regex_get_MatchTimeout(KorvoHandle regex, char** error);

/* Groups: unnamed ones have the first numbers, 0 is the whole match. An empty name and -1 where
   there is none. */
IntPtrArray Regex_GetGroupNames(KorvoHandle regex, char** error);
char* Regex_GroupNameFromNumber(KorvoHandle regex, int32_t number, char** error);
int32_t Regex_GroupNumberFromName(KorvoHandle regex, const char* name, char** error);

/* Whether there is a match; IS: from a start on. */
uint8_t Regex_IsMatch(const char* input, const char* pattern, int32_t options, KorvoHandle timeout,
                      char** error);
uint8_t Regex_IsMatchIP(const char* input, const char* pattern, char** error);
uint8_t Regex_IsMatchIPO(const char* input, const char* pattern, int32_t options, char** error);
uint8_t Regex_IsMatchI(KorvoHandle regex, const char* input, char** error);
uint8_t Regex_IsMatchIS(KorvoHandle regex, const char* input, int32_t start, char** error);

/* The first match; IBL: in `length` units from `begin` on, as if there were no others. Read it by
   name: Success, Index, Length, Value, Groups, Captures, NextMatch. A leading `regex` beside a
   pattern has no part and may be 0. */
KorvoHandle Regex_Match(const char* input, const char* pattern, int32_t options, char** error);
KorvoHandle Regex_MatchIP(KorvoHandle regex, const char* input, const char* pattern, char** error);
KorvoHandle Regex_MatchIPOM(KorvoHandle regex, const char* input, const char* pattern,
                            int32_t options, KorvoHandle timeout, char** error);
KorvoHandle Regex_MatchI(KorvoHandle regex, const char* input, char** error);
KorvoHandle Regex_MatchIS(KorvoHandle regex, const char* input, int32_t start, char** error);
KorvoHandle Regex_MatchIBL(KorvoHandle regex, const char* input, int32_t begin, int32_t length,
                           char** error);

/* All matches, found as they are read by name: Count, and get_Item with "int : 0". */
KorvoHandle Regex_Matches(KorvoHandle regex, const char* input, const char* pattern,
                          int32_t options, char** error);
KorvoHandle Regex_MatchesIP(KorvoHandle regex, const char* input, const char* pattern,
                            char** error);
KorvoHandle Regex_MatchesIPOM(KorvoHandle regex, const char* input, const char* pattern,
                              int32_t options, KorvoHandle timeout, char** error);
KorvoHandle Regex_MatchesI(KorvoHandle regex, const char* input, char** error);
KorvoHandle Regex_MatchesIS(KorvoHandle regex, const char* input, int32_t start, char** error);

/* clang-format off */
/* Replaces all matches, or the first `count`. In the replacement stand

     $1 ${1} ${name}   what a group took
     $+                what the last group took
     $&                the match
     $` $'             the input before and behind the match
     $_                the whole input
     $$                a dollar sign */
/* clang-format on */
char* Regex_Replace(const char* input, const char* pattern, const char* replacement, char** error);
char* Regex_ReplaceIPRO(const char* input, const char* pattern, const char* replacement,
                        int32_t options, char** error);
char* Regex_ReplaceIPROM(const char* input, const char* pattern, const char* replacement,
                         int32_t options, KorvoHandle timeout, char** error);
char* Regex_ReplaceIR(KorvoHandle regex, const char* input, const char* replacement, char** error);
char* Regex_ReplaceIRC(KorvoHandle regex, const char* input, const char* replacement, int32_t count,
                       char** error);
char* Regex_ReplaceIRCS(KorvoHandle regex, const char* input, const char* replacement,
                        int32_t count, int32_t start, char** error);

/* Always fail: nothing makes an evaluator. */
char* Regex_ReplaceIPE(KorvoHandle regex, const char* input, const char* pattern,
                       KorvoHandle evaluator, char** error);
char* Regex_ReplaceIPEO(KorvoHandle regex, const char* input, const char* pattern,
                        KorvoHandle evaluator, int32_t options, char** error);
char* Regex_ReplaceIPEOM(KorvoHandle regex, const char* input, const char* pattern,
                         KorvoHandle evaluator, int32_t options, KorvoHandle timeout, char** error);
char* Regex_ReplaceIE(KorvoHandle regex, const char* input, KorvoHandle evaluator, char** error);
char* Regex_ReplaceIEC(KorvoHandle regex, const char* input, KorvoHandle evaluator, int32_t count,
                       char** error);
char* Regex_ReplaceIECS(KorvoHandle regex, const char* input, KorvoHandle evaluator, int32_t count,
                        int32_t start, char** error);

/* What lies between the matches, and between the pieces what groups took; into `count` pieces at
   the most, 0 standing for any number. */
IntPtrArray Regex_Split(const char* input, const char* pattern, char** error);
IntPtrArray Regex_SplitIPO(const char* input, const char* pattern, int32_t options, char** error);
IntPtrArray Regex_SplitIPOM(const char* input, const char* pattern, int32_t options,
                            KorvoHandle timeout, char** error);
IntPtrArray Regex_SplitI(KorvoHandle regex, const char* input, char** error);
IntPtrArray Regex_SplitIC(KorvoHandle regex, const char* input, int32_t count, char** error);
IntPtrArray Regex_SplitICS(KorvoHandle regex, const char* input, int32_t count, int32_t start,
                           char** error);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
