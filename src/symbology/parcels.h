#pragma once

#include "common/text.h"

// The layouts of parcel numbers in Code 128.
namespace korvo::symbology {

// A Swiss parcel number has 18 digits, a registered item 13 characters, "RM123456785CH": a letter
// for the service, eight digits and their check digit (UPU S10).
inline constexpr TextView kSwissParcelPrefix = u"99";
inline constexpr size_t kSwissParcelLength = 18, kSwissItemLength = 13;
inline constexpr TextView kSwissItemPrefix = u"R", kSwissItemSuffix = u"CH";

enum class ParcelCharacters { Any, Digits, DigitsAndCapitals };

struct ParcelField {
  size_t start, length;
  ParcelCharacters characters;

  // Whether the part of `article` that lies here has the right characters.
  bool IsValid(TextView article) const;
};

// An article of Australia Post's eParcel service.
inline constexpr ParcelField kEParcelFields[] = {
    {0, 3, ParcelCharacters::Any},     {3, 3, ParcelCharacters::Digits},
    {6, 2, ParcelCharacters::Digits},  {8, 3, ParcelCharacters::DigitsAndCapitals},
    {11, 7, ParcelCharacters::Digits}, {18, 2, ParcelCharacters::Digits},
    {20, 2, ParcelCharacters::Digits}, {22, 1, ParcelCharacters::Digits},
    {23, 1, ParcelCharacters::Digits}, {24, 1, ParcelCharacters::Any},
    {25, 4, ParcelCharacters::Digits},
};
inline constexpr size_t kEParcelLength = 29;

}  // namespace korvo::symbology
