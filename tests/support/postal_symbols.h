#pragma once

#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "symbology/postal_tables.h"
#include "symbology/types.h"
#include "tests/support/random_texts.h"

// Random codes of all posts, for tests and measurements.
namespace korvo::scanner {

struct PostalSymbol {
  BarCodeReadType type;
  int zint;              // its number of the symbology
  std::string text;      // what zint is given
  std::string expected;  // what the symbol says
};

// A customer's own bars at Australia Post, which fill a field of one bar more.
inline std::string CustomerBars(std::string_view characters) {
  std::string bars;
  for (const char c : characters) {
    bars += symbology::kAustraliaPostCharacterPatterns[symbology::kAustraliaPostAlphabet.find(c)];
  }
  return characters.empty() ? bars : bars + symbology::kAustraliaPostFiller;
}

// One of each post.
inline std::vector<PostalSymbol> RandomPostalSymbols(std::mt19937& random) {
  using enum BarCodeReadType;
  constexpr std::string_view kDigits = "0123456789";
  constexpr std::string_view kCapitals = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  constexpr size_t kZip[] = {0, 5, 9, 11}, kPostnet[] = {5, 9, 11};
  std::string tracking = RandomText(random, 20, kDigits);
  tracking[1] = static_cast<char>('0' + random() % 5);
  const std::string zip = RandomText(random, kZip[random() % 4], kDigits);
  const std::string royal = RandomText(random, 5 + random() % 6, kCapitals);
  const std::string postnet = RandomText(random, kPostnet[random() % 3], kDigits);
  const std::string planet = RandomText(random, 11 + 2 * (random() % 2), kDigits);
  // With room for none, five or ten characters of the customer's.
  constexpr std::string_view kFormats[] = {"11", "59", "62"};
  const size_t format = random() % 3;
  const std::string sorting = RandomText(random, 8, kDigits);
  const std::string customer = RandomText(random, 5 * format, kCapitals);
  return {
      {OneCode, 85, tracking + (zip.empty() ? "" : "-" + zip), tracking + zip},
      {RM4SCC, 70, royal, royal},
      {Postnet, 40, postnet, postnet},
      {Planet, 82, planet, planet},
      {AustraliaPost, 63, sorting + customer,
       std::string(kFormats[format]) + sorting + CustomerBars(customer)},
  };
}

}  // namespace korvo::scanner
