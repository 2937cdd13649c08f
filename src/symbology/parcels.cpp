/*
 * Cuts one field out of a parcel number and tests its characters; a field of kind Any passes
 * whatever it holds.
 */
#include "symbology/parcels.h"

#include "symbology/text_filter.h"

namespace korvo::symbology {

bool ParcelField::IsValid(TextView article) const {
  const TextView field = article.substr(start, length);
  switch (characters) {
    case ParcelCharacters::Digits:
      return IsAllDigits(field);
    case ParcelCharacters::DigitsAndCapitals:
      return IsCode39Text(field, true);
    default:
      return true;
  }
}

}  // namespace korvo::symbology
