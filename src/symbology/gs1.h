#pragma once

#include <vector>

#include "common/text.h"

// GS1 element strings: application identifiers, each followed by its data, as in
// "(01)04012345123456(10)ABC". One table for everything that writes or reads them.
namespace korvo::symbology {

// The data that an identifier takes, in characters (GS1 General Specifications, section 3).
struct Gs1AiEntry {
  int minLength, maxLength;

  bool IsFixed() const { return minLength == maxLength; }
};

// What the data of all identifiers is made of, brackets around these and the separator of readers.
inline constexpr TextView kGs1Characters =
    u"\u001D!\"#%&'()*+,-./0123456789:;<=>?ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz";

// Null for what is not an application identifier.
const Gs1AiEntry* FindGs1Identifier(TextView identifier);
// The length of the identifier that `data` begins with, 2 to 4; 0 where it begins with none.
size_t Gs1IdentifierLength(TextView data);
// Whether an element, written without brackets, needs a separator before the next one.
bool Gs1NeedsSeparator(TextView element);

// The digits of a trade item number, without the identifier 01 in front.
Text GtinDigits(TextView text);

// Data as readers show it, with function characters again: `mark`, such as "]C1", in front, and
// U+001D between elements. Any other text stays as it is.
Text WithFnc1(TextView text, TextView mark);

struct Gs1Element {
  Text identifier, data;
};

// An element begins where two to four digits stand in brackets; other brackets are data. Text
// before the first element becomes one without an identifier.
std::vector<Gs1Element> SplitGs1Elements(TextView text);

// The elements as symbols hold them: without brackets, with kFnc1 where a separator is needed.
Text JoinGs1Elements(const std::vector<Gs1Element>& elements);

// Throws BarcodeException for less data than an identifier needs, and for another length than it
// always has: a reader would take data from the next element, or leave the rest to it.
void CheckGs1Lengths(const std::vector<Gs1Element>& elements);

// Throws BarcodeException for an unknown identifier and for too little, too much or foreign data,
// ArgumentOutOfRangeException for text without an identifier or an identifier without data.
void CheckGs1Elements(const std::vector<Gs1Element>& elements);

}  // namespace korvo::symbology
