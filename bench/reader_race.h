#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "symbology/types.h"
#include "tests/support/gray_picture.h"

// Our scanner, zxing-cpp and zbar on the same picture.
namespace korvo::bench {

inline constexpr std::array kReaders = {"korvo", "zxing", "zbar"};

// Who takes part. PEERS=0 in the environment leaves only the first of them, for the others take
// long on large pictures. PEERS=one.so:other.so puts builds of the library in their place, which
// look for all that a caller gets who asks for no type.
const std::vector<std::string>& Readers();

// Programs that admit such builds call this first in main(): each runs in a process of its own.
void AdmitBuilds(int argc, char** argv);

inline constexpr BarCodeReadType kEveryType =
    BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR;

struct Reading {
  std::vector<std::string> texts;
  double milliseconds = 0;  // of processor time
};

// A file as our scanner sees it.
peers::GrayPicture Load(const std::string& path);

// With the check digits of those symbologies whose check digits the other readers tell.
std::vector<std::string> ReadKorvo(const peers::GrayPicture& picture, BarCodeReadType types);

// In the order of Readers(), each in a process of its own: Debian's zxing-cpp aborts on some
// pictures. `types` and `zxingFormats` (empty for all) are what to look for; zbar always looks for
// everything. Whoever of kReaders takes no part reads nothing. The time is the shortest of `times`
// readings. Where it may look at the picture in smaller sizes too, as it does by default, zxing-cpp
// aborts on most pages of many symbols.
std::vector<Reading> Race(const peers::GrayPicture& picture, BarCodeReadType types = kEveryType,
                          const std::string& zxingFormats = "", int times = 1,
                          bool zxingShrinks = true);

// As a PNG file in the folder that the environment variable SAVE names, if any.
void Save(const peers::GrayPicture& picture, const std::string& name);

}  // namespace korvo::bench
