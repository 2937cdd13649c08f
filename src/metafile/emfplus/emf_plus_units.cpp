/*
 * Turns lengths and rectangles of EMF+ records into pixels by way of inches.
 */
#include "metafile/emfplus/emf_plus_units.h"

#include <iterator>
#include <string>

#include "common/errors.h"

namespace korvo::metafile {

float EmfPlusUnitConverter::ToPixels(int unit, float value) const {
  // World, display, pixel, point, inch, document, millimetre; those per inch.
  constexpr double kPerInch[] = {0, 0, 0, 72, 1, 300, 25.4};
  if (unit < 0 || unit >= std::ssize(kPerInch)) {
    throw ArgumentOutOfRangeException("There is no unit " + std::to_string(unit) + ".");
  }
  if (kPerInch[unit] == 0) return value;
  // At 96 dots per inch, 36 points give 36 / 72 * 96 = 48 pixels.
  return static_cast<float>(value / kPerInch[unit] * resolution);
}

// Right and bottom are converted as positions, like x and y, and not as a width and a height.
RectangleF EmfPlusUnitConverter::RectToPixels(int unit, const RectangleF& r) const {
  return FromEdges(ToPixels(unit, r.x), ToPixels(unit, r.y), ToPixels(unit, r.Right()),
                   ToPixels(unit, r.Bottom()));
}

}  // namespace korvo::metafile
