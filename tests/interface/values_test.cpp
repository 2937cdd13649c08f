/*
 * Calls the exported functions for points, sizes, rectangles and colors and compares what comes
 * back with literal texts and numbers. Values travel as handles: a test makes them with the
 * exported creators, passes them through one operation, and has the family's ToString turn the
 * result into text. Check does this for tables of rows, and the colors have tables of their own.
 * Where a failure matters, an Error goes in instead of the null pointer and its text is read after
 * the call.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/interface/caller.h"

// The value families, judged by the texts they give.
namespace korvo {
namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

// The handle is worked out while the table is being built, so the operation under test has already
// run when Check starts.
struct Case {
  KorvoHandle value;
  std::string text;
};

// The converter comes in as a function pointer, so one loop serves all families whose ToString has
// this shape. Rows have no names, so a failure tells the index, counted from 0.
void Check(const std::vector<Case>& cases, char* (*toString)(KorvoHandle, char**)) {
  for (size_t i = 0; i < cases.size(); ++i) {
    EXPECT_EQ(Taken(toString(cases[i].value, nullptr)), cases[i].text) << "case " << i;
  }
}

TEST(Points, ComputeAndConvert) {
  char** e = nullptr;
  const auto point = [&](int x, int y) { return Point_CreateXY(x, y, e); };
  const auto pointF = [&](float x, float y) { return PointF_CreateXY(x, y, e); };
  const KorvoHandle size = Size_CreateWH(1, 2, e);
  // Expected here: a point's set_X adds (3 and 5 give 8), and a sum past the largest int wraps
  // round, 2147483647 + 1 to -2147483648. Round takes halves to the even neighbour (2.5 to 2, -3.5
  // to -4), Truncate goes towards zero and Ceiling upwards (-1.5 to -1). NaN and floats beyond the
  // range of int, even 2147483648 by just one, give -2147483648.
  Check({{point(-5, 7), "{X=-5,Y=7}"},
         {Point_set_X(point(3, 4), 5, e), "{X=8,Y=4}"},
         {Point_Add(point(2147483647, 0), size, e), "{X=-2147483648,Y=2}"},
         {Point_Subtract(point(0, 0), size, e), "{X=-1,Y=-2}"},
         {Point_Round(pointF(2.5F, -3.5F), e), "{X=2,Y=-4}"},
         {Point_Truncate(pointF(-1.7F, 1.7F), e), "{X=-1,Y=1}"},
         {Point_Ceiling(pointF(-1.5F, 1.2F), e), "{X=-1,Y=2}"},
         {Point_Round(pointF(kNaN, 3e9F), e), "{X=-2147483648,Y=-2147483648}"},
         {Point_Truncate(pointF(-3e9F, 2147483648.0F), e), "{X=-2147483648,Y=-2147483648}"}},
        Point_ToString);
  // Floats are written with just enough digits to tell them apart, so 0.1F is not 0.100000001. An
  // exponent appears for 0.00001 but not yet for 0.0001, and for 1e10 but not for 1e8. Zero keeps
  // its minus sign, and PointF_set_Y adds as well: 2 and -2 give 0.
  Check({{pointF(1.5F, 2), "{X=1.5, Y=2}"},
         {pointF(0.1F, -0.0F), "{X=0.1, Y=-0}"},
         {pointF(0.0001F, 0.00001F), "{X=0.0001, Y=1E-05}"},
         {pointF(1e8F, 1e10F), "{X=100000000, Y=1E+10}"},
         {pointF(16777216, 1.2345e-7F), "{X=16777216, Y=1.2345E-07}"},
         {pointF(kNaN, -INFINITY), "{X=NaN, Y=-Infinity}"},
         {PointF_set_Y(pointF(1.5F, 2), -2, e), "{X=1.5, Y=0}"},
         {PointF_AddPS(pointF(1, 1), SizeF_CreateWH(0.5F, 0.25F, e), e), "{X=1.5, Y=1.25}"},
         {Point_op_Implicit(point(3, 4), e), "{X=3, Y=4}"}},
        PointF_ToString);

  EXPECT_TRUE(PointF_op_Equality(pointF(0, 0), pointF(-0.0F, 0), e));
  // Equal values must have equal hashes. The bits of 0 and -0 differ, so a hash of the plain bits
  // would break this.
  EXPECT_EQ(PointF_GetHashCode(pointF(0, 0), e), PointF_GetHashCode(pointF(-0.0F, 0), e));
  const KorvoHandle nan = pointF(kNaN, 0);
  // The same handle stands on both sides, so equality has to come from the floats, where NaN
  // differs from itself, and not from the handle.
  EXPECT_FALSE(PointF_Equals(nan, nan, e));
  Error error;
  EXPECT_FALSE(Point_Equals(point(1, 2), pointF(1, 2), error));
  // A zero handle is not taken for the point at 0, 0. Like the value of another type above, it
  // compares as different without raising an error.
  EXPECT_FALSE(Point_Equals(point(0, 0), 0, error));
  EXPECT_TRUE(Point_Equals(point(1, 2), point(1, 2), error));
  // Read once for the three comparisons before it; the next call then fails on purpose, as a Size
  // is no Point.
  EXPECT_EQ(error.Text(), "none");
  Point_OffsetP(point(1, 2), size, error);
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");
}

TEST(Sizes, ComputeAndConvert) {
  char** e = nullptr;
  const auto size = [&](int w, int h) { return Size_CreateWH(w, h, e); };
  const auto sizeF = [&](float w, float h) { return SizeF_CreateWH(w, h, e); };
  Check({{Size_set_Width(size(3, 4), 10, e), "{Width=10, Height=4}"},
         {Size_Subtract(size(1, 1), size(2, 2), e), "{Width=-1, Height=-1}"},
         {Size_Round(0, sizeF(2.5F, 3.5F), e), "{Width=2, Height=4}"},
         {SizeF_ToSize(sizeF(2.9F, -2.9F), e), "{Width=2, Height=-2}"},
         {Size_Ceiling(sizeF(2.1F, -2.9F), e), "{Width=3, Height=-2}"},
         {Size_CreateP(Point_CreateXY(3, 4, e), e), "{Width=3, Height=4}"}},
        Size_ToString);
  // One side other than zero is enough for a size not to be empty.
  EXPECT_FALSE(Size_get_IsEmpty(size(0, 5), e));
  EXPECT_TRUE(SizeF_get_IsEmpty(sizeF(-0.0F, 0), e));
  Error error;
  EXPECT_TRUE(Size_op_Inequality(0, size(1, 2), size(1, 3), error));
  EXPECT_EQ(error.Text(), "none");
  // The first argument must be 0 or of a fitting type; a SizeF there is refused. The false that
  // comes back could also mean that the sizes are equal, so it is the error text that shows the
  // failure.
  EXPECT_FALSE(Size_op_Inequality(sizeF(0, 0), size(1, 2), size(1, 3), error));
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");
}

TEST(Rectangles, CombineAndConvert) {
  char** e = nullptr;
  const auto r = [&](int x, int y, int w, int h) { return Rectangle_CreateXYWH(x, y, w, h, e); };
  const auto f = [&](float x, float y, float w, float h) {
    return RectangleF_CreateXYWH(x, y, w, h, e);
  };
  // Rectangles that touch share an edge of width 0, while those apart give all zeros. A zero
  // handle counts as the empty rectangle at the origin, so the union reaches from 0 to 5 + 1 = 6.
  // Inflating moves both sides: x is 10 - 2 = 8 and the width 5 + 2 * 2 = 9, and with -3 the width
  // falls to 5 - 6 = -1 without being held at 0.
  Check({{Rectangle_IntersectAB(r(0, 0, 10, 10), r(10, 0, 5, 5), e), "{X=10,Y=0,Width=0,Height=5}"},
         {Rectangle_IntersectAB(r(0, 0, 10, 10), r(20, 20, 5, 5), e), "{X=0,Y=0,Width=0,Height=0}"},
         {Rectangle_Union(r(5, 5, 1, 1), 0, e), "{X=0,Y=0,Width=6,Height=6}"},
         {Rectangle_FromLTRB(10, 10, 5, 5, e), "{X=10,Y=10,Width=-5,Height=-5}"},
         {Rectangle_Round(f(0.5F, 1.5F, 2.5F, 3.5F), e), "{X=0,Y=2,Width=2,Height=4}"},
         {Rectangle_Ceiling(99, f(0.2F, 0.2F, 0.2F, 1e10F), e),
          "{X=1,Y=1,Width=1,Height=-2147483648}"},
         {Rectangle_InflateRXY(r(10, 10, 5, 5), 2, 3, e), "{X=8,Y=7,Width=9,Height=11}"},
         {Rectangle_InflateRXY(r(10, 10, 5, 5), -3, 0, e), "{X=13,Y=10,Width=-1,Height=5}"},
         {Rectangle_set_X(r(1, 2, 3, 4), 10, e), "{X=10,Y=2,Width=3,Height=4}"}},
        Rectangle_ToString);
  // NaN passes through a union into the position and width, but an intersection with it comes out
  // empty.
  Check(
      {{RectangleF_set_Location(f(1, 2, 3, 4), PointF_CreateXY(5, 6, e), e),
        "{X=5,Y=6,Width=3,Height=4}"},
       {RectangleF_Union(0, f(kNaN, 0, 1, 1), f(0, 0, 2, 2), e), "{X=NaN,Y=0,Width=NaN,Height=2}"},
       {RectangleF_IntersectAB(f(kNaN, 0, 1, 1), f(0, 0, 2, 2), e), "{X=0,Y=0,Width=0,Height=0}"}},
      RectangleF_ToString);

  const KorvoHandle ten = r(0, 0, 10, 10);
  EXPECT_TRUE(Rectangle_Contains(ten, 9, 9, e));
  // The right and bottom edges lie outside, so 9 is the last column of a rectangle from 0 with
  // width 10. A rectangle still contains itself.
  EXPECT_FALSE(Rectangle_Contains(ten, 10, 5, e));
  EXPECT_TRUE(Rectangle_ContainsR(ten, ten, e));
  // The same pair has an intersection of width 0 above, yet touching does not count as
  // intersecting.
  EXPECT_FALSE(Rectangle_IntersectsWith(ten, r(10, 0, 5, 5), e));
  // Whole-number rectangles also look at the position, so 5, 5 with no size is not empty. Those of
  // floats go by the size alone, and a negative width is empty, too.
  EXPECT_FALSE(Rectangle_get_IsEmpty(r(5, 5, 0, 0), e));
  EXPECT_TRUE(RectangleF_get_IsEmpty(f(5, 5, 0, 0), e));
  EXPECT_TRUE(RectangleF_get_IsEmpty(f(0, 0, -1, 10), e));
}

TEST(Colors, RememberHowTheyWereMade) {
  char** e = nullptr;
  // Any color made from a name is named, even "mud", which is found nowhere and has the value 0.
  // Known are those whose name was found, in whatever case it was written, and system colors are a
  // part of these. A new alpha for Red drops the name: 0x80FF0000 is -2130771968, and its name
  // becomes the hex digits.
  const struct {
    KorvoHandle color;
    int32_t argb;
    std::string name, text;
    bool known, named, system;
  } cases[] = {
      {Color_get_Transparent(e), 16777215, "Transparent", "Color [Transparent]", true, true, false},
      {Color_FromArgb(-16776961, e), -16776961, "ff0000ff", "Color [A=255, R=0, G=0, B=255]", false,
       false, false},
      {Color_FromName("rEd", e), -65536, "Red", "Color [Red]", true, true, false},
      {Color_get_YellowGreen(e), -6632142, "YellowGreen", "Color [YellowGreen]", true, true, false},
      {Color_FromName("Control", e), -1250856, "Control", "Color [Control]", true, true, true},
      {Color_FromName("RebeccaPurple", e), -10079335, "RebeccaPurple", "Color [RebeccaPurple]",
       true, true, false},
      {Color_FromName("mud", e), 0, "mud", "Color [mud]", false, true, false},
      {Color_FromName(nullptr, e), 0, "", "Color []", false, true, false},
      {Color_FromArgbAB(128, Color_get_Red(e), e), -2130771968, "80ff0000",
       "Color [A=128, R=255, G=0, B=0]", false, false, false},
      {0, 0, "0", "Color [Empty]", false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(Color_ToArgb(c.color, e), c.argb);
    EXPECT_EQ(Taken(Color_get_Name(c.color, e)), c.name);
    EXPECT_EQ(Taken(Color_ToString(c.color, e)), c.text);
    EXPECT_EQ(Color_get_IsKnownColor(c.color, e), c.known);
    EXPECT_EQ(Color_get_IsNamedColor(c.color, e), c.named);
    EXPECT_EQ(Color_get_IsSystemColor(c.color, e), c.system);
  }
  const KorvoHandle red = Color_get_Red(e);
  EXPECT_TRUE(Color_op_Equality(red, Color_FromName("RED", e), e));
  EXPECT_EQ(Color_GetHashCode(red, e), Color_GetHashCode(Color_FromName("RED", e), e));
  // The numbers are those of Red, but equality also asks how a color was made.
  EXPECT_FALSE(Color_op_Equality(red, Color_FromArgbRGB(255, 0, 0, e), e));
  // Channels go from 0 to 255; with 256 no color is made and the handle is 0.
  EXPECT_EQ(Korvo_CreateColor(255, 0, 256, 0), 0U);
  EXPECT_EQ(Color_ToArgb(Korvo_CreateColor(255, 0, 128, 255), e), -16744193);
}

TEST(Colors, HaveHueSaturationAndBrightness) {
  // For 100, 150, 200 the brightness is (200 + 100) / 510 = 0.588. As that is above one half, the
  // saturation is 100 / (510 - 300) = 0.476. Blue is the largest, so the hue is 240 + 60 * (100 -
  // 150) / 100 = 210 degrees. Greys and white have neither hue nor saturation, and give 0 for
  // both.
  const struct {
    int r, g, b;
    float hue, saturation, brightness;
  } cases[] = {
      {255, 0, 0, 0, 1, 0.5F},
      {0, 255, 0, 120, 1, 0.5F},
      {0, 0, 255, 240, 1, 0.5F},
      {255, 255, 0, 60, 1, 0.5F},
      {255, 0, 128, 329.88235F, 1, 0.5F},
      {255, 255, 255, 0, 0, 1},
      {100, 150, 200, 210, 0.47619048F, 0.5882353F},
  };
  for (const auto& c : cases) {
    const KorvoHandle color = Color_FromArgbRGB(c.r, c.g, c.b, nullptr);
    EXPECT_FLOAT_EQ(Color_GetHue(color, nullptr), c.hue);
    EXPECT_FLOAT_EQ(Color_GetSaturation(color, nullptr), c.saturation);
    EXPECT_FLOAT_EQ(Color_GetBrightness(color, nullptr), c.brightness);
  }
}

}  // namespace
}  // namespace korvo
