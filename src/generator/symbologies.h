#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "common/text.h"
#include "generator/settings.h"
#include "symbology/types.h"

// What can be drawn: a row for each symbology, with what its data consists of and who draws it.
// Checks and messages go by it, and so does the table in the public header.
namespace korvo::generator {

class SymbologyRenderer;

// What people write between the characters that count. A symbol without it says the same.
enum class Separators { None, Spaces, Signs };

struct Alphabet {
  std::string_view name;
  TextView characters = {};
  char16_t last = 0;  // without `characters`: all up to this one
  Separators separators = Separators::None;
  bool makesCapitals = false;

  bool Holds(char16_t c) const;
  bool IsSeparator(char16_t c) const;
};

// When check characters are computed: where UseChecksum says "Always"; unless it says "Never"; or
// in any case. `Required` refuses to be drawn without.
enum class CheckDigits { None, Asked, Usual, Always, Required };

// Which settings concern only some symbologies.
struct Options {
  bool takesData2D = false;      // instead of Data
  bool takesSupplement = false;  // a small symbol of two or five digits to the right
  bool takesLogo = false;
  bool showsCheckText = false;  // behind the data, where ShowCheckSumChar is set
  // Zeros that a number lacks stand in front of it, not behind.
  bool hasZerosInFront = false;
  // What people put in front of the number and its check digit: capitals, spaces between them.
  TextView words = {};
};

struct Symbology {
  SymbologyType type;
  std::unique_ptr<SymbologyRenderer> (*create)(const GeneratorSettings& settings);
  const Alphabet& alphabet;
  CheckDigits check;
  // How many digits the data has, check digit left out. Shorter numbers get zeros.
  int digits = 0;
  // For people, where there is more to say. Then the renderer checks the number, too.
  std::string_view howMany = {};
  Options options = {};

  // "12 digits", "digits: up to 11", "any text"
  std::string DescribeData() const;
};

std::span<const Symbology> AllSymbologies();
// Throws BarcodeException for what cannot be drawn.
const Symbology& FindSymbology(SymbologyType type);

}  // namespace korvo::generator
