/*
 * Checks what becomes of numbers and texts at and beyond the limits of the settings. A setter
 * either throws and leaves the old value in place, or quietly brings the new one into range, and
 * each way has its own test. The unit converter is checked against a table of lengths.
 */
#include "generator/settings.h"

#include <gtest/gtest.h>

#include <limits>

#include "common/errors.h"
#include "generator/units.h"

namespace korvo::generator {
namespace {

// Comparing NaN with a number gives false, so a plain test for value <= 0 would let it through.
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

TEST(GeneratorSettings, RefusesValuesOutsideTheirLimitsAndKeepsTheOldOnes) {
  using Setter = void (GeneratorSettings::*)(float);
  for (Setter set : {&GeneratorSettings::SetX, &GeneratorSettings::SetY,
                     &GeneratorSettings::SetBarHeight, &GeneratorSettings::SetWideNarrowRatio}) {
    GeneratorSettings settings;
    for (float value : {0.0f, -1.0f, kNaN, kInfinity}) {
      EXPECT_THROW((settings.*set)(value), BarcodeException) << value;
    }
    // The four defaults add up to 20.6, so a refused value that was stored all the same shows up
    // here.
    EXPECT_EQ(settings.x + settings.y + settings.barHeight + settings.wideNarrowRatio, 20.6f);
  }
  for (Setter set : {&GeneratorSettings::SetImageWidth, &GeneratorSettings::SetImageHeight,
                     &GeneratorSettings::SetBorderWidth, &GeneratorSettings::SetSupSpace,
                     &GeneratorSettings::SetTextMargin}) {
    GeneratorSettings settings;
    for (float value : {-0.5f, kNaN, kInfinity}) {
      EXPECT_THROW((settings.*set)(value), BarcodeException) << value;
    }
    // For these sizes 0 is valid, while the four setters above refuse it.
    EXPECT_NO_THROW((settings.*set)(0));
  }
  GeneratorSettings settings;
  EXPECT_THROW(settings.SetMargins({.left = 9, .top = -0.5f}), ArgumentException);
  // The left margin of 9 was valid, but one bad side must leave the others as they were.
  EXPECT_EQ(settings.margins.left, 4);
  EXPECT_THROW(settings.SetResolution({.dpiY = -1}), ArgumentException);
  EXPECT_THROW(settings.SetRotate(kNaN), BarcodeException);
  EXPECT_THROW(settings.SetData(u""), BarcodeException);
}

TEST(GeneratorSettings, BringsValuesIntoRange) {
  GeneratorSettings settings;
  // Full turns are taken off and the sign stays: -450 + 360 = -90.
  settings.SetRotate(-450);
  EXPECT_EQ(settings.rotate, -90);
  settings.SetAztecErrorCorrection(100);
  EXPECT_EQ(settings.aztecErrorCorrection, 95);
  // The 0 for dpiY also costs the valid dpiX of 300, which becomes 96.
  settings.SetResolution({.dpiX = 300, .dpiY = 0});
  EXPECT_EQ(settings.resolution.dpiX, 96);
  // Blank text stays as it is in data, while data2D loses the spaces and, below, the byte order
  // mark.
  settings.SetData(u"   ");
  EXPECT_EQ(settings.data, u"   ");
  EXPECT_EQ(settings.data2D, u"");
  settings.SetData(u"\uFEFFhttps://example.org/");
  EXPECT_EQ(settings.data2D, u"https://example.org/");
}

TEST(Units, ConvertLengths) {
  struct Case {
    int unit;
    float pixels, millimetres, inches;  // of 72 units at 96 dpi
  };
  // For unit 5, 0.24 inches * 96 dpi = 23.04 pixels. Some millimetres follow factors of three
  // places, such as 72 * 0.353 = 25.416 for unit 3. Unit 7 passes as pixels and gives 0 for both
  // lengths.
  for (const Case& c :
       {Case{1, 92.16f, 24.408f, 0.96f}, Case{2, 72, 19.05f, 0.75f}, Case{3, 96, 25.416f, 1},
        Case{4, 6912, 1828.8f, 72}, Case{5, 23.04f, 6.12f, 0.24f}, Case{6, 272.126f, 72, 2.83465f},
        Case{7, 72, 0, 0}}) {
    const auto unit = static_cast<GraphicsUnit>(c.unit);
    EXPECT_NEAR(BarcodeUnitConverter::ToPixels(unit, 96, 72), c.pixels, 1e-3) << c.unit;
    EXPECT_NEAR(BarcodeUnitConverter::ToMillimetres(unit, 96, 72), c.millimetres, 1e-3) << c.unit;
    EXPECT_NEAR(BarcodeUnitConverter::ToInches(unit, 96, 72), c.inches, 1e-5) << c.unit;
  }
}

}  // namespace
}  // namespace korvo::generator
