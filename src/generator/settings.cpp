/*
 * Checks values on their way into GeneratorSettings. Numbers go through SetNotNegative or
 * SetPositive, which write the field after the check, so a refused value leaves the old one in
 * place. Groups of values are checked in a local copy first. Angles and percentages are brought
 * into range instead.
 */
#include "generator/settings.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "common/errors.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// It belongs to the file that a text was copied from. Telephones take no address behind one.
void DropByteOrderMark(Text& text) {
  if (text.starts_with(u'\uFEFF')) text.erase(0, 1);
}

template <typename Error>
[[noreturn]] void Refuse(const char* name, float value, const char* limit) {
  throw Error(std::string(name) + " is " + std::to_string(value) + "; it must be " + limit + ".");
}

template <typename Error = BarcodeException>
void SetNotNegative(float& field, float value, const char* name) {
  // The test for finite numbers is needed for NaN, which passes `value < 0` as false.
  if (!std::isfinite(value) || value < 0) Refuse<Error>(name, value, "zero or more");
  field = value;
}

void SetPositive(float& field, float value, const char* name) {
  if (!std::isfinite(value) || value <= 0) Refuse<BarcodeException>(name, value, "more than zero");
  field = value;
}

}  // namespace

void GeneratorSettings::SetData(Text text) {
  // This comes before the test for emptiness, so a text of nothing but the mark is refused too.
  DropByteOrderMark(text);
  if (text.empty()) throw BarcodeException("There is no data to encode: Data is empty.");
  data = std::move(text);
  // Overwrites an earlier data2D, so a different one must be set after SetData. If the text is
  // blank, data2D becomes empty while data keeps the blanks.
  SetData2D(data);
}

void GeneratorSettings::SetData2D(Text text) {
  DropByteOrderMark(text);
  data2D = symbology::IsBlank(text) ? Text() : std::move(text);
}

void GeneratorSettings::SetImageWidth(float value) {
  SetNotNegative(imageWidth, value, "ImageWidth");
}
void GeneratorSettings::SetImageHeight(float value) {
  SetNotNegative(imageHeight, value, "ImageHeight");
}
void GeneratorSettings::SetBorderWidth(float value) {
  SetNotNegative(borderWidth, value, "BorderWidth");
}
void GeneratorSettings::SetSupSpace(float value) { SetNotNegative(supSpace, value, "SupSpace"); }
void GeneratorSettings::SetTextMargin(float value) {
  SetNotNegative(textMargin, value, "TextMargin");
}

void GeneratorSettings::SetX(float value) { SetPositive(x, value, "X"); }
void GeneratorSettings::SetY(float value) { SetPositive(y, value, "Y"); }
void GeneratorSettings::SetBarHeight(float value) { SetPositive(barHeight, value, "BarHeight"); }
void GeneratorSettings::SetWideNarrowRatio(float value) {
  SetPositive(wideNarrowRatio, value, "WideNarrowRatio");
}

void GeneratorSettings::SetMargins(const Margins& value) {
  Margins checked;
  SetNotNegative<ArgumentException>(checked.left, value.left, "LeftMargin");
  SetNotNegative<ArgumentException>(checked.right, value.right, "RightMargin");
  SetNotNegative<ArgumentException>(checked.top, value.top, "TopMargin");
  SetNotNegative<ArgumentException>(checked.bottom, value.bottom, "BottomMargin");
  // Assigned in one go at the end: a bad bottom margin leaves the left one unchanged as well.
  margins = checked;
}

void GeneratorSettings::SetResolution(const Resolution& value) {
  Resolution checked = value;
  SetNotNegative<ArgumentException>(checked.dpiX, value.dpiX, "DpiX");
  SetNotNegative<ArgumentException>(checked.dpiY, value.dpiY, "DpiY");
  // 300 by 0 becomes 96 by 96, not 300 by 96.
  if (checked.dpiX == 0 || checked.dpiY == 0) checked.dpiX = checked.dpiY = 96;
  resolution = checked;
}

void GeneratorSettings::SetRotate(float degrees) {
  if (!std::isfinite(degrees)) Refuse<BarcodeException>("Rotate", degrees, "a finite number");
  // The sign stays: -450 becomes -90. The reduction precedes the test for small angles, so 360.5
  // counts as 0.5 and becomes 0, whereas 359.5 stays.
  degrees = std::fmod(degrees, 360.0f);
  rotate = std::abs(degrees) < 1 ? 0 : degrees;
}

void GeneratorSettings::SetAztecErrorCorrection(int32_t percent) {
  // Unlike the other setters it does not throw: 0 becomes 5, and 100 becomes 95.
  aztecErrorCorrection = std::clamp(percent, 5, 95);
}

}  // namespace korvo::generator
