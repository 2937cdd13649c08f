/*
 * Converts lengths between the units of the settings and pixels, millimetres or inches by one
 * switch per target, and cuts pixel lengths to whole ones.
 */
#include "generator/units.h"

#include "common/numbers.h"

namespace korvo::generator {

// The resolution must be that of the direction measured, as the two may differ. One inch at 300
// dpi gives 300 pixels, and so do 72 points.
float BarcodeUnitConverter::ToPixels(GraphicsUnit unit, float dpi, float value) {
  switch (unit) {
    case GraphicsUnit::Display:
      return dpi * value / 75;
    case GraphicsUnit::Pixel:
      return value;
    case GraphicsUnit::Point:
      return dpi * value / 72;
    case GraphicsUnit::Inch:
      return dpi * value;
    case GraphicsUnit::Document:
      return dpi * value / 300;
    case GraphicsUnit::Millimeter:
      return dpi * value / 25.4f;
  }
  return value;
}

// Only pixels depend on the resolution here; for the other units dpi is ignored.
float BarcodeUnitConverter::ToMillimetres(GraphicsUnit unit, float dpi, float value) {
  switch (unit) {
    case GraphicsUnit::Display:
      return value * 0.339f;
    case GraphicsUnit::Pixel:
      return value * 25.4f / dpi;
    case GraphicsUnit::Point:
      return value * 0.353f;
    case GraphicsUnit::Inch:
      return value * 25.4f;
    case GraphicsUnit::Document:
      return value * 0.085f;
    case GraphicsUnit::Millimeter:
      return value;
  }
  return 0;
}

float BarcodeUnitConverter::ToInches(GraphicsUnit unit, float dpi, float value) {
  switch (unit) {
    case GraphicsUnit::Display:
      return value / 75;
    case GraphicsUnit::Pixel:
      return value / dpi;
    case GraphicsUnit::Point:
      return value / 72;
    case GraphicsUnit::Inch:
      return value;
    case GraphicsUnit::Document:
      return value / 300;
    case GraphicsUnit::Millimeter:
      return value / 25.4f;
  }
  return 0;
}

// 1.995 becomes 2.005 and counts as 2, while 1.98 becomes 1.99 and stays 1.
int WholePixels(float pixels) { return ToInt(pixels + 0.01f); }

}  // namespace korvo::generator
