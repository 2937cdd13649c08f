#pragma once

#include <random>
#include <span>
#include <string>

#include "symbology/types.h"
#include "tests/support/gray_picture.h"

// Symbols of zint with random texts, and what readers say to them.
namespace korvo::bench {

struct Symbology {
  const char* name;
  int zint;
  BarCodeReadType type;
  const char* zxing;  // null where Debian's build aborts now and then
  std::string (*text)(std::mt19937&);
  int inputMode = 1;
  int option2 = 0;           // for Code 11: one check character
  const char* implied = "";  // what readers tell before the text
};

std::span<const Symbology> Symbologies();

peers::GrayPicture Draw(const Symbology& symbology, const std::string& text, double moduleSize);

// Whether a reader tells the text. They differ in brackets, separators, the zeros that make UPC-A
// an EAN-13, UPC-E's zeros, and the letters at Codabar's ends.
bool Says(const std::string& reading, const Symbology& symbology, const std::string& text);
// The same without UPC-E's zeros.
bool AreSame(const std::string& reading, const std::string& text);

}  // namespace korvo::bench
