#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "common/text.h"

// From bars to text. Four-state bars are letters: F full, A ascender, D descender, T tracker; tall
// and short ones H and L. Each code also tells whether the symbol stood on its head.
namespace korvo::scanner {

struct PostalText {
  Text text, checkText;
  bool isUpsideDown = false;
};

// Whether there is a code of so many bars.
bool IsPostalLength(size_t bars);

// What the bars look like from the other side.
std::string TurnFourState(std::string_view bars);

// USPS Intelligent Mail, 65 bars: 20 digits and a ZIP code of none, 5, 9 or 11.
struct IntelligentMailDecoder {
  static std::optional<PostalText> DecodeOriented(std::string_view bars);
  static std::optional<Text> Decode(std::string_view bars);
};

// Australia Post, 37, 52 or 67 bars: format code, sorting code and, with the formats 59 and 62, the
// customer's own bars as digits: 0 full, 1 ascender, 2 descender, 3 tracker. Damaged bars are
// corrected.
struct FourStateCustomerDecoder {
  static std::optional<PostalText> DecodeOriented(std::string_view bars);
  static std::optional<Text> Decode(std::string_view bars);
  // What such digits stand for; nothing where a group of them is no pattern.
  static std::optional<Text> LookUp(std::string_view bars,
                                    std::span<const std::string_view> patterns,
                                    TextView characters);
};

// Royal Mail and Singapore Post, from the start bar to the stop bar.
struct FourStateGroups {
  static std::optional<PostalText> DecodeOriented(std::string_view bars);
  static Text Decode(std::string_view bars);
};

// POSTNET and PLANET, frame bars included; the right way up.
struct PostnetDigitTables {
  static bool IsLength(size_t bars);
  static bool IsUsualLength(size_t bars, bool isPlanet);
  static std::optional<PostalText> Decode(std::string_view bars, bool isPlanet);
};

}  // namespace korvo::scanner
