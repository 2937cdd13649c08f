#pragma once

#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "bench/dice.h"
#include "bench/sharp_symbols.h"

// Symbols as a computer draws them, in all that stands around them on paper, and what a scan made
// of them.
namespace korvo::bench {

// A symbol as it is printed, in the middle of its quiet zone.
struct Label {
  const SharpKind* kind;
  std::vector<SharpText> texts;
  peers::GrayPicture picture;
  double module;
  int side, above;        // the quiet zone in pixels
  bool isHidden = false;  // something stands on its bars
};

struct Scene {
  peers::GrayPicture page;
  std::vector<Label> labels;  // those of the first one's kind are looked for alone, too
  double degrees = 0;
};

// Grey edges, or edges moved to the next pixel.
struct Print {
  double module;
  bool isRounded;
  // Of all labels of a page, in pixels. Larger ones get smaller modules.
  double most = 8e6;
  // What the printer makes of a symbol with such modules, if it cannot draw it as it is.
  peers::GrayPicture (*ink)(const peers::GrayPicture& symbol, double module, Dice& dice) = nullptr;
};

// Half of them with whole pixels a module, as most programs draw, but never below `least`.
Print ChoosePrint(double module, double least, Dice& dice);

struct Surrounding {
  const char* name;
  Scene (*make)(const SharpKind& kind, const Print& print, Dice& dice);
  double leastModule = 1;  // in pixels, below which nobody could read it
};

std::span<const Surrounding> Surroundings();

const SharpKind& AnyKind(Dice& dice);

// The one of SharpKinds() or Surroundings() that has this name.
const auto& Find(const auto& all, std::string_view name) {
  for (const auto& one : all) {
    if (one.name == name) return one;
  }
  throw std::invalid_argument(std::string(name) + " is none that this program draws.");
}

// By some right angles, or as its surrounding asks for.
void Turn(Scene& scene, Dice& dice);

struct Found {
  std::string text, check;
  BarCodeReadType type;
};

std::vector<Found> Scan(const peers::GrayPicture& page, BarCodeReadType types);

// What one scan made of a scene.
struct Verdict {
  std::vector<std::pair<const Label*, SharpText>> lost;
  std::vector<Found> wrong;
};

// Each result tells one text, and each text is told once.
Verdict Judge(const Scene& scene, const std::vector<Found>& found, bool isOwnTypeOnly);

}  // namespace korvo::bench
