#pragma once

#include <functional>
#include <random>
#include <span>
#include <string>
#include <vector>

#include "symbology/types.h"
#include "tests/support/gray_picture.h"

// Symbols of every type that has a reader, with random texts, as a computer draws them.
namespace korvo::bench {

struct SharpText {
  std::string text;
  std::string other = text;  // as another type tells it, or as it reads from the other side
};

struct SharpSymbol {
  peers::GrayPicture modules;    // one pixel each, without a quiet zone
  std::vector<SharpText> texts;  // each a result of its own: two with an add-on
};

struct SharpKind {
  std::string name;
  BarCodeReadType type;  // to ask for it alone
  int lowest;            // in modules, where bars may be as long as one likes; else 0
  int side, above;       // quiet zones in modules, as its standard asks for them
  // Throws for a few texts that have no symbol.
  std::function<SharpSymbol(std::mt19937&)> draw;
};

std::span<const SharpKind> SharpKinds();

// Whether a result with these check characters tells the text. Brackets, separators and zeros in
// front do not count.
bool Tells(const std::string& found, const std::string& check, const SharpText& text);

}  // namespace korvo::bench
